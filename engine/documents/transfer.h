// Data of a report for the document in an OLE object: the values of its target expressions for the rows of its range, a
// line for each row or group.
#pragma once

#include "engine/model/embedded.h"

#include <string>

struct TransferTexts {
    Text tabText;       // fields between tabs
    std::string table;  // the same as a table in a rich text
};
enum class FirstLine : std::int32_t { data, headings, empty };  // of the tab text, by the numbers that programs give
// Without rows or expressions both are empty.
TransferTexts transferTexts(VX_INSTANCE& instance, const VX_GOB_OLE& object, FirstLine firstLine);
