#include "engine/rows/database_value.h"

#include "engine/rows/rows.h"

DatabaseParameter databaseValue(ColumnType type, const Value& value) { return {fetchedAs(type), databaseValue(value)}; }

Value columnValue(const DatabaseValue& value) {
    return std::visit([](const auto& held) -> Value { return held; }, value);
}
