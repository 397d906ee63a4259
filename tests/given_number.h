// A number that whoever looks for faults gives to a test: what is random begins with it, or goes on for longer.
#pragma once

#include <cstdlib>

inline unsigned givenNumber(const char* variable, unsigned otherwise) {
    const char* const given = std::getenv(variable);
    return given ? static_cast<unsigned>(std::strtoul(given, nullptr, 10)) : otherwise;
}
