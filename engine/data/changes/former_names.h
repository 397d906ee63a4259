// Rows get new names when they are retrieved again, here or in the other report. If changes arrive with earlier names,
// their rows are found by their keys, and have these names from then on. New rows, for which the database has made keys
// since, are found by all other values.
#pragma once

#include "engine/data/changes/read.h"
#include "engine/model/instance.h"

#include <vector>

std::vector<RowId> nameFormerRows(VX_INSTANCE& owner, const IncomingChanges& changes);  // returns these rows
