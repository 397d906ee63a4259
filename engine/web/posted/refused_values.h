// The values that the user had entered when a request was refused. The next page shows them again, except for
// passwords, values that were themselves refused, and values in rows that another user has changed. In query mode it
// also shows values that were refused. Each value belongs to its row and is never shown in another one.
#pragma once

#include "engine/rows/remembered_row.h"

struct RefusedValues {
    struct Typed {
        RememberedRow row;
        int column;
        Value value;
    };
    std::vector<Typed> typed;
};
