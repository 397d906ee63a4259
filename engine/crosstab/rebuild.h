// Makes the columns and objects of a dynamic crosstab from those of its definition. The keys in CrosstabCells decide
// how many copies of the columns there are.
#pragma once

#include "engine/crosstab/cells.h"
#include "engine/crosstab/crosstab.h"

void rebuildCrosstab(VX_INSTANCE& instance, VX_INSTANCE& definition, const CrosstabCells& cells);
void storeCells(VX_INSTANCE& instance, const CrosstabCells& cells);
