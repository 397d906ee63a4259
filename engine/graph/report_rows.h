// The data of a chart: from the rows of its report.
#pragma once

#include "engine/graph/graph.h"
#include "engine/model/embedded.h"

// Rows with equal series and category are one item when its value is an aggregate, else each row is one.
void addRows(VX_INSTANCE& instance, const VX_GOB_GRAPH& object, CgrGraph& graph);
