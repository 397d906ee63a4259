#include "engine/data/database/retrieve.h"
#include "engine/data/database/state.h"
#include "engine/data/delegates.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/shown_rows.h"
#include "engine/expr/aggregates.h"
#include "engine/expr/compile.h"
#include "engine/expr/eval_rows.h"
#include "engine/expr/tree.h"
#include "engine/model/table.h"

#include <optional>

namespace {

// Whether the filter can read rows after the one that it tests, or the number of rows. If so, the rows are tested one
// by one, from the last to the first, and the filter no longer sees those that it has already removed. The result is
// also true for a computed field or a function of the program, because these might read other rows. An aggregate by
// itself does not count, because its result stays the same while the rows are tested.
bool mayLookBehind(const Attr& filter) {
    bool mayLook = false;
    forEachNode(filter->tree.get(), [&](const VX_EXPR_NODE& node) {
        const ExprForm form = formOf(node.kind);
        mayLook |=
            node.rowOffset > 0 || node.kind == ExprKind::rowCount || form == ExprForm::field || form == ExprForm::call;
    });
    return mayLook;
}

// Returns for each row of the primary buffer whether the filter keeps it.
std::vector<Truth> testRows(VX_INSTANCE& owner) {
    const RowWalk walk(owner);
    const Attr filter = owner.table->filter;
    const std::span<const RowId> rows = owner.rows.set->rows();
    std::vector<Truth> results(rows.size());
    VX_EVAL_CONTEXT context(owner, 0);
    if (!mayLookBehind(filter)) {
        evalRows(filter, context, 0, results);
        return results;
    }
    std::vector<RowId> kept;
    context.rowsBehind = &kept;
    for (std::size_t row = rows.size(); row-- > 0;) {
        context.moveTo(static_cast<int>(row));
        results[row] = vxEvalBoolean(filter, context);
        if (results[row] == Truth::yes) kept.push_back(rows[row]);
    }
    return results;
}

void hideRows(VX_INSTANCE& owner) {
    const std::shared_ptr<RowSet> tested = owner.rows.set;
    const std::vector<Truth> stays = testRows(owner);
    RowSet& rows = *tested;
    const auto all = rows.rows(), hidden = rows.rows(RowBuffer::filtered);
    RowIds primary, filtered(hidden.begin(), hidden.end());
    for (std::size_t row = 0; row < all.size(); ++row) {
        if (stays[row] == Truth::yes) primary.push_back(all[row]);
    }
    for (std::size_t row = all.size(); row-- > 0;) {
        if (stays[row] != Truth::yes) filtered.push_back(all[row]);
    }
    rows.arrange(RowBuffer::primary, std::move(primary));
    rows.arrange(RowBuffer::filtered, std::move(filtered));
}

// Accepts the text that is being typed, because the filter may hide its row. It can be typed in any report that shows
// the rows.
bool acceptBeforeFilter(VX_INSTANCE& owner) {
    return allOfLiveInstances(owner.rows.set->shownBy,
                              [](VX_INSTANCE& shows) { return shows.data->edit->acceptBeforeFilter(shows); });
}

}  // namespace

bool vxSetFilterExpr(VX_INSTANCE& instance, std::u16string_view text) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const DataRows data(owner);
    Attr filter;
    if (text.find_first_not_of(u" \t\r\n") != text.npos) {
        filter = vxCompileExprForInstance(owner, text, Root::boolean);
        if (!filter) return false;
        vxExprRegisterAggregates(owner, filter);
    }
    owner.table->filter = std::move(filter);
    owner.rows.set->filterChanged = true;
    return true;
}

Expected<int> vxApplyFilter(VX_INSTANCE& instance, PendingEdit edit) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const DataRows data(owner);
    std::optional<BusyIndicator> waiting;
    if (edit == PendingEdit::accept) {
        owner.rows.set->throwIfBusy();
        const bool hides = owner.table->filter || owner.rows.set->filterChanged;
        if (!acceptBeforeReorder(owner, hides ? acceptBeforeFilter : acceptEdits)) return Status::editRefused;
        waiting.emplace(owner);
        if (!retrieveRest(owner)) return Status::failed;
    }

    const std::shared_ptr<RowSet> tested = owner.rows.set;
    RowSet& rows = *tested;
    const int returning = rows.filterChanged ? rows.count(RowBuffer::filtered) : 0;
    if (returning) rows.move(RowBuffer::filtered, 0, returning, RowBuffer::primary, rows.count());
    if (owner.table->filter) hideRows(owner);
    rows.filterChanged = false;
    if (!returning || !vxResortRows(owner)) tellRowsChanged(owner);
    const int filtered = rows.count(RowBuffer::filtered);
    if (edit == PendingEdit::accept) owner.data->edit->chooseItem(owner);
    checkPinned();
    return filtered;
}
