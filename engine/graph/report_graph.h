// The charts of a report: graph objects with the data of its rows.
//
// A chart that shows all rows is made once and kept until the rows or the object change; one that follows the rows
// shown, or a group, is made again for every painting. The host hears of each new chart and may change it.
#pragma once

#include "engine/graph/graph.h"
#include "engine/model/embedded.h"

#include <memory>

// For the evaluation row. Whoever draws the chart keeps it, because the host may act meanwhile. Null while the same
// object is being drawn already.
std::shared_ptr<CgrGraph> vxGraphGobBuildGraph(VX_INSTANCE& instance, const VX_GOB_GRAPH& object, Size size);

std::shared_ptr<CgrGraph> graphOf(VX_INSTANCE& instance,
                                  const VX_GOB_GRAPH& object);  // the one that is kept, or null
// The one of the graph object of this name, in any letter case, with the rows as they are now. Null before it was
// shown, and in a nested report, which has many of them.
std::shared_ptr<CgrGraph> vxGraphByName(VX_INSTANCE& instance, const char16_t* name);
void vxGraphGobFreeGraphs(VX_INSTANCE& instance, const VX_GOB_GRAPH& object);
void vxFreeAllGraphGobGraphs(VX_INSTANCE& instance);

// Charts show examples instead of rows, for those who design a report.
void setGraphSampleData(VX_INSTANCE& instance, bool isShown);
