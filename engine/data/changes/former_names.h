// Rows that were read again, there or here, have other names. Those that come with names of before are found by their
// keys, and are called by them from then on.
#pragma once

#include "engine/data/changes/read.h"
#include "engine/model/instance.h"

#include <vector>

std::vector<RowId> nameFormerRows(VX_INSTANCE& owner, const ComingChanges& changes);  // which ones
