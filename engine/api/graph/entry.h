// The rows of the functions for charts. Most hand their arguments to the function of the same name for the chart
// itself.
#pragma once

#include "engine/api/functions.h"
#include "engine/graph/functions.h"
#include "engine/graph/life.h"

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
#define GRAPH_ANSWER(result, name, parameters, ...) \
    ORVEX_ENTRY(result, name, parameters, grFindGraph, graph, Status::failed, __VA_ARGS__)

// The same for those that only pass their arguments on
#define GRAPH_FUNCTION(name, parameters, arguments) GRAPH_ANSWER(int, name, parameters, name GRAPH_ARGUMENTS arguments)
#define GRAPH_ARGUMENTS(...) (graph __VA_OPT__(, ) __VA_ARGS__)
