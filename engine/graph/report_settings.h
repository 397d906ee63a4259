// How a chart looks: from the attributes of its graph object.
#pragma once

#include "engine/graph/graph.h"
#include "engine/model/embedded.h"

void applySettings(VX_INSTANCE& instance, const VX_GOB_GRAPH& object, CgrGraph& graph);

// Heights that the object gives are for one target: the screen at some zoom, or a printer.
double fontScaleOf(const VX_INSTANCE& instance);
void applyFontHeights(VX_INSTANCE& instance, const VX_GOB_GRAPH& object, CgrGraph& graph);
