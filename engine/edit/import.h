// Imports rows from files and other sources. Their values are checked by the rules of the columns, except for empty
// texts.
#pragma once

#include "engine/data/import/import.h"

struct ImportRange {
    // Rows and columns of the source, from 1. If `lastRow` or `lastColumn` is 0, the range goes to the end of the
    // source. If the source names its columns, `firstColumn` and `lastColumn` are ignored.
    int firstRow = 1, lastRow = 0;
    int firstColumn = 1, lastColumn = 0;
};
struct ImportRequest {
    ImportPlace place;
    ImportRange range;
};

// Adds the rows of the source to the report, and returns how many. Fails if there are none. In query mode, puts them
// into the existing rows as conditions. If the import fails, the rows that it has added until then stay in the report.
Expected<int> vxImportRows(VX_INSTANCE& instance, CVX_ImportData& source, int firstTarget, const ImportRange& range);
Expected<int> vxImportData(VX_INSTANCE& instance, const ImportRequest& request);
