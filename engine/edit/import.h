// Rows from outside, as if a person had typed them in.
#pragma once

#include "engine/data/import/import.h"

#include <optional>

struct ImportRange {
    int firstRow = 1, lastRow = 0;  // of the source; 0: all
    int firstColumn = 1, lastColumn = 0;
};
struct ImportRequest {
    ImportPlace place;
    ImportRange range;
};

// Adds rows behind the others. Their number, or an ImportFailure; the rows before it stay.
int vxImportRows(VX_INSTANCE& instance, CVX_ImportData& source, int firstTarget, const ImportRange& range);
int vxImportData(VX_INSTANCE& instance, const ImportRequest& request);
