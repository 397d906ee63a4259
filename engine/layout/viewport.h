// The part of a report that a window or page shows: its rows, and the rectangles of rows and items.
//
// All this follows from how far the view is scrolled (target.h). In the normal view of a window, the last row shown is
// the last one that fits completely, or the first one if none fits. The next row may be partly visible, so it has a
// rectangle, too, and can be clicked. Rectangles are in pixels of the window or page. Those of rows and items are
// limited to 32767 pixels in each direction.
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
RowsShown rowsToPaint(VX_INSTANCE& instance);  // includes the previous row if its trailers are on this page
// Whether the row is on the screen. Also returns true for the line of rows below the last one that rowsToPaint()
// returns.
bool isOnScreen(VX_INSTANCE& instance, int row);

// An item is what a column object shows in one line of the report. Such a line is one row, or several rows side by
// side. With the Tab key, the user goes from one item to the next.
struct Item {
    int row = -1;   // The first row of the line. If no field is current, it can be another row of the line.
    int stop = -1;  // index of the object in the tab order; -1 if no field is current
    friend bool operator==(const Item&, const Item&) = default;
};
struct TabOrder {
    std::vector<VX_GOB_COLUMN*> columns;  // the columns for which isTabStop() returns true come first
    int stops = 0;                        // isTabStop() returns true for this many columns
};
const TabOrder& tabOrder(VX_INSTANCE& instance);
bool isTabStop(const VX_INSTANCE& instance, const VX_GOB_COLUMN& column);

// The row and the number of the column that an item shows. The functions convert an item into these, and back.
struct RowColumn {
    int row = -1, column = 0;
    friend bool operator==(const RowColumn&, const RowColumn&) = default;
};
std::optional<RowColumn> vxNupToRowColumn(VX_INSTANCE& instance, Item item);
std::optional<Item> vxRowColumnToNup(VX_INSTANCE& instance, RowColumn place);

// Returns the rectangle of the line that contains a row. Returns std::nullopt if the row is not on the screen.
std::optional<Rect> vxRowRect(VX_INSTANCE& instance, int row);
// Returns the rectangle of a label, or std::nullopt if there is no such label.
std::optional<Rect> vxLabelRowRect(VX_INSTANCE& instance, int row);
// Returns the rectangle of an object that shows a stored value of a row. Returns std::nullopt if the row is not on the
// screen, or if the object does not show a stored value. For example, a computed field does not.
std::optional<Rect> vxItemRect(VX_INSTANCE& instance, int row, const VX_GOB& object, Pane pane);
// Returns the rectangle of any object, even if it is not on the screen.
Rect vxObjectClientRect(VX_INSTANCE& instance, const VX_GOB& object, int row, Pane pane = Pane::left);

// Returns the rectangle that an edit can cover: the part of the item within the pane, to the left or to the right of
// the foreground objects that overlap the item.
std::optional<Rect> vxItemEditRect(VX_INSTANCE& instance, Item item, Pane pane, bool onlyRowsShown);
