// Numbers and moments in the form in which a column keeps them.
#pragma once

#include "engine/model/table.h"

#include <optional>

// Exact for decimals, without its fraction for whole numbers, without its time for dates. Texts and nulls stay.
Value valueForColumn(const Value& value, const VX_COLUMN_DESC& column);

// The same for what comes from outside. Nothing for a value that the column cannot hold: too large, no number, no day.
std::optional<Value> valueFitting(const Value& value, const VX_COLUMN_DESC& column);
