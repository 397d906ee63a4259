// Converts to an argument of any type. With it, a test calls many functions that use only the report and the pointer to
// the result, because there is no such report.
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
