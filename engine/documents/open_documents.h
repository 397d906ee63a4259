// Documents that other programs have open, each as a file of its own. Only this room looks here.
//
// What is written into such a file belongs to the row that it was opened in, wherever that is by then: people sort,
// filter and retrieve while they write a letter. A row that was read anew is found by its key.
#pragma once

#include "engine/documents/documents.h"
#include "engine/rows/rows.h"

struct PlaceOfDocument {
    int number = 0;     // the column, or the number of an OLE object
    RowId row = 0;      // 0: an OLE object
    LargeBytes before;  // what is there; a template may be shown in place of nothing
    bool isReadOnly = false;
};
// One that is open already is shown again, with what was written into it.
Opened openOutside(VX_INSTANCE& instance, const PlaceOfDocument& place, const ShownDocument& shown);
