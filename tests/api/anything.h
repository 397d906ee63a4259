// Any argument of a function that answers before it looks at most of them.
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
