// What an expression reads of the row that it is evaluated for, so that a changed value has only those results computed
// again that depend on it.
#pragma once

#include "engine/data/data.h"
#include "engine/expr/node.h"

#include <optional>
#include <vector>

// The columns. A value that may depend on anything else, such as other rows, an aggregate or the host, has no RowReads.
using RowReads = std::vector<int>;

bool addReads(const VX_INSTANCE& instance, const VX_EXPR_NODE* tree, RowReads& reads);  // false: it has none

// Adds what a key reads that sorts the groups of a level, in their first rows, which may also be aggregates
// over its own group. Where inner groups are sorted, their order must not matter.
bool addReadsOfGroup(const VX_INSTANCE& instance, const VX_EXPR_NODE* tree, int level, bool sortsWithin,
                     RowReads& reads);

// The places of the rows in which one of these columns changed since. Nothing when anything else may have changed,
// except that rows may have come, gone or moved where that does not matter.
enum class SinceThen : std::uint8_t { sameRows, anyRows };
std::optional<std::vector<int>> rowsChangedSince(VX_INSTANCE& instance, const StateOfRows& state,
                                                 const std::optional<RowReads>& reads,
                                                 SinceThen rows = SinceThen::sameRows);
