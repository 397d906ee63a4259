// A value that converts to an argument of any type: the report, the pointer to the result, or otherwise an empty value.
// With it, a test can call many functions for a report that does not exist.
#pragma once

#include "orvex/types.h"

#include <cstdint>
#include <type_traits>

struct Anything {
    VX_HANDLE report;
    intptr_t* result;
    template <class Type>
    operator Type() const {
        if constexpr (std::is_same_v<Type, VX_HANDLE>)
            return report;
        else if constexpr (std::is_same_v<Type, intptr_t*>)
            return result;
        else
            return Type{};
    }
};
