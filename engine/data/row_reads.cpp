/*
 * Collects the columns that an expression reads from its own row, and later compares this list
 * with the changes that a row set has recorded. Both public functions that fill the list use the
 * same check of the tree, which fails if a node could get its value from elsewhere. The last
 * function turns recorded changes into sorted positions in the primary buffer.
 */
#include "engine/data/row_reads.h"

#include "engine/expr/functions.h"
#include "engine/expr/tree.h"

#include <algorithm>

namespace {

constexpr int noGroup = -1;

// The column is added before the node is judged, so `reads` can have entries even if the result is
// false. The list must not be used then.
bool addReads(const VX_INSTANCE& instance, const VX_EXPR_NODE* tree, RowReads& reads, int group) {
    return holdsWithFields(instance, tree, [&](const VX_EXPR_NODE& node) {
        switch (formOf(node.kind)) {
            case ExprForm::column:
                reads.push_back(node.column);
                return !node.original && node.rowOffset == 0;
            case ExprForm::aggregate:
            case ExprForm::ordered:
                // noGroup is excluded separately, so that a node whose range equals -1 does not
                // count as a match.
                return group != noGroup && node.range == group && node.kind != ExprKind::cumulativeSum;
            case ExprForm::crosstab:
            case ExprForm::crosstabOfKey:
            case ExprForm::rowNumber:
            case ExprForm::argument:
            case ExprForm::call:
                return false;
            default:
                return node.kind != ExprKind::lookupDisplay && readsOf(node.kind) == Reads::arguments;
        }
    });
}

}  // namespace

bool addReads(const VX_INSTANCE& instance, const VX_EXPR_NODE* tree, RowReads& reads) {
    return addReads(instance, tree, reads, noGroup);
}

bool addReadsOfGroup(const VX_INSTANCE& instance, const VX_EXPR_NODE* tree, int level, bool sortsWithin,
                     RowReads& reads) {
    // This depends on the order of the enumerators in ExprKind: an aggregate from firstNumber to
    // lastTime does not count as a total.
    const bool isTotal = tree && formOf(tree->kind) == ExprForm::aggregate &&
                         (tree->kind < ExprKind::firstNumber || tree->kind > ExprKind::lastTime);
    return (isTotal || !sortsWithin) && addReads(instance, tree, reads, level);
}

std::optional<std::vector<int>> rowsChangedSince(VX_INSTANCE& instance, const StateOfRows& state,
                                                 const std::optional<RowReads>& reads, SinceThen wanted) {
    const RowSet& set = *instance.rows.set;
    // vxRecalcAllAggregates() raises this counter too, so afterwards no older state gives a
    // result.
    if (!reads || state.others != instance.data->changes) return {};
    if (wanted == SinceThen::sameRows && state.rows < set.orderedAt()) return {};
    const auto changed = set.changedSince(state.rows);
    if (!changed) return {};
    std::vector<int> rows;
    for (const auto& [row, column] : *changed) {
        if (std::ranges::find(*reads, column) == reads->end()) continue;
        // Rows outside the primary buffer have no position there and are skipped.
        const int position = set.positionOf(row, RowBuffer::primary);
        if (position >= 0) rows.push_back(position);
    }
    std::ranges::sort(rows);
    // A row with two changed columns was added twice: 7, 3, 7 becomes 3, 7. An empty result means
    // that no change matters, unlike std::nullopt.
    rows.erase(std::unique(rows.begin(), rows.end()), rows.end());
    return rows;
}
