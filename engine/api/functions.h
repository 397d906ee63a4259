// The table of exported functions.
//
// Most functions are defined by a macro. The macro gets the function that does the work, and the result to return if
// the handle does not belong to a report or chart. The macro makes the C function, which must match the declaration in
// include/orvex. It also makes a row of this table, by which scripts and tests call the function by its name.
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

// Adds a function to the table by which scripts and tests call functions by name. Use this for functions that are not
// defined by the macros below.
#define ORVEX_CALLABLE(function) \
    static const FunctionRow function##InTable(#function, [](CallArguments& a) { return callByName(&function, a); });

// Defines an exported function whose first parameter is a handle. `parameters` are the others, in brackets.
// find(handle) finds the report or chart. If there is none, the result is `missing`. Otherwise the last argument of the
// macro is evaluated as the result. In this expression, the identifier that you pass as `subject` stands for the report
// or chart.
#define ORVEX_ENTRY(result, name, parameters, find, subject, missing, ...)                       \
    result name ORVEX_PARAMETERS parameters {                                                    \
        return answerWith<result>(#name, find(handle), missing,                                  \
                                  [&]([[maybe_unused]] auto& subject) { return __VA_ARGS__; });  \
    }                                                                                            \
    static const FunctionRow name##InTable(#name, [](CallArguments& arguments) {                 \
        return callByName(static_cast<result(*) ORVEX_PARAMETERS parameters>(&name), arguments); \
    });
#define ORVEX_PARAMETERS(...) (VX_HANDLE handle __VA_OPT__(, ) __VA_ARGS__)

// Defines an exported function that calls worker(VX_INSTANCE&, …) and returns its result, or `missing` if there is no
// such report. `parameters` are those after the handle, and `arguments` are their names.
#define ORVEX_FUNCTION(result, name, missing, worker, parameters, arguments) \
    ORVEX_ENTRY(result, name, parameters, instanceBehind, instance, missing, worker ORVEX_ARGUMENTS arguments)
#define ORVEX_ARGUMENTS(...) (instance __VA_OPT__(, ) __VA_ARGS__)
