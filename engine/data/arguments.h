// Retrieval arguments as texts: typed by people, or made by expressions of a nested report.
#pragma once

#include "engine/data/retrieve.h"
#include "engine/model/table.h"

// For a list, elements follow each other with blanks or commas between them; one in single quotes keeps its own.
GivenArgument vxRetrievalArgFromText(const RetrievalArgument& declared, std::u16string_view text);
