// Rows that have a height of their own, because a person dragged their edge or the program said so.
#pragma once

#include "engine/layout/layout.h"

// Units of the report for the rows from `first` up to `end`, counted from 0.
void vxSetRowRangeHeight(VX_INSTANCE& instance, int first, int end, int height);

// Makes what is edited or computed in a row as high as the row leaves room for: texts, boxes and buttons, but not
// lists and masks, which are one line high.
void stretchItemsToRows(VX_INSTANCE& instance);
