// Numbers and moments in the form in which a column keeps them.
#pragma once

#include "engine/model/table.h"

// Exact for decimals, without its fraction for whole numbers, without its time for dates. Texts and nulls stay.
Value valueForColumn(const Value& value, const VX_COLUMN_DESC& column);
