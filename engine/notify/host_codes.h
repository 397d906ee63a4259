// The numbers that hosts know for how something ended: what functions answer, and what events tell.
#pragma once

#include "engine/model/status.h"

#include <type_traits>

// The number that hosts know for a status.
constexpr int codeOf(Status status) { return static_cast<int>(status); }

// What a host is told. A status of a function that answers no signed number is null or 0.
template <class Result, class Answer>
constexpr Result toHost(Answer answer) {
    return static_cast<Result>(answer);
}
template <class Result>
constexpr Result toHost(Status status) {
    if constexpr (std::is_same_v<Result, Status>)
        return status;  // for work within a larger one
    else if constexpr (std::is_integral_v<Result> && std::is_signed_v<Result>)
        return codeOf(status);
    else
        return Result{};
}
template <class Result, class Value>
constexpr Result toHost(Expected<Value> outcome) {
    return outcome ? static_cast<Result>(*outcome) : toHost<Result>(outcome.status());
}
