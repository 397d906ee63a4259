// Retrieval arguments as programs declare them.
#pragma once

#include "engine/model/table.h"
#include "orvex/syntax.h"

#include <vector>

std::vector<RetrievalArgument> argumentsOf(const VX_ARGUMENT_LIST* list);  // null has none
