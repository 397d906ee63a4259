/*
 * Remembers which row or item something referred to and works out on request where it is now. A
 * TrackedRow keeps a position, the order stamp of the row set at that time, and keys for the row
 * and the one after it. Both find() and isGone() first renew keys that belong to a replaced row
 * set, and only then compare stamps or search. TrackedItem adds the column to this and turns the
 * row found back into an item with a tab stop.
 */
#include "engine/edit/tracked_item.h"

#include "engine/data/data.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/groups.h"
#include "engine/edit/edit.h"
#include "engine/layout/labels.h"
#include "engine/layout/objects.h"

#include <algorithm>

TrackedRow::TrackedRow(VX_INSTANCE& instance, int row)
    : instance_(&instance), number_(row), orderedAt_(instance.rows.set->orderedAt()) {
    const std::shared_ptr<RowSet>& rows = instance.rows.set;
    const auto rowAt = [&](int position) {
        return position < rows->count() ? KeyedRow(instance, rows, rows->rows()[position]) : KeyedRow();
    };
    if (row < 0) return;
    row_ = rowAt(row);
    next_ = rowAt(row + 1);
}

bool TrackedRow::isAsBefore() const {
    const RowSet& rows = *instance_->rows.set;
    return row_.isOf(rows) ? rows.orderedAt() == orderedAt_ : !row_.hasKey();
}

// After all rows were retrieved again, the old ids are not valid. So this finds the row by its key.
void TrackedRow::findAgain() const {
    const auto& rows = instance_->rows.set;
    // While the database is working the old keys are kept, so a later call can still look the row
    // up.
    if (row_.isOf(*rows) || !row_.hasKey() || isDatabaseWorking(ownerOfRows(*instance_))) return;
    // The next row is fetched only if the row itself was not found, because it serves merely as a
    // substitute.
    const RowId row = row_.fetchedIn(*instance_), next = row ? 0 : next_.fetchedIn(*instance_);
    row_ = row_.as(rows, row);
    next_ = next_.as(rows, next);
    orderedAt_ = 0;
}

bool TrackedRow::isGone() const {
    findAgain();
    return !isAsBefore() && row_.positionIn(*instance_->rows.set) < 0;
}

int TrackedRow::find() const {
    findAgain();
    if (isAsBefore()) return number_;
    const RowSet& rows = *instance_->rows.set;
    for (const KeyedRow* row : {&row_, &next_})
        if (const int position = row->positionIn(rows); position >= 0) return position;
    // With old position 7 and 5 rows left this gives 4, and with no rows left it gives -1.
    return std::min(number_, rows.count() - 1);
}

namespace {

// Null for a stop outside the tab order. TrackedItem::find() then keeps the stop and follows
// item.row directly.
const VX_GOB_COLUMN* columnOf(VX_INSTANCE& instance, Item item) {
    const auto& columns = tabOrder(instance).columns;
    return item.stop >= 0 && item.stop < static_cast<int>(columns.size()) ? columns[item.stop] : nullptr;
}

}  // namespace

TrackedItem::TrackedItem(VX_INSTANCE& instance, Item item)
    : instance_(instance),
      item_(item),
      column_(columnOf(instance, item)),
      row_(instance, column_ ? rowShownBy(instance, *column_, item.row) : item.row) {}

Item TrackedItem::find() const {
    Item item = item_;
    if (row_.hasMoved()) {
        const int row = row_.find();
        // If rows are side by side, each has tab stops of its own.
        const auto beside =
            column_ && rowsInDetail(instance_) > 1 ? vxRowColumnToNup(instance_, {row, column_->column}) : std::nullopt;
        if (beside) return *beside;
        item.row = column_ ? rowsBeside(instance_, row).first : row;
    }
    const auto& columns = tabOrder(instance_).columns;
    // The stop is looked up by column, since its index can shift when the tab order changes.
    const auto found = column_ ? std::ranges::find(columns, column_) : columns.end();
    if (found != columns.end()) item.stop = static_cast<int>(found - columns.begin());
    return item;
}

bool TrackedItem::isCurrent() const { return !isGone() && find() == currentItem(instance_); }
