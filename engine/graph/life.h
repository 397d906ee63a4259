// Charts that programs know by their handles.
//
// Nobody outside holds a pointer. A chart that a program makes lives until it is destroyed, one of a report as long as
// the report keeps it; its handle is refused from then on and never used again. Whoever works with a chart holds it
// meanwhile, because the host's functions may run in its texts and end anything.
#pragma once

#include "engine/graph/graph.h"

using GraphHandle = std::uintptr_t;

GraphHandle grKeepGraph(std::shared_ptr<CgrGraph> graph);        // until it is destroyed
GraphHandle grHandleOf(const std::shared_ptr<CgrGraph>& graph);  // of one that somebody else keeps; 0 for null
std::shared_ptr<CgrGraph> grFindGraph(GraphHandle handle);       // null for a handle that is unknown or dead
bool grDestroyGraph(GraphHandle handle);                         // false for one that is not kept here
void grNoteMade(const std::shared_ptr<CgrGraph>& graph);         // by a report
GraphHandle grLastGraph();                                       // of the one made last, whoever keeps it
