// The table of exported functions.
//
// A row names the function, what it answers without an instance, and the worker that runs with the instance. The C
// entry point is made from it and must match the declaration in include/orvex. The same row lets scripts and tests call
// the function by name.
#pragma once

#include "engine/api/call_arguments.h"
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
