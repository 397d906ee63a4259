// Finds charts that are shown: in a window of their own, or as an object of a report.
#pragma once

#include "engine/model/instance.h"
#include "orvex/types.h"
#include "platform/draw/geometry.h"

#include <optional>

void putChartInWindow(VX_HANDLE window, VX_HANDLE chart);
VX_HANDLE chartInWindow(VX_HANDLE window);  // 0 if there is none

// Returns the chart of a graph object that has been shown, or 0 if there is none. Charts in nested reports are not
// found.
VX_HANDLE chartInReport(VX_INSTANCE& instance, const char16_t* object);

// The chart of a graph object, and the position of the mouse in this chart. A graph object that shows the rows of a
// group has a chart for each group, but only the one that was drawn last is kept. So chartUnderMouse() makes the chart
// under the mouse again if necessary. Until the report is painted again, chartInReport() then returns the same chart.
struct PointedChart {
    VX_HANDLE chart = 0;
    Point at;
};
std::optional<PointedChart> chartUnderMouse(VX_INSTANCE& instance, const char16_t* object);

void paintAgain(VX_HANDLE window);  // paints the window before it returns
