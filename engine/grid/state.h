// What engine/grid stores in each report.
#pragma once

#include "engine/grid/grid.h"
#include "engine/grid/selection.h"
#include "engine/model/attr.h"

// The titles and totals of a column that was removed. They stay hidden until a new column takes its place.
struct LeftItems {
    struct Item {
        VX_GOB* object;
        Attr visibleBefore, hidden;
    };
    Text column;              // the name of the column
    int left = 0, width = 0;  // as in the definition
    std::vector<Item> items;
};

struct GridState {
    std::optional<VX_GRID_INFO> grid;
    std::vector<LeftItems> leftItems;
    std::vector<VX_CELL_RANGE> selection;
};
GridState& gridState(VX_INSTANCE& instance);

// Places the columns on pages of this width. Returns null if there is no grid, if the pages have no width, or if all
// columns are on the page where the grid begins. See ColumnsOnPages.
std::unique_ptr<class ColumnsOnPages> gridOnPages(VX_INSTANCE& instance, double left, double pageWidth);
