// The columns and objects of a dynamic crosstab, made from those of its definition for the columns that were found.
#pragma once

#include "engine/crosstab/cells.h"
#include "engine/crosstab/crosstab.h"

void rebuildCrosstab(VX_INSTANCE& instance, VX_INSTANCE& definition, const CrosstabCells& cells);
void storeCells(VX_INSTANCE& instance, const CrosstabCells& cells);
