// The parts of items whose edit style shows more than a text: boxes, round buttons and the button of a list.
//
// All start from the item's rectangle, so they serve painting, clicks and the focus frame alike.
#pragma once

#include "engine/layout/layout.h"
#include "engine/model/column_object.h"

#include <optional>
#include <span>
#include <vector>

// A mark with a text beside it.
struct MarkedText {
    Rect mark;   // the box or circle
    Rect text;   // the room for the text
    Rect focus;  // just around it
};
MarkedText checkBoxParts(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Rect& item);

// One for each text of the column's code table, from the top of the first column of buttons downwards. None where they
// have no room.
std::vector<MarkedText> radioButtonParts(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Rect& item,
                                         std::span<const Text> texts);
std::optional<int> radioButtonAt(const VX_GOB_COLUMN& column, const Rect& item, int count, Point point);

// The button that opens a list. A column without one has no width.
struct DropDownButton {
    Size size;
    Margins insets;  // of its frame
    Rect edit;       // what the item keeps for its text
};
DropDownButton vxDropDownButtonMetrics(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Rect& item);

// Where a list opens: below the item, or above it where the screen ends. Everything in pixels of the screen.
struct ListWidth {
    int percent = 0;         // of the item's; 0 for the same
    bool growsLeft = false;  // below what is read from right to left
};
Rect vxPlaceDropDownList(const Rect& item, int listHeight, ListWidth width, const Rect& screen);
