#include "engine/rows/database_value.h"

#include "engine/rows/rows.h"

DatabaseParameter databaseValue(ColumnType type, const Value& value) {
    // A decimal is sent with all its digits, because every numeric column accepts them.
    const bool isExact = std::holds_alternative<VX_DECIMAL>(value);
    return {fetchedAs(isExact ? ColumnType::decimal : type), databaseValue(value)};
}

Value columnValue(const DatabaseValue& value) {
    return std::visit([](const auto& held) -> Value { return held; }, value);
}
