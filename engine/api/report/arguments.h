// Converts the retrieval arguments that a program declares (VX_ARGUMENT_LIST) into those that a report has
// (RetrievalArgument).
#pragma once

#include "engine/model/table.h"
#include "orvex/syntax.h"

#include <vector>

std::vector<RetrievalArgument> argumentsOf(const VX_ARGUMENT_LIST* list);  // empty if `list` is null
