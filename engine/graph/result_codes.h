// The numbers that functions for charts answer beside positions and counts. Only files of this room look here.
#pragma once

#include "engine/graph/graph.h"

#include <utility>

constexpr int done = 0, asItWas = 1;  // also when the nearest value allowed was taken
constexpr int refused = -1, badSeries = -2;
constexpr int noPosition = -1;

template <class T>
int set(CgrGraph& graph, T& setting, T value) {
    setting = std::move(value);
    graph.changed = true;
    return done;
}
