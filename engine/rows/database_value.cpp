#include "engine/rows/database_value.h"

#include "engine/rows/rows.h"

DatabaseParameter databaseValue(ColumnType type, const Value& value) {
    const bool isExact = std::holds_alternative<VX_DECIMAL>(value);  // whatever takes numbers takes all their digits
    return {fetchedAs(isExact ? ColumnType::decimal : type), databaseValue(value)};
}

Value columnValue(const DatabaseValue& value) {
    return std::visit([](const auto& held) -> Value { return held; }, value);
}
