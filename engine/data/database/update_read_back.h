// What the database holds of the rows that it has just taken. It rounds and cuts values, computes others, and triggers
// change them. People see that, and the next update finds a row by it.
#pragma once

#include "engine/data/database/update_rows.h"
#include "engine/data/database/update_statement.h"

#include <span>

// Whether all of them were found by their keys, as far as it can be told. Throws only when a timestamp cannot be read:
// without it no row is found again.
bool readBack(const UpdateTable& table, Database& database, SentRows& rows, std::span<const SentRow* const> written);

// Texts that the select writes in another way, as upper(city): rows that are deleted and inserted anew get back what
// the table holds.
void readRewritten(const UpdateTable& table, Database& database, SentRows& rows,
                   std::span<const SentRow* const> replaced);
