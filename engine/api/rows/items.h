// Reads items for code that already has the instance. See orvex/items.h.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"

// For programs, computed fields have numbers from here on, and columns have lower ones.
constexpr int firstComputedField = 1001;

Status vxItemGetDouble(VX_INSTANCE& instance, int row, int column, double* value, int buffer, int original);
