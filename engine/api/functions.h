// The table of exported functions.
//
// A row names the function, what it answers when there is nothing behind the handle, and the worker that runs with the
// instance or chart there. The C entry point is made from it and must match the declaration in include/orvex. The same
// row lets scripts and tests call the function by name.
#pragma once

#include "engine/api/calls/call_arguments.h"
#include "engine/api/entry.h"

#include <string_view>

struct FunctionRow {
    FunctionRow(std::string_view name, VX_CALL_VALUE (*call)(CallArguments&));

    static const FunctionRow* first();
    static const FunctionRow* find(std::string_view name);

    std::string_view name;
    VX_CALL_VALUE (*call)(CallArguments&);
    const FunctionRow* next;
};

// A function that scripts and tests can call by name, with an entry point of its own.
#define ORVEX_CALLABLE(function) \
    static const FunctionRow function##InTable(#function, [](CallArguments& a) { return callByName(&function, a); });

// result, name, parameters after the handle; how to find what the handle stands for, and its name; the answer without
// it, and that with it, an expression
#define ORVEX_ENTRY(result, name, parameters, find, subject, missing, ...)                       \
    result name ORVEX_PARAMETERS parameters {                                                    \
        return answerWith<result>(#name, find(handle), missing,                                  \
                                  [&]([[maybe_unused]] auto& subject) { return __VA_ARGS__; });  \
    }                                                                                            \
    static const FunctionRow name##InTable(#name, [](CallArguments& arguments) {                 \
        return callByName(static_cast<result(*) ORVEX_PARAMETERS parameters>(&name), arguments); \
    });
#define ORVEX_PARAMETERS(...) (VX_HANDLE handle __VA_OPT__(, ) __VA_ARGS__)

// result, name, answer without an instance, worker(VX_INSTANCE&, …), parameters after the handle, their names
#define ORVEX_FUNCTION(result, name, missing, worker, parameters, arguments) \
    ORVEX_ENTRY(result, name, parameters, instanceBehind, instance, missing, worker ORVEX_ARGUMENTS arguments)
#define ORVEX_ARGUMENTS(...) (instance __VA_OPT__(, ) __VA_ARGS__)
