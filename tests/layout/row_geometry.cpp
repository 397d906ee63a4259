#include "report.h"
#include "tests/given_number.h"

#include <gtest/gtest.h>

#include <random>

namespace {

// Returns top+height of each line. "|" is before a line that begins a page. The heights of the group headers above a
// line and of the trailers below it are in parentheses.
std::string lines(RowGeometry& rows) {
    std::ostringstream text;
    for (int row = 0; row < rows.rowCount(); row = rows.lineOf(row).last + 1) {
        const RowLine line = rows.lineOf(row);
        text << (row == 0 ? "" : " ") << (line.beginsPage ? "|" : "");
        if (line.above) text << "(" << line.above << ")";
        text << line.top << "+" << line.height;
        if (line.below) text << "(" << line.below << ")";
    }
    return text.str();
}

// Returns the page on which each row begins, counted from the first page of its group.
std::string pagesInGroup(RowGeometry& rows) {
    std::string text;
    for (int row = 0; row < rows.rowCount(); ++row) text += std::to_string(rows.lineOf(row).pageInGroup + 1) + " ";
    return text;
}

TEST(RowGeometry, rowsOfEqualHeightFollowEachOtherAndFillPages) {
    const struct {
        int rows, rowHeight, perLine, clientHeight, summary;
        const char* lines;
        const char* screenfuls;
        int total;
    } cases[] = {
        {0, 20, 1, 100, 0, "", "", 0},
        {3, 20, 1, 100, 0, "0+20 20+20 40+20", "1 1 1 ", 60},
        {5, 20, 1, 61, 0, "0+20 20+20 40+20 60+20 80+20", "1 1 1 2 2 ", 100},
        {5, 20, 1, 61, 10, "0+20 20+20 40+20 60+20 80+20", "1 1 1 2 2 ", 110},
        {6, 20, 1, 61, 10, "0+20 20+20 40+20 60+20 80+20 100+20", "1 1 1 2 2 3 ", 130},  // the summary doesn't fit
        {5, 20, 2, 100, 0, "0+20 20+20 40+20", "1 1 1 1 1 ", 60},
        {3, 50, 1, 20, 0, "0+50 50+50 100+50", "1 2 3 ", 150},  // each row is higher than the window
        {3, 0, 1, 100, 0, "0+0 0+0 0+0", "1 1 1 ", 0},
        {3, 20, 1, 0, 0, "0+20 20+20 40+20", "1 1 1 ", 60},  // there is no window
    };
    for (const auto& test : cases) {
        LaidOutReport report(test.rowHeight, test.rows);
        report.instance().rowsPerDetail = test.perLine;
        report.instance().summary.height = test.summary;
        report.addText(report.instance().summary, {});
        report.show(200, test.clientHeight);
        EXPECT_EQ(lines(report.geometry()), test.lines);
        EXPECT_EQ(pagesInGroup(report.geometry()), test.screenfuls) << test.lines;
        EXPECT_EQ(report.geometry().totalHeight(), test.total) << test.lines;
    }
}

// The rows Ann, Ann, Bob, Bob and Bob are grouped by name. They are 20 pixels high, group headers 30 and trailers 10.
TEST(RowGeometry, groupHeadersAreRepeatedAfterAPageBreak) {
    const struct {
        int clientHeight;
        bool newPage, restartsPages;
        const char* lines;
        const char* pages;
    } cases[] = {
        {1001, false, false, "|(30)30+20 50+20(10) (30)110+20 130+20 150+20(10)", "1 1 1 1 1 "},
        // The header of the next group and its first row need 30 + 20 pixels, but only 20 are left
        {101, false, false, "|(30)30+20 50+20(10) |(30)130+20 150+20 170+20(10)", "1 1 2 2 2 "},
        // The last row does not fit together with the trailer. On the next page, the group header is repeated above it
        {98, false, false, "|(30)30+20 50+20(10) |(30)127+20 147+20 |(30)224+20(10)", "1 1 2 2 3 "},
        {1001, true, false, "|(30)30+20 50+20(10) |(30)1030+20 1050+20 1070+20(10)", "1 1 2 2 2 "},
        {1001, true, true, "|(30)30+20 50+20(10) |(30)1030+20 1050+20 1070+20(10)", "1 1 1 1 1 "},
        {101, true, true, "|(30)30+20 50+20(10) |(30)130+20 150+20 170+20(10)", "1 1 1 1 1 "},
        {11, false, false, "|(30)30+20 |(30)90+20(10) |(30)150+20 |(30)210+20 |(30)270+20(10)", "1 4 7 10 13 "},
    };
    for (const auto& test : cases) {
        LaidOutReport report;
        report.add({"Ann", "Ann", "Bob", "Bob", "Bob"});
        VX_GROUP& group = report.addGroup("name", 30, 10);
        group.newPage = test.newPage;
        group.resetPageCount = test.restartsPages;
        report.show(200, test.clientHeight);
        EXPECT_EQ(lines(report.geometry()), test.lines) << test.clientHeight;
        EXPECT_EQ(pagesInGroup(report.geometry()), test.pages) << test.lines;
    }
}

// Rows that are changed at random. After a change, only the changed rows are laid out again. All rows must be where a
// complete layout would put them.
class RandomRows {
protected:
    explicit RandomRows(bool inGroups) {
        report.add({"Ann 1", "Ann 2", "Bob 3"});
        report.instance().detail.heightAutosize = true;
        VX_GOB_COLUMN& object = report.addColumnObject({0, 0, 60, 20});
        object.font.height = LaidOutReport::number(20);
        object.heightAutosize = true;
        if (inGroups) report.addGroup("left(name, 1)", 30, 10).resetPageCount = true;
        report.show(200, 150);
    }

    void changeSomething() {
        RowSet& rows = report.rows();
        const int count = rows.count(), row = count ? int(random() % unsigned(count)) : 0;
        switch (count == 0 ? 4 : random() % 8) {
            case 0:
                return rows.discard(RowBuffer::primary, row, 1);
            case 1:
                return rows.move(RowBuffer::primary, row, 1, RowBuffer::primary, int(random() % unsigned(count)));
            case 2:
            case 3:
            case 4:
                return rows.store(rows.insert(RowBuffer::primary, row), 1, someText());
            default:
                return rows.edit(rows.rows()[std::size_t(row)], 1, someText());
        }
    }
    Text someText() {
        const char* const words[] = {"A", "A longer text of some lines", "B", "B and words"};
        return textOf(words[random() % 4]);
    }

    LaidOutReport report{20};
    std::mt19937 random{givenNumber("ORVEX_SEED", std::mt19937::default_seed)};
};

struct Waiting {
    const char* name;
    bool inGroups = false, isPreview = false, readsOtherRows = false;
    int rowsPerLine = 1;
    bool areEqual = false;
};
struct WaitingRows : RandomRows, testing::TestWithParam<Waiting> {
    WaitingRows() : RandomRows(GetParam().inGroups) {
        VX_INSTANCE& instance = report.instance();
        instance.print.preview = GetParam().isPreview;
        instance.rowsPerDetail = GetParam().rowsPerLine;
        if (GetParam().areEqual) instance.detail.heightAutosize = false;
        if (!GetParam().readsOtherRows) return;
        for (const char* expression : {"name[1]", "name[-2]"}) {
            auto& other = report.add<VX_GOB_COMPUTE>(instance.detail, {70, 0, 110, 20});
            other.expression = report.compile(expression);
            other.heightAutosize = true;
        }
    }
};
struct ChangedRows : WaitingRows {};

TEST_P(ChangedRows, areWhereACompleteLayoutPutsThem) {
    RowGeometry& rows = report.geometry();
    for (int step = 0; step < 400; ++step) {
        const std::string before = lines(rows) + pagesInGroup(rows);
        rows.painted();
        changeSomething();
        if (step % 3 == 0) changeSomething();
        const std::string found = lines(rows) + pagesInGroup(rows);
        EXPECT_TRUE(found == before || rows.haveMoved()) << step;
        rows.forget();
        ASSERT_EQ(found, lines(rows) + pagesInGroup(rows)) << step;
    }
}
INSTANTIATE_TEST_SUITE_P(In, ChangedRows,
                         testing::Values(Waiting{"aWindow"}, Waiting{"groups", true},
                                         Waiting{"rowsThatReadOthers", false, false, true},
                                         Waiting{"groupsInLinesOfThree", true, false, false, 3}),
                         [](const auto& info) { return info.param.name; });

// Rows below the window are laid out later. If the position of such a row is needed earlier, it must be the final one.
TEST_P(WaitingRows, haveTheirFinalPositionsWhenNeeded) {
    const int count = GetParam().areEqual ? 90'000 : 9000;  // equal rows take less time
    for (int i = 0; i < count; ++i) report.rows().store(report.rows().append(), 1, someText());
    RowGeometry& rows = report.geometry();
    EXPECT_EQ(rows.firstRowAt(0), 0);
    EXPECT_FALSE(rows.isComplete());
    const int likely = rows.likelyHeight(), likelyPages = rows.likelyPageCount();
    EXPECT_NEAR(likely, rows.totalHeight(), likely / 10);
    EXPECT_NEAR(likelyPages, rows.pageCount(), likelyPages / 10);
    const int pages = rows.pageCount() + 5;

    for (int step = 0; step < 90; ++step) {
        if (step % 5 == 0) rows.forget();
        if (step % 10 == 0) {  // some rows are already laid out when others move
            rows.firstRowAt(likely / 4);
            report.rows().move(RowBuffer::primary, int(random() % 900), 5, RowBuffer::primary, int(random() % 900));
        }
        changeSomething();
        const int row = int(random() % unsigned(count + 500)), y = int(random() % unsigned(likely)),
                  number = int(random() % unsigned(pages));
        const auto answers = [&] {
            const RowGeometry::Page page = rows.page(number);
            const RowLine line = rows.lineOf(row);
            return std::vector<int>{rows.hasPage(number),
                                    rows.nearestPage(number),
                                    page.firstRow,
                                    page.lastRow,
                                    page.top,
                                    line.first,
                                    line.top,
                                    line.height,
                                    line.page,
                                    line.pageInGroup,
                                    rows.firstRowAt(y),
                                    rows.lastRowEndingAt(y)};
        };
        const auto found = answers();
        // Every tenth time, all rows are laid out anew. They must get the same positions as in `found`.
        if (step % 10 == 0) rows.forget();
        const int total = rows.totalHeight();
        ASSERT_TRUE(rows.isComplete());
        ASSERT_EQ(found, answers()) << step;
        const RowLine last = rows.lineOf(rows.rowCount() - 1);
        ASSERT_NEAR(last.bottom() + last.below, total, 2);  // both values are sums of rounded heights
    }
}
INSTANTIATE_TEST_SUITE_P(In, WaitingRows,
                         testing::Values(Waiting{"aWindow"}, Waiting{"groups", true}, Waiting{"aPreview", false, true},
                                         Waiting{"aPreviewOfGroups", true, true},
                                         Waiting{"rowsThatReadOthers", false, false, true},
                                         Waiting{"linesOfThree", false, true, false, 3},
                                         Waiting{"groupsOfEqualRows", true, false, false, 1, true},
                                         Waiting{"groupsInLinesOfThree", true, true, false, 3, true}),
                         [](const auto& info) { return info.param.name; });

}  // namespace
