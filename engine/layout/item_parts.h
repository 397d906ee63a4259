// The parts of items whose edit style shows more than a text: check boxes, radio buttons, and the button of a drop-down
// list.
//
// They are all computed from the rectangle of the item. Painting, clicks and the focus frame use the functions below.
#pragma once

#include "engine/layout/layout.h"
#include "engine/model/column_object.h"

#include <optional>
#include <span>
#include <vector>

// A check box or radio button with the text beside it.
struct MarkedText {
    Rect mark;   // the box or circle
    Rect text;   // available for the text
    Rect focus;  // the focus frame, just around the text
};
MarkedText checkBoxParts(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Rect& item);

// Returns one radio button for each text. They are arranged in columns, which are filled from the top. Returns nothing
// if they can't be arranged, for example because there is only one text or not enough space.
std::vector<MarkedText> radioButtonParts(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Rect& item,
                                         std::span<const Text> texts);
std::optional<int> radioButtonAt(const VX_GOB_COLUMN& column, const Rect& item, int count, Point point);

// The button that opens a drop-down list. Its width is 0 if the column has none.
struct DropDownButton {
    Size size;
    Margins insets;  // width of the button's frame
    Rect edit;       // the part of the item that is left for its text
};
DropDownButton vxDropDownButtonMetrics(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Rect& item);

struct ListWidth {
    int percent = 0;         // of the item's width; 0 for the same width
    bool growsLeft = false;  // for right-to-left columns: the list and the item have the same right edge
};
// Returns the rectangle in which a drop-down list opens: below the item, or above it if the list would not fit on the
// screen. Everything is in pixels of the screen.
Rect vxPlaceDropDownList(const Rect& item, int listHeight, ListWidth width, const Rect& screen);
