// How rows are saved if their key has changed.
//
// Such a row is either updated, or deleted and inserted again. It is deleted only if nothing can be lost:
//
// - The INSERT can write all values of the row again, and the select computes none of them.
// - No foreign key refers to the table.
// - The DELETE fails if another user has changed the row. This is not required if updates compare only keys.
//
// If the definition says that keys are updated in place, the row is always updated. Otherwise, if the report has no way
// to update rows, the row is always deleted and inserted again.
//
// An updated row has to wait for the row that still has its new key. Rows that exchange their keys in a circle would
// wait for each other. So they are deleted and inserted again if the INSERT can write all their values, and no foreign
// key refers to the table.
#pragma once

#include "engine/data/database/update_rows.h"
#include "engine/data/database/update_statement.h"
#include "engine/data/large_object_columns.h"

#include <vector>

// Returns for each row whether it is deleted and inserted again instead of being updated. The index in the result is
// SentRow::copy of the row.
std::vector<bool> replacedRows(const UpdateTable& table, Database& database, const LargeObjectColumns& largeObjects,
                               const SentRows& rows);

// The rows to update or insert, in the order of the report. But a row that has to wait for the key of another row comes
// after that row.
std::vector<const SentRow*> rowsInOrderOfKeys(const UpdateTable& table, const SentRows& rows,
                                              const std::vector<bool>& isReplaced);
