/*
 * Checks the page numbers that expressions get in a window, on paper and in the preview. Each test
 * sets a window or paper size, evaluates the page functions for a row and compares the results.
 * The numbers follow from the row heights, the height of a page and the groups, so a change to a
 * group needs vxLayoutRows before they are read again.
 */
#include "engine/layout/paper.h"
#include "report.h"

#include <gtest/gtest.h>

namespace {

const char* const pageFunctions[] = {"page()", "pageabs()", "pagecount()", "rowheight()"};

// Returns the four results in the order of the array above, so "2 2 3 20" is page 2, absolute page
// 2, 3 pages and a row height of 20.
std::string pagesOf(const LaidOutReport& report, int row) {
    std::string text;
    for (const char* function : pageFunctions) text += report.evaluate(function, row) + " ";
    return text;
}

TEST(Pages, pageNumbersInAWindowFollowItsHeight) {
    LaidOutReport report;
    report.add({"Ann", "Ann", "Ann", "Bob", "Bob"});
    EXPECT_EQ(report.evaluate("page() + pagecount()", 0), "2");  // nothing is laid out yet
    startLayout(report.instance());
    report.show(100, 41);
    EXPECT_EQ(pagesOf(report, 2), "2 2 3 20 ");  // the window shows two rows at a time
    VX_GROUP& group = report.addGroup("name", 0, 0);
    // Bob begins a new page, so the pages hold the rows 0-1, 2 and 3-4.
    group.newPage = true;
    vxLayoutRows(report.instance());
    EXPECT_EQ(pagesOf(report, 2), "2 2 3 20 ");
    EXPECT_EQ(pagesOf(report, 4), "3 3 3 20 ");
    group.resetPageCount = true;
    vxLayoutRows(report.instance());
    EXPECT_EQ(pagesOf(report, 2), "2 2 2 20 ");
    // The count begins again with Bob: row 4 is on page 1 of 1, but its absolute page is still 3.
    EXPECT_EQ(pagesOf(report, 4), "1 3 1 20 ");
    report.show(100, 11);  // lower than a row
    EXPECT_EQ(report.evaluate("pagecount()", 0), "5");
}

TEST(Pages, pageNumbersOnPaperFollowItsSize) {
    LaidOutReport report(600, 5);
    const PrintLayout job(report.instance(), {.size = {500, 1001}, .printer = true, .sheet = {500, 1001}});
    report.instance().rightmostEdge = 1200;
    // Only one row of 600 pixels fits on a page. Across, 1200 / 500 is rounded up to 3 pages.
    EXPECT_EQ(pagesOf(report, 3), "4 4 5 600 ");
    EXPECT_EQ(report.evaluate("pagecountacross()"), "3");
    targetOf(report.instance()).scroll.pageLeft = 500;
    EXPECT_EQ(report.evaluate("pageacross()"), "2");
    report.instance().print.columns = 2;
    // Two columns hold two rows per page, so row 3 is on page 2 and five rows need 3 pages.
    EXPECT_EQ(pagesOf(report, 3), "2 2 3 600 ");
}

TEST(Pages, expressionInATallRowGetsTheNumberOfThePaintedPage) {
    LaidOutReport report(2500, 3);
    const PrintLayout job(report.instance(), {.size = {500, 1001}, .printer = true, .sheet = {500, 1001}});
    // Each row needs three pages, so row 1 covers pages 4 to 6. Until one of these is painted, the
    // row gets its first page.
    EXPECT_EQ(pagesOf(report, 1), "4 4 9 2500 ");
    // Counted from 0, so this is page 5.
    targetOf(report.instance()).scroll.page = 4;
    EXPECT_EQ(pagesOf(report, 1), "5 5 9 2500 ");
}

// The preview lays rows out as they are printed. If an expression asks for the page number during this layout, the
// layout for the screen must not change.
TEST(Pages, previewWithPageNumbersKeepsTheLayoutOfTheScreen) {
    LaidOutReport report(20, 10);
    VX_INSTANCE& instance = report.instance();
    report.addText(instance.detail, {0, 0, 50, 20}).text = report.compile("'page ' + page()");
    instance.detail.objects.back()->heightAutosize = instance.detail.heightAutosize = true;
    report.show(200, 100);
    // Must be read before the preview begins, because it is compared with the height after it.
    const int onScreen = report.geometry().totalHeight();
    instance.print.preview = true;
    vxLayoutRows(instance);
    // Asking for the page count makes the preview measure the rows, which evaluates page() in the
    // middle of the layout.
    EXPECT_GT(report.geometry().pageCount(), 0);
    instance.print.preview = false;
    EXPECT_EQ(report.geometry().totalHeight(), onScreen);
}

}  // namespace
