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

// The chart of a graph object, and the position of the mouse in this chart. If the object shows the rows of a group, it
// is drawn with another chart in each group, but only the last one is kept. So chartUnderMouse() makes the chart under
// the mouse again if necessary. Afterwards, chartInReport() returns the same chart, at most until the report is painted
// again.
struct PointedChart {
    VX_HANDLE chart = 0;
    Point at;
};
std::optional<PointedChart> chartUnderMouse(VX_INSTANCE& instance, const char16_t* object);

void paintAgain(VX_HANDLE window);  // paints the window before it returns
