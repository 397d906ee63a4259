#include "engine/rows/database_value.h"

#include "engine/rows/rows.h"

DatabaseParameter databaseValue(ColumnType type, const Value& value) {
    DatabaseParameter parameter{fetchedAs(type), {}};
    if (const double* number = std::get_if<double>(&value)) parameter.value = *number;
    if (const Text* text = std::get_if<Text>(&value)) parameter.value = *text;
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value)) parameter.value = *moment;
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value)) parameter.value = *decimal;
    return parameter;
}

Value columnValue(const DatabaseValue& value) {
    return std::visit([](const auto& held) -> Value { return held; }, value);
}
