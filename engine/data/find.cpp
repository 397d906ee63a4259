// Searches for rows, groups and required items.
#include "engine/compiler/code_table.h"
#include "engine/data/data.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/groups.h"
#include "engine/data/query/query_mode.h"
#include "engine/expr/aggregates.h"
#include "engine/expr/compile.h"
#include "engine/expr/eval.h"
#include "engine/model/column_object.h"
#include "engine/model/table.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

bool isNullWord(std::u16string_view text) { return isWord(text, "null!"); }

// Whether the edit style requires a value. Check boxes and radio buttons always do, unless null is one of their
// choices.
struct NeedsValue {
    const VX_COLUMN_DESC& column;

    // A value is required unless one of the stored codes is the word for null. An empty code table
    // therefore requires one, too.
    bool operator()(const RadioButtons&) const {
        return std::ranges::none_of(readCodeTable(column.values),
                                    [](const CodeEntry& code) { return isNullWord(code.stored); });
    }
    bool operator()(const CheckBox& box) const {
        return !isNullWord(box.on) && !isNullWord(box.off) && !isNullWord(box.other);
    }
    bool operator()(const DropDownEdit& style) const { return style.required; }
    bool operator()(const TypedEdit& style) const { return style.required; }
};

// Returns the object that shows the item. Rows that are side by side have objects of their own, except on labels.
const VX_GOB_COLUMN* objectShowing(VX_INSTANCE& instance, int column, int row) {
    const auto* first = as<VX_GOB_COLUMN>(instance.table->column(column).shownBy);
    if (!first || instance.rowsPerDetail <= 1 || instance.processing == Processing::label) return first;
    // Counts from 1 within the rows that are side by side. If they begin with row 6, row 7 has
    // place 2.
    const int place = row - rowsBeside(instance, row).first + 1;
    for (const auto& object : instance.detail.objects) {
        const auto* shown = as<VX_GOB_COLUMN>(object.get());
        // Objects without a positive rowInDetail belong to the first place.
        if (shown && shown->column == column && std::max(1, shown->rowInDetail) == place) return shown;
    }
    return nullptr;
}

}  // namespace

// Returns the first row for which the expression is true, or -1 if there is none. The search runs
// backwards if `start` is after `end`.
Expected<int> vxFindRow(VX_INSTANCE& instance, std::u16string_view text, int start, int end) {
    const Attr wanted = vxCompileExprForInstance(instance, text, Root::boolean);
    if (!wanted) return Status::badArgument;
    vxExprRegisterAggregates(instance, wanted);
    // Has to come before the rows are counted, because `start` and `end` are limited to that
    // count.
    if (!retrieveRest(instance)) return Status::failed;
    bringPlacesUpToDate(instance);
    const int count = instance.rows.set->count();
    if (count == 0) return -1;
    // With 10 rows, 0 and 99 search rows 0 to 9, and 99 and 0 search from row 9 back to row 0.
    const int first = std::clamp(start, 0, count - 1), last = std::clamp(end, 0, count - 1);
    const RowWalk walk(instance);
    VX_EVAL_CONTEXT context(instance, first);
    // The end is checked only after its row has been tested, so both limits are included, and a
    // range of one row ends before any step.
    for (int row = first;; row += last > first ? 1 : -1) {
        context.moveTo(row);
        if (vxEvalBoolean(wanted, context) == Truth::yes) return row;
        if (row == last) return -1;
    }
}

int vxFindGroupBreak(VX_INSTANCE& instance, int start, int level) {
    if (!retrieveRest(instance)) return -1;
    const auto& levels = groupsOf(instance).firstRows;
    if (levels.empty()) return -1;
    const std::vector<int>& firstRows = levels[std::clamp(level, 1, int(levels.size())) - 1];
    // A group that begins exactly at `start` counts. If groups begin at rows 0, 4 and 9, then 4
    // finds 4, 5 finds 9, and 10 finds nothing.
    const auto next = std::ranges::lower_bound(firstRows, start);
    return next == firstRows.end() ? -1 : *next;
}

// The search includes the item `from` itself, so a caller that wants the next one passes the
// column after the last result. It goes through the columns of a row before it moves to the next
// row.
RequiredItem vxFindRequiredItem(VX_INSTANCE& instance, RowBuffer buffer, RequiredItem from, bool onlyModified) {
    if (instance.queryMode) return vxQueryFindRequiredCriteria(instance, from.column);
    const RowSet& rows = *instance.rows.set;
    const VX_TABLE& table = *instance.table;
    int column = std::max(from.column, 1), row = std::max(from.row, 0);
    // A column after the last one continues at the start of the next row.
    if (column > table.columnCount()) {
        column = 1;
        ++row;
    }
    // Only the first row begins at the given column. The reset also applies when an unmodified row
    // is skipped.
    for (; row < rows.count(buffer); ++row, column = 1) {
        const RowId id = rows.rows(buffer)[row];
        if (onlyModified && !rows.marks(id).modified) continue;
        for (; column <= table.columnCount(); ++column) {
            const VX_COLUMN_DESC& described = table.column(column);
            if ((onlyModified && !described.isUpdatable) || !rows.isNull(id, column)) continue;
            // An item that no object shows is never reported, because the requirement belongs to
            // the edit style of the object.
            const VX_GOB_COLUMN* const shown = objectShowing(instance, column, row);
            if (!shown) continue;
            if (byStyle(shown->edit, NeedsValue{described})) return {row, column, shown->name};
        }
    }
    return {};
}
