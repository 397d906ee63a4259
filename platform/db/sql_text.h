// Reads SQL just well enough to add something to it: finds its clauses and its columns.
//
// Positions are counted in UTF-16 units. Quoted texts, quoted names and comments are not searched.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

constexpr std::size_t noPlace = std::u16string_view::npos;

enum class Nesting { topLevel, anyLevel };  // ignore or search what is in parentheses

// Returns the first position of the keyword at or after `from`, or noPlace. Ignores the case. "group by" is also found
// if there are line ends or comments between its words.
std::size_t findKeyword(std::u16string_view sql, std::u16string_view keyword, std::size_t from = 0,
                        Nesting nesting = Nesting::topLevel);

// Returns where to insert a WHERE clause, or another condition if there is a WHERE clause already: before the next
// clause, or after the last word. The position is never in a comment.
std::size_t placeForWhere(std::u16string_view select);

struct SqlRange {
    std::size_t begin, end;
};
// Returns the range of the expressions after ORDER BY. If the select has no ORDER BY clause, returns an empty range at
// the position where the clause can be inserted: at the end, but before clauses that limit or lock the rows.
SqlRange placeForOrder(std::u16string_view select);

// Returns the expression of a column in the select list, without its alias. Columns count from 1. Empty if it cannot be
// found.
std::u16string_view selectListExpression(std::u16string_view select, int column);

struct SelectedTable {
    std::u16string_view name, alias;  // an alias hides the name from the rest of the select
};
// Returns the tables in the FROM clause, as they are written. They include selects that are used as tables, and the
// names of functions that return rows.
std::vector<SelectedTable> selectedTables(std::u16string_view select);

// Returns the name of the table or function from which all rows of a select come, as it is written. Empty if there are
// several, if the parts of a UNION return different columns, or if the name is not certain, for example after WITH.
std::u16string_view onlyTable(std::u16string_view select);

// Whether a statement may change something. This is judged by its words, so changes by a function in a select are not
// noticed.
bool mayChangeData(std::u16string_view sql);

// What an UPDATE or DELETE changes: its table, the condition after WHERE, and how many "?" are before the condition.
// Empty for other statements.
struct ChangedRows {
    std::u16string_view table, condition;
    int placesBefore = 0;
};
ChangedRows changedRows(std::u16string_view sql);

// Returns an INSERT that also returns these columns of the new rows. Empty if there are no columns, if the statement is
// not an INSERT, or if it has RETURNING already.
std::u16string insertReturning(std::u16string_view sql, std::span<const std::u16string> columns);

bool hasPlaceholders(std::u16string_view sql);  // whether there is a "?" for a value

// Returns the first statement, without its ";" and without comments after it.
std::u16string_view oneStatement(std::u16string_view sql);

// Replaces line breaks with spaces. Line breaks stay in literals and names, and before and after a comment that begins
// with "--".
std::u16string onOneLine(std::u16string_view sql);

// A call of a stored procedure: "exec NAME …", "execute NAME …" or "use proc NAME …". A number at the start chooses the
// result set, as in "2 exec NAME …". Then the word "exec" can be left out: "2 NAME …".
struct ProcedureCall {
    int resultSet = 1;
    std::u16string_view call;  // the name of the procedure, and its arguments
};
std::optional<ProcedureCall> procedureCall(std::u16string_view text);

// Whether the text ends with a name without quotes, so that digits after it complete the name: "sales" and 2024 become
// "sales2024". Returns false if the last word is a keyword that needs something after it, such as WHERE or TOP.
bool endsWithName(std::u16string_view sql);

// Returns the parts of a dotted name without their quotes, or std::nullopt if the text is not a name.
std::optional<std::vector<std::u16string>> nameParts(std::u16string_view name);
std::vector<std::u16string> partsOf(std::u16string_view name);  // like nameParts(), but spaces need no quotes

// Puts a text into quotes, and doubles the quotes inside it.
std::u16string quotedWith(std::u16string_view text, char16_t quote);
