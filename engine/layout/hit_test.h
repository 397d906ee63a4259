// Finds what is under a point of the window or page.
#pragma once

#include "engine/expr/attr_value.h"
#include "engine/layout/viewport.h"

#include <functional>

struct Hit {
    VX_GOB* object = nullptr;  // the topmost object at the point; a group box only if there is nothing else in its band
    VX_BAND* band = nullptr;
    int row = -1;
    int yInBand = 0;
    bool isRowEdge = false;  // the point is at the bottom edge of a row, and the report has `rowResize`
};
Hit vxHitTest(VX_INSTANCE& instance, Point point);

// Calls `look` with the report, laid out as its window shows it. A nested report can be visible in several rows of its
// parent. Then `look` gets it as it is in the row under the point. Returns false, without a call, if the nested report
// is not under the point.
bool lookInView(VX_INSTANCE& instance, Point point, const std::function<void(VX_INSTANCE&)>& look);

// Returns the row at a point, or the first one if several rows are side by side there. For a point in a group band,
// returns the row to which the band belongs. For a point above the rows, returns the first row shown, and for any other
// point outside them a row of the last line shown (see viewport.h). Returns -1 if there are no rows, or if the report
// has labels and none is at the point.
int vxRowFromPoint(VX_INSTANCE& instance, Point point);

// The row at a point, and the object that shows a value of it: a column, a document or a drawing.
struct PointedAt {
    int row = -1;
    VX_GOB* object = nullptr;
};
PointedAt vxRowAtPoint(VX_INSTANCE& instance, Point point);

// Finds the field that a rectangle closely surrounds. The user may click the rectangle and mean the field. Returns null
// if there is none, or if the user can move or resize the rectangle. Also returns null for a check box or radio
// buttons, because a click would change their value.
VX_GOB_COLUMN* fieldFramedBy(VX_INSTANCE& instance, const VX_GOB& shape, int row);

// Finds the field or computed value that the user means when clicking an empty point of a row, close to the value.
// Returns null if there is none. Also returns null for a check box or radio buttons, because a click would change their
// value.
VX_GOB* valueBeside(VX_INSTANCE& instance, Point point);

// Finds the item at a point, if the Tab key reaches it. A protected item is found only if it is the current one.
std::optional<Item> vxItemAtPoint(VX_INSTANCE& instance, Point point, Item current);

// What the user would drag from a point: an edge or corner of an object, the whole object, or the edge of a row.
enum class DragMode : std::uint8_t {
    none,
    top,
    topLeft,
    topRight,
    left,
    right,
    bottom,
    bottomLeft,
    bottomRight,
    object,
    rowEdge
};
DragMode dragModeAt(VX_INSTANCE& instance, const Hit& hit, Point point);

// The mouse pointer for this position: that of the object, otherwise that of the band under the pointer, otherwise that
// of the report.
PointerShape pointerAt(VX_INSTANCE& instance, const Hit& hit);
