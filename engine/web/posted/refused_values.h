// What people typed with a request that was refused: they get it back, where it was no reason for that. It goes with
// its row, and nobody sees it in another one.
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
