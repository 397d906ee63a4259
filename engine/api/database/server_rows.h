// Rows for the application server that the program runs in.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"

// 0 when all rows were sent. Who called the program has an empty set when there is no such buffer.
Expected<int> sendServerRows(VX_INSTANCE& instance, int buffer);
