// Cells that are selected: ranges of rows, each with the columns that belong to it.
//
// As text a range is "first row/last row/column/column", several are parted by ";". Rows count from 1.
#pragma once

#include "engine/layout/bands.h"

#include <string_view>
#include <vector>

struct VX_CELL_RANGE {
    Point from, to;  // of the mouse, in pixels of the report
    int startRow = 0, endRow = 0;
    std::vector<VX_GOB*> columns;
    Pane pane = Pane::left;

    int firstRow() const { return startRow < endRow ? startRow : endRow; }
    int lastRow() const { return startRow < endRow ? endRow : startRow; }
};

bool hasSelectedCells(const VX_INSTANCE& instance);
bool vxIsCellSelected(const VX_INSTANCE& instance, const VX_GOB& object, int row);
Text vxDescribeCellSelection(VX_INSTANCE& instance);
Text vxCellSelectionText(VX_INSTANCE& instance);  // what the cells hold: rows on lines, cells between tabs

// The selection changes. Whoever shows the report paints it again.
void vxClearCellSelection(VX_INSTANCE& instance);
bool vxSetCellSelection(VX_INSTANCE& instance, std::u16string_view text);  // false: the text is wrong, nothing changed
void selectGridColumn(VX_INSTANCE& instance, int column, bool adds, bool extends);  // of the grid, from 0; all rows

// With the mouse
struct SelectionKeys {
    bool adds = false, extends = false;
};
void vxCellSelectionPress(VX_INSTANCE& instance, Point point, SelectionKeys keys);
void vxExtendCellSelection(VX_INSTANCE& instance, Point point);
void vxCellSelectionRelease(VX_INSTANCE& instance);
