// Draws charts.
//
// The picture of a chart is made when it is first needed, and again when the chart or its size has changed, or when a
// device needs lines of another width. Otherwise the stored picture is drawn.
#pragma once

#include "engine/graph/graph.h"

void grShowGraph(CgrGraph& graph, DeviceContext& device, const Rect& place);

// Draws a chart on paper or for a web page. The picture in the window is not replaced, because clicks of the user are
// matched with it.
void grDrawElsewhere(CgrGraph& graph, DeviceContext& device, const Rect& place);

// Sets the size of a chart, and updates its stored picture if necessary. Draws nothing on the screen.
void grUpdateGraph(CgrGraph& graph, Size size);
