// Rows from outside, as if a person had typed them in.
#pragma once

#include "engine/data/import/import.h"

struct ImportRange {
    int firstRow = 1, lastRow = 0;  // of the source; 0: all
    int firstColumn = 1, lastColumn = 0;
};
struct ImportRequest {
    ImportPlace place;
    ImportRange range;
};

// Adds rows behind the others and answers their number. After a failure those before it stay.
Expected<int> vxImportRows(VX_INSTANCE& instance, CVX_ImportData& source, int firstTarget, const ImportRange& range);
Expected<int> vxImportData(VX_INSTANCE& instance, const ImportRequest& request);
