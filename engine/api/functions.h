// The table of exported functions.
//
// A row names the function, what it answers without an instance, and the worker that runs with the instance. The C
// entry point is made from it and must match the declaration in include/orvex. The same row lets scripts and tests call
// the function by name.
#pragma once

#include "engine/api/entry.h"
#include "orvex/calls.h"

#include "orvex/export.h"
#include "orvex/types.h"

#include <optional>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

// Hands a script's values to a C function, one parameter after the other. Parameters that take an answer are filled in
// here: `double* value`, and `char16_t* text, int size`.
class CallArguments {
public:
    CallArguments(VX_HANDLE report, const VX_CALL_VALUE* values, int count)
        : report_(report), next_(values), end_(values + count) {}

    bool matched() const { return !failed_ && next_ == end_; }
    void give(VX_CALL_ANSWER answer, void* context) const;  // each value that came back

    // Functions of the host and records that only a program can give are passed as null.
    template <class Parameter>
    Parameter take() {
        static_assert(std::is_pointer_v<Parameter>, "teach the table this type of parameter");
        return nullptr;
    }

private:
    static constexpr int textSize = 65536;
    struct Place {
        VX_CALL_VALUE value{};
        std::u16string text;
        const char16_t* handedOut = nullptr;
        std::uint32_t whole32 = 0;
        float real = 0;
        bool isAnswer = false;
        int whole = 0;
    };

    Place& place();
    const VX_CALL_VALUE& nextValue();

    VX_HANDLE report_;
    const VX_CALL_VALUE* next_;
    const VX_CALL_VALUE* end_;
    bool failed_ = false, reportGiven_ = false, sizeWanted_ = false;
    std::optional<int> countWanted_;
    std::vector<std::unique_ptr<Place>> places_;
};

template <>
VX_HANDLE CallArguments::take<VX_HANDLE>();
template <>
int CallArguments::take<int>();
template <>
std::uint32_t CallArguments::take<std::uint32_t>();
template <>
double CallArguments::take<double>();
template <>
const char16_t* CallArguments::take<const char16_t*>();
template <>
const double* CallArguments::take<const double*>();
template <>
const std::int32_t* CallArguments::take<const std::int32_t*>();
template <>
const std::uint32_t* CallArguments::take<const std::uint32_t*>();
template <>
const float* CallArguments::take<const float*>();
template <>
const VX_DATETIME* CallArguments::take<const VX_DATETIME*>();
template <>
const VX_DECIMAL* CallArguments::take<const VX_DECIMAL*>();
template <>
const VX_CALL_VALUE* CallArguments::take<const VX_CALL_VALUE*>();  // all that are left; their count follows
template <>
double* CallArguments::take<double*>();
template <>
int* CallArguments::take<int*>();
template <>
std::uint32_t* CallArguments::take<std::uint32_t*>();
template <>
VX_DATETIME* CallArguments::take<VX_DATETIME*>();
template <>
VX_DECIMAL* CallArguments::take<VX_DECIMAL*>();
template <>
char16_t* CallArguments::take<char16_t*>();
template <>
const char16_t** CallArguments::take<const char16_t**>();  // a text that goes back
template <>
VX_NAME* CallArguments::take<VX_NAME*>();

VX_CALL_VALUE callResult(std::intptr_t number);
VX_CALL_VALUE callResult(double number);
VX_CALL_VALUE callResult(VX_HANDLE handle);
VX_CALL_VALUE callResult(const char16_t* text);

template <class Result, class... Parameters>
VX_CALL_VALUE callByName(Result (*function)(Parameters...), CallArguments& arguments) {
    std::tuple<Parameters...> values{arguments.take<Parameters>()...};  // braces: from left to right
    if (!arguments.matched()) return {};
    if constexpr (std::is_same_v<Result, VX_HANDLE> || std::is_same_v<Result, double>)
        return callResult(std::apply(function, values));
    else if constexpr (std::is_convertible_v<Result, const char16_t*>)
        return callResult(static_cast<const char16_t*>(std::apply(function, values)));
    else if constexpr (std::is_pointer_v<Result>)
        return callResult(reinterpret_cast<std::intptr_t>(std::apply(function, values)));
    else
        return callResult(static_cast<std::intptr_t>(std::apply(function, values)));
}

struct FunctionRow {
    FunctionRow(std::string_view name, VX_CALL_VALUE (*call)(CallArguments&));

    static const FunctionRow* find(std::string_view name);

    std::string_view name;
    VX_CALL_VALUE (*call)(CallArguments&);
    const FunctionRow* next;
};

#define ORVEX_PARAMETERS(...) (VX_HANDLE report __VA_OPT__(, ) __VA_ARGS__)
#define ORVEX_ARGUMENTS(...) (instance __VA_OPT__(, ) __VA_ARGS__)

// A function that scripts and tests can call by name, with an entry point of its own.
#define ORVEX_CALLABLE(function) \
    static const FunctionRow function##InTable(#function, [](CallArguments& a) { return callByName(&function, a); });

// result, name, answer without an instance, worker(VX_INSTANCE&, …), parameters after the handle, their names
#define ORVEX_FUNCTION(result, name, missing, worker, parameters, arguments)                                \
    result name ORVEX_PARAMETERS parameters {                                                               \
        return answerHost<result>(#name, report, missing,                                                   \
                                  [&](VX_INSTANCE& instance) { return worker ORVEX_ARGUMENTS arguments; }); \
    }                                                                                                       \
    ORVEX_CALLABLE(name)
