// Finds out which columns of its row an expression reads. If a value changes, only the results that depend on it have
// to be computed again.
#pragma once

#include "engine/data/data.h"
#include "engine/expr/node.h"

#include <optional>
#include <vector>

// The columns that an expression reads. If its value can depend on anything else, such as other rows, an aggregate or
// the program, it has no RowReads.
using RowReads = std::vector<int>;

bool addReads(const VX_INSTANCE& instance, const VX_EXPR_NODE* tree, RowReads& reads);  // false if it has no RowReads

// Does the same as addReads() for a key by which the groups of a level are sorted. Such a key is evaluated for the
// first row of each group, and can also be an aggregate of this group. `sortsWithin` says that there are sorted groups
// within this group, so that another row can become the first one. The function then returns false unless the key is a
// single aggregate that does not depend on the order of rows, such as a sum.
bool addReadsOfGroup(const VX_INSTANCE& instance, const VX_EXPR_NODE* tree, int level, bool sortsWithin,
                     RowReads& reads);

// Returns the positions of the rows in which a column of `reads` has changed since `state`. Returns std::nullopt if
// that is not known, or if the definition, the selection or the list of rows has changed. With `anyRows`, rows may have
// been added, removed or moved.
enum class SinceThen : std::uint8_t { sameRows, anyRows };
std::optional<std::vector<int>> rowsChangedSince(VX_INSTANCE& instance, const StateOfRows& state,
                                                 const std::optional<RowReads>& reads,
                                                 SinceThen rows = SinceThen::sameRows);
