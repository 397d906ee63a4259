// Applies the attributes of a graph object to its chart.
#pragma once

#include "engine/graph/graph.h"
#include "engine/model/embedded.h"

void applySettings(VX_INSTANCE& instance, const VX_GOB_GRAPH& object, CgrGraph& graph);

// The font heights of a chart are converted for one target: the screen at a certain zoom, or a printer. If
// fontScaleOf() has changed, call applyFontHeights() again.
double fontScaleOf(const VX_INSTANCE& instance);
void applyFontHeights(VX_INSTANCE& instance, const VX_GOB_GRAPH& object, CgrGraph& graph);
