// Gives charts colours that go together, instead of pure red, green and blue.
#pragma once

#include "orvex/types.h"

// Sets the colours of a chart. Call this when VX_EVENT_GRAPH_CREATED reports it.
void colorChart(VX_HANDLE chart);
// Makes the charts in visible nested reports get these colours, too, when they are created. Call this as soon as the
// outer report has rows.
void colorChartsWithin(VX_HANDLE report);
