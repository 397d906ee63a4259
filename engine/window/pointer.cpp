// The mouse pointer over a report.
#include "engine/data/database/retrieve.h"
#include "engine/data/report_library.h"
#include "engine/expr/attr_value.h"
#include "engine/grid/grid.h"
#include "engine/layout/hit_test.h"
#include "engine/window/margins.h"
#include "engine/window/state.h"
#include "platform/pictures/pictures.h"

#include <iterator>

namespace {

// Finds a stock pointer by its code, or loads one from a file. If that fails, the result is the arrow.
Cursor cursorOf(VX_INSTANCE& instance, const PointerShape& pointer) {
    using enum CursorShape;
    // Codes 0 to 14 index this table, and both 0 and 1 give the arrow. From 15 on, the pointer
    // comes from its file.
    static constexpr CursorShape shapes[] = {arrow, arrow, cross, text, sizeRising, sizeDown, sizeFalling, sizeAcross,
                                             up,    wait,  no,    busy, help,       sizeAll,  hand};
    if (pointer.stockCode < std::ssize(shapes)) return shapes[pointer.stockCode];
    auto& files = windowState(instance).pointerFiles;
    const auto [known, isNew] = files.try_emplace(pointer.file);
    // A failed load stays in the map as an empty entry, so the file is not tried again at each
    // movement of the mouse.
    if (isNew) known->second = loadCursor(fileNamed(instance, pointer.file));
    return known->second ? Cursor(known->second) : Cursor(arrow);
}

CursorShape shapeOf(DragMode mode) {
    using enum CursorShape;
    // Indexed by DragMode, so the order here has to follow the enumeration; a mode without an
    // entry would read past the end.
    static constexpr CursorShape shapes[] = {arrow,    sizeDown,   sizeFalling, sizeRising, sizeAcross, sizeAcross,
                                             sizeDown, sizeRising, sizeFalling, arrow,      row};
    return shapes[static_cast<std::size_t>(mode)];
}

// The first match wins: waiting hides everything else, and grid edges, split bar and margins come
// before the objects of the report.
Cursor cursorAt(VX_INSTANCE& instance, Point point) {
    if (isWaitedFor(instance)) return CursorShape::wait;
    if (gridHandleAt(instance, point).isEdge) return CursorShape::column;
    if (vxPointOnSplitBar(instance, point)) return CursorShape::split;
    if (const MarginSide margin = marginAt(instance, point); margin != MarginSide::none) {
        const bool isAcross = margin == MarginSide::left || margin == MarginSide::right;
        return isAcross ? CursorShape::column : CursorShape::row;
    }
    // Whether the pointer depends on what is under it.
    const bool differs = instance.hasPointers || instance.rowResize != 0;
    // The hit test is skipped if its result can't matter; dragModeAt() and pointerAt() then get an
    // empty Hit.
    const Hit hit = differs ? vxHitTest(instance, point) : Hit();
    const DragMode mode = dragModeAt(instance, hit, point);
    const bool sizes = mode != DragMode::none && mode != DragMode::object;
    return sizes ? Cursor(shapeOf(mode)) : cursorOf(instance, pointerAt(instance, hit));
}

}  // namespace

void vxOnSetCursor(VX_INSTANCE& instance) {
    setCursor(cursorAt(instance, toClient(windowOf(instance), cursorPosition())));
}

void refreshPointer(VX_INSTANCE& instance) {
    const WindowHandle window = windowOf(instance);
    // Posted, not sent, so the pointer is chosen later from the message loop, and only if the
    // mouse is over this very window.
    if (window && windowAt(cursorPosition()) == window) postMessage(window, messageSetCursor, window);
}
