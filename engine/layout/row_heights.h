// Rows with a height of their own, which the user has changed with the mouse, or which the program has set.
#pragma once

#include "engine/layout/layout.h"

// Sets the height of the rows from `first` to `end` - 1, in units of the report. Rows count from 0.
void vxSetRowRangeHeight(VX_INSTANCE& instance, int first, int end, int height);

// Makes the fields and computed values of each row grow with the row. Drop-down lists and edit masks keep their height,
// because they have only one line.
void stretchItemsToRows(VX_INSTANCE& instance);
