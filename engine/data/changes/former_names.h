// Gives rows the names that another report uses for them now. Two reports that exchange changes know each row by a name
// (see exchange.h). If one of them retrieves its rows again, it gives them new names, and changes can arrive with names
// that the other one does not know.
//
// nameFormerRows() then finds the rows by their keys. If the table has no key, or if a row is still new here and has no
// key yet, the row is found by its values in the other columns.
#pragma once

#include "engine/data/changes/read.h"
#include "engine/model/instance.h"

#include <vector>

// Finds the rows of this report for which `changes` contains names that this report does not know. Gives the rows these
// names (ExchangedRow), and returns the rows.
std::vector<RowId> nameFormerRows(VX_INSTANCE& owner, const IncomingChanges& changes);
