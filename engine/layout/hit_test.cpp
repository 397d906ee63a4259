#include "engine/layout/hit_test.h"

#include "engine/data/query/query_mode.h"
#include "engine/expr/symbols.h"
#include "engine/layout/labels.h"
#include "engine/layout/looks.h"
#include "engine/layout/nested.h"
#include "engine/layout/objects.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/rich_text.h"
#include "engine/model/shapes.h"
#include "platform/windows/window.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <ranges>

namespace {

// A click hits a line if it is in the rectangle between the ends of the line, and less than `lineReach` pixels from the
// line, horizontally or vertically. If the rectangle is narrower or lower than `minLineWidth`, it is first extended by
// about half of `minLineWidth` on both sides.
constexpr int minLineWidth = 8, lineReach = 9;

// Finds the objects of one band at a point. For the detail band, `row` is the row at the point. If several rows are
// side by side, it is the first of them. But in a label report, it is the row of the label at the point.
class BandHit {
public:
    BandHit(VX_INSTANCE& instance, const VX_BAND& band, int row, Point point, int y)
        : instance_(instance),
          band_(band),
          boxes_(instance, band, row),
          point_{point.x - vxObjectXToClient(instance, 0, paneAt(targetOf(instance), point.x)), point.y - y} {}

    // The topmost object. Group boxes are found only if there is nothing else, because they surround other objects.
    // Crosstab objects are never found.
    VX_GOB* topmost() {
        VX_GOB* found = find([](const VX_GOB& object) {
            return object.kind != ObjectKind::crosstab && object.kind != ObjectKind::groupBox;
        });
        return found ? found : find([](const VX_GOB& object) { return object.kind == ObjectKind::groupBox; });
    }
    VX_GOB* item() {
        return find([](const VX_GOB& object) {
            return object.kind == ObjectKind::column || object.kind == ObjectKind::tableBlob ||
                   object.kind == ObjectKind::inkPicture;
        });
    }
    // The column or computed field nearest to the point. Null if none is within reach.
    VX_GOB* nearestValue(int reach) {
        VX_GOB* nearest = nullptr;
        for (std::size_t place = band_.objects.size(); place-- > 0;) {
            VX_GOB& object = *band_.objects[place];
            if ((!as<VX_GOB_COLUMN>(&object) && object.kind != ObjectKind::compute) || !boxes_.isVisible(place))
                continue;
            const Rect box = boxes_[place];
            const int distance = std::max(
                {box.left - point_.x, point_.x - box.right + 1, box.top - point_.y, point_.y - box.bottom + 1});
            if (distance > reach || (nearest && distance == reach)) continue;
            nearest = &object;
            reach = distance;
        }
        return nearest;
    }

private:
    template <class Wanted>
    VX_GOB* find(Wanted wanted) {
        for (std::size_t place = band_.objects.size(); place-- > 0;) {
            VX_GOB& object = *band_.objects[place];
            if (wanted(object) && boxes_.isVisible(place) && holds(object, place)) return &object;
        }
        return nullptr;
    }

    bool holds(const VX_GOB& object, std::size_t place) {
        if (object.sizeToDisplay) return true;
        const Rect box = boxes_[place];
        if (const auto* line = as<VX_GOB_LINE>(&object)) return isNear(*line, box);
        return (object.resizeable ? box.grownBy(sizingFrameWidth, sizingFrameWidth) : box).contains(point_);
    }

    bool isNear(const VX_GOB_LINE& line, const Rect& box) const {
        const int across = box.width() - 1, down = box.height() - 1;
        Rect reach = {box.left, box.top, box.left + across, box.top + down};
        reach = reach.grownBy(across == 0, down == 0);
        reach = reach.grownBy(reach.width() < minLineWidth ? minLineWidth / 2 : 0,
                              reach.height() < minLineWidth ? minLineWidth / 2 : 0);
        if (!reach.contains(point_)) return false;
        const bool rises = (numberOf(instance_, line.x1) < numberOf(instance_, line.x2)) !=
                           (numberOf(instance_, line.y1) < numberOf(instance_, line.y2));
        const double slope = double(std::max(1, down)) / std::max(1, across) * (rises ? -1 : 1);
        const int startY = rises ? box.top + down : box.top;
        const double x = box.left + (point_.y - startY) / slope, y = startY + (point_.x - box.left) * slope;
        return std::min(std::abs(x - point_.x), std::abs(y - point_.y)) < lineReach;
    }

    VX_INSTANCE& instance_;
    const VX_BAND& band_;
    ObjectBoxes boxes_;
    const Point point_;  // from the upper left corner of the band
};

int heightOf(VX_INSTANCE& instance, const VX_BAND& band) { return bandArea(instance, band).height(); }

bool isInWindow(const LayoutTarget& target, Point point) {
    return point.x >= 0 && point.x <= target.client.width && point.y >= 0 && point.y <= target.client.height;
}

// If the window is not high enough for the footer, the footer covers rows, except where it has neither a colour nor an
// object. Returns whether the rows are visible at this point of the footer.
bool showsRows(VX_INSTANCE& instance, const VX_BAND& footer, Point point) {
    if (!meet(bandArea(instance, instance.detail), bandArea(instance, footer))) return false;
    const int row = std::max(0, vxComputeVisibleRows(instance).last);
    const EvaluationRow scope(instance, row);
    if (footer.color && !isTransparent(static_cast<std::uint32_t>(numberOf(instance, footer.color)))) return false;
    return !BandHit(instance, footer, row, point, vxBandYToClient(instance, footer, 0)).topmost();
}

// Finds the header or footer at a point. These do not scroll with the rows. A point belongs to the first header that
// ends at or below it.
VX_BAND* fixedBandAt(VX_INSTANCE& instance, Point point) {
    for (int number = 1; VX_BAND* header = vxFindHeaderBand(instance, number); ++number)
        if (point.y <= vxBandYToClient(instance, *header, heightOf(instance, *header))) return header;
    VX_BAND& footer = instance.footer;
    const bool isInFooter = heightOf(instance, footer) > 0 && point.y >= vxBandYToClient(instance, footer, 0);
    return isInFooter && !showsRows(instance, footer, point) ? &footer : nullptr;
}

struct MovingBand {
    VX_BAND* band = nullptr;
    int top = 0;  // a position in RowGeometry
};

// Finds the band at a position of the report: the line itself, a group band above or below it, or the summary below the
// last line.
MovingBand bandAround(VX_INSTANCE& instance, const RowLine& line, int y) {
    RowGeometry& rows = geometryOf(instance);
    if (y >= line.top && y < line.bottom()) return {&instance.detail, line.top};
    for (int group = 0; group < static_cast<int>(instance.groups.size()); ++group) {
        const auto holds = [&](const RowGeometry::Strip& strip) { return y >= strip.top && y < strip.bottom; };
        const auto header = rows.groupHeader(line.first, group), trailer = rows.groupTrailer(line.first, group);
        VX_GROUP& bands = *instance.groups[group];
        if (group >= line.headersFrom && holds(header)) return {&bands.header, header.top};
        if (group >= line.trailersFrom && holds(trailer)) return {&bands.trailer, trailer.top};
    }
    const bool isLast = line.last + 1 == rows.rowCount();
    const RowGeometry::Strip summary = isLast ? rows.summary() : RowGeometry::Strip();
    return y >= summary.top && y < summary.bottom ? MovingBand{&instance.summary, summary.top} : MovingBand{};
}

int labelAt(VX_INSTANCE& instance, Point point) {
    const RowsShown shown = vxComputeVisibleRows(instance);
    for (int row = std::max(0, shown.first); row <= shown.last; ++row)
        if (const auto cell = vxLabelRowRect(instance, row); cell && cell->contains(point)) return row;
    return -1;
}

// Finds the band and the row at a point, among the bands that scroll. Returns the top of the band in the window.
int findMoving(VX_INSTANCE& instance, Point point, Hit& hit) {
    const int origin = vxBandYToClient(instance, instance.detail, 0);
    if (isLabelReport(instance)) {
        hit.row = labelAt(instance, point);
        if (hit.row >= 0) hit.band = &instance.detail;
        return origin + std::max(0, geometryOf(instance).lineOf(hit.row).top);
    }
    RowGeometry& rows = geometryOf(instance);
    const int y = point.y - origin;
    const RowLine line = rows.lineOf(rows.firstRowAt(y));
    if (!line.exists() || !isOnScreen(instance, line.first)) return origin;
    const auto [band, top] = bandAround(instance, line, y);
    hit.band = band;
    hit.row = band ? line.first : -1;
    hit.isRowEdge = band == &instance.detail && instance.rowResize && line.bottom() - y <= sizingFrameWidth;
    return origin + top;
}

}  // namespace

Hit vxHitTest(VX_INSTANCE& instance, Point point) {
    Hit hit;
    if (instance.richTextView) {
        const RichTextView::Pointed pointed = instance.richTextView->pointedAt(point);
        hit.object = pointed.field;
        hit.band = pointed.band;
        if (hit.band) hit.row = vxComputeVisibleRows(instance).first;
        return hit;
    }
    if (!isInWindow(targetOf(instance), point)) return hit;
    const RowsShown shown = vxComputeVisibleRows(instance);
    hit.band = fixedBandAt(instance, point);
    int top = 0;
    if (hit.band) {
        hit.row = hit.band == &instance.footer ? shown.last : shown.first;
        top = vxBandYToClient(instance, *hit.band, 0);
    } else {
        top = findMoving(instance, point, hit);
    }
    if (hit.band) hit.yInBand = point.y - top;

    const int row = std::max(0, hit.row);
    const EvaluationRow scope(instance, row);
    const auto lookIn = [&](const VX_BAND* band, int y) {
        if (band && !hit.object) hit.object = BandHit(instance, *band, row, point, y).topmost();
    };
    const auto lookInLayer = [&](const VX_BAND* layer) {
        if (layer) lookIn(layer, vxBandYToClient(instance, *layer, 0));
    };
    lookInLayer(instance.foreground.get());
    lookIn(hit.band, top);
    lookInLayer(instance.background.get());
    if (hit.object && hit.row >= 0 && hit.object->band == &instance.detail)
        hit.row = rowShownBy(instance, *hit.object, hit.row);
    return hit;
}

bool lookInView(VX_INSTANCE& instance, Point point, const std::function<void(VX_INSTANCE&)>& look) {
    if (!isNestedChild(instance)) {
        look(instance);
        return true;
    }
    bool isThere = false;
    lookInView(*instance.nest->parent, point, [&](VX_INSTANCE& parent) {
        const Hit hit = vxHitTest(parent, point);
        const auto* object = as<VX_GOB_REPORT>(hit.object);
        if (!object || object != instance.nest->object) return;
        const int row = std::max(0, hit.row);
        const EvaluationRow scope(parent, row);
        const Rect box = vxObjectClientRect(parent, *object, row, paneAt(targetOf(parent), point.x));
        const ChildInView child(parent, *object, row, box);
        isThere = child && child.area().contains(point);
        if (isThere) look(*child);
    });
    return isThere;
}

int vxRowFromPoint(VX_INSTANCE& instance, Point point) {
    const RowsShown shown = vxComputeVisibleRows(instance);
    if (shown.first < 0) return -1;
    if (isLabelReport(instance)) return labelAt(instance, point);
    if (point.y < 0) return shown.first;
    if (point.y > targetOf(instance).client.height) return shown.last;
    if (const VX_BAND* fixed = fixedBandAt(instance, point))
        return fixed == &instance.footer ? shown.last : shown.first;
    Hit hit;
    findMoving(instance, point, hit);
    return hit.row >= 0 ? hit.row : shown.last;
}

PointedAt vxRowAtPoint(VX_INSTANCE& instance, Point point) {
    if (instance.richTextView) {
        const Hit hit = vxHitTest(instance, point);
        return {hit.row, as<VX_GOB_COLUMN>(hit.object)};
    }
    PointedAt found;
    if (!isInWindow(targetOf(instance), point) || fixedBandAt(instance, point)) return found;
    Hit hit;
    const int top = findMoving(instance, point, hit);
    if (hit.band != &instance.detail) return found;
    const EvaluationRow scope(instance, hit.row);
    found.object = BandHit(instance, instance.detail, hit.row, point, top).item();
    found.row = found.object ? rowShownBy(instance, *found.object, hit.row) : hit.row;
    return found;
}

// A click up to this many pixels beside a field still counts as a click on the field. The number is for a zoom of 100%.
constexpr int widestRim = 12;

VX_GOB_COLUMN* fieldFramedBy(VX_INSTANCE& instance, const VX_GOB& shape, int row) {
    const bool isFrame = shape.kind == ObjectKind::rectangle || shape.kind == ObjectKind::roundRectangle;
    if (!isFrame || shape.moveable || shape.resizeable || shape.band != &instance.detail) return nullptr;
    const int widest = static_cast<int>(widestRim * vxZoomFactor(instance));
    ObjectBoxes boxes(instance, instance.detail, row);
    const Rect frame = boxes[boxes.placeOf(shape)];
    for (std::size_t place = instance.detail.objects.size(); place-- > 0;) {
        auto* column = as<VX_GOB_COLUMN>(instance.detail.objects[place].get());
        if (!column || !boxes.isVisible(place)) continue;
        const Rect field = boxes[place];
        if (!field.grownBy(widest).contains(frame) || !frame.grownBy(widest).contains(field)) continue;
        // A click changes a check box or radio button, so a click beside it must not count.
        return as<MarkEdit>(editOf(instance, *column, row)) ? nullptr : column;
    }
    return nullptr;
}

VX_GOB* valueBeside(VX_INSTANCE& instance, Point point) {
    Hit hit;
    const int top = findMoving(instance, point, hit);
    const EvaluationRow scope(instance, std::max(0, hit.row));
    VX_GOB* const nearest = BandHit(instance, instance.detail, hit.row, point, top)
                                .nearestValue(static_cast<int>(widestRim * vxZoomFactor(instance)));
    const auto* column = as<VX_GOB_COLUMN>(nearest);
    return column && as<MarkEdit>(editOf(instance, *column, hit.row)) ? nullptr : nearest;
}

std::optional<Item> vxItemAtPoint(VX_INSTANCE& instance, Point point, Item current) {
    Hit hit;
    if (!isInWindow(targetOf(instance), point) || fixedBandAt(instance, point)) return {};
    const int top = findMoving(instance, point, hit);
    if (hit.band != &instance.detail) return {};
    EvaluationRow scope(instance, hit.row);
    const VX_GOB* object = BandHit(instance, instance.detail, hit.row, point, top).item();

    const TabOrder& order = tabOrder(instance);
    const auto stops = std::ranges::subrange(order.columns.begin(), order.columns.begin() + order.stops);
    const auto found = std::ranges::find(stops, object);
    if (!object || found == stops.end()) return {};
    const Item item = {hit.row, static_cast<int>(found - stops.begin())};
    scope.moveTo(rowShownBy(instance, *object, hit.row));
    const bool isProtected = numberOf(instance, (*found)->protect) != 0;
    return isProtected && item != current ? std::nullopt : std::optional(item);
}

// Dragging and pointers

DragMode dragModeAt(VX_INSTANCE& instance, const Hit& hit, Point point) {
    if (!hit.object) {
        const bool canBeHigher = hit.isRowEdge && !instance.detail.heightAutosize;
        return canBeHigher ? DragMode::rowEdge : DragMode::none;
    }
    if (hit.object->resizeable) {
        const int row = std::max(0, hit.row);
        const EvaluationRow scope(instance, row);
        const Rect box = vxObjectClientRect(instance, *hit.object, row, paneAt(targetOf(instance), point.x));
        const bool left = point.x <= box.left, right = point.x >= box.right;
        const bool top = point.y <= box.top, bottom = point.y >= box.bottom;
        const bool isEdge = left || right || top || bottom;
        const bool nearLeft = point.x <= box.left + captionButtonWidth,
                   nearRight = point.x >= box.right - captionButtonWidth;
        const bool nearTop = point.y <= box.top + captionButtonWidth,
                   nearBottom = point.y >= box.bottom - captionButtonWidth;
        if (isEdge && nearTop && nearLeft) return DragMode::topLeft;
        if (isEdge && nearTop && nearRight) return DragMode::topRight;
        if (isEdge && nearBottom && nearLeft) return DragMode::bottomLeft;
        if (isEdge && nearBottom && nearRight) return DragMode::bottomRight;
        if (isEdge) return left ? DragMode::left : right ? DragMode::right : top ? DragMode::top : DragMode::bottom;
    }
    return hit.object->moveable ? DragMode::object : DragMode::none;
}

PointerShape pointerAt(VX_INSTANCE& instance, const Hit& hit) {
    const EvaluationRow scope(instance, std::max(0, hit.row));
    if (hit.object && hit.object->pointer) return vxEvalPointerAttr(instance, hit.object->pointer);
    if (hit.band && hit.band->pointer) return vxEvalPointerAttr(instance, hit.band->pointer);
    const EvaluationRow current(instance, std::max(0, exprState(instance).edit->currentRow(instance)));
    return vxEvalPointerAttr(instance, instance.pointer);
}
