// Finds out which columns of its row an expression reads. If a value changes, only the results that depend on it have
// to be computed again.
#pragma once

#include "engine/data/data.h"
#include "engine/expr/node.h"

#include <optional>
#include <vector>

// The columns that an expression reads. An expression has no RowReads if its value can depend on other rows, an
// aggregate or the program.
using RowReads = std::vector<int>;

bool addReads(const VX_INSTANCE& instance, const VX_EXPR_NODE* tree, RowReads& reads);  // false if it has no RowReads

// Does the same as addReads() for the key by which the groups of a level are sorted. The key is evaluated for the first
// row of each group, and can also contain aggregates of the group, except running totals.
//
// `sortsWithin` says that each of these groups contains other groups that are sorted, too. Sorting them can change
// which row is the first one. So the function then returns false unless the key is a single aggregate that does not
// depend on the order of rows, such as a sum.
bool addReadsOfGroup(const VX_INSTANCE& instance, const VX_EXPR_NODE* tree, int level, bool sortsWithin,
                     RowReads& reads);

// Whether rowsChangedSince() can also return a result if rows were added, removed or moved.
enum class SinceThen : std::uint8_t { sameRows, anyRows };
// Returns the positions of the rows in which a column of `reads` has changed since `state`. Returns std::nullopt if
// that is not known, or if the definition or the selection has changed. With `sameRows`, also returns std::nullopt if
// rows were added, removed or moved.
std::optional<std::vector<int>> rowsChangedSince(VX_INSTANCE& instance, const StateOfRows& state,
                                                 const std::optional<RowReads>& reads,
                                                 SinceThen rows = SinceThen::sameRows);
