// Showing a chart.
//
// Its picture is made when it is shown for the first time, at another size, or after a change, and then only drawn.
#pragma once

#include "engine/graph/graph.h"

void grShowGraph(CgrGraph& graph, DeviceContext& device, const Rect& place);

// The same on paper or in a file. The picture that people see in the window stays the one that their clicks are for.
void grDrawElsewhere(CgrGraph& graph, DeviceContext& device, const Rect& place);

// Takes the size, makes the picture when it is old, and draws nothing.
void grUpdateGraph(CgrGraph& graph, Size size);
