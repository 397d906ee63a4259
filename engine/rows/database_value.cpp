#include "engine/rows/database_value.h"

#include "engine/rows/rows.h"

DatabaseValue databaseValue(const Value& value) {
    if (const double* number = std::get_if<double>(&value)) return *number;
    if (const Text* text = std::get_if<Text>(&value)) return *text;
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value)) return *moment;
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value)) return *decimal;
    return {};
}

DatabaseParameter databaseValue(ColumnType type, const Value& value) { return {fetchedAs(type), databaseValue(value)}; }

Value columnValue(const DatabaseValue& value) {
    return std::visit([](const auto& held) -> Value { return held; }, value);
}
