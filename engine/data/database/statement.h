// A statement that is being put together: its text, and the values for each "?" in it.
//
// add() either adds a "?" and binds the value as a parameter, or writes the value into the text.
#pragma once

#include "engine/rows/database_value.h"

struct SqlStatement {
    std::u16string text;
    std::vector<DatabaseParameter> values;

    enum class Form { place, literal, literalForColumn };
    void add(const Database& database, DatabaseParameter value, Form form);
    // Adds a value that belongs to a column.
    void add(const Database& database, DatabaseParameter value) {
        add(database, std::move(value), database.bindsParameters() ? Form::place : Form::literalForColumn);
    }
    void addLiteral(std::u16string_view literal);  // with a space before it if necessary
    void execute(DatabaseRequest& request) const { request.execute(values); }
};

// Return the last part of a dotted name in the database, such as that of a column. lastName() puts it in double quotes,
// which the functions of Database understand. quotedColumn() writes it as statements for this database need it.
std::u16string lastName(std::u16string_view databaseName);
std::u16string quotedColumn(const Database& database, std::u16string_view databaseName);
