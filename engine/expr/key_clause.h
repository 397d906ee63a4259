// A key clause is the SQL condition that finds a large object in its table. It can contain references such as :id or
// :#3 to values of the row.
#pragma once

#include "engine/model/instance.h"

#include <string_view>
#include <vector>

struct KeyClausePart {
    std::u16string_view text;  // the SQL as it is written; for a reference only the name, without ":" and "#"
    bool isReference = false;
    int column = 0;  // the column of a reference; 0 if there is no such column
};
// Splits a key clause into references and the SQL between them. The texts of the parts point into `clause`.
std::vector<KeyClausePart> partsOfKeyClause(VX_INSTANCE& instance, std::u16string_view clause);
