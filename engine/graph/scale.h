// The scales of axes: their ends and steps, the pixel of a value, and the ticks.
//
// On a logarithmic axis, steps and pixels are calculated with the logarithms of the numbers. Functions that return a
// pixel take the pixels of both ends of the axis: `from` is that of the lowest value, and `to` that of the highest one.
// On a vertical axis, `to` is smaller than `from`.
#pragma once

#include "engine/graph/graph.h"

void grComputeAxisRanges(CgrGraph& graph);

// These compute the steps of an axis and, if the scale is automatic, its ends. `lowest` and `highest` are the lowest
// and the highest value of the data. If the scale is not automatic, they are only used for dates and times, and only if
// an end of the scale is not set.
void grAutoScaleNumberAxis(CgrAxis& axis, double lowest, double highest);
void grAutoScaleDateAxis(CgrAxis& axis, const VX_DATETIME& lowest, const VX_DATETIME& highest);

struct CgrTick {
    Value value;
    int number = 1;  // position among all ticks of the axis, from 1
};
std::vector<CgrTick> grTicks(const CgrAxis& axis);  // for numbers, dates and times; the lowest tick comes first

// These return the pixel of a value. A value beyond the end of the scale gets the pixel of that end. On a logarithmic
// axis, numbers up to 0 get the pixel of 1, or that of the lower end if 1 is not on the scale.
int grAxisNumberPixel(const CgrAxis& axis, int from, int to, double number);
int grAxisValuePixel(const CgrAxis& axis, int from, int to, const Value& value);
// The pixel where bars begin: that of 0, or of 1 on a logarithmic axis. std::nullopt if this number is not on the
// scale.
std::optional<int> grAxisZeroPixel(const CgrAxis& axis, int from, int to);

struct Extent {
    int from = 0, to = 0;
};
// The side of an axis that is outside the plot. `before` is to the left of the axis or above it, `behind` to the right
// or below.
enum class TickSide : std::int8_t { before = -1, behind = 1 };
Extent grTickExtent(GraphTick tick, int length, int position, TickSide outside);
