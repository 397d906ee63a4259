// Reads a number from an environment variable. Random tests take their seed and their number of steps from there, so
// that a run can be repeated or made longer.
#pragma once

#include <cstdlib>

inline unsigned givenNumber(const char* variable, unsigned otherwise) {
    const char* const given = std::getenv(variable);
    return given ? static_cast<unsigned>(std::strtoul(given, nullptr, 10)) : otherwise;
}
