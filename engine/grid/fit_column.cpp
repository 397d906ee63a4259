// The width that a column needs for its content.
#include "engine/grid/grid.h"
#include "engine/layout/autosize.h"
#include "engine/layout/looks.h"
#include "engine/model/column_object.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/units.h"
#include "engine/rows/rows.h"

#include <algorithm>

namespace {

// The width of the widest text above a column in the headers of a grid
int widthOfHeaders(VX_INSTANCE& instance, const VX_GOB& column) {
    int width = 0;
    const VX_GRID_INFO* grid = gridOf(instance);
    if (!grid) return width;
    const auto found = std::ranges::find(grid->columns, &column, &VX_GRID_COLUMN::object);
    if (found == grid->columns.end()) return width;
    for (const VX_GOB* item : found->items)
        if (item != &column && kindOf(instance, *item->band) == BandKind::header)
            width = std::max(width, widthOfText(instance, *item, textShownBy(instance, *item, 0)));
    return width;
}

}  // namespace

int widthThatFits(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int rows, std::u16string_view extra) {
    // Widths are in pixels until the return statement. This minimum keeps a column without any
    // text, or outside a grid, from shrinking to its margins alone.
    constexpr int least = 4;
    int width = std::max(least, widthOfHeaders(instance, column));
    // A limit beyond the last row is cut to the row count. With 0 or less no row is measured, and
    // the headers or the minimum decide.
    for (int row = 0; row < std::min(rows, instance.rows.set->count()); ++row) {
        const EvaluationRow scope(instance, row);
        width = std::max(width, widthOfText(instance, column, textShownBy(instance, column, row)));
    }
    // Added to the widest text, not compared with it: a widest text of 50, an extra of 10 and
    // margins of 3 give 50 + 10 + 2 * 3 = 66 pixels.
    if (!extra.empty()) width += widthOfText(instance, column, extra);
    return vxPixelsToUnitsX(instance, width + 2 * cellMargin(instance, column));
}
