// The numbers of computed fields, and the function behind vxGetItemDouble() (orvex/items.h)
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"

// Programs refer to columns and computed fields by numbers. The numbers of computed fields begin here.
constexpr int firstComputedField = 1001;

Status vxItemGetDouble(VX_INSTANCE& instance, int row, int column, double* value, int buffer, int original);
