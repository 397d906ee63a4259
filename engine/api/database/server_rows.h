// Sends rows to the application server in which the program runs.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"

// Sends the rows of a buffer to the application server. Returns 0 if all of them were sent. If there is no such buffer,
// sends a result set without rows, and returns an error.
Expected<int> sendServerRows(VX_INSTANCE& instance, int buffer);
