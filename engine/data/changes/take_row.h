// One row that takes what comes for it, whatever it held before.
#pragma once

#include "engine/data/changes/read.h"

void fillRow(RowSet& rows, RowId row, const IncomingRow& incoming);
void markStored(RowSet& rows, RowId row);  // the database holds what waited
void giveUpChanges(RowSet& rows, RowId row);
