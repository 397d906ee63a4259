// What the grid room keeps with an instance.
#pragma once

#include "engine/grid/grid.h"
#include "engine/grid/selection.h"

struct GridState {
    std::optional<VX_GRID_INFO> grid;
    std::vector<VX_CELL_RANGE> selection;
};
GridState& gridState(VX_INSTANCE& instance);

// Null when all columns stand on the page on which the grid begins. See ColumnsOnPages.
std::unique_ptr<class ColumnsOnPages> gridOnPages(VX_INSTANCE& instance, double left, double pageWidth);
