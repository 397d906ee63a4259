/*
 * Sorts the objects of a definition into columns by their horizontal position. The constructor
 * first makes a column of each table column and computed field in the detail band, and decides
 * which of them repeat. Only then does it go through the bands and attach the remaining objects to
 * these columns, or put them in `others`. The result points into the definition, which must
 * therefore outlive it.
 */
#include "engine/crosstab/page_columns.h"

#include "engine/expr/tree.h"
#include "engine/model/column_object.h"
#include "engine/model/shapes.h"
#include "engine/syntaxgen/looks.h"

#include <algorithm>

namespace {

// Definitions can contain any number. Lengths are limited, because the sum of very large ones would overflow.
int lengthIn(const Attr& attribute) {
    constexpr int longest = 3'000'000;
    return std::clamp(numberIn(attribute), -longest, longest);
}

}  // namespace

int leftOf(const VX_GOB& object) {
    const auto* line = as<VX_GOB_LINE>(&object);
    return line ? std::min(lengthIn(line->x1), lengthIn(line->x2)) : lengthIn(object.x);
}
int widthOf(const VX_GOB& object) {
    const auto* line = as<VX_GOB_LINE>(&object);
    return line ? std::abs(lengthIn(line->x1) - lengthIn(line->x2)) : lengthIn(object.width);
}

namespace {

bool showsValue(const VX_GOB& object, int rowColumns) {
    const auto* column = as<VX_GOB_COLUMN>(&object);
    return column && column->column > rowColumns;
}

void classify(PageColumn& column, int rowColumns) {
    column.repeats = showsValue(*column.object, rowColumns);
    const auto* field = as<VX_GOB_COMPUTE>(column.object);
    if (!field) return;
    // If a field has several such functions, the highest level counts: with levels 0 and 2,
    // `total` becomes 2 and the column repeats.
    for (const VX_EXPR_NODE* function : vxExprCollectCrosstabFunctions(field->expression))
        column.total = std::max(column.total, static_cast<int>(function->keyLevel));
    if (column.total >= 0) {
        column.repeats = column.total > 0;
        return;
    }
    // One reference to a value column is enough: with two row columns, a field that uses columns 1
    // and 3 repeats.
    column.repeats = std::ranges::any_of(vxExprCollectColumnRefs(field->expression),
                                         [&](const VX_EXPR_NODE* node) { return node->column > rowColumns; });
}

bool isPageColumn(const std::vector<PageColumn>& columns, const VX_GOB& object) {
    return std::ranges::find(columns, &object, &PageColumn::object) != columns.end();
}

// Returns the column to which an object belongs: the first one that its left half touches. Returns null if there is
// none, or if the object is in the foreground or background.
PageColumn* columnOf(std::vector<PageColumn>& columns, const VX_INSTANCE& definition, const VX_GOB& object) {
    if (&*object.band == definition.foreground.get() || &*object.band == definition.background.get()) return nullptr;
    // Adding at least 1 lets an object without width, such as a vertical line, still touch a
    // column. With left 100 and width 80, `middle` is 140, so a column that starts at 139 can
    // match, but not one at 140.
    const int left = leftOf(object), middle = left + std::max(1, widthOf(object) / 2);
    for (PageColumn& column : columns)
        if (left < column.right() && column.left() < middle) return &column;
    return nullptr;
}

}  // namespace

DefinedPage::DefinedPage(VX_INSTANCE& definition, int rowColumns) {
    for (const auto& object : definition.detail.objects)
        if (object->kind == ObjectKind::column || object->kind == ObjectKind::compute)
            columns.emplace_back().object = object.get();
    // columnOf() takes the first match, so this order gives an object that touches two columns to
    // the left one.
    std::ranges::stable_sort(columns, {}, &PageColumn::left);
    for (PageColumn& column : columns) classify(column, rowColumns);
    forEachBand(definition, [&](VX_BAND& band) {
        for (const auto& object : band.objects) {
            if (object->kind == ObjectKind::crosstab || isPageColumn(columns, *object)) continue;
            PageColumn* const around = columnOf(columns, definition, *object);
            (around ? around->stacked : others).push_back(object.get());
        }
    });
}
