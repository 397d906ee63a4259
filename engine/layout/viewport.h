// The part of a report that a window or page shows, and what lies under a point of it.
//
// Nothing here is kept: the rows shown follow from how far the view is scrolled. The last row shown is the last one
// that fits; the one behind it may still be seen in part, so it has a rectangle and can be hit. Points and rectangles
// are those of the window or page.
#pragma once

#include "engine/layout/bands.h"
#include "engine/model/column_object.h"

#include <optional>

struct RowsShown {
    int first = -1, last = -1;
    bool any() const { return first >= 0; }
    friend bool operator==(const RowsShown&, const RowsShown&) = default;
};
RowsShown vxComputeVisibleRows(VX_INSTANCE& instance);
int vxFirstRowAtY(VX_INSTANCE& instance, int y);  // in pixels of the report

// Columns that can be edited, in the order of the Tab key, then the others. An item is a row and a place in this order.
const std::vector<VX_GOB_COLUMN*>& tabOrder(VX_INSTANCE& instance);
int tabStopCount(VX_INSTANCE& instance);

// Rectangles; nothing for what cannot be seen
std::optional<Rect> vxRowRect(VX_INSTANCE& instance, int row);
std::optional<Rect> vxLabelRowRect(VX_INSTANCE& instance, int row);
std::optional<Rect> vxItemRect(VX_INSTANCE& instance, int row, const VX_GOB& object, Pane pane);
// What is left for an edit control: objects in front of the report and the other pane take their part away.
std::optional<Rect> vxItemEditRect(VX_INSTANCE& instance, int row, int column, Pane pane, bool onlyRowsShown);
std::optional<Rect> vxObjectClientRect(VX_INSTANCE& instance, const VX_GOB& object);

// Under a point
struct Hit {
    VX_GOB* object = nullptr;
    VX_BAND* band = nullptr;
    int row = -1;
    int yInBand = 0;
    bool isRowEdge = false;  // where a row can be made higher
};
Hit vxHitTest(VX_INSTANCE& instance, Point point);

struct Item {
    int row = -1;
    int column = -1;  // a place in the tab order
};
// An item that can be edited. A protected one only when it is the current one.
std::optional<Item> vxItemAtPoint(VX_INSTANCE& instance, Point point, const Item& current);

struct PointedAt {
    int row = -1;
    VX_GOB* object = nullptr;
};
PointedAt vxRowAtPoint(VX_INSTANCE& instance, Point point);
int vxRowFromPoint(VX_INSTANCE& instance, Point point);  // also beside the rows: the nearest one
