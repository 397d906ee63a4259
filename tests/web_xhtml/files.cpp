// The files of web pages: which files belong to one page, which are shared, and how long they exist.
#include "engine/web/xhtml/published_files.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <set>

namespace {

namespace fs = std::filesystem;

// Pages with the same layout share their style sheets ("s"). A page needs new ones ("n") if it has fewer rows or a
// summary, or if its layout depends on the rows.
TEST(PageFiles, areSharedWherePagesLookAlike) {
    const struct {
        int rows, perDetail, size;
        bool hasSummary, dependsOnRows;
        const char* pages;
    } cases[] = {
        {25, 1, 10, false, false, "ssn"},  // the last page is shorter
        {30, 1, 10, false, false, "sss"}, {30, 1, 10, true, false, "ssn"}, {10, 1, 10, false, false, "s"},
        {4, 1, 10, false, false, "n"},    {25, 1, 10, false, true, "nnn"}, {25, 1, 0, false, false, "n"},
        {12, 2, 3, false, false, "ss"},
    };
    for (const auto& each : cases) {
        std::string pages;
        const int step = each.size > 0 ? each.size * each.perDetail : each.rows;
        for (int first = 0; first < each.rows; first += step)
            pages += hasOwnSheets({.rows = each.rows,
                                   .rowsPerDetail = each.perDetail,
                                   .pageSize = each.size,
                                   .firstRow = first,
                                   .hasSummary = each.hasSummary,
                                   .dependsOnRows = each.dependsOnRows})
                         ? 'n'
                         : 's';
        EXPECT_EQ(pages, each.pages) << each.rows << " rows, " << each.size << " a page";
    }
}

class PublishedPage : public testing::Test {
protected:
    void SetUp() override { fs::create_directories(folder_); }
    void TearDown() override { fs::remove_all(folder_); }

    PublishOptions wish(PageOfSession posted = {}) {
        const PublishPlace place = {u"/files", Text(folder_.u16string())};
        return {.prefix = u"list",
                .styleSheets = place,
                .data = place,
                .transforms = place,
                .scripts = place,
                .posted = posted,
                .generation = ++lastGeneration_,
                .hasOwnSheets = true};
    }
    static PageOfSession write(const PublishOptions& how) {
        PublishedFiles files(how);
        for (const PageFile file : {PageFile::styleSheet, PageFile::data, PageFile::rowScript, PageFile::controlScript})
            files.put(file, "x");
        EXPECT_FALSE(files.publish());
        return {files.session(), files.page(), how.generation};
    }
    // Returns the names of all files. In a name such as list_rows8_0123456789abcdef.js, the number and the random
    // characters differ in each run. So the name is returned without these characters, and with the difference between
    // the number and that of the session. In session 7, this is list_rows+1.js.
    std::set<std::string> names(int session) const {
        std::set<std::string> all;
        for (const auto& each : fs::directory_iterator(folder_)) {
            std::string name = each.path().filename();
            const std::size_t digits = name.find_first_of("0123456789");
            if (digits != name.npos) {
                const int number = std::stoi(name.substr(digits));
                EXPECT_EQ(name.find('.') - digits, std::to_string(number).size() + 17) << name;
                name.replace(digits, name.find('.') - digits, "+" + std::to_string(number - session));
            }
            all.insert(name);
        }
        return all;
    }

    const fs::path folder_ = fs::path(testing::TempDir()) / "published";
    std::uint32_t lastGeneration_ = 0;
};

TEST_F(PublishedPage, replacesThePreviousPage) {
    using Names = std::set<std::string>;
    const PageOfSession first = write(wish());
    EXPECT_GT(first.session, 0);
    EXPECT_EQ(names(first.session), (Names{"list+0.css", "list+0.xml", "list_control.js", "list_rows+0.js"}));
    const PageOfSession second = write(wish(first));
    EXPECT_EQ(second.session, first.session);
    EXPECT_EQ(names(first.session), (Names{"list+1.css", "list+1.xml", "list_control.js", "list_rows+1.js"}));

    // If the user goes back to the first page, the next page gets new files. Browsers keep files for days, and no page
    // may get the files of another page.
    const auto files = [&] { return std::distance(fs::directory_iterator(folder_), {}); };
    write(wish(first));
    EXPECT_EQ(files(), 7);
    // The browser can send a page back with a wrong `generation`. Then the files of the previous page are not removed,
    // because they could belong to another page.
    PageOfSession changed = second;
    changed.generation = 99;
    write(wish(changed));
    EXPECT_EQ(files(), 10);
    write(wish(second));
    EXPECT_EQ(files(), 10);
    // Another process has made the previous page. The new page still belongs to the same session.
    EXPECT_EQ(write(wish({77, 3, 5})).session, 77);
}

TEST_F(PublishedPage, keepsStyleSheetsDuringASession) {
    PublishOptions how = wish();
    how.sessionSpecific = true;
    how.hasOwnSheets = false;
    const PageOfSession first = write(how);
    how = wish(first);
    how.sessionSpecific = true;
    write(how);
    const auto all = names(first.session);
    EXPECT_TRUE(all.contains("list+0.css") && all.contains("list+1.css") && !all.contains("list+0.xml"));
}

// Two reports, or the same report for two users, can use the same file name. They share the file only if its content is
// the same.
TEST_F(PublishedPage, sharesOnlyEqualFiles) {
    PublishOptions how = wish();
    how.hasOwnSheets = false;
    const auto publish = [&](const char* sheet) {
        PublishedFiles files(how);
        const std::string address = toUtf8(files.put(PageFile::styleSheet, sheet));
        EXPECT_FALSE(files.publish());
        std::ifstream file(folder_ / fs::path(address.substr(0, address.find_last_of("?&"))).filename());
        EXPECT_EQ(std::string(std::istreambuf_iterator<char>(file), {}), sheet);
        return address;
    };
    const std::string first = publish("red"), other = publish("blue");
    EXPECT_TRUE(first.starts_with("/files/list.css?")) << first;
    EXPECT_NE(other, first);
    EXPECT_EQ(publish("red"), first);
    EXPECT_EQ(publish("blue"), other);

    // Browsers keep files for days. If a new file gets the name of an old file, the addresses of both must still
    // differ.
    fs::remove_all(folder_);
    fs::create_directories(folder_);
    EXPECT_TRUE(publish("green").starts_with("/files/list.css?"));
    EXPECT_NE(publish("green"), first);
    how.styleSheets.resourceBase = u"/get?file=";
    EXPECT_TRUE(publish("green").starts_with("/get?file=/list.css&"));
}

// Old files remain if a program has ended without removing them. The next program removes them.
TEST_F(PublishedPage, removesOldFiles) {
    // This folder was not searched for old files yet. Each folder is searched only once an hour.
    const fs::path folder = folder_ / "left";
    fs::create_directory(folder);
    const std::pair<const char*, bool> files[] = {{"list_rows12345_0123456789abcdef.js", true},
                                                  {"list_0123456789abcdef.css", true},
                                                  {"list.css", false},
                                                  {"list2025.css", false},
                                                  {"list_0123456789abcdef.txt", false}};
    for (const auto& [name, isOurs] : files) {
        std::ofstream(folder / name) << "old";
        fs::last_write_time(folder / name, fs::file_time_type::clock::now() - std::chrono::hours(25));
    }
    PublishOptions how = wish();
    how.data.publishPath = Text(folder.u16string());
    write(how);
    for (const auto& [name, isOurs] : files) EXPECT_EQ(fs::exists(folder / name), !isOurs) << name;
}

TEST_F(PublishedPage, leavesNoFilesIfOneCannotBeWritten) {
    PublishOptions how = wish();
    std::ofstream(folder_ / "no_folder") << "a file";
    how.data.publishPath = Text((folder_ / "no_folder" / "deeper").u16string());
    PublishedFiles files(how);
    for (const PageFile file : {PageFile::styleSheet, PageFile::data, PageFile::rowScript}) files.put(file, "x");
    EXPECT_EQ(files.publish(), PageFile::data);
    EXPECT_EQ(names(0), std::set<std::string>{"no_folder"});
}

TEST_F(PublishedPage, usesTheFileNamesInTheDefinition) {
    PublishOptions how = wish();
    how.hasOwnSheets = false;
    // If the definition names a file, the names of all style sheets begin with the name of this file.
    how.styleSheets = {u"/css/", Text((folder_ / "report.htm").u16string())};
    how.scripts = {Text(), Text((folder_ / "made").u16string())};  // a folder, which is created
    PublishedFiles files(how);
    const auto addressOf = [&](PageFile file) {
        const std::string address = toUtf8(files.put(file, "x"));
        return address.substr(0, address.find('?'));
    };
    EXPECT_EQ(addressOf(PageFile::styleSheet), "/css/report.css");
    EXPECT_EQ(addressOf(PageFile::secondStyleSheet), "/css/report2.css");
    EXPECT_EQ(addressOf(PageFile::controlScript), "file://" + (folder_ / "made" / "list_control.js").string());
    EXPECT_TRUE(fs::is_directory(folder_ / "made"));

    // Only files that the page really has need a folder and an address.
    EXPECT_EQ(toUtf8(files.missingPlace()), ".js");
    how.hasScripts = false;
    EXPECT_EQ(toUtf8(PublishedFiles(how).missingPlace()), "");
}

}  // namespace
