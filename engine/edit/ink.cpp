// Ink pictures: drawing and erasing with the mouse or a pen, and moving strokes.
#include "engine/data/data.h"
#include "engine/data/nest.h"
#include "engine/documents/ink_picture.h"
#include "engine/edit/state.h"
#include "engine/layout/viewport.h"
#include "platform/windows/queue.h"

#include <algorithm>
#include <cmath>

namespace {

using enum InkMode;

// The scale of the drawing that the pen is on.
InkScale scaleOf(VX_INSTANCE& instance) {
    const EditState::HeldInk& held = editState(instance).heldInk;
    return InkScale(instance, *held.picture, held.box);
}

InkPoint underPen(const InkScale& scale, Point pixel) {
    InkPoint point = scale.at(pixel);
    point.pressure = static_cast<float>(penPressure());
    return point;
}

void repaintPaper(VX_INSTANCE& instance) { invalidate(windowOf(instance), editState(instance).heldInk.box.grownBy(2)); }

// Erases from one point to the next. A quick movement is reported as a few distant points, so what is between them has
// to be erased, too.
void erase(const VX_GOB_INKPIC& picture, Ink& ink, InkPoint from, InkPoint to) {
    constexpr int usualWidth = 212;
    const auto size = static_cast<float>(picture.eraserWidth > 0 ? picture.eraserWidth : usualWidth);
    constexpr int parts = 1;
    const float length = std::hypot(to.x - from.x, to.y - from.y);
    const int steps = 1 + static_cast<int>(length / (size / 2));
    for (int step = 0; step <= steps; ++step) {
        const float part = static_cast<float>(step) / static_cast<float>(steps);
        const InkPoint at = {from.x + part * (to.x - from.x), from.y + part * (to.y - from.y)};
        picture.eraserMode == parts ? eraseParts(ink, at, size) : eraseStrokes(ink, at, size);
    }
}

// Selects the stroke under the pen. If it is selected already, the whole selection stays, and moves with the pen. If
// there is no stroke, the drag draws a frame, and selects the strokes within the frame.
void select(InkInWork& work, InkPoint at) {
    constexpr float reach = 200;
    const std::vector<std::size_t> met = strokeAt(*work.ink, at, reach);
    const bool isSelected = !met.empty() && std::ranges::find(work.selected, met[0]) != work.selected.end();
    if (!isSelected) work.selected = met;
}

bool canDrawOn(VX_INSTANCE& instance, const VX_GOB_INKPIC& picture, int row) {
    constexpr int gesturesAlone = 1;  // gestures are not supported
    if (!picture.enabled || !picture.inkEnabled || picture.collectionMode == gesturesAlone || instance.readOnly ||
        instance.queryMode || instance.print.preview || isNestedChild(instance))
        return false;
    ObjectBoxes boxes(instance, *picture.band, row);
    return boxes.isVisible(boxes.placeOf(picture));
}

struct Drawing {
    RowId row;
    Ink ink;
};

// The drawing as it is now. The program may have locked the picture when it was notified of the click. std::nullopt if
// the user cannot draw there, or if the content is not a drawing of ours.
std::optional<Drawing> drawingIn(VX_INSTANCE& instance, const PaperUnderPen& paper) {
    const int position = paper.row.isGone() ? -1 : paper.row.find();
    const RowSet& rows = *instance.rows.set;
    if (position < 0 || position >= rows.count() || !canDrawOn(instance, *paper.picture, position)) return {};
    const RowId row = rows.rows()[position];
    std::optional<Ink> ink = inkOf(instance, *paper.picture, row);
    return ink ? std::optional<Drawing>({row, std::move(*ink)}) : std::nullopt;
}

}  // namespace

std::optional<PaperUnderPen> paperUnderPen(VX_INSTANCE& instance, const Hit& hit, Point at) {
    const auto* picture = as<VX_GOB_INKPIC>(hit.object);
    const int row = std::max(0, hit.row);
    if (!picture || row >= instance.rows.set->count()) return {};
    const Rect box = vxObjectClientRect(instance, *picture, row, paneAt(targetOf(instance), at.x));
    return PaperUnderPen{picture, {instance, row}, box, at};
}

bool pressInk(VX_INSTANCE& instance, const PaperUnderPen& paper) {
    if (!drawingIn(instance, paper) || !vxAcceptText(instance)) return false;
    checkPinned();
    std::optional<Drawing> drawing = drawingIn(instance, paper);  // the program may have retrieved the rows again
    if (!drawing) return false;

    const auto& [picture, row, box, at] = paper;
    const KeyedRow drawn(instance, instance.rows.set, drawing->row);
    EditState::HeldInk& held = editState(instance).heldInk;
    held = {.picture = picture, .row = drawn, .mode = modeOf(*picture), .box = box, .from = at, .last = at};
    const InkScale scale = scaleOf(instance);
    if (!scale.paper.contains(at)) {
        held = {};
        return false;
    }
    InkInWork& work = inkInWork(instance);
    const int column = picture->source.column;
    if (!work.isIn(*instance.rows.set, drawing->row, column) || modeOf(*picture) != selects) work.selected.clear();
    // The program may have replaced the drawing by one with fewer strokes.
    std::erase_if(work.selected, [&](std::size_t stroke) { return stroke >= drawing->ink.size(); });
    work = {{instance.rows.set, drawing->row}, column, std::move(work.selected), std::move(drawing->ink)};
    const InkPoint point = underPen(scale, at);
    if (modeOf(*picture) == draws) work.ink->push_back({penOf(*picture), {point}});
    if (modeOf(*picture) == erases) erase(*picture, *work.ink, point, point);
    if (modeOf(*picture) == selects) select(work, point);
    held.isMoving = !work.selected.empty();
    startDrag(instance, Drag::ink);
    repaintPaper(instance);
    return true;
}

void followInk(VX_INSTANCE& instance, Point at) {
    EditState::HeldInk& held = editState(instance).heldInk;
    InkInWork& work = inkInWork(instance);
    if (!held.picture || !work.ink) return;
    // If all rows were retrieved again, the row has another id now.
    work.row = {instance.rows.set, held.row.in(*instance.rows.set)};
    if (at == held.last) return;
    const InkScale scale = scaleOf(instance);
    const Rect& area = scale.paper;
    const Point inside = {std::clamp(at.x, area.left, area.right - 1), std::clamp(at.y, area.top, area.bottom - 1)};
    const InkPoint point = underPen(scale, inside), before = scale.at(held.last);
    if (held.mode == draws) work.ink->back().points.push_back(point);
    if (held.mode == erases) erase(*held.picture, *work.ink, before, point);
    if (held.mode == selects && held.isMoving)
        moveStrokes(*work.ink, work.selected, point.x - before.x, point.y - before.y);
    if (held.mode == selects && !held.isMoving) {
        const Rect frame = {std::min(held.from.x, at.x), std::min(held.from.y, at.y), std::max(held.from.x, at.x) + 1,
                            std::max(held.from.y, at.y) + 1};
        setOverlay(windowOf(instance), {{frame.left, frame.top, frame.right, frame.top + 1},
                                        {frame.left, frame.bottom - 1, frame.right, frame.bottom},
                                        {frame.left, frame.top, frame.left + 1, frame.bottom},
                                        {frame.right - 1, frame.top, frame.right, frame.bottom}});
    }
    held.last = inside;
    if (held.picture->dynamicRendering || held.mode != draws) repaintPaper(instance);
}

void endInk(VX_INSTANCE& instance, Point at) {
    editState(instance).heldInk.row.fetchedIn(instance);  // the row may not have been retrieved yet
    followInk(instance, at);
    setOverlay(windowOf(instance), {});
    const EditState::HeldInk held = std::exchange(editState(instance).heldInk, {});
    InkInWork& work = inkInWork(instance);
    const std::optional<Ink> ink = std::exchange(work.ink, std::nullopt);
    if (!held.picture || !ink) return;
    if (held.mode == selects && !held.isMoving) {
        const InkScale scale(instance, *held.picture, held.box);
        const InkPoint from = scale.at({std::min(held.from.x, at.x), std::min(held.from.y, at.y)}),
                       to = scale.at({std::max(held.from.x, at.x), std::max(held.from.y, at.y)});
        work.selected = strokesWithin(*ink, {from.x, from.y, to.x, to.y});
    }
    const std::vector<std::byte> bytes = inkBytes(*ink);
    const RowSet& rows = *instance.rows.set;
    const RowId row = work.row.id();
    const LargeObject* before = rows.largeObject(row, work.column);
    const bool isSame = before && before->content.size() > 0 ? before->content.holds(bytes) : ink->empty();
    if (!isSame && rows.positionOf(row, RowBuffer::primary) >= 0)
        vxSetBlobItemData(instance, row, work.column, LargeBytes(bytes));
    checkPinned();
    invalidateReport(instance);
}
