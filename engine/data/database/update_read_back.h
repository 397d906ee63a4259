// Reads rows back after they were saved. The database rounds and shortens values, computes others, and triggers change
// them. The user should see these values, and the next update finds the row by them.
//
// Some dates and times fit no column of a report, such as the date "infinity" of PostgreSQL. They are shown as an empty
// field and stay in the database, even if the row is saved, until the user types another value.
#pragma once

#include "engine/data/database/update_rows.h"
#include "engine/data/database/update_statement.h"

#include <span>

// Reads rows back after an update has written them. Returns whether all new rows were found by their keys, as far as
// that can be known. Throws only if a timestamp cannot be read, because the row could never be found again without it.
bool readBack(const UpdateTable& table, Database& database, SentRows& rows, std::span<const SentRow* const> written);

// Prepares rows to be deleted and inserted again. If the select changes a text, as upper(city) does, the report has
// only the changed text. Reads the original text from the table, so that the INSERT writes this one.
void readRewritten(const UpdateTable& table, Database& database, SentRows& rows,
                   std::span<const SentRow* const> replaced);
