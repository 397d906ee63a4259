// Returns how many steps a random test takes: ORVEX_STEPS if this environment variable is set, otherwise the usual
// number. With the address sanitizer, this is a tenth of the usual number, because each step takes much longer.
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
