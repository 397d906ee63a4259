// The graphic select notation, a select as clauses that a program can take apart:
//
//     KRSELECT(TABLE(NAME="orders") COLUMN(NAME="orders.id") COMPUTE(NAME="price * 2")
//              WHERE(EXP1="orders.id" OP=">" EXP2="10" LOGIC="and") WHERE(EXP1="price" OP="<" EXP2="5"))
//     ORDER(NAME="orders.id" ASC=yes)
//
// Names are the database's own, and are quoted for it. Expressions are SQL and stay as they are. In quoted texts "~"
// stands before a quotation mark or a tilde.
#pragma once

#include <string>
#include <string_view>

class Database;

// Whether a data source is written in the notation: it begins with KRSELECT, in any case.
bool isSelectNotation(std::u16string_view text);

// The select in SQL. Throws DatabaseError for a text that can't be read: it is never guessed at.
std::u16string selectNotationToSql(std::u16string_view notation, const Database& database);
