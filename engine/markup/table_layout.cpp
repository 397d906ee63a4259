#include "engine/markup/table_layout.h"

#include "engine/layout/objects.h"
#include "engine/model/column_object.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <tuple>

namespace {

// Edges

struct Edge {
    TableItem* item;
    bool isEnd;
};

using Position = int TableItem::*;
// Edges are sorted by their positions. At the same position, ends come before starts. After that `across` decides, and
// finally the number of the item.
struct Direction {
    Position start, end;  // the positions of the two edges of an item
    Position across;
};
constexpr Direction toTheRight = {&TableItem::left, &TableItem::right, &TableItem::top};
constexpr Direction downwards = {&TableItem::top, &TableItem::bottom, &TableItem::left};

int positionOf(const Edge& edge, const Direction& direction) {
    return edge.item->*(edge.isEnd ? direction.end : direction.start);
}

auto placeOf(const Edge& edge, const Direction& direction) {
    return std::tuple(positionOf(edge, direction), !edge.isEnd, edge.item->*direction.across, edge.item->number);
}

std::vector<Edge> edgesOf(std::span<TableItem* const> items, const Direction& direction) {
    std::vector<Edge> edges;
    for (TableItem* item : items)
        if (item->isIncluded) edges.insert(edges.end(), {{item, false}, {item, true}});
    std::ranges::stable_sort(edges, {}, [&](const Edge& edge) { return placeOf(edge, direction); });
    return edges;
}

// Overlaps

bool holds(const TableItem& outer, const TableItem& inner) {
    return outer.left <= inner.left && outer.top <= inner.top && outer.right >= inner.right &&
           outer.bottom >= inner.bottom;
}
void moveRight(TableItem& item, int left) {
    item.right += left - item.left;
    item.left = left;
}
void moveDown(TableItem& item, int top) {
    item.bottom += top - item.top;
    item.top = top;
}

// Returns in which quarter of a length a position is: 0 to 3. The last position always belongs to the last quarter.
int quarterOf(int place, int start, int end) { return end - place == 1 ? 3 : 4 * (place - start) / (end - start); }

// If two objects overlap and neither covers the other, either the right one is moved to the right (R), or the lower one
// is moved down (D). These tables decide which, by the position of one corner of the right object within the left one.
// The left object is divided into quarters of its height, from the top, and of its width, from the left. For example,
// fromAbove[1][0] is for a corner in the second quarter of the height and the first quarter of the width. A corner only
// one unit of length below the top always counts as in the first quarter of the height.
//
// `fromAbove` is for the upper left corner of the right object. If the right object begins above the left one, its
// lower left corner and `fromBelow` are used instead. If it also reaches the lower edge of the left one, it is always
// moved to the right.
constexpr const char* fromAbove[] = {"RRRR", "DRRR", "DDRR", "DDDR"};
constexpr const char* fromBelow[] = {"DDDR", "DDRR", "RRRR", "RRRR"};

// Moves two overlapping objects apart in one direction, either across or down, so that one ends where the other begins.
// Returns false if their exact rectangles (TableItem::own) overlap in this direction.
bool endAtTheNext(TableItem& a, TableItem& b, Position start, Position end, int Rect::*ownStart, int Rect::*ownEnd) {
    const bool isFirst = a.own.*ownEnd <= b.own.*ownStart;
    if (!isFirst && b.own.*ownEnd > a.own.*ownStart) return false;
    TableItem &before = isFirst ? a : b, &next = isFirst ? b : a;
    before.*end = std::max(before.*start + 1, next.*start);
    const int pushed = std::max(0, before.*end - next.*start);
    next.*start += pushed;
    next.*end += pushed;
    return true;
}

void separate(TableItem& first, TableItem& later) {
    if (endAtTheNext(first, later, &TableItem::top, &TableItem::bottom, &Rect::top, &Rect::bottom) ||
        endAtTheNext(first, later, &TableItem::left, &TableItem::right, &Rect::left, &Rect::right))
        return;
    if (holds(first, later) || holds(later, first)) {
        const bool firstIsNarrow = first.left == later.left && first.right < later.right;
        (firstIsNarrow ? first : later).isIncluded = false;
        return;
    }
    const int across = quarterOf(later.left, first.left, first.right);
    if (later.top >= first.top) {
        const bool isLevel = later.top - first.top == 1 || (later.top == first.top && later.bottom == first.bottom);
        const int down = isLevel ? 0 : quarterOf(later.top, first.top, first.bottom);
        fromAbove[down][across] == 'D' ? moveDown(later, first.bottom) : moveRight(later, first.right);
    } else {
        const int down = later.bottom - first.top == 1 ? 0 : quarterOf(later.bottom, first.top, first.bottom);
        const bool movesDown = later.bottom < first.bottom && fromBelow[down][across] == 'D';
        movesDown ? moveDown(first, later.bottom) : moveRight(later, first.right);
    }
}

// Finds objects that overlap, from left to right. After two objects have been moved apart, the search continues at the
// first position that has changed.
class OverlapWalk {
public:
    explicit OverlapWalk(std::span<TableItem* const> items) : edges_(edgesOf(items, toTheRight)) {}

    bool separateFirstPair() {
        std::vector<TableItem*> here;
        for (std::size_t place = 0; place < edges_.size(); ++place) {
            const auto [item, isEnd] = edges_[place];
            if (isEnd) {
                std::erase(here, item);
                continue;
            }
            const auto overlapped =
                place < checked_ ? here.end() : std::ranges::find_if(here, [&, item = item](const TableItem* other) {
                    return other->top < item->bottom && item->top < other->bottom;
                });
            if (overlapped == here.end()) {
                here.push_back(item);
                continue;
            }
            checked_ = place;
            moveApart(**overlapped, *item);
            return true;
        }
        return false;
    }

private:
    void moveApart(TableItem& first, TableItem& later) {
        const auto isOfThem = [&](const Edge& edge) { return edge.item == &first || edge.item == &later; };
        const auto note = [&](auto edge) {
            checked_ = std::min(checked_, static_cast<std::size_t>(edge - edges_.begin()));
        };
        note(std::ranges::find_if(edges_, isOfThem));
        std::erase_if(edges_, isOfThem);
        separate(first, later);
        for (TableItem* item : {&first, &later}) {
            for (const bool isEnd : {false, true}) {
                if (!item->isIncluded) continue;
                const Edge edge = {item, isEnd};
                const auto behind = std::ranges::upper_bound(
                    edges_, placeOf(edge, toTheRight), {}, [](const Edge& each) { return placeOf(each, toTheRight); });
                note(edges_.insert(behind, edge));
            }
        }
    }

    std::vector<Edge> edges_;
    std::size_t checked_ = 0;  // this many edges from the left have no overlap
};

void resolveOverlaps(std::span<TableItem* const> items) {
    OverlapWalk walk(items);
    // The number of steps is limited, in case objects push each other around forever.
    for (std::size_t left = items.size() * items.size() * 4; left > 0 && walk.separateFirstPair(); --left) {}
}

}  // namespace

void CvxSGMLTableRenderer::GatherObjects(VX_INSTANCE& instance) {
    gathered_ = &instance;
    items_.clear();
    forEachBand(instance, [&](VX_BAND& band) {
        int number = 0;
        for (std::size_t i = 0; i < band.objects.size(); ++i) {  // measuring may run code that removes objects
            VX_GOB& object = *band.objects[i];
            if (!IncludesGob(object) || isForComputing(instance, object)) continue;
            items_.push_back(measure(object));
            items_.back().number = ++number;
        }
    });
    places_.clear();
    for (std::size_t i = 0; i < items_.size(); ++i) places_[items_[i].object] = i;
}

bool CvxSGMLTableRenderer::IncludesGob(const VX_GOB& object) const {
    switch (object.kind) {
        case ObjectKind::bitmap:
        case ObjectKind::compute:
        case ObjectKind::text:
        case ObjectKind::button:
            return true;
        case ObjectKind::column: {
            const int column = as<VX_GOB_COLUMN>(&object)->column;
            const auto [first, last] = std::pair(settings_.firstColumn, settings_.lastColumn);
            return (first < 0 && last < 0) || (first >= 0 && last >= 1 && first <= column && column <= last);
        }
        default:
            return false;
    }
}

// Measures an object in the table's unit of length. Lengths in pixels are scaled and rounded here. All others are
// already measured in this unit.
TableItem CvxSGMLTableRenderer::measure(VX_GOB& object) const {
    VX_INSTANCE& instance = *gathered_;
    const bool inPixels = instance.units == DisplayUnits::pixels;
    const double across = inPixels ? double(settings_.positionsAcross) / instance.devicePixelsPerInchAcross : 1;
    const double down = inPixels ? double(settings_.positionsDown) / instance.devicePixelsPerInchDown : 1;
    // Returns the rectangle of the object, in a unit that is `parts` times as small as the table's unit of length. But
    // if the report measures in pixels, the rectangle is in pixels.
    const auto boxAt = [&](int parts) {
        // vxGetObjectRect() limits lengths to 1100 inches, and needs the resolution to know how long an inch is. So
        // pass the resolution in which the lengths are measured.
        const Resolution perInch =
            inPixels ? Resolution{instance.devicePixelsPerInchAcross, instance.devicePixelsPerInchDown}
                     : Resolution{settings_.positionsAcross * parts, settings_.positionsDown * parts};
        return vxGetObjectRect({instance, LayoutScale::ofPage(instance, perInch)}, object);
    };
    const Rect box = boxAt(1);
    const auto scaled = [](int length, double scale) { return static_cast<int>(std::lround(length * scale)); };
    TableItem item{&object, scaled(box.left, across), scaled(box.top, down), 0, 0};
    item.right = item.left + std::max(1, scaled(box.right - box.left, across));
    item.bottom = item.top + std::max(1, scaled(box.bottom - box.top, down));
    item.own = boxAt(100);
    return item;
}

std::vector<TableItem*> CvxSGMLTableRenderer::itemsOf(const VX_BAND& band) {
    std::vector<TableItem*> items;
    for (const auto& object : band.objects)
        if (const auto place = places_.find(object.get()); place != places_.end())
            items.push_back(&items_[place->second]);
    return items;
}

void CvxSGMLTableRenderer::BuildColumnBounds() {
    if (settings_.resolvesOverlaps)
        forEachBand(*gathered_, [&](const VX_BAND& band) { resolveOverlaps(itemsOf(band)); });
    std::vector<TableItem*> all;
    for (TableItem& item : items_) all.push_back(&item);

    columnEnds_.clear();
    int column = 0, before = 0;
    for (const auto& [item, isEnd] : edgesOf(all, toTheRight)) {
        const int x = isEnd ? item->right : item->left;
        // An object that begins one unit after the previous edge does not begin a new column.
        const bool isNext = !isEnd && x == before + 1;
        if (x != before && !isNext) {
            columnEnds_.push_back(x);
            ++column;
            before = x;
        }
        (isEnd ? item->endColumn : item->startColumn) = column;
    }
}

int CvxSGMLTableRenderer::columnWidth(int column) const {
    const auto index = static_cast<std::size_t>(column);
    const int start = column == 0 ? 0 : columnEnds_[index - 1];
    return (columnEnds_[index] - start) * 100 / std::max(1, columnEnds_.back());
}

int CvxSGMLTableRenderer::tableWidth() const {
    constexpr int ofPosition = 11;
    return columnEnds_.empty() ? 0 : columnEnds_.back() * ofPosition;
}

void CvxSGMLTableRegion::BuildGrid() {
    if (band_.objects.empty() || band_.height <= 1) return;
    ComputeRowBounds();
    BuildCellMatrix();
}

void CvxSGMLTableRegion::ComputeRowBounds() {
    int before = 0;
    for (const auto& [item, isEnd] : edgesOf(renderer_.itemsOf(band_), downwards)) {
        const int y = isEnd ? item->bottom : item->top;
        if (y != before) ++rows_;
        before = y;
        (isEnd ? item->endRow : item->startRow) = rows_;
    }
}

void CvxSGMLTableRegion::BuildCellMatrix() {
    resize(renderer_.columnCount());
    const auto forEachCell = [&](const TableItem& item, const std::function<void(Cell&)>& visit) {
        for (int row = item.startRow; row < item.endRow; ++row)
            for (int column = item.startColumn; column < item.endColumn; ++column) visit(cellsOf(row)[column]);
    };
    for (TableItem* item : renderer_.itemsOf(band_)) {
        if (!item->isIncluded) continue;
        bool isFirst = true;
        forEachCell(*item, [&](Cell& cell) {
            // A later object replaces an earlier one.
            if (cell.item && cell.item != item) forEachCell(*cell.item, [](Cell& covered) { covered = {}; });
            cell = {item, std::exchange(isFirst, false)};
        });
    }
}
