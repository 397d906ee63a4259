// The codes that functions for charts return, besides positions and counts. Only this folder includes this header.
#pragma once

#include "engine/graph/graph.h"

#include <utility>

constexpr int done = 0, asItWas = 1;  // asItWas is also returned if the nearest allowed value was used
constexpr int refused = -1, badSeries = -2;
constexpr int noPosition = -1;

template <class T>
int set(CgrGraph& graph, T& setting, T value) {
    setting = std::move(value);
    graph.changed = true;
    return done;
}
