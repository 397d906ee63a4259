/*
 * Finds a row, or an item in a row, again after rows were added, deleted or sorted. The
 * constructors note row ids and the column while the numbers still fit, and now() turns them back
 * into current numbers. MeantItem leaves the row to its MeantRow and looks up the column itself.
 */
#include "engine/edit/meant_item.h"

#include "engine/data/data.h"
#include "engine/data/groups.h"
#include "engine/layout/labels.h"
#include "engine/layout/objects.h"

#include <algorithm>

MeantRow::MeantRow(VX_INSTANCE& instance, int row)
    : instance_(instance),
      number_(row),
      rows_(instance.rows.set),
      generation_(rows_->generation()),
      orderedAt_(rows_->orderedAt()) {
    const auto all = rows_->rows();
    const int count = static_cast<int>(all.size());
    if (row >= 0 && row < count) row_ = all[row];
    if (row >= 0 && row + 1 < count) next_ = all[row + 1];
}

bool MeantRow::isAsBefore() const {
    // Also true when the ids cannot be compared, after a change of row set or generation; now()
    // then keeps the old number.
    return row_ == 0 || instance_.rows.set != rows_ || rows_->generation() != generation_ ||
           rows_->orderedAt() == orderedAt_;
}

bool MeantRow::isGone() const { return !isAsBefore() && rows_->positionOf(row_, RowBuffer::primary) < 0; }

int MeantRow::now() const {
    if (isAsBefore()) return number_;
    // With rows A, B, C and B meant, deleting A gives 0, while deleting B gives 1, where C now
    // stands.
    for (const RowId row : {row_, next_})
        if (const int position = row ? rows_->positionOf(row, RowBuffer::primary) : -1; position >= 0) return position;
    // This gives -1 when no rows are left.
    return std::min(number_, rows_->count() - 1);
}

namespace {

const VX_GOB_COLUMN* columnOf(VX_INSTANCE& instance, Item item) {
    const auto& columns = tabOrder(instance).columns;
    return item.stop >= 0 && item.stop < static_cast<int>(columns.size()) ? columns[item.stop] : nullptr;
}

}  // namespace

// Initialising row_ reads column_, so column_ must stay declared first.
MeantItem::MeantItem(VX_INSTANCE& instance, Item item)
    : instance_(instance),
      item_(item),
      column_(columnOf(instance, item)),
      row_(instance, column_ ? rowShownBy(instance, *column_, item.row) : item.row) {}

Item MeantItem::now() const {
    Item item = item_;
    if (row_.hasMoved()) {
        const int row = row_.now();
        // Of rows that stand side by side each has columns of its own.
        const auto beside =
            column_ && rowsInDetail(instance_) > 1 ? vxRowColumnToNup(instance_, {row, column_->column}) : std::nullopt;
        if (beside) return *beside;
        item.row = rowsBeside(instance_, row).first;
    }
    const auto& columns = tabOrder(instance_).columns;
    // A column that has left the tab order keeps its old stop.
    const auto found = column_ ? std::ranges::find(columns, column_) : columns.end();
    if (found != columns.end()) item.stop = static_cast<int>(found - columns.begin());
    return item;
}
