// Converts values between the rows and a database.
#pragma once

#include "engine/model/value.h"
#include "platform/db/db.h"

// Inline, because an export of rows to a table file calls it for each item.
inline DatabaseValue databaseValue(const Value& value) {
    if (const double* number = std::get_if<double>(&value)) return *number;
    if (const Text* text = std::get_if<Text>(&value)) return *text;
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value)) return *moment;
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value)) return *decimal;
    return {};
}
DatabaseParameter databaseValue(ColumnType type, const Value& value);
Value columnValue(const DatabaseValue& value);
