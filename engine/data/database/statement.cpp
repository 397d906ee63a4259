#include "engine/data/database/statement.h"

#include "platform/db/sql_text.h"
#include "platform/text/unicode.h"

void SqlStatement::add(const Database& database, DatabaseParameter value, Form form) {
    switch (form) {
        case Form::place:
            text += u'?';
            return values.push_back(std::move(value));
        case Form::literal:
            return addLiteral(database.literal(value));
        case Form::literalForColumn:
            return addLiteral(database.literalForColumn(value));
    }
}

// Separates the literal from the text before it. Without a space, a negative number after a minus sign would begin a
// comment, and any literal after a word would become part of the word. But digits after a name are meant to complete
// it.
void SqlStatement::addLiteral(std::u16string_view literal) {
    constexpr std::u16string_view between = u" \t\r\n(,";
    const bool isBehindSomething = !text.empty() && between.find(text.back()) == between.npos;
    if (isBehindSomething && !(isDigit(literal.front()) && endsWithName(text))) text += u' ';
    text += literal;
}

std::u16string lastName(std::u16string_view databaseName) {
    if (const auto parts = nameParts(databaseName)) return quotedWith(parts->back(), u'"');
    return quotedWith(databaseName.substr(databaseName.rfind(u'.') + 1), u'"');
}

std::u16string quotedColumn(const Database& database, std::u16string_view databaseName) {
    return database.quotedName(lastName(databaseName));
}
