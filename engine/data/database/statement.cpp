#include "engine/data/database/statement.h"

#include "platform/db/sql_text.h"

void SqlStatement::add(const Database& database, DatabaseParameter value, Form form) {
    switch (form) {
        case Form::place:
            text += u'?';
            return values.push_back(std::move(value));
        case Form::literal:
            return void(text += database.literal(value));
        case Form::literalForColumn:
            return void(text += database.literalForColumn(value));
    }
}

std::u16string lastName(std::u16string_view databaseName) {
    if (const auto parts = nameParts(databaseName)) return quotedWith(parts->back(), u'"');
    return quotedWith(databaseName.substr(databaseName.rfind(u'.') + 1), u'"');
}

std::u16string quotedColumn(const Database& database, std::u16string_view databaseName) {
    return database.quotedName(lastName(databaseName));
}
