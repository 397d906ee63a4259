// Imports rows from files and other sources. Their values are checked as if the user had typed them.
#pragma once

#include "engine/data/import/import.h"

struct ImportRange {
    int firstRow = 1, lastRow = 0;  // of the source, from 1; a last one of 0 means all
    int firstColumn = 1, lastColumn = 0;
};
struct ImportRequest {
    ImportPlace place;
    ImportRange range;
};

// Adds the rows of the source after the existing ones, and returns how many. If it fails, the rows that were added
// before stay.
Expected<int> vxImportRows(VX_INSTANCE& instance, CVX_ImportData& source, int firstTarget, const ImportRange& range);
Expected<int> vxImportData(VX_INSTANCE& instance, const ImportRequest& request);
