// What the documents room keeps with a report.
#pragma once

#include "engine/data/large_object.h"
#include "engine/model/instance.h"

#include <map>

// Of OLE objects, by the number that the definition gives to each. Only the programs that made them understand them, so
// they are kept as they came and go wherever their report goes.
using OleContents = std::map<int, LargeBytes>;

struct DocumentsState {
    OleContents contents;
};
DocumentsState& documentsState(VX_INSTANCE& instance);
