// Applies what another report has sent for a row.
#pragma once

#include "engine/data/changes/read.h"

void fillRow(RowSet& rows, RowId row, const IncomingRow& incoming);
void markStored(RowSet& rows, RowId row);  // notes that the database has the changes which were waiting
void giveUpChanges(RowSet& rows, RowId row);
