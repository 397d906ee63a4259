// Macros for the exported functions of charts. Most of these pass their arguments to a function of engine/graph with
// the same name.
#pragma once

#include "engine/api/functions.h"
#include "engine/graph/functions.h"
#include "engine/graph/life.h"

inline GraphAxis axisCalled(int number) {
    return isAxis(number) ? GraphAxis{number} : throw std::invalid_argument("there is no such axis");
}
template <class Result, class Setting>  // stores a setting at an address from the program
int answerAt(Result* place, const Setting& setting) {
    given(place) = static_cast<Result>(setting);
    return 0;
}

// Returns a text to the program. The chart keeps the text in memory until it returns the next one.
inline const char16_t* lend(CgrGraph& graph, const Text& text) {
    if (!text.given()) return nullptr;
    graph.outside.lent = text;
    return text.c_str();
}

// Defines an exported function for a chart. `parameters` are those after the handle, in brackets. The last argument is
// an expression for the result, in which `graph` is the chart.
#define GRAPH_ANSWER(result, name, parameters, ...) \
    ORVEX_ENTRY(result, name, parameters, grFindGraph, graph, Status::failed, __VA_ARGS__)

// Defines an exported function that only passes its arguments on to the function of engine/graph with the same name.
#define GRAPH_FUNCTION(name, parameters, arguments) GRAPH_ANSWER(int, name, parameters, name GRAPH_ARGUMENTS arguments)
#define GRAPH_ARGUMENTS(...) (graph __VA_OPT__(, ) __VA_ARGS__)
