/*
 * Checks the way from rows and objects to pixels in the window and back. The tests set up a
 * report, lay it out and then compare rectangles, visible rows and hits with values that can be
 * computed by hand from the heights of the bands. The fixture `Viewport` shares a report of 100
 * equal rows, while the tests for hits and labels build their own. Most expected values are texts,
 * in which "-" means that there is no rectangle or that nothing was hit.
 */
#include "engine/layout/viewport.h"

#include "engine/layout/hit_test.h"
#include "engine/layout/labels.h"
#include "engine/layout/objects.h"
#include "report.h"

#include <gtest/gtest.h>

namespace {

std::string shown(const std::optional<Rect>& box) { return box ? shown(*box) : "-"; }
std::string shown(const RowsShown& rows) { return std::to_string(rows.first) + "-" + std::to_string(rows.last); }

// A window of 200 by 101 pixels. It shows a header of 20 pixels with a pixel below it, three rows of 20, a part of the
// next row, and a footer of 10.
class Viewport : public testing::Test {
protected:
    Viewport() {
        VX_INSTANCE& instance = report.instance();
        instance.header.height = 20;
        instance.footer.height = 10;
        report.show(200, 101);
    }
    // This is a reference to the scroll position of the report itself, so an assignment to it
    // scrolls the window without a new layout.
    ScrollPosition& scroll() { return targetOf(report.instance()).scroll; }

    LaidOutReport report{20, 100};
    VX_INSTANCE& instance = report.instance();
};

TEST_F(Viewport, rowsThatFitIntoTheWindowAreShown) {
    // When scrolled by 30, row 4 begins at 21 + 80 - 30 = 71 and ends at 91, but the part of the
    // footer begins at 90. So row 3 is the last one that fits. A window that is too low for a
    // whole row still shows one, and scrolling beyond the end leaves the last row.
    const struct {
        int scrolled, clientHeight;
        const char* rows;
        const char* rectOfNext;  // the rectangle of the row after the last one that fits
    } cases[] = {
        {0, 101, "0-2", "0 81 200 101"}, {30, 101, "1-3", "0 71 200 91"}, {1940, 101, "97-99", "-"},
        {5000, 101, "99-99", "-"},       {0, 40, "0-0", "0 41 200 61"},   {0, 0, "0-0", "0 41 200 61"},
        {0, 100000, "0-99", "-"},
    };
    for (const auto& test : cases) {
        report.show(200, test.clientHeight);
        scroll().y = test.scrolled;
        const RowsShown rows = vxComputeVisibleRows(instance);
        EXPECT_EQ(shown(rows), test.rows) << test.scrolled;
        // The row after the last one that fits has a rectangle even if it begins below the window,
        // as with a height of 40. The row after that has none.
        EXPECT_EQ(shown(vxRowRect(instance, rows.last + 1)), test.rectOfNext) << test.scrolled;
        EXPECT_EQ(vxRowRect(instance, rows.last + 2), std::nullopt);
    }
}

TEST_F(Viewport, itemsAreInBothPanesOfASplitWindow) {
    const VX_GOB_COLUMN& column = report.addColumnObject({10, 2, 60, 18});
    scroll() = {.y = 20, .split = 100, .left = 5, .right = 8};
    // Row 1 begins at 21 because the window is scrolled by one row, and the object is 2 pixels
    // lower. The left pane moves it from 10 to 10 - 5 = 5. In the right pane, the content begins
    // at 105, so the object is at 105 + 10 - 8 = 107.
    EXPECT_EQ(shown(vxItemRect(instance, 1, column, Pane::left)), "5 23 55 39");
    EXPECT_EQ(shown(vxItemRect(instance, 1, column, Pane::right)), "107 23 157 39");
    // Row 0 is scrolled out of the window.
    EXPECT_EQ(shown(vxItemRect(instance, 0, column, Pane::left)), "-");
    EXPECT_EQ(bandClip(instance, instance.detail, Pane::left).bounds(), (Rect{0, 20, 100, 91}));
    EXPECT_EQ(bandClip(instance, instance.footer, Pane::right).bounds(), (Rect{104, 90, 200, 101}));
}

TEST_F(Viewport, objectsInFrontCoverPartOfTheEditedField) {
    report.addColumnObject({10, 0, 110, 20});
    instance.foreground = std::make_unique<VX_BAND>();
    VX_GOB_TEXT& cover = report.addText(*instance.foreground, {});
    // The field covers 10 to 110 across and 21 to 41 down. A cover that begins inside it cuts off
    // everything to the right, even if a wider part stays free there: with a cover from 30 to 60,
    // the part from 10 to 30 is left. A cover that begins further left cuts off the left part. The
    // height of the field never shrinks, although some covers are only 5 pixels high.
    const struct {
        Rect cover;
        const char* edit;
    } cases[] = {
        {{150, 0, 190, 100}, "10 21 110 41"}, {{80, 30, 190, 35}, "10 21 80 41"},
        {{0, 30, 40, 35}, "40 21 110 41"},    {{0, 0, 200, 100}, "-"},
        {{30, 60, 40, 70}, "10 21 110 41"},   {{30, 21, 60, 41}, "10 21 30 41"},
    };
    for (const auto& [box, edit] : cases) {
        cover.x = LaidOutReport::number(box.left, Units::across);
        cover.y = LaidOutReport::number(box.top, Units::down);
        cover.width = LaidOutReport::number(box.width(), Units::across);
        cover.height = LaidOutReport::number(box.height(), Units::down);
        EXPECT_EQ(shown(vxItemEditRect(instance, {0, 0}, Pane::left, true)), edit) << shown(box);
    }
    cover.visible = LaidOutReport::number(0);
    EXPECT_EQ(shown(vxItemEditRect(instance, {0, 0}, Pane::left, true)), "10 21 110 41");
    // Row 50 is far below the window, so there is nothing to edit in.
    EXPECT_EQ(vxItemEditRect(instance, {50, 0}, Pane::left, true), std::nullopt);
}

// Returns what is at a point: the band, the row, the distance from the top of the band, and the name of the object.
std::string hit(VX_INSTANCE& instance, Point point) {
    // The kind of a band is the index into this array, so the names must stay in the order of the
    // kinds.
    static constexpr const char* bands[] = {"background", "header",  "group header", "detail",
                                            "trailer",    "summary", "footer",       "foreground"};
    const Hit found = vxHitTest(instance, point);
    if (!found.band) return "-";
    std::string text = std::string(bands[int(kindOf(instance, *found.band))]) + " " + std::to_string(found.row) + " " +
                       std::to_string(found.yInBand);
    return found.object ? text + " " + toUtf8(found.object->name) : text;
}

TEST(HitTest, findsBandsRowsAndObjects) {
    LaidOutReport report;
    report.add({"Ann", "Ann", "Bob"});
    VX_INSTANCE& instance = report.instance();
    instance.header.height = 20;
    instance.footer.height = 10;
    instance.summary.height = 15;
    report.addText(instance.summary, {0, 0, 50, 15}).name = u"total";
    report.addGroup("name", 10, 5);
    report.addColumnObject({10, 0, 60, 20}).name = u"under";
    // This object overlaps the previous one from 50 to 60. The one added later is in front and
    // gets the hit at 55.
    report.addColumnObject({50, 0, 90, 20}).name = u"over";
    VX_GOB_COLUMN& hidden = report.addColumnObject({100, 0, 190, 20});
    // `getrow()` counts from 1, so this object is visible only in the row with index 1. At 150
    // across, row 0 therefore has no object, but row 1 has one.
    hidden.visible = report.whole("1\tif(getrow() = 2, 1, 0)");
    hidden.name = u"second";
    report.addText(instance.header, {0, 0, 190, 20}).name = u"title";
    report.show(200, 300);
    // The parts begin at these heights: group header 21, two rows 31, trailer 71, group header 76, row 86, trailer 106,
    // summary 111, empty space 126, footer 290
    const struct {
        Point point;
        const char* hit;
        int rowFromPoint;
    } cases[] = {
        {{5, 5}, "header 0 5 title", 0},
        {{5, 20}, "header 0 20", 0},  // the edge of a header belongs to it
        {{5, 21}, "group header 0 0", 0},
        {{55, 31}, "detail 0 0 over", 0},
        {{20, 70}, "detail 1 19 under", 1},
        {{150, 40}, "detail 0 9", 0},
        {{150, 60}, "detail 1 9 second", 1},
        {{5, 72}, "trailer 1 1", 1},
        {{5, 80}, "group header 2 4", 2},
        {{95, 90}, "detail 2 4", 2},
        {{5, 112}, "summary 2 1 total", 2},
        {{5, 200}, "-", 2},
        {{5, 295}, "footer 2 5", 2},
        {{5, 301}, "-", 2},
        {{-1, 40}, "-", 0},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(hit(instance, test.point), test.hit);
        // A row is found even where there is no band: the last row for the empty space and for
        // points below the window, and the row at the same height for a point to the left. The
        // header gives the first row and the footer the last one.
        EXPECT_EQ(vxRowFromPoint(instance, test.point), test.rowFromPoint) << test.hit;
    }
}

TEST(HitTest, clicksCloseToAThinLineHitTheLine) {
    LaidOutReport report(200, 1);
    auto& line = report.add<VX_GOB_LINE>(report.instance().detail);
    line.name = u"line";
    report.show(300, 300);
    // The horizontal line is hit from 95 to 104 and missed at 94 and 105. The ends may be given in
    // either order. For a sloping line, the distance to the line itself counts and not its
    // bounding box: {30, 90} lies within the box of the line from {10, 9} to {110, 109}, but the
    // line passes 30 across at 29. A point beyond an end misses, even if it is in the same
    // direction.
    const struct {
        Rect ends;
        Point point;
        bool hit;
    } cases[] = {
        {{10, 99, 110, 99}, {50, 95}, true},  {{10, 99, 110, 99}, {50, 94}, false},
        {{10, 99, 110, 99}, {50, 104}, true}, {{10, 99, 110, 99}, {50, 105}, false},
        {{110, 109, 10, 9}, {60, 60}, true},  {{10, 9, 110, 109}, {30, 90}, false},
        {{10, 109, 110, 9}, {30, 90}, true},  {{10, 109, 110, 9}, {90, 90}, false},
        {{50, 10, 50, 90}, {47, 50}, true},   {{50, 10, 50, 90}, {50, 120}, false},
    };
    for (const auto& [ends, point, expected] : cases) {
        line.x1 = LaidOutReport::number(ends.left, Units::across);
        line.y1 = LaidOutReport::number(ends.top, Units::down);
        line.x2 = LaidOutReport::number(ends.right, Units::across);
        line.y2 = LaidOutReport::number(ends.bottom, Units::down);
        EXPECT_EQ(vxHitTest(report.instance(), point).object != nullptr, expected) << shown(ends) << " " << point.x;
    }
}

TEST_F(Viewport, findsTheItemUnderAPoint) {
    instance.rowsPerDetail = 2;
    report.addColumnObject({0, 0, 50, 20}).tabSequence = 20;
    VX_GOB_COLUMN& second = report.addColumnObject({60, 0, 110, 20});
    second.tabSequence = 10;
    // This object shows the second row of each line of two rows.
    second.rowInDetail = 2;
    VX_GOB_COLUMN& fixed = report.addColumnObject({120, 0, 190, 20});
    fixed.protect = LaidOutReport::number(1);
    fixed.tabSequence = 30;
    report.addColumnObject({0, 0, 5, 20}).tabSequence = VX_GOB_COLUMN::noTabStop;

    // The protected field counts as a stop, but the object with `noTabStop` doesn't.
    EXPECT_EQ(tabOrder(instance).stops, 3);
    const int before = instance.evaluationRow();
    // The second line of rows begins at 41, and its first row is 2. An item consists of that row
    // and the position in the tab order, not the order in which the objects were added: the object
    // with sequence 10 is 0 and the one with 20 is 1.
    EXPECT_EQ(vxItemAtPoint(instance, {30, 45}, {}), (Item{2, 1}));
    EXPECT_EQ(vxItemAtPoint(instance, {70, 45}, {}), (Item{2, 0}));
    EXPECT_EQ(instance.evaluationRow(), before);
    // The object shows the second row of the line that begins with row 2, which is row 3.
    EXPECT_EQ(vxNupToRowColumn(instance, {2, 0}), (RowColumn{3, 1}));
    EXPECT_EQ(vxRowColumnToNup(instance, {3, 1}), (Item{2, 0}));
    EXPECT_EQ(vxItemAtPoint(instance, {2, 45}, {}), std::nullopt);    // the object in front is not a tab stop
    EXPECT_EQ(vxItemAtPoint(instance, {130, 45}, {}), std::nullopt);  // protected
    // A protected field is found only if the last argument is that item itself.
    EXPECT_EQ(vxItemAtPoint(instance, {130, 45}, {2, 2}), (Item{2, 2}));
    EXPECT_EQ(vxRowAtPoint(instance, {70, 45}).row, 3);
}

TEST(Labels, objectsAreClippedToTheirLabel) {
    LaidOutReport report(0, 8);
    VX_INSTANCE& instance = report.instance();
    instance.processing = Processing::label;
    instance.label = {.width = 80, .height = 30, .rows = 3, .rowsSpacing = 10, .columns = 2, .columnsSpacing = 10};
    vxSetupLabelLayout(instance);
    report.addText(instance.detail, {60, 5, 120, 15});
    report.addText(instance.detail, {95, 5, 120, 15});

    // One detail band holds all 3 * 2 labels, and its height is 3 * (30 + 10) = 120.
    EXPECT_EQ(instance.rowsPerDetail, 6);
    EXPECT_EQ(instance.detail.height, 120);
    // Labels are counted across first, so label 3 is in the second row and second column, at 80 +
    // 10 = 90 and 30 + 10 = 40. Label 6 begins the next band and is at its origin again.
    EXPECT_EQ(shown(labelCell(instance, 3)), "90 40 170 70");
    EXPECT_EQ(shown(labelCell(instance, 6)), "0 0 80 30");
    ObjectBoxes boxes(instance, instance.detail, 3);
    // The object would reach from 90 + 60 = 150 to 210, but is cut off at 171, one pixel beyond
    // the edge of the label. The other object begins at 90 + 95 = 185 and is outside completely.
    EXPECT_EQ(shown(boxes[0]), "150 45 171 55");
    EXPECT_TRUE(boxes.isVisible(0));
    EXPECT_FALSE(boxes.isVisible(1));  // no part of it is within the label
    // There are only 8 rows, so row 8 is an empty label.
    boxes.moveTo(8);
    EXPECT_FALSE(boxes.isVisible(0));

    // Labels are now counted down first. Label 4 is in the second column, after the three of the
    // first, and in its second row.
    instance.label.topDown = true;
    EXPECT_EQ(shown(labelCell(instance, 4)), "90 40 170 70");
    EXPECT_EQ(vxRowFromPoint(instance, {100, 45}), 4);
    EXPECT_EQ(vxRowFromPoint(instance, {85, 45}), -1);  // the point is between two labels

    instance.label.columns = 0;
    vxSetupLabelLayout(instance);
    // Row 0 exists, so only the lack of columns hides the object.
    boxes.moveTo(0);
    EXPECT_FALSE(boxes.isVisible(0));
}

}  // namespace
