// Reading SQL just enough to add to it: where its clauses stand, what its columns are.
//
// Places are counted in UTF-16 units. Texts in quotes, quoted names and comments are never looked into.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

constexpr std::size_t noPlace = std::u16string_view::npos;

enum class Nesting { topLevel, anyLevel };  // parentheses are skipped, or looked into

// The first place of the keyword, in any case, from a place on. "group by" is found whatever stands between its words.
std::size_t findKeyword(std::u16string_view sql, std::u16string_view keyword, std::size_t from = 0,
                        Nesting nesting = Nesting::topLevel);

// Where a WHERE clause belongs in a select without one, and a further condition in one that has it: before the clause
// that follows, or behind the last word. Never in a comment.
std::size_t placeForWhere(std::u16string_view select);

// What a select is ordered by, or the empty place where an ORDER BY clause belongs: before what limits or locks rows.
struct SqlRange {
    std::size_t begin, end;
};
SqlRange placeForOrder(std::u16string_view select);

// The expression of a column in the select list, from 1, without its alias; empty when it can't be told.
std::u16string_view selectListExpression(std::u16string_view select, int column);

// The tables that a select names at its top level, as written. A select in their place counts as one.
struct SelectedTable {
    std::u16string_view name, alias;  // an alias hides the name from the rest of the select
};
std::vector<SelectedTable> selectedTables(std::u16string_view select);

// The one table that all rows of a select come from, as written; empty when it has several, or none that it names.
std::u16string_view onlyTable(std::u16string_view select);

// Whether a statement may change something. What can't be told from its words does.
bool mayChangeData(std::u16string_view sql);

// What an UPDATE or DELETE names and which rows it is for, with the number of "?" before that. Empty for others.
struct ChangedRows {
    std::u16string_view table, condition;
    int placesBefore = 0;
};
ChangedRows changedRows(std::u16string_view sql);

// An INSERT that also answers these columns of the rows that it makes; empty for any other statement
std::u16string insertReturning(std::u16string_view sql, std::span<const std::u16string> columns);

bool hasPlaceholders(std::u16string_view sql);  // "?" for values

// The first statement, without the ";" and the comments behind it
std::u16string_view oneStatement(std::u16string_view sql);

// Without line breaks, but for those that end a comment or belong to a literal or name.
std::u16string onOneLine(std::u16string_view sql);

// A call of a stored procedure: "exec NAME …", "execute NAME …" or "use proc NAME …". A number before it, or before the
// bare name, chooses the result set.
struct ProcedureCall {
    int resultSet = 1;
    std::u16string_view call;  // the name and what follows
};
std::optional<ProcedureCall> procedureCall(std::u16string_view text);

// Whether the last word is a name, or the beginning of one, and none that something follows
bool endsWithName(std::u16string_view sql);

// The parts of a dotted name without their quotes, or none for a text that is no name.
std::optional<std::vector<std::u16string>> nameParts(std::u16string_view name);
std::vector<std::u16string> partsOf(std::u16string_view name);  // also of one with blanks that nobody quoted

// The text between quotes, with those inside it doubled.
std::u16string quotedWith(std::u16string_view text, char16_t quote);
