// How rows are saved if their key has changed.
//
// Such a row is either updated, or deleted and inserted again. The second way is used if nothing can be lost: the row
// can be restored, no foreign key refers to the table, and the DELETE fails if others have written into the row. The
// last condition does not apply if updates compare only keys and the select computes no column. Rows are also deleted
// and inserted again if they cannot be updated, but never if the definition says that keys are updated in place.
//
// An updated row has to wait for the row that still has its new key. Rows that exchange their keys in a circle would
// wait for each other. So they are deleted and inserted again if all their values can be restored, and no foreign key
// refers to the table.
#pragma once

#include "engine/data/database/update_rows.h"
#include "engine/data/database/update_statement.h"
#include "engine/data/large_object_columns.h"

#include <vector>

// Returns for each row whether it is deleted and inserted again instead of being updated. The index in the result is
// SentRow::copy of the row.
std::vector<bool> replacedRows(const UpdateTable& table, Database& database, const LargeObjectColumns& largeObjects,
                               const SentRows& rows);

// The rows that are not deleted, in the order of the report. But a row that needs the key of another row comes after
// that row.
std::vector<const SentRow*> rowsInOrderOfKeys(const UpdateTable& table, const SentRows& rows,
                                              const std::vector<bool>& isReplaced);
