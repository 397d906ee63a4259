// Rows with a height of their own, which the user has changed with the mouse, or which the program has set.
#pragma once

#include "engine/layout/layout.h"

// Sets the height of the rows from `first` up to `end`, in units of the report. Rows count from 0.
void vxSetRowRangeHeight(VX_INSTANCE& instance, int first, int end, int height);

// Makes the fields and computed values of a row as high as the row allows. Lists and edit masks stay as they are,
// because they have only one line.
void stretchItemsToRows(VX_INSTANCE& instance);
