// What lies under a point of the window or page.
#pragma once

#include "engine/expr/attr_value.h"
#include "engine/layout/viewport.h"

#include <functional>

struct Hit {
    VX_GOB* object = nullptr;  // the one that was drawn last
    VX_BAND* band = nullptr;
    int row = -1;
    int yInBand = 0;
    bool isRowEdge = false;  // at the bottom of a row whose height can be changed
};
Hit vxHitTest(VX_INSTANCE& instance, Point point);

// Runs the work on a report as it lies in its window. For a nested one it is the child under the point, for the row of
// its parent that is there; false when none is.
bool lookInView(VX_INSTANCE& instance, Point point, const std::function<void(VX_INSTANCE&)>& look);

// The nearest row to a point, wherever it is; -1 without rows, and between labels.
int vxRowFromPoint(VX_INSTANCE& instance, Point point);

// Only what shows a value of the row: columns, large objects and drawings.
struct PointedAt {
    int row = -1;
    VX_GOB* object = nullptr;
};
PointedAt vxRowAtPoint(VX_INSTANCE& instance, Point point);

// The field of a row that a shape is drawn closely around: people take the two for one. Null: it is around none.
VX_GOB_COLUMN* fieldFramedBy(VX_INSTANCE& instance, const VX_GOB& shape, int row);

// The field or computed value of a row that people mean who hit an empty place close to it. Null: none, or a box or
// round button, which a click would change.
VX_GOB* valueBeside(VX_INSTANCE& instance, Point point);

// An item that the Tab key reaches. A protected one is found only when it is the current one. Leaves the evaluation row
// on the row of the item.
std::optional<Item> vxItemAtPoint(VX_INSTANCE& instance, Point point, Item current);

// What would be dragged from there.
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

// The pointer that the object, its band or the report wants there.
PointerShape pointerAt(VX_INSTANCE& instance, const Hit& hit);
