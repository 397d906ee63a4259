// The columns of a grid, their order, and what belongs to each.
#include "engine/expr/tree.h"
#include "engine/grid/state.h"
#include "engine/layout/nested.h"
#include "engine/layout/objects.h"
#include "engine/model/column_object.h"
#include "engine/model/evaluation_row.h"

#include <algorithm>
#include <unordered_map>

namespace {

// The order of the columns: visible ones from left to right, then the hidden ones. A column without a width has the
// same position as the next one, and comes before it.
struct Order {
    bool isHidden;
    int x;
    bool hasWidth;
    friend auto operator<=>(const Order&, const Order&) = default;
};
Order orderOf(VX_INSTANCE& instance, const VX_GOB& object) {
    return {isHidden(instance, object), vxGetObjectX(instance, object), vxGetObjectWidth(instance, object) > 0};
}

// Sorts the columns, finds out which are visible, and hides the objects that belong to the others. Several columns
// without a width can have the same position. They keep their order.
void sortColumns(VX_INSTANCE& instance, VX_GRID_INFO& grid) {
    const EvaluationRow firstRow(instance, 0);
    std::ranges::stable_sort(grid.columns, {},
                             [&](const VX_GRID_COLUMN& column) { return orderOf(instance, *column.object); });
    grid.shownCount = 0;
    for (VX_GRID_COLUMN& column : grid.columns) {
        column.isShown = !isHidden(instance, *column.object);
        grid.shownCount += column.isShown;
        for (VX_GOB* item : column.items) item->isHiddenWithColumn = !column.isShown && item != column.object;
    }
}

struct Span {
    int left = 0, width = 0;
    int right() const { return left + width; }
    bool reaches(const Span& column) const {
        const bool isInside = left >= column.left && right() <= column.right();
        return isInside || (left < column.right() && right() > column.left);
    }
};

// Finds the column that an object belongs to. Only the left half of the object counts, so it may reach into the next
// column.
class Owners {
public:
    Owners(VX_INSTANCE& instance, const VX_GRID_INFO& grid) : instance_(instance), columns_(grid.columns) {}

    std::size_t columnOf(const VX_GOB& object) const {
        const bool isTitle = kindOf(instance_, *object.band) == BandKind::header;
        if (isTitle && !instance_.furtherHeaders.empty()) return columnUnder(object);
        const Span whole = inPixels(object), half = leftHalf(whole);
        if (whole.width <= 0)
            if (const auto collapsed = columnWithoutWidth(object, whole.left)) return *collapsed;
        // Look at the visible columns first, because a hidden one can be at the same position.
        for (const bool isShown : {true, false})
            for (std::size_t i = columns_.size(); i-- > 0;)
                if (columns_[i].isShown == isShown && half.reaches(inPixels(*columns_[i].object))) return i;
        return 0;
    }

private:
    // Finds a column without a width at this position that has no object in the band of `title` yet. So if there are
    // several such columns, each gets one title.
    std::optional<std::size_t> columnWithoutWidth(const VX_GOB& title, int x) const {
        for (std::size_t i = 0; i < columns_.size(); ++i) {
            const Span column = inPixels(*columns_[i].object);
            const bool hasTitle =
                std::ranges::any_of(columns_[i].items, [&](const VX_GOB* item) { return item->band == title.band; });
            if (column.width <= 0 && column.left == x && !hasTitle) return i;
        }
        return {};
    }

    // Finds the column below a title. A title above several columns belongs to the first of them.
    std::size_t columnUnder(const VX_GOB& title) const {
        const Span half = leftHalf(asWritten(title));
        std::size_t last = 0;
        for (std::size_t i = 0; i < columns_.size(); ++i) {
            if (half.reaches(asWritten(*columns_[i].object))) return i;
            if (columns_[i].isShown) last = i;
        }
        return last;
    }

    static Span leftHalf(Span span) { return {span.left, std::max(0, span.width / 2)}; }
    static Span asWritten(const VX_GOB& object) {
        const Rect box = designedRect(object);
        return {box.left, box.width()};
    }
    Span inPixels(const VX_GOB& object) const {
        return {vxGetObjectX(instance_, object), vxGetObjectWidth(instance_, object)};
    }

    VX_INSTANCE& instance_;
    const std::vector<VX_GRID_COLUMN>& columns_;
};

// Whether the object is a crosstab, or a button outside the rows. These objects do not belong to any column, so that
// buttons such as "Save" and "Print" do not become narrower together with a column.
bool isOfNoColumn(const VX_INSTANCE& instance, const VX_GOB& object) {
    return object.kind == ObjectKind::crosstab ||
           (object.kind == ObjectKind::button && object.band != &instance.detail);
}

template <class Visit>
void forEachItem(VX_INSTANCE& instance, Visit visit) {
    forEachBand(instance, [&](VX_BAND& band) {
        if (&band == instance.background.get() || &band == instance.foreground.get()) return;
        for (std::size_t i = 0; i < band.objects.size(); ++i)  // visits may run code that changes the objects
            if (VX_GOB& object = *band.objects[i]; !isOfNoColumn(instance, object)) visit(object);
    });
}

bool isGridColumn(const VX_INSTANCE& instance, const VX_GOB& object) {
    return object.band == &instance.detail && (object.kind == ObjectKind::column || object.kind == ObjectKind::compute);
}

VX_GRID_INFO collectColumns(VX_INSTANCE& instance) {
    VX_GRID_INFO grid;
    for (const auto& object : instance.detail.objects)
        if (isGridColumn(instance, *object)) grid.columns.push_back({object.get(), {}});
    sortColumns(instance, grid);
    return grid;
}

// Titles and totals of removed columns

bool readsColumn(const VX_GOB& total, const VX_GOB& column) {
    const auto* field = as<VX_GOB_COMPUTE>(&total);
    if (!field) return false;
    if (const auto* shown = as<VX_GOB_COLUMN>(&column))
        return std::ranges::any_of(vxExprCollectColumnRefs(field->expression),
                                   [&](const VX_EXPR_NODE* node) { return node->column == shown->column; });
    return std::ranges::any_of(vxExprCollectComputeRefs(field->expression),
                               [&](const VX_EXPR_NODE* node) { return node->text == column.name; });
}

using Owned = std::unordered_map<const VX_GOB*, const VX_GOB*>;  // objects, and the column that each belongs to

// Gives the titles and totals of removed columns to new columns: to one with the same name, or else to one at the same
// position. Those that remain do not belong to any column.
Owned takeLeftItems(VX_INSTANCE& instance, const VX_GRID_INFO& grid, const VX_GRID_INFO* before) {
    std::vector<LeftItems>& all = gridState(instance).leftItems;
    Owned owned;
    for (const VX_GRID_COLUMN& column : grid.columns) {
        const auto isIt = [&](const VX_GRID_COLUMN& other) { return other.object == column.object; };
        if (all.empty() || !before || std::ranges::any_of(before->columns, isIt)) continue;
        const Rect place = designedRect(*column.object);
        const auto isOfName = [&](const LeftItems& left) {
            return left.column.given() && left.column == column.object->name;
        };
        const auto isOfPlace = [&](const LeftItems& left) {
            const int middle = left.left + left.width / 2;
            return middle >= place.left && middle < place.right;
        };
        auto taken = std::ranges::find_if(all.rbegin(), all.rend(), isOfName);
        if (taken == all.rend()) taken = std::ranges::find_if(all.rbegin(), all.rend(), isOfPlace);
        if (taken == all.rend()) continue;
        for (const LeftItems::Item& item : taken->items) {
            owned[item.object] = column.object;
            if (item.object->visible == item.hidden) item.object->visible = item.visibleBefore;
        }
        all.erase(std::next(taken).base());
    }
    for (const LeftItems& left : all)
        for (const LeftItems::Item& item : left.items) owned[item.object] = nullptr;
    return owned;
}

// Assigns the objects to columns. Objects stay with the column that they belonged to, even if it has moved. The titles
// and totals of removed columns are assigned by takeLeftItems(), and other objects by their position.
void assignItems(VX_INSTANCE& instance, VX_GRID_INFO& grid, const VX_GRID_INFO* before) {
    const Owned left = takeLeftItems(instance, grid, before);
    if (grid.columns.empty()) return;
    std::unordered_map<const VX_GOB*, std::size_t> places, owners;
    for (std::size_t i = 0; i < grid.columns.size(); ++i) places[grid.columns[i].object] = i;
    for (const auto& [item, column] : left)
        if (column) owners[item] = places[column];
    if (before)
        for (const VX_GRID_COLUMN& column : before->columns)
            if (const auto place = places.find(column.object); place != places.end())
                for (const VX_GOB* item : column.items) owners[item] = place->second;

    const EvaluationRow firstRow(instance, 0);
    const Owners byPlace(instance, grid);
    forEachItem(instance, [&](VX_GOB& object) {
        if (const auto found = left.find(&object); found != left.end() && !found->second) return;
        const auto own = places.find(&object), known = owners.find(&object);
        const std::size_t column = own != places.end()     ? own->second
                                   : known != owners.end() ? known->second
                                                           : byPlace.columnOf(object);
        grid.columns[column].items.push_back(&object);
    });
}

void build(VX_INSTANCE& instance, const VX_GRID_INFO* before) {
    VX_GRID_INFO grid = collectColumns(instance);
    assignItems(instance, grid, before);
    sortColumns(instance, grid);
    gridState(instance).grid = std::move(grid);
    placeColumnsOnPages(instance, gridOnPages);
}

void dropGrid(VX_INSTANCE& instance) {
    forEachObject(instance, [](VX_GOB& object) { object.isHiddenWithColumn = false; });
    gridState(instance).grid.reset();
}

}  // namespace

GridState& gridState(VX_INSTANCE& instance) { return instance.grid ? *instance.grid : instance.grid.make(); }

const VX_GRID_INFO* gridOf(const VX_INSTANCE& instance) {
    return instance.isTabular() && instance.grid && instance.grid->grid ? &*instance.grid->grid : nullptr;
}

void vxBuildGridColumns(VX_INSTANCE& instance) {
    if (!instance.isTabular() || gridOf(instance)) return;
    build(instance, nullptr);
    gridFirstLayout(instance);
}

void vxRebuildGridColumns(VX_INSTANCE& instance) {
    if (!instance.isTabular()) return dropGrid(instance);
    const std::optional<VX_GRID_INFO> before = std::exchange(gridState(instance).grid, std::nullopt);
    build(instance, before ? &*before : nullptr);
    vxGridLayoutColumns(instance);
}

void vxReorderGridColumns(VX_INSTANCE& instance) {
    if (!gridOf(instance)) return;
    sortColumns(instance, *instance.grid->grid);
    vxGridLayoutColumns(instance);
}

bool vxGridNeedsRebuild(VX_INSTANCE& instance, const VX_GOB& object) {
    const VX_GRID_INFO* grid = gridOf(instance);
    if (!grid) return false;
    const auto column = std::ranges::find(grid->columns, &object, &VX_GRID_COLUMN::object);
    return column != grid->columns.end() && column->isShown == isHidden(instance, object);
}

void gridForgetObject(VX_INSTANCE& instance, const VX_GOB& object) {
    if (!instance.grid) return;
    for (LeftItems& left : instance.grid->leftItems)
        std::erase_if(left.items, [&](const LeftItems::Item& item) { return item.object == &object; });
    for (VX_CELL_RANGE& range : instance.grid->selection) std::erase(range.columns, &object);
    std::erase_if(instance.grid->selection, [](const VX_CELL_RANGE& range) { return range.columns.empty(); });
    if (!instance.grid->grid) return;
    VX_GRID_INFO& grid = *instance.grid->grid;
    for (VX_GRID_COLUMN& column : grid.columns) std::erase(column.items, &object);
    std::erase_if(grid.columns, [&](const VX_GRID_COLUMN& column) { return column.object == &object; });
    grid.shownCount = static_cast<int>(std::ranges::count(grid.columns, true, &VX_GRID_COLUMN::isShown));
}

// Hides the titles and totals of the column, because they would be printed over those of the next one.
void gridColumnWillBeRemoved(VX_INSTANCE& instance, const VX_GOB& column) {
    const VX_GRID_INFO* const grid = gridOf(instance);
    if (!grid) return;
    const auto found = std::ranges::find(grid->columns, &column, &VX_GRID_COLUMN::object);
    if (found == grid->columns.end()) return;
    const VX_BAND* const above =
        instance.furtherHeaders.empty() ? &instance.header : instance.furtherHeaders.back().get();
    const Rect place = designedRect(column);
    LeftItems left{column.name, place.left, place.width(), {}};
    Attr hidden = Attr::make();
    hidden->root = Root::whole;
    storeUnits(hidden, 0);
    for (VX_GOB* item : found->items) {
        const bool isTitle = item->kind == ObjectKind::text && item->band == above;
        if (item == &column || (!isTitle && (item->band == &instance.detail || !readsColumn(*item, column)))) continue;
        left.items.push_back({item, std::exchange(item->visible, hidden), hidden});
    }
    if (!left.items.empty()) gridState(instance).leftItems.push_back(std::move(left));
}
