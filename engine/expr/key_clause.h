// Key clauses: the condition by which a large object is found in its table. It is SQL, in which references like :id or
// :#3 stand for values of the row.
#pragma once

#include "engine/model/instance.h"

#include <string_view>
#include <vector>

struct KeyClausePart {
    std::u16string_view text;  // as it stands there; of a reference the name alone
    bool isReference = false;
    int column = 0;  // that is referred to; 0 when there is none
};
// The texts are parts of the clause.
std::vector<KeyClausePart> partsOfKeyClause(VX_INSTANCE& instance, std::u16string_view clause);
