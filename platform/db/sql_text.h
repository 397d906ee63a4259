// Reading SQL just enough to add to it: where its clauses stand, what its columns are.
//
// Places are counted in UTF-16 units. Texts in quotes, quoted names and comments are never looked into.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

constexpr std::size_t noPlace = std::u16string_view::npos;

enum class Nesting { topLevel, anyLevel };  // parentheses are skipped, or looked into

// The first place of the keyword, in any case, from a place on. "group by" is found whatever stands between its words.
std::size_t findKeyword(std::u16string_view sql, std::u16string_view keyword, std::size_t from = 0,
                        Nesting nesting = Nesting::topLevel);

// Where a WHERE clause belongs in a select without one, and where a further condition belongs in one that has it:
// before what follows the clause, or at the end, but never in a comment.
std::size_t placeForWhere(std::u16string_view sql);

// The expression of a column in the select list, from 1, without its alias; empty when it can't be told.
std::u16string_view selectListExpression(std::u16string_view sql, int column);

// The parts of a dotted name without their quotes, or none for a text that is no name.
std::optional<std::vector<std::u16string>> nameParts(std::u16string_view name);

// The tables that a select names at its top level, dotted names as written.
std::vector<std::u16string_view> selectedTables(std::u16string_view sql);

// Whether a statement may change something. What can't be told from its words does.
bool mayChangeData(std::u16string_view sql);
