/*
 * Sorts the primary buffer of the report that owns the rows, so all reports that share them see
 * the new order. Setting the keys does not move rows yet. That happens in vxResortRows(), which
 * the sort command calls after edits were accepted and the remaining rows were retrieved.
 */
#include "engine/data/database/retrieve.h"
#include "engine/data/database/state.h"
#include "engine/data/delegates.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/shown_rows.h"
#include "engine/expr/aggregates.h"
#include "engine/expr/row_compare.h"
#include "engine/expr/sort_spec.h"
#include "engine/model/table.h"

namespace {

std::vector<int> sortedRows(VX_INSTANCE& owner) {
    const RowWalk walk(owner);
    VX_EVAL_CONTEXT context(owner, 0);
    context.rowAlone = true;
    const int count = owner.rows.set->count();
    std::vector<RowKeys> keys;
    const VX_SORT_KEYS sort = owner.table->sort;  // a copy, because code of the program may set others meanwhile
    for (const auto& [key, order] : sort.keys) {
        // Entries without an expression have no effect on the order.
        if (key) keys.emplace_back(key, order, context, 0, count);
    }
    return orderOf(keys, count);
}

}  // namespace

bool sortBy(VX_INSTANCE& instance, std::u16string_view sortText) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    VX_SORT_KEYS& sort = owner.table->sort;
    if (!vxTableSetSortKeys(symbolsOf(owner), sortText, sort)) return false;
    for (const SortKey& key : sort.keys) vxExprRegisterAggregates(owner, key.key);
    return true;
}

Expected<bool> vxSortRowsCommand(VX_INSTANCE& instance) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const DataRows data(owner);
    owner.rows.set->throwIfBusy();
    if (!acceptBeforeReorder(owner)) return Status::editRefused;
    const BusyIndicator waiting(owner);
    if (!retrieveRest(owner)) return Status::failed;
    const bool isSorted = vxResortRows(owner);
    // acceptBeforeReorder() may have left the owner without a current item, so one is chosen when
    // the rows have their new places.
    owner.data->edit->chooseItem(owner);
    checkPinned();
    return isSorted;
}

bool vxResortRows(VX_INSTANCE& instance) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const DataRows data(owner);
    // Keeps the set alive while expressions of the sort keys run code of the program.
    const std::shared_ptr<RowSet> rows = owner.rows.set;
    if (owner.table->sort.keys.empty() || rows->count() == 0) return false;

    RowIds order;
    order.reserve(rows->rows().size());
    // sortedRows() returns old positions, which are translated to ids here: with the ids 10, 11,
    // 12, the order 2, 0, 1 gives 12, 10, 11.
    for (const int row : sortedRows(owner)) order.push_back(rows->rows()[row]);
    rows->arrange(RowBuffer::primary, std::move(order));
    tellRowsChanged(owner);
    return true;
}
