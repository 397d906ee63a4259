/*
 * Checks where the engine puts the parts of an item: the mark and text of check boxes and radio
 * buttons, the button of a drop-down list, and the list itself. Each test gives one column an edit
 * style, asks for the parts inside a fixed rectangle and compares the pixels. The column is
 * changed in place between the checks, so a setting stays until it is set again.
 */
#include "engine/layout/item_parts.h"

#include "report.h"

#include <gtest/gtest.h>

namespace {

// Leaves out the top and bottom of the text, so the expected strings say nothing about them.
std::string shown(const MarkedText& parts) {
    return shown(parts.mark) + " | " + std::to_string(parts.text.left) + " " + std::to_string(parts.text.right);
}

// Check boxes are 13 pixels wide. With the space between box and text, they take one and a half times as much: 19
// pixels.
TEST(ItemParts, checkBoxIsBesideItsText) {
    LaidOutReport report(20, 1);
    VX_GOB_COLUMN& column = report.addColumnObject({});
    const Rect item = {10, 0, 110, 20};
    // Alignment 2 centers the box if there is no text: (100 - 13) / 2 is 43, and 10 + 43 = 53.
    const struct {
        const char* text;
        bool leftText;
        int alignment;
        const char* parts;
        bool rightToLeft = false;
    } cases[] = {
        {"paid", false, 0, "10 0 23 13 | 29 110"},      {"paid", true, 0, "97 0 110 13 | 10 110"},
        {"", false, 2, "53 0 66 13 | 29 110"},          {"", false, 0, "10 0 23 13 | 29 110"},
        {"paid", true, 0, "97 0 110 13 | 10 84", true},
    };
    for (const auto& test : cases) {
        column.edit = CheckBox{{.leftText = test.leftText}, textOf(test.text)};
        column.alignment = LaidOutReport::number(test.alignment);
        column.rightToLeft = test.rightToLeft;
        EXPECT_EQ(shown(checkBoxParts(report.instance(), column, item)), test.parts);
    }
    // The last case left this set. The focus begins with the text at 10 + 19 = 29 and ends soon
    // after the word, not at the edge of the item at 110.
    column.rightToLeft = false;
    column.edit = CheckBox{.text = u"paid"};
    const Rect focus = checkBoxParts(report.instance(), column, item).focus;
    EXPECT_EQ(focus.left, 29);
    EXPECT_LT(focus.right, 70);
}

TEST(ItemParts, radioButtonsFillOneColumnAfterAnother) {
    LaidOutReport report(20, 1);
    VX_GOB_COLUMN& column = report.addColumnObject({});
    column.edit = RadioButtons{{{.limit = 2}}};
    const Text texts[] = {u"a", u"b", u"c", u"d", u"e"};
    const Rect item = {0, 0, 101, 60};
    const auto buttons = radioButtonParts(report.instance(), column, item, texts);
    ASSERT_EQ(buttons.size(), 5u);
    // Five buttons in two columns are three and two. A column is 101 / 2 = 50 pixels wide, and
    // marks begin 3 pixels inside it, at 3 and 53.
    EXPECT_EQ(buttons[2].mark.left, 3);
    EXPECT_EQ(buttons[3].mark.left, 53);
    EXPECT_EQ(buttons[3].mark.top, buttons[0].mark.top);
    for (int i = 0; i < 5; ++i) {
        const Rect& mark = buttons[std::size_t(i)].mark;
        // The hit test computes positions without the list of buttons, so both must agree on each
        // index.
        EXPECT_EQ(radioButtonAt(column, item, 5, {mark.left + 1, mark.top + 1}), i);
    }
    EXPECT_EQ(radioButtonAt(column, item, 5, {60, 55}), std::nullopt);  // the second column has only two buttons
    // The last pixel belongs to no button, because the width can't be divided evenly.
    EXPECT_EQ(radioButtonAt(column, item, 5, {100, 10}), std::nullopt);
    // Half a pixel is no width for a column, so there are no buttons. A single text gives none
    // either.
    EXPECT_TRUE(radioButtonParts(report.instance(), column, {0, 0, 1, 60}, texts).empty());
    EXPECT_TRUE(radioButtonParts(report.instance(), column, item, std::span(texts, 1)).empty());
}

TEST(ItemParts, dropDownListsStayOnTheScreen) {
    LaidOutReport report(20, 1);
    VX_GOB_COLUMN& column = report.addColumnObject({});
    const Rect item = {0, 0, 100, 20};
    column.edit = DropDownList{};
    // The button takes 16 of the 100 pixels, or 18 if the text can be edited. From right to left,
    // it is on the left side.
    EXPECT_EQ(shown(vxDropDownButtonMetrics(report.instance(), column, item).edit), "0 0 84 20");
    column.edit = DropDownList{{.allowEdit = true}};
    EXPECT_EQ(shown(vxDropDownButtonMetrics(report.instance(), column, item).edit), "0 0 82 20");
    column.rightToLeft = true;
    EXPECT_EQ(shown(vxDropDownButtonMetrics(report.instance(), column, item).edit), "18 0 100 20");
    column.edit = DropDownList{{.showList = true}};
    EXPECT_EQ(vxDropDownButtonMetrics(report.instance(), column, item).size, Size());

    // The list is one pixel wider than the item on each side, and 100 + 1 pixels high. The width
    // is a percentage of this: 150 % of 102 is 153, so the list reaches from 49 to 202. With
    // `true`, the right edges are aligned: 351 - 204 = 147. Below the second item, 570 + 101 would
    // pass 600, so the list begins at 550 - 101 = 449. At the sides it is shifted, and only cut if
    // it is wider than the screen.
    const struct {
        Rect item;
        ListWidth width;
        const char* list;
    } cases[] = {
        {{50, 50, 150, 70}, {}, "49 70 151 171"},
        {{50, 550, 150, 570}, {}, "49 449 151 550"},
        {{50, 50, 150, 70}, {150}, "49 70 202 171"},
        {{750, 50, 790, 70}, {200}, "716 70 800 171"},
        {{50, 50, 150, 70}, {5000}, "0 70 800 171"},
        {{750, 50, 850, 70}, {}, "698 70 800 171"},
        {{250, 50, 350, 70}, {200, true}, "147 70 351 171"},
        {{50, 50, 150, 70}, {200, true}, "0 70 204 171"},
    };
    for (const auto& test : cases)
        EXPECT_EQ(shown(vxPlaceDropDownList(test.item, 100, test.width, {0, 0, 800, 600})), test.list);
    // If the item is on a second screen, the list stays on that screen.
    const Rect second = {800, 100, 1600, 700};
    EXPECT_EQ(shown(vxPlaceDropDownList({790, 650, 890, 670}, 100, {}, second)), "800 549 902 650");
}

}  // namespace
