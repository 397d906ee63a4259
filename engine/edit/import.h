// Imports rows from files and other sources. Their values are checked by the rules of the columns, like typed ones.
#pragma once

#include "engine/data/import/import.h"

struct ImportRange {
    int firstRow = 1, lastRow = 0;  // of the source, from 1; 0 as the last one means all
    int firstColumn = 1, lastColumn = 0;
};
struct ImportRequest {
    ImportPlace place;
    ImportRange range;
};

// Adds the rows of the source to the report, and returns how many. In query mode, puts them into the existing rows as
// conditions. If this fails, the rows that were added before stay.
Expected<int> vxImportRows(VX_INSTANCE& instance, CVX_ImportData& source, int firstTarget, const ImportRange& range);
Expected<int> vxImportData(VX_INSTANCE& instance, const ImportRequest& request);
