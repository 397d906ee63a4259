#include "engine/layout/paper.h"

#include "engine/layout/objects.h"
#include "platform/print/test_printer.h"
#include "report.h"

#include <gtest/gtest.h>

namespace {

// Paper of 850 by 1100 pixels (8.5 by 11 inches at 100 dots per inch), of which 800 by 1050 can be printed on. Lengths
// in the report are thousandths of an inch, so 1000 are 100 pixels.
class Paper : public testing::Test {
protected:
    Paper() : before(usePrintSystem(printers)) { setInches(report.instance(), 250); }
    ~Paper() override { usePrintSystem(before); }

    static void setInches(VX_INSTANCE& instance, int rowHeight) {
        instance.units = DisplayUnits::thousandthsOfInch;
        instance.detail.height = rowHeight;
    }
    DeviceTraits traits() { return vxCreatePrinterDC(report.instance())->device().traits(); }
    // Returns the first and the last row of each page.
    std::string pages(RowGeometry& rows) {
        std::string text;
        for (int page = 0; page < rows.pageCount(); ++page) {
            const RowGeometry::Page shown = rows.page(page);
            text += std::to_string(shown.firstRow) + "-" + std::to_string(shown.lastRow) + " ";
        }
        return text;
    }

    std::shared_ptr<TestPrinter> printers = std::make_shared<TestPrinter>();
    std::shared_ptr<PrintSystem> before;
    LaidOutReport report{0, 100};
};

TEST_F(Paper, marginsLeaveOutTheEdgeThatCannotBePrinted) {
    const struct {
        int left, right, top, bottom;
        Margins margins;
    } cases[] = {
        {0, 0, 0, 0, {0, 0, 0, 0}},
        // A margin does not include the edge of a quarter of an inch, which can't be printed on.
        {1000, 1000, 1000, 1000, {75, 75, 75, 75}},
        {100, 100, 100, 100, {0, 0, 0, 0}},         // these margins are within that edge
        {1000, -6000, 0, -9000, {75, 0, 75, 125}},  // negative numbers are the size of the printed area: 6 by 9 inches
        {5000, 5000, 1000, 0, {0, 75, 0, 0}},       // the left and right margins would leave no space
    };
    for (const auto& test : cases) {
        PrintSettings& print = report.instance().print;
        std::tie(print.marginLeft, print.marginRight) = std::tie(test.left, test.right);
        std::tie(print.marginTop, print.marginBottom) = std::tie(test.top, test.bottom);
        report.instance().zoom = 200;  // does not change the paper
        EXPECT_EQ(PrintLayout(report.instance(), traits()).rows.target.margins, test.margins) << test.left;
    }
}

TEST_F(Paper, rowsOfEqualHeightFillPagesAndMakeRoomForTheSummary) {
    const struct {
        int rowHeight, rowCount, summary;
        const char* pages;
        int lastTop;
    } cases[] = {
        // A page has 1050 pixels, and the header takes one of them.
        {2500, 6, 0, "0-3 4-5 ", 1049 + 250},
        {2500, 8, 490, "0-3 4-7 ", 1049 + 750},  // the summary fits on the page
        // The summary does not fit, and takes the last row with it to the next page.
        {2500, 8, 500, "0-3 4-6 7-7 ", 2 * 1049},
        {11000, 2, 0, "0-0 0-0 1-1 1-1 ", 2 * 1049},  // rows are higher than a page
        {10490, 2, 0, "0-0 1-1 ", 1049},
    };
    for (const auto& test : cases) {
        LaidOutReport equal(0, test.rowCount);
        setInches(equal.instance(), test.rowHeight);
        equal.instance().summary.height = test.summary;
        equal.addText(equal.instance().summary, {});
        const PrintLayout job(equal.instance(), traits());
        EXPECT_EQ(pages(geometryOf(equal.instance())), test.pages) << test.rowHeight;
        EXPECT_EQ(geometryOf(equal.instance()).lineOf(test.rowCount - 1).top, test.lastTop) << test.rowHeight;
        EXPECT_EQ(geometryOf(equal.instance()).bandsExceedPage(), test.rowHeight > 10490) << test.rowHeight;
    }
}

// The report has a single row. If the summary would be cut at the end of the page, it moves to the next page, and the
// row stays on its page.
TEST_F(Paper, summaryMovesToTheNextPageIfItWouldBeCut) {
    const struct {
        int rowHeight, summary, pages, top;
    } cases[] = {{9000, 1490, 1, 900}, {9000, 1500, 2, 1049}, {10490, 10490, 2, 1049}, {300, 10490, 2, 1049}};
    for (const auto& [rowHeight, summary, pageCount, top] : cases) {
        LaidOutReport letter(0, 1);
        setInches(letter.instance(), rowHeight);
        letter.instance().summary.height = summary;
        letter.addText(letter.instance().summary, {});
        const PrintLayout job(letter.instance(), traits());
        EXPECT_EQ(geometryOf(letter.instance()).pageCount(), pageCount) << rowHeight << " " << summary;
        EXPECT_EQ(geometryOf(letter.instance()).summary().top, top) << rowHeight << " " << summary;
    }
}

TEST_F(Paper, newspaperColumnsAreSideBySide) {
    VX_INSTANCE& instance = report.instance();
    instance.print.columns = 3;
    instance.print.columnsWidth = 3000;
    const PrintLayout job(instance, traits());
    ScrollPosition& scroll = targetOf(instance).scroll;
    for (const auto& [column, right] : {std::pair(0, 300), std::pair(1, 600), std::pair(2, 800)}) {
        scroll.column = column;
        EXPECT_EQ(vxObjectXToClient(instance, 10), column * 300 + 10);
        EXPECT_EQ(bandClip(instance, instance.detail, Pane::left).bounds(), (Rect{column * 300, 0, right, 1050}));
    }
    instance.print.columnsWidth = 0;  // the width of the paper is divided evenly
    EXPECT_EQ(vxObjectXToClient(instance, 0), 2 * 266);
}

// If all rows have the same height, their positions are computed without a layout of each row. Otherwise, the rows are
// laid out one by one. Both ways must give the same positions.
TEST_F(Paper, computedPositionsEqualThoseOfASlowLayout) {
    for (const int rowHeight : {0, 70, 2500, 10490, 10500, 31000}) {
        for (const int summary : {0, 500}) {
            VX_INSTANCE& instance = report.instance();
            setInches(instance, rowHeight);
            instance.summary.height = summary;
            report.addText(instance.summary, {});
            const PrintLayout job(instance, traits());
            std::vector<RowLine> computed;
            for (int row = 0; row < 100; ++row) computed.push_back(geometryOf(instance).lineOf(row));
            instance.rows.view->ownHeights[report.rows().rows()[50]] = rowHeight;
            geometryOf(instance).forget();
            for (int row = 0; row < 100; ++row) {
                const RowLine line = geometryOf(instance).lineOf(row);
                const RowLine& expected = computed[std::size_t(row)];
                ASSERT_EQ(line.top, expected.top) << rowHeight << " " << row;
                ASSERT_EQ(line.page, expected.page) << rowHeight << " " << row;
                ASSERT_EQ(line.pageInGroup, expected.pageInGroup) << rowHeight << " " << row;
                ASSERT_EQ(line.beginsPage, expected.beginsPage) << rowHeight << " " << row;
            }
            instance.rows.view->ownHeights.clear();
        }
    }
}

TEST_F(Paper, previewDividesRowsIntoPagesAsThePrinterDoes) {
    VX_INSTANCE& instance = report.instance();
    instance.print.preview = true;
    instance.print.marginLeft = instance.print.marginTop = 1000;
    instance.previewZoom = 50;
    RowGeometry& rows = geometryOf(instance);
    EXPECT_EQ(rows.target.page, (Size{408, 528}));  // 8.5 by 11 inches at 96 dots per inch, and a zoom of 50 %
    EXPECT_EQ(rows.target.margins, (Margins{48, 48, 12, 12}));
    EXPECT_EQ(rows.pageCount(), 3);
    EXPECT_EQ(rows.page(1).firstRow, 38);  // 38 rows of 25 pixels fit into the 974 pixels of the printer
    EXPECT_EQ(rows.lineOf(38).top, int(974 * 0.48f));
    EXPECT_EQ(rows.lineOf(99).top, int((2 * 974 + 23 * 25) * 0.48f));
    EXPECT_EQ(rows.firstRowAt(rows.lineOf(77).top), 77);

    instance.print.previewFits = true;
    vxSetupPreviewPage(instance);
    report.show(408, 528);
    EXPECT_EQ(geometryOf(instance).target.page, (Size{408, 528}));
    report.show(204, 400);
    EXPECT_EQ(geometryOf(instance).target.page, (Size{204, 264}));

    usePrintSystem(std::make_shared<NoPrinters>());
    instance.print.previewFits = false;
    instance.previewZoom = 100;
    vxSetupPreviewPage(instance);
    EXPECT_EQ(geometryOf(instance).target.page, (Size{816, 1056}));
}

TEST_F(Paper, buttonsBeyondThePaperNeedNoPage) {
    VX_INSTANCE& instance = report.instance();
    report.addText(instance.detail, {0, 0, 7000, 200});
    report.add<VX_GOB_BUTTON>(instance.header, {8500, 0, 9500, 200});
    vxComputeReportWidth(instance);
    const PrintLayout job(instance, traits());
    EXPECT_EQ(vxGetHorizontalExtent(instance).count, 1);
    instance.print.buttons = true;
    EXPECT_EQ(vxGetHorizontalExtent(instance).count, 2);
}

TEST_F(Paper, printJobDoesNotChangeTheScreen) {
    VX_INSTANCE& instance = report.instance();
    report.show(300, 200);
    const int onScreen = report.geometry().lineOf(99).top;
    {
        const PrintLayout job(instance, traits());
        EXPECT_TRUE(geometryOf(instance).hasPages());
        EXPECT_EQ(vxGetHorizontalExtent(instance).pageWidth, 800);
    }
    EXPECT_FALSE(report.geometry().hasPages());
    EXPECT_EQ(report.geometry().lineOf(99).top, onScreen);
}

}  // namespace
