// Gives a row what has arrived for it, whatever it had before.
#pragma once

#include "engine/data/changes/read.h"

void fillRow(RowSet& rows, RowId row, const IncomingRow& incoming);
void markStored(RowSet& rows, RowId row);  // the database has what was waiting
void giveUpChanges(RowSet& rows, RowId row);
