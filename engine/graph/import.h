// Data from outside for a chart: rows of series, category and value.
#pragma once

#include "engine/data/import/import.h"
#include "engine/graph/graph.h"
#include "orvex/graph.h"

// The number of rows taken. It fails at the first value that the chart does not take; what came before stays.
Expected<int> BGR_Import(CgrGraph& graph, CVX_ImportData& source, const VX_GRAPH_IMPORT& range);
