// What else has to stay while code of the program runs in the middle of the engine's work. See PinnedRows.
#pragma once

#include "engine/model/life.h"

// Whoever ends a report also takes its rows from those that share them. For those who work with one of these it is as
// if it had ended, too: after this, checkPinned() tells them.
void pinOwnersOfRows(Operation& operation);
