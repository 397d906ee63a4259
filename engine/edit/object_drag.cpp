// Moves and resizes objects with the mouse, and rows by their lower edge.
#include "engine/edit/state.h"
#include "engine/expr/attr_value.h"
#include "engine/layout/row_heights.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/units.h"
#include "engine/notify/notify.h"
#include "engine/rows/rows.h"
#include "platform/values/number_text.h"

namespace {

// Which edges of the object move with the mouse, by DragMode.
struct Edges {
    bool left = false, top = false, right = false, bottom = false;
};
constexpr Edges edgesOf[] = {{},
                             {.top = true},
                             {.left = true, .top = true},
                             {.top = true, .right = true},
                             {.left = true},
                             {.right = true},
                             {.bottom = true},
                             {.left = true, .bottom = true},
                             {.right = true, .bottom = true},
                             {true, true, true, true}};

Rect movedEdges(const Rect& box, const Margins& by) {
    return {box.left + by.left, box.top + by.top, box.right + by.right, box.bottom + by.bottom};
}

// Whether the object can have this box. It cannot be moved or enlarged beyond the left or upper edge of the window,
// where the mouse could not grab it again.
bool mayBecome(const Rect& box, const Rect& before, bool isSized) {
    const int least = isSized ? 1 : 0;
    return box.width() >= least && box.height() >= least && (box.left >= 0 || box.left >= before.left) &&
           (box.top >= 0 || box.top >= before.top);
}

std::vector<Rect> frameAround(const Rect& box) {
    constexpr int width = sizingFrameWidth - borderWidth;
    return {{box.left, box.top, box.right, box.top + width},
            {box.left, box.bottom - width, box.right, box.bottom},
            {box.left, box.top, box.left + width, box.bottom},
            {box.right - width, box.top, box.right, box.bottom}};
}

// Adds this many pixels to a length. If the length was an expression, the sum replaces it.
void lengthen(VX_INSTANCE& instance, Attr& length, int pixels, bool isAcross) {
    const auto units = isAcross ? vxPixelsToUnitsX : vxPixelsToUnitsY;
    const int change = pixels < 0 ? -units(instance, -pixels) : units(instance, pixels);
    if (change == 0) return;
    const double* literal = length ? std::get_if<double>(&length->literal) : nullptr;
    const int before = literal && !length->tree ? lowInt32(*literal) : units(instance, numberOf(instance, length));
    length = length ? Attr::make(*length) : Attr::make();
    length->root = Root::whole;
    length->units = isAcross ? Units::across : Units::down;
    length->source = Text();
    storeUnits(length, nearestInt32(double(before) + change));
}

void writePlace(VX_INSTANCE& instance, VX_GOB& object, const Margins& by) {
    if (auto* line = as<VX_GOB_LINE>(&object)) {
        const bool fromLeft = numberOf(instance, line->x1) <= numberOf(instance, line->x2);
        const bool fromTop = numberOf(instance, line->y1) <= numberOf(instance, line->y2);
        lengthen(instance, fromLeft ? line->x1 : line->x2, by.left, true);
        lengthen(instance, fromLeft ? line->x2 : line->x1, by.right, true);
        lengthen(instance, fromTop ? line->y1 : line->y2, by.top, false);
        lengthen(instance, fromTop ? line->y2 : line->y1, by.bottom, false);
        return;
    }
    lengthen(instance, object.x, by.left, true);
    lengthen(instance, object.width, by.right - by.left, true);
    // A nested report that is as high as its rows can only be moved and resized sideways.
    if (object.kind == ObjectKind::report && object.heightAutosize) return;
    lengthen(instance, object.y, by.top, false);
    lengthen(instance, object.height, by.bottom - by.top, false);
}

}  // namespace

bool pressObject(VX_INSTANCE& instance, Point at) {
    const Hit hit = vxHitTest(instance, at);
    const DragMode mode = dragModeAt(instance, hit, at);
    if (mode == DragMode::none) return false;
    EditState& state = editState(instance);
    if (mode == DragMode::rowEdge) {
        state.heldRow = {hit.row, geometryOf(instance).lineOf(hit.row).height, at.y};
        startDrag(instance, Drag::rowEdge);
        return true;
    }
    if (hit.object->kind == ObjectKind::crosstab || hit.object->sizeToDisplay) return false;
    const int row = std::max(0, hit.row);
    const EvaluationRow scope(instance, row);
    const Rect box = vxObjectClientRect(instance, *hit.object, row, paneAt(targetOf(instance), at.x));
    state.heldObject = {hit.object, mode, row, at, box, {}};
    startDrag(instance, Drag::object);
    return true;
}

void followObjectDrag(VX_INSTANCE& instance, Point at) {
    EditState& state = editState(instance);
    if (state.drag == Drag::rowEdge) {
        if (state.heldRow.height + at.y - state.heldRow.from < 0) return;
        setOverlay(windowOf(instance), {{0, at.y, targetOf(instance).client.width, at.y + 1}});
        return;
    }
    EditState::HeldObject& held = state.heldObject;
    if (!held.object) return;
    const Edges edges = edgesOf[static_cast<std::size_t>(held.mode)];
    const int across = at.x - held.from.x, down = at.y - held.from.y;
    const Margins by = {edges.left ? across : 0, edges.top ? down : 0, edges.right ? across : 0,
                        edges.bottom ? down : 0};
    const Rect box = movedEdges(held.box, by);
    if (!mayBecome(box, held.box, held.mode != DragMode::object)) return;
    held.by = by;
    setOverlay(windowOf(instance), frameAround(box));
}

void endObjectDrag(VX_INSTANCE& instance, Point at) {
    followObjectDrag(instance, at);
    setOverlay(windowOf(instance), {});
    const EditState::HeldObject held = std::exchange(editState(instance).heldObject, {});
    if (held.object && held.by != Margins()) {
        const EvaluationRow scope(instance, held.row);
        writePlace(instance, *held.object, held.by);
        vxRegisterObjectDeps(instance, *held.object);
        vxComputeReportWidth(instance);
        vxLayoutRows(instance);
        instance.syntaxModified = true;
    }
    viewChanged(instance);
    invalidateReport(instance);
    vxNotifyHost(instance, VX_EVENT_RESIZED_BY_MOUSE);
}

void endRowDrag(VX_INSTANCE& instance, Point at) {
    setOverlay(windowOf(instance), {});
    const EditState::HeldRow held = std::exchange(editState(instance).heldRow, {});
    const RowLine line = geometryOf(instance).lineOf(held.row);
    const int by = at.y - held.from;
    if (line.exists() && by != 0 && held.height + by >= 0) {
        auto& heights = instance.rows.view->ownHeights;
        if (heights.empty()) stretchItemsToRows(instance);
        const auto own = heights.find(instance.rows.set->rows()[line.first]);
        const int before = own == heights.end() ? instance.detail.height : own->second;
        const int change = by < 0 ? -vxPixelsToUnitsY(instance, -by) : vxPixelsToUnitsY(instance, by);
        vxSetRowRangeHeight(instance, line.first, line.last + 1, before + change);
        onReportChanged(instance, ReportChange::heights);
    }
    viewChanged(instance);
    invalidateReport(instance);
}
