// How many steps random work takes, unless somebody who looks for faults says so. The sanitizers make each of them many
// times as slow.
#pragma once

#include "tests/given_number.h"

inline unsigned givenSteps(unsigned usual) {
#ifdef __SANITIZE_ADDRESS__
    constexpr unsigned slower = 10;
#else
    constexpr unsigned slower = 1;
#endif
    return givenNumber("ORVEX_STEPS", usual / slower);
}
