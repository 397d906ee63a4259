// One row that takes what comes for it, whatever it held before.
#pragma once

#include "engine/data/changes/read.h"

void fillRow(RowSet& rows, RowId row, const ComingRow& coming);
void becomeStored(RowSet& rows, RowId row);  // the database holds what waited
void giveUpChanges(RowSet& rows, RowId row);
