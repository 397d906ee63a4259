// Charts where people see them: in a window of their own, or as an object of a report.
#pragma once

#include "engine/model/instance.h"
#include "orvex/types.h"
#include "platform/draw/geometry.h"

#include <optional>

void putChartInWindow(VX_HANDLE window, VX_HANDLE chart);
VX_HANDLE chartInWindow(VX_HANDLE window);  // 0 for none

// Of a graph object that has been shown; 0 for any other name.
VX_HANDLE chartInReport(VX_INSTANCE& instance, const char16_t* object);

// What the mouse is over. Of charts of groups the one that it points at is what the name stands for from then on.
struct PointedChart {
    VX_HANDLE chart = 0;
    Point at;  // counted from its corner
};
std::optional<PointedChart> chartUnderMouse(VX_INSTANCE& instance, const char16_t* object);

void paintAgain(VX_HANDLE window);  // at once
