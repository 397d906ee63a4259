// Documents that are open in other applications, each as a file. Only files in engine/documents include this header.
//
// What is written into such a file goes back to the row or OLE object from which it was opened. Meanwhile the user may
// have sorted, filtered or retrieved the rows. If all rows were retrieved again, the row is found by its key.
#pragma once

#include "engine/documents/documents.h"
#include "engine/rows/rows.h"

struct PlaceOfDocument {
    int number = 0;  // the column, or the number of an OLE object
    RowId row = 0;   // 0 for an OLE object
    // The content that the object shows when the document is opened. Empty for an empty item, even if the document is
    // made from a template.
    LargeBytes before;
    bool isReadOnly = false;
};
// Opens a document in an application of the desktop. If it is open already, and was not replaced in the report since,
// the same file is shown again, with what was written into it.
Opened openOutside(VX_INSTANCE& instance, const PlaceOfDocument& place, const ShownDocument& shown);
