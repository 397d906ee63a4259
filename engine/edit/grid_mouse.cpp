// Handles the mouse when the user drags columns in the headers of a grid, or selects cells in any report.
#include "engine/edit/state.h"
#include "engine/grid/selection.h"
#include "engine/notify/notify.h"

namespace {

SelectionKeys keysHeld() { return {isKeyDown(keyControl), isKeyDown(keyShift)}; }

// Drop indexes count the gaps between columns, so the gaps on both sides of the held column leave
// it in place. With column 3 held, 3 and 4 change nothing, while 2 or 5 would move it.
bool wouldMove(const EditState& state, int dropIndex) {
    return dropIndex != state.heldColumn.column && dropIndex != state.heldColumn.column + 1;
}

// Shows a line at the edge that is dragged, or a mark where the dragged column would go.
void showColumnTrack(VX_INSTANCE& instance, Point at) {
    constexpr int markWidth = 3, barLength = captionButtonWidth;
    const EditState& state = editState(instance);
    const int height = targetOf(instance).client.height;
    if (state.heldColumn.isEdge) return setOverlay(windowOf(instance), {{at.x, 0, at.x + 1, height}});
    const int drop = vxGridDropIndexAtX(instance, at.x);
    // An empty list takes away the mark that an earlier mouse move has left.
    if (!wouldMove(state, drop)) return setOverlay(windowOf(instance), {});
    // Half the mark's width, 1 of 3, is subtracted to centre the line on the gap. The bars at the
    // top and bottom are then centred on the line in the same way.
    const int x = vxGridDropMarkX(instance, drop, paneAt(targetOf(instance), at.x)) - markWidth / 2;
    const int barLeft = x - (barLength - markWidth) / 2;
    setOverlay(windowOf(instance), {{x, 0, x + markWidth, height},
                                    {barLeft, 0, barLeft + barLength, markWidth},
                                    {barLeft, height - markWidth, barLeft + barLength, height}});
}

}  // namespace

// Returns false, with no drag begun, if there is nothing to hold at this point. Otherwise
// heldColumn stays set until endColumnDrag() takes it.
bool pressColumn(VX_INSTANCE& instance, Point at) {
    EditState& state = editState(instance);
    state.heldColumn = gridHandleAt(instance, at);
    if (!state.heldColumn) return false;
    startDrag(instance, Drag::column);
    if (state.heldColumn.isEdge) {
        // A held edge shows its line at once. A held column gets its mark only from
        // followGridDrag(), so a mere click just selects.
        showColumnTrack(instance, at);
    } else if (instance.selectedMouse) {
        const auto [adds, extends] = keysHeld();
        selectGridColumn(instance, state.heldColumn.column, adds, extends);
        invalidateReport(instance);
    }
    return true;
}

bool pressCells(VX_INSTANCE& instance, Point at, int row) {
    if (!instance.selectedMouse || instance.print.preview || row < 0 || hasStyle(instance, styleList)) return false;
    startDrag(instance, Drag::cells);
    vxCellSelectionPress(instance, at, keysHeld());
    invalidateReport(instance);
    return true;
}

void followGridDrag(VX_INSTANCE& instance, Point at) {
    // Every drag other than that of a column is treated as a selection of cells.
    if (editState(instance).drag == Drag::column) return showColumnTrack(instance, at);
    vxExtendCellSelection(instance, at);
    invalidateReport(instance);
}

void endCellDrag(VX_INSTANCE& instance, Point) {
    vxCellSelectionRelease(instance);
    invalidateReport(instance);
}

void endColumnDrag(VX_INSTANCE& instance, Point at) {
    setOverlay(windowOf(instance), {});
    // Empties the shared state before the grid changes and goes on with the copy. The drop index
    // is worked out again from the point of release.
    const GridHandle held = std::exchange(editState(instance).heldColumn, {});
    const bool isChanged = held.isEdge ? gridResizeColumn(instance, held.column, at.x)
                                       : vxGridMoveColumn(instance, held.column, vxGridDropIndexAtX(instance, at.x));
    // A drop that changes nothing must neither mark the definition as modified nor notify the
    // host.
    if (!isChanged) return;
    instance.syntaxModified = true;
    viewChanged(instance);
    vxNotifyHost(instance, VX_EVENT_RESIZED_BY_MOUSE);
    if (held.isEdge) vxNotifyHost(instance, VX_EVENT_GRID_COLUMNS_RESIZED);
}
