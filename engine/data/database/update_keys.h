// Saves rows whose key has changed.
//
// Such a row is deleted and inserted again only if nothing is lost that way: neither its own values, nor what others
// have written into it. Any other row is updated, but only after the row that still has its new key. Rows that exchange
// their keys in a circle would wait for each other. So they are replaced, as long as nobody else has changed them.
#pragma once

#include "engine/data/database/update_rows.h"
#include "engine/data/database/update_statement.h"
#include "engine/data/large_object_columns.h"

#include <vector>

// Which rows are deleted and inserted again, by SentRow::copy.
std::vector<bool> replacedRows(const UpdateTable& table, Database& database, const LargeObjectColumns& largeObjects,
                               const SentRows& rows);

// The rows that are not deleted, in the order of the report. But a row that needs the key of another one comes after
// it.
std::vector<const SentRow*> rowsInOrderOfKeys(const UpdateTable& table, const SentRows& rows,
                                              const std::vector<bool>& isReplaced);
