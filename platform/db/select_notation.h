// The graphic select notation: a select that is written as clauses, so that a program can easily read it:
//
//     KRSELECT(TABLE(NAME="orders") COLUMN(NAME="orders.id") COMPUTE(NAME="price * 2")
//              WHERE(EXP1="orders.id" OP=">" EXP2="10" LOGIC="and") WHERE(EXP1="price" OP="<" EXP2="5"))
//     ORDER(NAME="orders.id" ASC=yes)
//
// Names are written as in the database, and are quoted in the SQL if necessary. Expressions are SQL and stay as they
// are. In quoted texts, "~" is written before a quotation mark or a tilde.
#pragma once

#include <string>
#include <string_view>

class Database;

// Whether a data source is written in this notation: it begins with KRSELECT, in upper or lower case.
bool isSelectNotation(std::u16string_view text);

// Returns the select in SQL. Skips unknown clauses. Throws a DatabaseError if it cannot read the text.
std::u16string selectNotationToSql(std::u16string_view notation, const Database& database);
