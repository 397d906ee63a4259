/*
 * Checks how the sizes and places of objects follow from their contents, and how stored attributes
 * become colors, fonts and pens. The fixture holds a small report whose rows have a short, a long,
 * a null and an empty text. Most of its tests change the definition, call vxLayoutRows and then
 * read row heights or object boxes. Heights are measured when they are asked for and then kept
 * with the row, so reading them is also what starts the measuring. The other tests build their own
 * reports for bounds, extreme zooms and looks.
 */
#include "engine/layout/objects.h"
#include "engine/items/delegates.h"

#include "engine/items/state.h"
#include "engine/layout/autosize.h"
#include "engine/layout/looks.h"
#include "engine/layout/paper.h"
#include "report.h"

#include <gtest/gtest.h>

namespace {

// A band 40 pixels high with two columns, `name` and below it `number`. Both are 50 pixels wide. The lines of their
// font are 20 pixels high.
class ContentSized : public testing::Test {
protected:
    // Both columns are created in the initializer list, so addColumn may use only `report`, which
    // is ready by then.
    ContentSized() : name(addColumn({0, 0, 50, 20}, 1)), number(addColumn({0, 20, 50, 35}, 2)) {
        report.add({"one 1", "a_text_that_needs_more 2", "- 3", "_ 4"});
        // Rows are stored by ids, which begin at 1, while the layout counts rows from 0. So id 2
        // is the row that the tests measure as row 1.
        report.rows().store(2, 1, textOf("words in some lines"));
        name.heightAutosize = true;
        // Without a tab stop, nobody can type into the field, so it may shrink to nothing if it is
        // empty.
        name.tabSequence = VX_GOB_COLUMN::noTabStop;
        report.show(200, 200);
    }
    VX_GOB_COLUMN& addColumn(Rect box, int column) {
        VX_GOB_COLUMN& object = report.addColumnObject(box, column);
        object.font.height = LaidOutReport::number(20);
        return object;
    }
    std::string boxesOf(int row) {
        ObjectBoxes boxes(instance, instance.detail, row);
        std::string text;
        for (std::size_t i = 0; i < instance.detail.objects.size(); ++i) text += shown(boxes[i]) + "; ";
        return text;
    }
    // Asks for each row in turn, so all heights that are not known yet are measured here. Some
    // tests call it only for this effect.
    std::string heights() {
        std::string text;
        for (int row = 0; row < report.rows().count(); ++row)
            text += std::to_string(report.geometry().lineOf(row).height) + " ";
        return text;
    }

    // Members are initialized in this order. `report` must come first, because `instance` refers
    // into it and the two columns are added to it.
    LaidOutReport report{40};
    VX_INSTANCE& instance = report.instance();
    VX_GOB_COLUMN &name, &number;
};

TEST_F(ContentSized, fieldsAndRowsAreAsHighAsTheirTexts) {
    EXPECT_EQ(vxMeasureAutoHeight(instance, name, 0), 20);
    const int lines = vxMeasureAutoHeight(instance, name, 1) / 20;
    EXPECT_GE(lines, 3);
    EXPECT_EQ(vxMeasureAutoHeight(instance, name, 2), 0);     // null
    EXPECT_EQ(vxMeasureAutoHeight(instance, name, 3), 0);     // empty
    EXPECT_EQ(vxMeasureAutoHeight(instance, number, 1), 15);  // fixed
    name.height = LaidOutReport::number(33, Units::down);
    name.tabSequence = 10;
    // Users can type into the empty field, so it keeps its height.
    EXPECT_EQ(vxMeasureAutoHeight(instance, name, 3), 33);
    // Nobody can type into a preview, so the tab stop no longer keeps the 33 pixels.
    instance.print.preview = true;
    EXPECT_EQ(vxMeasureAutoHeight(instance, name, 3), 0);
    instance.print.preview = false;
    name.height = LaidOutReport::number(20, Units::down);

    EXPECT_EQ(heights(), "40 40 40 40 ");
    instance.detail.heightAutosize = true;
    vxLayoutRows(instance);
    const std::string high = std::to_string(lines * 20 + 5);  // the band leaves 5 pixels below its lowest object
    // Only the long text makes its row higher. In rows 2 and 3 `name` has no height, but `number`
    // still ends at 35, and 35 + 5 is 40.
    EXPECT_EQ(heights(), "40 " + high + " 40 40 ");
    EXPECT_EQ(report.geometry().lineOf(3).top, 80 + lines * 20 + 5);
}

TEST_F(ContentSized, onlyChangedRowsAreMeasuredAgain) {
    instance.detail.heightAutosize = true;
    vxLayoutRows(instance);
    const std::string before = heights();
    int measured = 0;
    // The layout asks this function about each text that it measures, because the text could come from a list of
    // choices. So the calls can be counted here.
    struct Texts : ItemsEditDelegate {
        explicit Texts(int& ofCount) : count(ofCount) {}
        VX_INSTANCE* reportOf(VX_INSTANCE&, const VX_GOB_COLUMN&) override {
            ++count;
            // Without another report, the stored text itself is measured, so the heights must
            // equal those found before.
            return nullptr;
        }
        int& count;
    } texts(measured);
    name.edit = DropDownOrvex::assumed();
    itemsState(instance).reports = &texts;
    vxLayoutRows(instance);
    EXPECT_EQ(heights(), before);
    EXPECT_EQ(measured, 4);

    measured = 0;
    // The id 3 is row 2, whose text was null. Only this row loses its height and is measured
    // again.
    report.rows().edit(3, 1, textOf("now there are some lines here"));
    EXPECT_GT(report.geometry().lineOf(2).height, 40);
    EXPECT_EQ(measured, 1);
    report.rows().move(RowBuffer::primary, 2, 1, RowBuffer::primary, 0);
    EXPECT_GT(report.geometry().lineOf(0).height, 40);
    EXPECT_EQ(measured, 1);  // the measured height stays with the row
    report.add({"new 5"});
    EXPECT_EQ(report.geometry().lineOf(4).height, 40);
    EXPECT_EQ(measured, 2);

    // If the height depends on other rows, a change in one row means that all rows are measured again.
    measured = 0;
    // The position of `number` now comes from an expression that asks for the row number.
    number.y = report.whole("20\tgetrow()", Units::down);
    vxLayoutRows(instance);
    // Measures all five rows, so that the edit below has known heights to discard.
    heights();
    // Changes only `number`, whose own height is fixed. Still, the five rows are measured a second
    // time, which makes 10.
    report.rows().edit(1, 2, 7.0);
    heights();
    EXPECT_EQ(measured, 10);
}

TEST_F(ContentSized, objectsSlideUpIfThoseAboveAreEmpty) {
    number.slideUp = SlideUp::allAbove;
    vxLayoutRows(instance);
    EXPECT_EQ(boxesOf(0), "0 0 50 20; 0 20 50 35; ");
    // `name` is null here and has no height, so `number` moves from 20 to 0 and keeps its 15
    // pixels.
    EXPECT_EQ(boxesOf(2), "0 0 50 0; 0 0 50 15; ");  // the object above it is empty
    // An object stays where it is if the empty object is not directly above it, or if the empty object is hidden.
    number.slideUp = SlideUp::directlyAbove;
    // `name` ends at 50 and `number` now begins there, so neither is above the other.
    number.x = LaidOutReport::number(50, Units::across);
    vxLayoutRows(instance);
    EXPECT_EQ(boxesOf(2), "0 0 50 0; 50 20 100 35; ");
    number.slideUp = SlideUp::allAbove;
    name.visible = LaidOutReport::number(0);
    vxLayoutRows(instance);
    EXPECT_EQ(boxesOf(2), "0 0 50 0; 50 20 100 35; ");
}

TEST_F(ContentSized, objectsSlideLeftIfTextsAreShort) {
    number.x = LaidOutReport::number(60, Units::across);
    number.y = LaidOutReport::number(0, Units::down);
    number.slideLeft = true;
    VX_GOB_COLUMN& third = addColumn({120, 0, 170, 15}, 2);
    third.slideLeft = true;
    vxLayoutRows(instance);
    const int width = vxGetObjectAutoWidth(instance, name, 0), digit = vxGetObjectAutoWidth(instance, number, 0);
    ASSERT_LT(width, 50);
    ObjectBoxes boxes(instance, instance.detail, 0);
    // The gap of 10 pixels between the objects is kept. If the text were 30 pixels wide, `number`
    // would move from 60 to 40. The third object follows both: it moves by the space that each of
    // the two texts leaves free.
    EXPECT_EQ(boxes[1].left, width + 10);
    EXPECT_EQ(boxes[2].left, width + 10 + digit + 10);
    boxes.moveTo(1);  // the text is wider than its object, but nothing moves to the right
    EXPECT_EQ(boxes[1].left, 60);
    // A short text leaves space at its right only if it is aligned to the left. The same boxes are
    // used again without a new layout, so moveTo must compute the places from the current
    // definition.
    name.alignment = LaidOutReport::number(1);
    boxes.moveTo(0);
    EXPECT_EQ(boxes[1].left, 60);
}

// While heights are measured, a function of the program can change the definition.
TEST_F(ContentSized, definitionMayChangeWhileHeightsAreMeasured) {
    // Changes the band and starts a new layout from inside the third measurement, when some rows
    // already have heights from the old definition. These must not survive.
    struct Changing : ItemsEditDelegate {
        VX_INSTANCE* reportOf(VX_INSTANCE& report, const VX_GOB_COLUMN&) override {
            if (++asked == 3) {
                report.detail.height = 70;
                vxLayoutRows(report);
            }
            return nullptr;
        }
        int asked = 0;
    } changing;
    // With a null text, `number` would slide up and its row would be lower. The same short text in
    // each row makes all heights equal.
    for (const RowId row : report.rows().rows()) report.rows().store(row, 1, Text(u"text"));
    name.edit = DropDownOrvex::assumed();
    itemsState(instance).reports = &changing;
    instance.detail.heightAutosize = true;
    number.slideUp = SlideUp::allAbove;
    vxLayoutRows(instance);
    report.geometry().totalHeight();
    // The band of 70 leaves 35 pixels below `number`, which ends at 35. So each row has 35 + 35 =
    // 70 pixels, also those measured before the change.
    EXPECT_EQ(heights(), "70 70 70 70 ");
}

// A wrong definition can contain objects that slide towards each other.
TEST_F(ContentSized, objectsMaySlideTowardsEachOther) {
    // Both objects begin at the same point without any size, so each could count as being above or
    // beside the other. The layout must still come to an end.
    for (VX_GOB* object : {static_cast<VX_GOB*>(&name), static_cast<VX_GOB*>(&number)}) {
        object->slideUp = SlideUp::allAbove;
        object->slideLeft = object->heightAutosize = true;
        object->x = object->y = object->width = object->height = LaidOutReport::number(0);
    }
    vxLayoutRows(instance);
    EXPECT_EQ(boxesOf(2), "0 20 0 20; 0 0 0 20; ");
}

TEST(Objects, boundsIncludeTheThicknessOfLinesAndBorders) {
    LaidOutReport report(40, 1);
    VX_INSTANCE& instance = report.instance();
    auto& line = report.add<VX_GOB_LINE>(instance.detail);
    // The ends are given in opposite directions, so the bounds must sort them. The thickness of
    // the line adds the pixel from 30 to 31.
    line.x1 = line.y2 = LaidOutReport::number(30);
    line.x2 = line.y1 = LaidOutReport::number(10);
    EXPECT_EQ(shown(vxGetObjectRect(instance, line)), "10 10 31 31");
    auto& graph = report.addText(instance.detail, {5, 5, 10, 10});
    graph.sizeToDisplay = true;
    report.show(300, 200);
    EXPECT_EQ(shown(vxGetObjectRect(instance, graph)), "0 0 300 200");
    report.addText(instance.footer, {5, 5, 100, 10});
    report.addText(instance.footer, {5, 5, 400, 10}).visible = LaidOutReport::number(0);
    vxComputeReportWidth(instance);
    // Neither the hidden text, which ends at 400, nor the object that fills the window of 300
    // pixels makes the report wider.
    EXPECT_EQ(instance.rightmostEdge, 100);

    // The index is the number of the border. Border 1 adds one pixel at the left and top, and four
    // at the right and bottom.
    const char* const outset[] = {"10 10 20 20", "9 9 24 24", "9 9 21 21", "6 6 24 24", "10 10 20 21",
                                  "8 8 22 22",   "8 8 22 22", "8 8 22 22", "8 8 22 22", "10 10 20 20"};
    for (int border = 0; border < 10; ++border)
        EXPECT_EQ(shown(vxOutsetRectByBorder(instance, border, {10, 10, 20, 20})), outset[border]) << border;
    instance.zoom = 10;
    // At 10 %, four pixels would be less than one, but a border keeps at least one pixel.
    EXPECT_EQ(shown(vxOutsetRectByBorder(instance, 1, {10, 10, 20, 20})), "9 9 21 21");
}

TEST(Objects, rowsAreFoundAtExtremeZooms) {
    LaidOutReport report(20, 1000);
    VX_INSTANCE& instance = report.instance();
    report.addText(instance.detail, {10, 2, 60, 18}, "text").heightAutosize = true;
    instance.detail.heightAutosize = true;
    for (const int zoom : {1, 1000}) {
        instance.zoom = zoom;
        vxLayoutRows(instance);
        report.show(300, 200);
        const int height = report.geometry().lineOf(0).height;
        EXPECT_EQ(height, zoom == 1 ? 2 : 200);  // the text and the edge below it are each at least one pixel high
        // Heights are rounded before they are added, so positions are exact multiples even at 1 %.
        // A position at the edge of two rows belongs to the lower one.
        EXPECT_EQ(report.geometry().lineOf(999).top, 999 * height);
        EXPECT_EQ(report.geometry().firstRowAt(500 * height), 500);
    }
}

TEST(Looks, attributesBecomeColorsFontsAndPens) {
    // The high bits tell how to read the rest. With 0x08000000, the low bits are an index and not
    // a color, and the index 500 gives white.
    const std::pair<std::uint32_t, Color> colors[] = {
        {0x123456, 0x123456},
        {0x40000000, systemColor(colorWindow)},
        {0x20000000, systemColor(colorWindow)},
        {0x08000000 | colorButtonShadow, systemColor(colorButtonShadow)},
        {0x08000000 | 128, 0xFF0000},
        {0x08000000 | 500, white},
    };
    for (const auto& [stored, color] : colors) EXPECT_EQ(vxColorToRGB(stored), color) << std::hex << stored;

    LaidOutReport report;
    VX_INSTANCE& instance = report.instance();
    VX_FONT_ATTRS font;
    font.height = LaidOutReport::number(-10);
    // Negative heights are points: 10 points at 96 dots per inch are 13.3 pixels, and 20 at a zoom
    // of 150 %.
    EXPECT_DOUBLE_EQ(vxMakeLogFont(instance, font).height, -10 * 96 / 72.0);
    instance.zoom = 150;
    EXPECT_DOUBLE_EQ(vxMakeLogFont(instance, font).height, -20);
    const VX_PEN_ATTRS pen{LaidOutReport::number(2), LaidOutReport::number(0), LaidOutReport::number(0xFF)};
    // A width of 0 still gives a line of one pixel.
    EXPECT_EQ(penOf(instance, pen), (Pen{PenStyle::dot, 1, 0xFF}));
    EXPECT_EQ(brushOf(instance, {LaidOutReport::number(7), {}}).style, BrushStyle::none);
    {
        const PrintLayout job(instance, {.size = {1000, 1000}, .dotsPerInchAcross = 600, .dotsPerInchDown = 600});
        // The zoom also applies on paper: 10 * 600 / 72 * 1.5 = 125. The pen ignores it: 2 * 600 /
        // 96 is 12.5, cut to 12.
        EXPECT_DOUBLE_EQ(vxMakeLogFont(instance, font).height, -125);
        EXPECT_EQ(penOf(instance, {{}, LaidOutReport::number(2), {}}).width, 12);
    }
    const FontHandle prepared = fontOf(instance, font);
    const Size line = vxGetTextExtentMultiline(*prepared, u"abcd", false);
    // The size is that of the widest line and the sum of the line heights. CR and LF together are
    // one break.
    EXPECT_EQ(vxGetTextExtentMultiline(*prepared, u"ab\r\nabcd", false), (Size{line.width, 2 * line.height}));
    // With `true`, a single & takes no space and && counts as one character.
    EXPECT_EQ(vxGetTextExtentMultiline(*prepared, u"&ab&&cd", true),
              vxGetTextExtentMultiline(*prepared, u"ab&cd", false));
}

}  // namespace
