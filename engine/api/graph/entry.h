// How a call of the host reaches a chart, and the table of the functions for charts.
//
// A row names the function, its parameters after the chart, and what it answers. The C entry point is made from it and
// must match the declaration in orvex/graph.h. Most rows hand their arguments to the function of the same name for the
// chart itself.
#pragma once

#include "engine/api/functions.h"
#include "engine/graph/functions.h"
#include "engine/graph/life.h"

#include <stdexcept>

template <class Result, class Worker>
Result answerGraph(const char* function, VX_HANDLE handle, Worker&& worker) {
    const std::shared_ptr<CgrGraph> graph = grFindGraph(handle);
    if (!graph) return toHost<Result>(Status::failed);
    return guarded<Result>(function, [&] {
        const Operation operation(Operation::StartedBy::host);
        return std::forward<Worker>(worker)(*graph);
    });
}

// Arguments that cannot be used end the call.
template <class T>
T& given(T* place) {
    if (!place) throw std::invalid_argument("a place or value is null");
    return *place;
}
inline GraphAxis axisCalled(int number) {
    return isAxis(number) ? GraphAxis{number} : throw std::invalid_argument("there is no such axis");
}
template <class Result, class Setting>  // of what is asked for by its address
int answerAt(Result* place, const Setting& setting) {
    given(place) = static_cast<Result>(setting);
    return 0;
}

// Keeps a text that was made for the answer.
inline const char16_t* lend(CgrGraph& graph, const Text& text) {
    if (!text.given()) return nullptr;
    graph.outside.lent = text;
    return text.c_str();
}

// result, name, parameters after the chart, and the answer, an expression with `graph`
#define GRAPH_ANSWER(result, name, parameters, ...)                                                               \
    result name GRAPH_PARAMETERS parameters {                                                                     \
        return answerGraph<result>(#name, handle, [&]([[maybe_unused]] CgrGraph& graph) { return __VA_ARGS__; }); \
    }                                                                                                             \
    GRAPH_CALLABLE(result, name, parameters)

// The same for those that only pass their arguments on
#define GRAPH_FUNCTION(name, parameters, arguments) GRAPH_ANSWER(int, name, parameters, name GRAPH_ARGUMENTS arguments)

#define GRAPH_PARAMETERS(...) (VX_HANDLE handle __VA_OPT__(, ) __VA_ARGS__)
#define GRAPH_ARGUMENTS(...) (graph __VA_OPT__(, ) __VA_ARGS__)
#define GRAPH_CALLABLE(result, name, parameters)                                                 \
    static const FunctionRow name##InTable(#name, [](CallArguments& arguments) {                 \
        return callByName(static_cast<result(*) GRAPH_PARAMETERS parameters>(&name), arguments); \
    });
