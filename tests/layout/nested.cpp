// The layout of nested reports: their height depends on their rows, and they can continue on the next page.
#include "engine/layout/nested.h"

#include "engine/layout/objects.h"
#include "engine/layout/paper.h"
#include "engine/layout/viewport.h"
#include "platform/print/test_printer.h"
#include "report.h"

#include <gtest/gtest.h>

namespace {

// A page has 100 pixels for the rows of the parent. Each of these rows shows a nested report, the child, 5 pixels below
// its top. The rows of the child are 20 pixels high. Above them is a header, which takes one pixel more than its height
// of 9.
class Nested : public testing::Test {
protected:
    Nested() : object(parent.add<VX_GOB_REPORT>(parent.instance().detail, {0, 5, 100, 10})) {
        parent.instance().detail.heightAutosize = object.heightAutosize = true;
        child.instance().header.height = 9;
        child.addColumnObject({0, 0, 50, 20});
    }
    void addRow(int childRows) {
        parent.add({"row"});
        const int row = parent.rows().count() - 1;
        addNestEntry(parent.instance(), object, row, child.instance());
        const EnteredChild entered(parent.instance(), object, row);
        for (int i = 0; i < childRows; ++i) entered->rows.set->append();
    }
    static DeviceTraits paper() { return {.size = {300, 101}, .printer = true, .sheet = {300, 101}}; }

    std::string rows() const {
        std::string text;
        for (int row = 0; row < parent.rows().count(); ++row) {
            const RowLine line = geometryOf(parent.instance()).lineOf(row);
            text += std::to_string(line.top) + "+" + std::to_string(line.height) + " ";
        }
        return text;
    }
    // Calls `look` for the nested report in a row of the parent. `look` gets the part of the nested report that is on
    // this page.
    template <class Look>
    std::string look(int page, int row, Look look) {
        VX_INSTANCE& instance = parent.instance();
        targetOf(instance).scroll.page = page;
        ObjectBoxes boxes(instance, instance.detail, row);
        const int top = vxBandYToClient(instance, instance.detail, geometryOf(instance).lineOf(row).top);
        const ChildInView view(instance, object, row, boxes[0].movedBy(vxObjectXToClient(instance, 0), top));
        return view ? look(*view, view.area(), vxComputeVisibleRows(*view)) : "";
    }
    // Returns the rows of the child that a page shows, with their positions on the page.
    std::string childRows(int page, int row) {
        return look(page, row, [](VX_INSTANCE& of, const Rect& area, RowsShown rows) {
            std::string text = shown(area) + ":";
            for (int each = rows.first; each <= rows.last; ++each)
                text += " " + std::to_string(each) + " at " + std::to_string(vxRowRect(of, each)->top);
            return text;
        });
    }
    std::string rowsOfChild(int page, int row) {
        return look(page, row, [](VX_INSTANCE&, const Rect&, RowsShown rows) {
            return std::to_string(rows.first) + "-" + std::to_string(rows.last) + "; ";
        });
    }

    LaidOutReport parent{10}, child{20};
    VX_GOB_REPORT& object;
};

TEST_F(Nested, nestedReportContinuesOnTheNextPage) {
    for (const int count : {2, 7, 1, 0}) addRow(count);
    const PrintLayout job(parent.instance(), paper());
    EXPECT_EQ(rows(), "0+55 100+170 300+35 335+10 ");
    EXPECT_EQ(childRows(0, 0), "0 6 100 56: 0 at 16 1 at 36");
    EXPECT_EQ(childRows(1, 1), "0 6 100 101: 0 at 16 1 at 36 2 at 56 3 at 76");
    // The header of the child is repeated above its rows on this page.
    EXPECT_EQ(childRows(2, 1), "0 1 100 71: 4 at 11 5 at 31 6 at 51");
    EXPECT_EQ(childRows(3, 1), "");
    EXPECT_EQ(childRows(3, 3), "");  // the child has no rows
}

TEST_F(Nested, nestedReportBeginsOnANewPageIfOnlyItsHeaderWouldFit) {
    addRow(5);
    object.y = LaidOutReport::number(75, Units::down);
    {
        const PrintLayout job(parent.instance(), paper());
        EXPECT_EQ(rows(), "0+230 ");
        EXPECT_EQ(childRows(0, 0), "");
        EXPECT_EQ(childRows(1, 0), "0 1 100 101: 0 at 11 1 at 31 2 at 51 3 at 71");
        EXPECT_EQ(childRows(2, 0), "0 1 100 31: 4 at 11");
    }
    object.y = LaidOutReport::number(5, Units::down);
    object.newPage = true;
    vxLayoutRows(parent.instance());
    const PrintLayout job(parent.instance(), paper());
    EXPECT_EQ(childRows(0, 0), "");
    EXPECT_EQ(childRows(1, 0), "0 1 100 101: 0 at 11 1 at 31 2 at 51 3 at 71");
}

TEST_F(Nested, nestedReportIsAsHighAsItsRows) {
    addRow(1);
    addRow(1);
    EXPECT_EQ(rows(), "0+35 35+35 ");
    {
        const EnteredChild entered(parent.instance(), object, 0);
        entered->rows.set->append();
    }
    EXPECT_EQ(rows(), "0+55 55+35 ");
    parent.show(300, 200);
    targetOf(parent.instance()).scroll.y = 30;
    EXPECT_EQ(childRows(0, 0), "0 -24 100 26: 0 at -14 1 at 6");
    targetOf(parent.instance()).scroll.y = 0;
    child.instance().detail.height = 30;
    vxLayoutRows(child.instance());
    EXPECT_EQ(rows(), "0+75 75+45 ");
    object.heightAutosize = false;
    vxLayoutRows(parent.instance());
    EXPECT_EQ(rows(), "0+10 10+10 ");
}

// The height of a row depends on its nested report, and is only computed when the row is needed. So the first page does
// not have to wait for the rows below it.
TEST_F(Nested, nestedReportsBelowTheFirstPageAreLaidOutLater) {
    for (int row = 0; row < 90; ++row) addRow(row % 7);
    PrintLayout job(parent.instance(), paper());
    EXPECT_EQ(job.rows.page(1).firstRow, 3);
    EXPECT_FALSE(job.rows.isComplete());
    const std::string found = rows();
    EXPECT_TRUE(job.rows.isComplete());
    job.rows.forget();
    job.rows.totalHeight();
    EXPECT_EQ(rows(), found);
}

// The preview breaks pages at the same rows as paper, although the zoom rounds the heights.
TEST_F(Nested, previewBreaksPagesAtTheSameRowsAsPaper) {
    const auto before = usePrintSystem(std::make_shared<TestPrinter>());
    for (const int count : {30, 70, 3}) addRow(count);
    VX_INSTANCE& instance = parent.instance();
    const auto breaks = [&] {  // the first and last row of each child on each page
        std::string text;
        for (int page = 0; page < geometryOf(instance).pageCount(); ++page) {
            for (int row = 0; row < 3; ++row) text += rowsOfChild(page, row);
            text += "| ";
        }
        return text;
    };
    std::string printed;
    {
        const PrintLayout job(instance, vxCreatePrinterDC(instance)->device().traits());
        printed = breaks();
    }
    EXPECT_EQ(printed, "0-29; | 0-50; | 51-69; 0-2; | ");
    instance.print.preview = true;
    for (const int zoom : {100, 50, 33, 170}) {
        instance.previewZoom = zoom;
        vxLayoutRows(instance);
        parent.show(2000, 4000);
        EXPECT_EQ(breaks(), printed) << zoom;
    }
    usePrintSystem(before);
}

}  // namespace
