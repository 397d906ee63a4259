#include "engine/data/retrieve_statement.h"

#include "engine/data/rows.h"
#include "platform/db/sql_text.h"

void SqlStatement::add(const Database& database, DatabaseParameter value, Form form) {
    if (form == Form::literal) {
        text += database.literal(value);
    } else {
        text += u'?';
        values.push_back(std::move(value));
    }
}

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

std::u16string lastName(std::u16string_view databaseName) {
    if (const auto parts = nameParts(databaseName)) return quotedWith(parts->back(), u'"');
    return quotedWith(databaseName.substr(databaseName.rfind(u'.') + 1), u'"');
}

std::u16string quotedColumn(const Database& database, std::u16string_view databaseName) {
    return database.quotedName(lastName(databaseName));
}
