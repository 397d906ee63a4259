// Items for code that has the instance already; see orvex/items.h.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"

constexpr int firstComputedField = 1001;  // hosts count computed fields from here, behind all columns

Status vxItemGetDouble(VX_INSTANCE& instance, int row, int column, double* value, int buffer, int original);
