// Pins the reports that own shared rows, while code of the program runs in the middle of the engine's work. See
// PinnedRows.
#pragma once

#include "engine/model/life.h"

// Pins the owners of the rows that running operations work with. If a report is destroyed, the reports that share its
// rows lose them. For an operation on one of these, that is as bad as if it had been destroyed itself. So checkPinned()
// throws in this case, too.
void pinOwnersOfRows(Operation& operation);
