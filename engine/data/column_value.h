// Converts numbers, dates and times to what a column can hold.
#pragma once

#include "engine/model/table.h"

#include <optional>

// Converts a value to what the column can hold. For example, decimals get the decimal places of the column, whole
// numbers lose their fraction, and dates lose their time. Texts and nulls stay as they are.
Value valueForColumn(const Value& value, const VX_COLUMN_DESC& column);

// Does the same as valueForColumn(), but returns std::nullopt if the column cannot hold the value, because it is too
// large or not valid. Use it for values that a program or a definition provides.
std::optional<Value> valueFitting(const Value& value, const VX_COLUMN_DESC& column);
