// The functions for page numbers. Their results depend on the medium for which the rows are laid out.
#include "engine/data/data.h"
#include "engine/expr/eval.h"
#include "engine/layout/paper.h"
#include "engine/model/evaluation_row.h"
#include "platform/values/date_time.h"
#include "tests/expr/report.h"

#include <gtest/gtest.h>

namespace {

// Stands in for the layout, so that each case can set the facts about the medium directly.
struct Place : ExprLayoutDelegate {
    PageFacts known;
    bool isNumbered = false;

    PageFacts facts(VX_INSTANCE&) override { return known; }
    RowPlace placeOf(VX_INSTANCE&, int row) override {  // two rows on a page
        // Page 0 means that the row has no page number, so the page has to follow from its
        // position: row 4 begins at 200, which is on page 3 if pages are 100 high. With
        // isNumbered, row 4 gets page 4 / 2 + 1 = 3 whatever the page height is.
        return {.top = row * 50, .height = 50, .page = isNumbered ? row / 2 + 1 : 0, .heightInUnits = 25};
    }
};

}  // namespace

// Functions such as page() and pagecount() return other numbers for a window than for a preview or a web page.
TEST(PageFunctions, dependOnWhereThePagesAreShown) {
    TestReport report;
    Place place;
    exprState(report.instance).pages = &place;
    const auto rows = std::make_shared<RowSet>(*report.instance.table);
    // Five rows of height 50 take 250, which is three pages of 100.
    for (int row = 0; row < 5; ++row) rows->append();
    report.instance.rows.set = rows;
    report.instance.groups.clear();

    constexpr int behindTheLast = 5;  // the footer is evaluated for this row
    // The expected numbers agree with simple divisions. A layout height of 420 with pages of 100
    // gives 5 pages. Five HTML rows at 2 per page give 3 pages. A preview scrolled to 210 with a
    // content width of 100 shows page 3 across, and a report width of 250 needs 3 pages across.
    const struct {
        const char* situation;
        PageFacts facts;
        int row;            // counted from 0; there are 5 rows
        const char* pages;  // the results of page, pageabs, pagecount, pageacross and pagecountacross
        bool isNumbered = false;
        // Several columns share a sheet. Row 4 is on page 3 of the layout, which with 2 columns is
        // the first column of sheet 2. A lastPage of 4, counted from 0, means 5 pages, so there
        // are 3 sheets.
        int columns = 1;
    } cases[] = {
        {"not laid out", {}, 4, "1 1 1 1 1"},
        {"screen", {.pageHeight = 100}, 4, "3 3 3 1 1"},
        {"screen, numbered", {.pageHeight = 60}, 4, "3 3 3 1 1", true},
        {"screen, with a summary", {.pageHeight = 100, .layoutHeight = 420, .hasSummary = true}, 4, "3 3 5 1 1"},
        {"screen, outside the rows", {.pageHeight = 100}, -1, "1 1 3 1 1"},
        {"screen, behind the rows",
         {.pageHeight = 100, .layoutHeight = 420, .hasSummary = true},
         behindTheLast,
         "4 4 5 1 1"},
        {"text", {.savingText = true, .preview = true, .pageHeight = 100, .lastPage = 8}, 4, "1 1 1 1 1"},
        {"HTML",
         {.applyingHtmlAction = true, .htmlRowsPerPage = 2, .htmlFirstRow = 2, .pageHeight = 100},
         3,
         "2 2 3 1 1"},
        {"HTML on one page", {.applyingHtmlAction = true, .htmlRowsPerPage = -1}, 3, "1 1 1 1 1"},
        {"each row a page", {.rowIsPage = true, .pageHeight = 100}, 3, "4 4 5 1 1"},
        {"preview",
         {.preview = true,
          .pageHeight = 100,
          .lastPage = 2,
          .previewScroll = 210,
          .reportWidth = 250,
          .contentWidth = 100},
         3,
         "2 2 3 3 3",
         true},
        {"printer",
         {.printer = true, .pageHeight = 100, .lastPage = 2, .pageAcross = 1, .reportWidth = 200, .contentWidth = 100},
         3,
         "2 2 3 2 2",
         true},
        {"printer, newspaper columns",
         {.printer = true, .pageHeight = 100, .lastPage = 4, .reportWidth = 200, .contentWidth = 100},
         4,
         "2 2 3 1 1",
         true,
         2},
        {"printer without room", {.printer = true, .pageHeight = 0, .reportWidth = 200}, 0, "1 1 1 1 1"},
    };
    for (const auto& [situation, facts, row, pages, isNumbered, columns] : cases) {
        place.known = facts;
        place.isNumbered = isNumbered;
        report.instance.print.columns = columns;
        const EvaluationRow scope(report.instance, row);
        // The footer's row 5 does not exist in the row set, so the context gets the last row, 4,
        // while the scope keeps 5. Row -1 is passed on unchanged.
        VX_EVAL_CONTEXT context(report.instance, std::min(row, 4));
        std::string shown;
        // The order must be that of the numbers in `pages`.
        for (const char* function : {"page()", "pageabs()", "pagecount()", "pageacross()", "pagecountacross()"})
            shown +=
                (shown.empty() ? "" : " ") + toUtf8(plainText(vxEvalNumber(report.compile(function).value, context)));
        EXPECT_EQ(shown, pages) << situation;
    }
}

// During a print job, now() and today() return the time at which the job began.
TEST(PageFunctions, timeStaysTheSameDuringAPrintJob) {
    TestReport report;
    startRows(report.instance);
    startLayout(report.instance);
    const auto at = [](int hour) {
        const VX_DATETIME time = joinDateTime(*makeDate(2007, 1, 31), *makeTime(hour, 0, 0));
        setClock(&time);
    };
    const auto hour = [&](const char* expression) {
        VX_EVAL_CONTEXT context(report.instance);
        return vxEvalNumber(report.compile(expression).value, context);
    };
    at(10);
    {
        // The job begins at 10 and lasts until the end of the block. The clock moves to 11 while
        // it exists, so a result of 11 inside the block would mean that the functions read the
        // clock again.
        const PrintLayout job(report.instance, {.size = {500, 1000}, .printer = true, .sheet = {500, 1000}});
        at(11);
        EXPECT_EQ(hour("hour(now())"), 10);
        EXPECT_EQ(hour("hour(today())"), 10);
    }
    EXPECT_EQ(hour("hour(now())"), 11);
    // The clock is not part of the report, so the fixed time would otherwise stay set for later
    // tests. The checks above use EXPECT, so this line is reached even when one fails.
    setClock(nullptr);
}

TEST(PageFunctions, rowheightFollowsAutomaticHeights) {
    TestReport report;
    Place place;
    exprState(report.instance).pages = &place;
    const auto rows = std::make_shared<RowSet>(*report.instance.table);
    rows->append();
    report.instance.rows.set = rows;
    report.instance.detail.height = 30;
    // Compiled once and evaluated under both settings, so the result must follow the current
    // setting of the detail band.
    const Attr height = report.compile("rowheight()").value;
    const auto heightOf = [&](int row) {
        VX_EVAL_CONTEXT context(report.instance, row);
        return vxEvalNumber(height, context);
    };
    EXPECT_EQ(heightOf(0), 30);
    report.instance.detail.heightAutosize = true;
    // Now the height comes from the layout, and it is heightInUnits, 25, not the 50 in `height`.
    EXPECT_EQ(heightOf(0), 25);
    // The report has only row 0, so row 1 has no height.
    EXPECT_EQ(heightOf(1), nullNumber);
}
