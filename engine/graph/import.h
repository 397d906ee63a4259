// Imports data into a chart: rows of series, category and value.
#pragma once

#include "engine/data/import/import.h"
#include "engine/graph/graph.h"
#include "orvex/graph.h"

// Returns the number of imported rows. Stops with an error at the first value that the chart does not accept. The rows
// before it stay in the chart. It is also an error if the source is empty.
Expected<int> BGR_Import(CgrGraph& graph, CVX_ImportData& source, const VX_GRAPH_IMPORT& range);
