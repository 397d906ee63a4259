#include "engine/crosstab/page_order.h"

#include "engine/crosstab/page_columns.h"
#include "engine/layout/objects.h"
#include "engine/model/shapes.h"
#include "engine/syntaxgen/looks.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <unordered_map>

namespace {

void moveBy(VX_GOB& object, int by) {
    if (by == 0) return;
    if (auto* line = as<VX_GOB_LINE>(&object)) {
        for (Attr* end : {&line->x1, &line->x2}) storeUnits(*end, nearestInt32(double(numberIn(*end)) + by));
    } else {
        storeUnits(object.x, nearestInt32(double(numberIn(object.x)) + by));
    }
}
void widenBy(VX_GOB& object, int by) {
    if (by == 0) return;
    if (auto* line = as<VX_GOB_LINE>(&object)) {
        Attr& end = numberIn(line->x1) > numberIn(line->x2) ? line->x1 : line->x2;
        storeUnits(end, nearestInt32(double(numberIn(end)) + by));
    } else {
        storeUnits(object.width, std::max(0, nearestInt32(double(numberIn(object.width)) + by)));
    }
}

// A column that vxModify has not removed from the definition, with the objects that belong to it.
struct Group {
    VX_GOB* column;
    std::vector<VX_GOB*> objects;  // including the column
};

// Call this after a column was moved. If columns overlap now, moves them to the right until they are side by side.
void partColumns(std::vector<Group>& groups) {
    std::ranges::stable_sort(groups, {}, [](const Group& group) { return leftOf(*group.column); });
    int end = groups.empty() ? 0 : leftOf(*groups.front().column);
    for (Group& group : groups) {
        const int by = std::max(0, end - leftOf(*group.column));
        for (VX_GOB* object : group.objects) moveBy(*object, by);
        end = leftOf(*group.column) + widthOf(*group.column);
    }
}

}  // namespace

void PageOrder::remember(VX_INSTANCE& definition) {
    const auto placed = [](const VX_GOB* object) { return Placed{object, leftOf(*object), widthOf(*object)}; };
    columns_.clear();
    for (const PageColumn& column : DefinedPage(definition, 0).columns) {
        Column& known = columns_.emplace_back(Column{placed(column.object), {}});
        for (const VX_GOB* stacked : column.stacked) known.stacked.push_back(placed(stacked));
    }
}

void PageOrder::restore(VX_INSTANCE& definition) {
    std::unordered_map<const VX_GOB*, VX_GOB*> there;
    forEachObject(definition, [&](VX_GOB& object) { there[&object] = &object; });
    const auto find = [&](const Placed& placed) {
        const auto found = there.find(placed.object);
        return found == there.end() ? nullptr : found->second;
    };
    std::vector<int> grown;
    for (const Column& column : columns_) {
        const VX_GOB* const object = find(column.itself);
        grown.push_back(object ? widthOf(*object) - column.itself.width : 0);
    }
    // An object that belongs to a column grows with all columns whose whole width it covers.
    const auto grownUnder = [&](const Placed& placed) {
        int by = 0;
        for (std::size_t i = 0; i < columns_.size(); ++i) {
            const Placed& column = columns_[i].itself;
            if (placed.left <= column.left && column.right() <= placed.right()) by += grown[i];
        }
        return by;
    };

    std::vector<Group> groups;
    bool isMoved = false;
    int room = 0;  // by how much the columns to the left have grown
    for (std::size_t i = 0; i < columns_.size(); room += grown[i++]) {
        VX_GOB* const column = find(columns_[i].itself);
        if (!column) continue;
        const int own = leftOf(*column) - columns_[i].itself.left, by = own != 0 ? own : room;
        isMoved |= own != 0;
        if (own == 0) moveBy(*column, by);
        Group& group = groups.emplace_back(Group{column, {column}});
        for (const Placed& placed : columns_[i].stacked) {
            VX_GOB* const object = find(placed);
            if (!object) continue;
            group.objects.push_back(object);
            if (widthOf(*object) == placed.width) widenBy(*object, grownUnder(placed));
            if (leftOf(*object) == placed.left) moveBy(*object, by);  // otherwise it was moved on purpose
        }
    }
    if (isMoved) partColumns(groups);
    remember(definition);
}
