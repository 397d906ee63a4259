// Selected cells. They are stored as ranges of rows. Each range has a list of the columns that are selected in its
// rows.
//
// As a text, a range consists of the row where it begins, the row where it ends, and all its columns, such as
// "1/3/name/price". Several ranges are separated by ";". Rows count from 1 in these texts.
#pragma once

#include "engine/layout/bands.h"

#include <string_view>
#include <vector>

struct VX_CELL_RANGE {
    Point from, to;  // positions of the mouse, in pixels of the report
    int startRow = 0, endRow = 0;
    std::vector<VX_GOB*> columns;
    Pane pane = Pane::left;

    int firstRow() const { return startRow < endRow ? startRow : endRow; }
    int lastRow() const { return startRow < endRow ? endRow : startRow; }
};

bool hasSelectedCells(const VX_INSTANCE& instance);
bool vxIsCellSelected(const VX_INSTANCE& instance, const VX_GOB& object, int row);
Text vxDescribeCellSelection(VX_INSTANCE& instance);
// Returns the values of the selected cells, with a line for each row of each range and tabs between the cells.
Text vxCellSelectionText(VX_INSTANCE& instance);

// These functions change the selection. The caller has to repaint the report.
void vxClearCellSelection(VX_INSTANCE& instance);
// Selects the cells that a text names. If the text names a row or an object that does not exist, returns false and
// leaves the selection as it is.
bool vxSetCellSelection(VX_INSTANCE& instance, std::u16string_view text);
// Selects a column of the grid, counted from 0, in all rows. With `extends`, the last range of the selection is
// replaced by all columns from its leftmost one to this one.
void selectGridColumn(VX_INSTANCE& instance, int column, bool adds, bool extends);

// With the mouse
struct SelectionKeys {
    bool adds = false, extends = false;
};
void vxCellSelectionPress(VX_INSTANCE& instance, Point point, SelectionKeys keys);
void vxExtendCellSelection(VX_INSTANCE& instance, Point point);
void vxCellSelectionRelease(VX_INSTANCE& instance);
