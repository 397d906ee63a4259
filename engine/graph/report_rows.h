// Gets the data of a chart from the rows of its report.
#pragma once

#include "engine/graph/graph.h"
#include "engine/model/embedded.h"

// Adds the data of the rows to a chart. Rows with the same series and category become one item. But each row becomes an
// item in a scatter chart, and if there are no series and the value is not an aggregate.
void addRows(VX_INSTANCE& instance, const VX_GOB_GRAPH& object, CgrGraph& graph);
