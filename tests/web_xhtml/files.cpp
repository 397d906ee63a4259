// The files of pages: which of them a page has for itself, and which are there when browsers ask for them.
#include "engine/web/xhtml/published_files.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <set>

namespace {

namespace fs = std::filesystem;

// Each page of a list: "s" uses the sheets of the first page, "w" writes them again, "n" has its own.
TEST(PageFiles, areSharedWherePagesLookAlike) {
    const struct {
        int rows, perDetail, size;
        bool xmlWeb, hasSummary, dependsOnRows;
        const char* pages;
    } cases[] = {
        {25, 1, 10, false, false, false, "ssn"},  // the last page is shorter
        {25, 1, 10, true, false, false, "sss"},   // and filled up where the browser makes it
        {25, 1, 10, true, true, false, "ssn"},   {30, 1, 10, false, false, false, "ssw"},
        {30, 1, 10, false, true, false, "ssn"},  {10, 1, 10, true, false, false, "w"},
        {4, 1, 10, true, false, false, "n"},     {25, 1, 10, true, false, true, "nnn"},
        {25, 1, 0, false, false, false, "n"},    {12, 2, 3, false, false, false, "sw"},
    };
    for (const auto& each : cases) {
        std::string pages;
        const int step = each.size > 0 ? each.size * each.perDetail : each.rows;
        for (int first = 0; first < each.rows; first += step) {
            const StyleFiles files = styleFilesFor({.rows = each.rows,
                                                    .rowsPerDetail = each.perDetail,
                                                    .pageSize = each.size,
                                                    .firstRow = first,
                                                    .xmlWeb = each.xmlWeb,
                                                    .hasSummary = each.hasSummary,
                                                    .dependsOnRows = each.dependsOnRows});
            EXPECT_TRUE(files.rewritten || !files.numbered);
            pages += files.numbered ? 'n' : files.rewritten ? 'w' : 's';
        }
        EXPECT_EQ(pages, each.pages) << each.rows << " rows, " << each.size << " a page";
    }
}

class PublishedPage : public testing::Test {
protected:
    void SetUp() override { fs::create_directories(folder_); }
    void TearDown() override { fs::remove_all(folder_); }

    PublishWish wish(PageOfSession posted = {}) const {
        const PublishPlace place = {u"/files", Text(folder_.u16string())};
        return {.prefix = u"list",
                .styleSheets = place,
                .data = place,
                .transforms = place,
                .scripts = place,
                .posted = posted,
                .generation = posted.generation + 1,
                .style = {true, true},
                .hasRows = true};
    }
    static PageOfSession write(const PublishWish& how) {
        PublishedFiles files(how);
        for (const PageFile file : {PageFile::styleSheet, PageFile::data, PageFile::rowScript}) files.put(file, "x");
        if (files.isFirst()) files.put(PageFile::controlScript, "x");
        EXPECT_FALSE(files.publish());
        return {files.session(), files.page(), how.generation};
    }
    // Numbers are told from that of the session.
    std::set<std::string> names(int session) const {
        std::set<std::string> all;
        for (const auto& each : fs::directory_iterator(folder_)) {
            std::string name = each.path().filename();
            const std::size_t digits = name.find_first_of("0123456789");
            if (digits != name.npos) {
                const int number = std::stoi(name.substr(digits));
                name.replace(digits, std::to_string(number).size(), "+" + std::to_string(number - session));
            }
            all.insert(name);
        }
        return all;
    }

    const fs::path folder_ = fs::path(testing::TempDir()) / "published";
};

TEST_F(PublishedPage, replacesTheOneBefore) {
    using Names = std::set<std::string>;
    const PageOfSession first = write(wish());
    EXPECT_GT(first.session, 0);
    EXPECT_EQ(names(first.session), (Names{"list+0.css", "list+0.xml", "list_control.js", "list_rows+0.js"}));
    const PageOfSession second = write(wish(first));
    EXPECT_EQ(second.session, first.session);
    EXPECT_EQ(names(first.session), (Names{"list+1.css", "list+1.xml", "list_control.js", "list_rows+1.js"}));

    // An old page, or one that somebody changed, gets files of its own.
    const PageOfSession other = write(wish(first));
    EXPECT_GT(std::abs(other.session - first.session), 4096);
    EXPECT_EQ(names(first.session).size(), 7u);
    PageOfSession changed = second;
    changed.generation = 99;
    EXPECT_NE(write(wish(changed)).session, second.session);
    // One from before the program started is followed.
    EXPECT_EQ(write(wish({77, 3, 5})).session, 77);
}

TEST_F(PublishedPage, keepsTheSheetsOfItsSession) {
    PublishWish how = wish();
    how.sessionSpecific = true;
    how.style = {};
    const PageOfSession first = write(how);
    how.posted = first;
    how.generation = first.generation + 1;
    how.style = {true, true};
    write(how);
    const auto all = names(first.session);
    EXPECT_TRUE(all.contains("list+0.css") && all.contains("list+1.css") && !all.contains("list+0.xml"));
}

// Others may have left some of the same name, when the report was another.
TEST_F(PublishedPage, writesTheSharedSheetsOfItsSession) {
    std::ofstream(folder_ / "list.css") << "old";
    PublishWish how = wish();
    const PageOfSession first = write(how);
    how = wish(first);
    how.style = {};
    EXPECT_TRUE(PublishedFiles(how).needsStyleFiles(PageFile::styleSheet));
    how = wish(write(how));
    how.style = {};
    EXPECT_FALSE(PublishedFiles(how).needsStyleFiles(PageFile::styleSheet));
}

TEST_F(PublishedPage, isThereWholeOrNotAtAll) {
    PublishWish how = wish();
    std::ofstream(folder_ / "no_folder") << "a file";
    how.data.publishPath = Text((folder_ / "no_folder" / "deeper").u16string());
    PublishedFiles files(how);
    for (const PageFile file : {PageFile::styleSheet, PageFile::data, PageFile::rowScript}) files.put(file, "x");
    EXPECT_EQ(files.publish(), PageFile::data);
    EXPECT_EQ(names(0), std::set<std::string>{"no_folder"});
}

TEST_F(PublishedPage, isCalledAsTheDefinitionSays) {
    PublishWish how = wish();
    how.style = {};
    how.styleSheets = {u"/css/", Text((folder_ / "report.htm").u16string())};  // a file: its name begins the others
    how.scripts = {Text(), Text((folder_ / "made").u16string())};              // a folder that is made
    PublishedFiles files(how);
    EXPECT_EQ(toUtf8(files.url(PageFile::styleSheet)), "/css/report.css");
    EXPECT_EQ(toUtf8(files.url(PageFile::secondStyleSheet)), "/css/report2.css");
    EXPECT_EQ(toUtf8(files.url(PageFile::controlScript)), "list_control.js");
    EXPECT_TRUE(files.missesPlace());
    EXPECT_TRUE(fs::is_directory(folder_ / "made"));
}

}  // namespace
