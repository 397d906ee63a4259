// Data from outside for a chart: rows of series, category and value.
#pragma once

#include "engine/graph/graph.h"
#include "orvex/graph.h"

#include <string>

using ImportedRows = std::vector<std::vector<Text>>;

// By the forms of orvex/graph.h; nothing when the text or file cannot be read so.
std::optional<ImportedRows> grRowsIn(std::u16string_view text, int form);
std::optional<ImportedRows> grRowsInFile(const std::string& path, int form);

// The number of rows taken, or -2 at the first value that the chart does not take.
int grImport(CgrGraph& graph, const ImportedRows& rows, const VX_GRAPH_IMPORT& range);
