// Rows that were read again, there or here, have other names. Those that come with names of before are found by their
// keys, and are called by them from then on. New ones, whose keys the database made since, are found by all else.
#pragma once

#include "engine/data/changes/read.h"
#include "engine/model/instance.h"

#include <vector>

std::vector<RowId> nameFormerRows(VX_INSTANCE& owner, const IncomingChanges& changes);  // which ones
