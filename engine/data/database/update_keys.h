// Rows that get another key.
//
// One is deleted and inserted anew only where that loses nothing, neither of the row nor of what others wrote into it.
// Every other one is updated in its place, once the row that has its new key has gone to another one. Rows that pass
// their keys round can't wait for each other, so they are replaced while all of them is as it came.
#pragma once

#include "engine/data/database/update_rows.h"
#include "engine/data/database/update_statement.h"
#include "engine/data/large_object_columns.h"

#include <vector>

// Which rows are replaced, by their copies.
std::vector<bool> replacedRows(const UpdateTable& table, Database& database, const LargeObjectColumns& largeObjects,
                               const SentRows& rows);

// The rows that are not deleted, as they lie in the report, but for those that have to wait for a key.
std::vector<const SentRow*> rowsInOrderOfKeys(const UpdateTable& table, const SentRows& rows,
                                              const std::vector<bool>& isReplaced);
