// Rows that can be found again when all were read anew: by what the database holds in their key.
#pragma once

#include "engine/rows/rows.h"

#include <utility>
#include <vector>

using RowKey = std::vector<std::pair<int, Value>>;  // columns and their values

RowKey keyOfRow(const RowSet& rows, RowId row, const std::vector<int>& columns);
RowId rowWithKey(const RowSet& rows, const RowKey& key);  // also a filtered one; 0: none, or the key is not whole
