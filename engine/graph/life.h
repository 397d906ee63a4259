// The handles of charts.
//
// Programs get handles and never pointers. A chart that the program makes lives until it is destroyed. A chart of a
// report lives as long as the report keeps it. After that the handle is refused, and it is never used again. Code that
// works with a chart must hold the shared pointer. The reason is that the texts of a chart can be expressions that call
// functions of the program, and such a function may destroy anything.
#pragma once

#include "engine/graph/graph.h"

using GraphHandle = std::uintptr_t;

GraphHandle grKeepGraph(std::shared_ptr<CgrGraph> graph);        // kept until grDestroyGraph()
GraphHandle grHandleOf(const std::shared_ptr<CgrGraph>& graph);  // for a chart that other code keeps; 0 for null
std::shared_ptr<CgrGraph> grFindGraph(GraphHandle handle);       // null for a handle that is unknown or dead
bool grDestroyGraph(GraphHandle handle);                         // false if it was not kept by grKeepGraph()
void grNoteMade(const std::shared_ptr<CgrGraph>& graph);         // call this for a chart that a report has made
// The chart that was made last, by the program or a report.
GraphHandle grLastGraph();
