// An argument of any type, for tests that call many functions with a report that does not exist. It becomes `report`
// for a parameter of type VX_HANDLE, `result` for one of type intptr_t*, and otherwise an empty value.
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
