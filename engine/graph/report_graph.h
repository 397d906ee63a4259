// The charts of a report: graph objects with the data of its rows.
//
// A chart is made again after its rows or its object have changed, and when it has to show other rows. It can also be
// made again when it is drawn for another row, for example if it shows a group. The program is notified of each new
// chart and can change it.
#pragma once

#include "engine/graph/graph.h"
#include "engine/model/embedded.h"

#include <memory>

// Returns the chart of an object for the evaluation row. Keep the pointer while drawing: drawing can run code of the
// program, which may destroy the chart. Returns null if the chart of this object is being made at the moment.
std::shared_ptr<CgrGraph> vxGraphGobBuildGraph(VX_INSTANCE& instance, const VX_GOB_GRAPH& object, Size size);

std::shared_ptr<CgrGraph> graphOf(VX_INSTANCE& instance,
                                  const VX_GOB_GRAPH& object);  // returns the last chart of the object, or null
// Returns the chart of the graph object with this name. If the chart is outdated, makes it again first. Upper and lower
// case are the same. Returns null if there is no such object, or if it has no chart, for example because it was never
// shown. Also returns null for a nested report, because that has many charts with this name.
std::shared_ptr<CgrGraph> vxGraphByName(VX_INSTANCE& instance, const char16_t* name);
void vxGraphGobFreeGraphs(VX_INSTANCE& instance, const VX_GOB_GRAPH& object);
void vxFreeAllGraphGobGraphs(VX_INSTANCE& instance);

// Sets whether charts show sample data instead of the rows, for design tools.
void setGraphSampleData(VX_INSTANCE& instance, bool isShown);
