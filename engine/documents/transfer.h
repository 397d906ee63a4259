// Makes texts from the data of a report, for the document in an OLE object. They contain the values of the object's
// target expressions, with a line for each row in the object's range, or for each group.
#pragma once

#include "engine/model/embedded.h"

#include <string>

struct TransferTexts {
    Text tabText;       // values separated by tabs
    std::string table;  // the same values as a table in Rich Text Format
};
// What the first line of tabText contains. Programs use these numbers.
enum class FirstLine : std::int32_t { data, headings, empty };
// Makes tabText and table for an OLE object. These two texts are empty if there are no rows or no expressions.
TransferTexts transferTexts(VX_INSTANCE& instance, const VX_GOB_OLE& object, FirstLine firstLine);
