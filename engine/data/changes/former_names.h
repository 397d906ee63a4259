// Rows get new names when they are retrieved again, here or in the other report. If changes arrive with earlier names,
// nameFormerRows() finds their rows by the keys, and gives them the names that have arrived. Rows are found by all
// other values if the table has no key, or if the database has made their keys since.
#pragma once

#include "engine/data/changes/read.h"
#include "engine/model/instance.h"

#include <vector>

// Returns the rows that got a name.
std::vector<RowId> nameFormerRows(VX_INSTANCE& owner, const IncomingChanges& changes);
