// Sends rows to the application server in which the program runs.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"

// Returns 0 if all rows were sent. If there is no such buffer, this fails, and the caller of the program gets a result
// set without rows.
Expected<int> sendServerRows(VX_INSTANCE& instance, int buffer);
