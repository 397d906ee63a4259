// Gets the data of a chart from the rows of its report.
#pragma once

#include "engine/graph/graph.h"
#include "engine/model/embedded.h"

// Adds the data of the rows to a chart. Usually rows with the same series and category become one item. In a scatter
// chart, each row becomes an item of its own. The same is true if there are no series and the value is not an
// aggregate.
void addRows(VX_INSTANCE& instance, const VX_GOB_GRAPH& object, CgrGraph& graph);
