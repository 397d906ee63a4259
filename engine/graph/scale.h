// The scales of axes: from the data to round steps, from a value to its pixel, from tick to tick.
//
// Numbers of a logarithmic axis are worked with as their logarithms. All mappings take the pixels of both ends of the
// axis; an upright axis has the lower pixel at its end.
#pragma once

#include "engine/graph/graph.h"

void grComputeAxisRanges(CgrGraph& graph);

// With the lowest and the highest value of the data, which count while the scale is automatic
void grAutoScaleNumberAxis(CgrAxis& axis, double lowest, double highest);
void grAutoScaleDateAxis(CgrAxis& axis, const VX_DATETIME& lowest, const VX_DATETIME& highest);

struct CgrTick {
    Value value;
    int number = 1;  // as counted for the labels
};
std::vector<CgrTick> grTicks(const CgrAxis& axis);  // of numbers, dates and times, from the lowest

// A value beyond the end of the scale lies there.
int grAxisNumberPixel(const CgrAxis& axis, int from, int to, double number);
int grAxisValuePixel(const CgrAxis& axis, int from, int to, const Value& value);
std::optional<int> grAxisZeroPixel(const CgrAxis& axis, int from, int to);  // where bars begin; nothing without it

struct Extent {
    int from = 0, to = 0;
};
enum class TickSide : std::int8_t { before = -1, behind = 1 };  // on which side of the axis it is outside
Extent grTickExtent(GraphTick tick, int length, int position, TickSide outside);
