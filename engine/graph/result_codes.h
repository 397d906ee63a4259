// The usual codes that functions for charts return. Only this folder includes this header.
#pragma once

#include "engine/graph/graph.h"

#include <utility>

// `asItWas` usually means that nothing was changed, because that was not necessary or not possible. It can also mean
// that the nearest allowed value was used.
constexpr int done = 0, asItWas = 1;
constexpr int refused = -1, badSeries = -2;
constexpr int noPosition = -1;

template <class T>
int set(CgrGraph& graph, T& setting, T value) {
    setting = std::move(value);
    graph.changed = true;
    return done;
}
