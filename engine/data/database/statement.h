// A statement in the making: its text, and the values for the "?" in it.
//
// Values are bound. For a database that wants them in the text, the database itself writes them.
#pragma once

#include "engine/rows/database_value.h"

struct SqlStatement {
    std::u16string text;
    std::vector<DatabaseParameter> values;

    enum class Form { place, literal, literalForColumn };
    void add(const Database& database, DatabaseParameter value, Form form);
    void add(const Database& database, DatabaseParameter value) {  // that belongs to a column
        add(database, std::move(value), database.bindsParameters() ? Form::place : Form::literalForColumn);
    }
    void addLiteral(std::u16string_view literal);  // whatever stands before it, it is no part of that
    void execute(DatabaseRequest& request) const { request.execute(values); }
};

// The last part of a column's name in the database, in quotes that every Database knows, and as it stands in a
// statement.
std::u16string lastName(std::u16string_view databaseName);
std::u16string quotedColumn(const Database& database, std::u16string_view databaseName);
