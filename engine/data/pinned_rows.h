// Pins the reports that own shared rows, while code of the program runs in the middle of the engine's work. See
// PinnedRows.
#pragma once

#include "engine/model/life.h"

// Pins the owners of the rows that running operations work with. The program can still destroy a pinned owner. The
// reports that share its rows lose them then, and checkPinned() throws, as if these reports had been destroyed
// themselves.
void pinOwnersOfRows(Operation& operation);
