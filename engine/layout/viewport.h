// The part of a report that a window or page shows: its rows, and rectangles of rows and items.
//
// Nothing here is kept: what is shown follows from how far the view is scrolled (target.h). The last row shown is the
// last one that fits; the one behind it may still be seen in part, so it has a rectangle and can be hit. Rectangles are
// those of the window or page, cut off at 32767 pixels on each side of its corner.
#pragma once

#include "engine/layout/bands.h"
#include "engine/model/column_object.h"

#include <optional>
#include <vector>

struct RowsShown {
    int first = -1, last = -1;
    friend bool operator==(const RowsShown&, const RowsShown&) = default;
};
RowsShown vxComputeVisibleRows(VX_INSTANCE& instance);
RowsShown rowsToPaint(VX_INSTANCE& instance);     // also the one before, where its trailers stand on the page
bool isOnScreen(VX_INSTANCE& instance, int row);  // also in part

// An item is what a column object shows in a line of rows. People go from one to the next with the Tab key.
struct Item {
    int row = -1;   // the first of the line; who is in no field of it may be in another one
    int stop = -1;  // the place of the object in the tab order
    friend bool operator==(const Item&, const Item&) = default;
};
struct TabOrder {
    std::vector<VX_GOB_COLUMN*> columns;  // those that the key reaches come first
    int stops = 0;                        // and are so many
};
const TabOrder& tabOrder(VX_INSTANCE& instance);
bool isTabStop(const VX_INSTANCE& instance, const VX_GOB_COLUMN& column);

// From an item to the row and the number of the table's column that it shows, and back.
struct RowColumn {
    int row = -1, column = 0;
    friend bool operator==(const RowColumn&, const RowColumn&) = default;
};
std::optional<RowColumn> vxNupToRowColumn(VX_INSTANCE& instance, Item item);
std::optional<Item> vxRowColumnToNup(VX_INSTANCE& instance, RowColumn place);

// Rectangles; nothing for what is not on the screen.
std::optional<Rect> vxRowRect(VX_INSTANCE& instance, int row);
std::optional<Rect> vxLabelRowRect(VX_INSTANCE& instance, int row);
std::optional<Rect> vxItemRect(VX_INSTANCE& instance, int row, const VX_GOB& object, Pane pane);
Rect vxObjectClientRect(VX_INSTANCE& instance, const VX_GOB& object, int row, Pane pane = Pane::left);

// What is left of an item for an edit control: objects in front of everything and the other pane take their part away.
// Leaves the evaluation row on the row of the item.
std::optional<Rect> vxItemEditRect(VX_INSTANCE& instance, Item item, Pane pane, bool onlyRowsShown);
