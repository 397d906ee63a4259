// Values and status of items, and the ids that programs use for rows.
#include "engine/data/column_value.h"
#include "engine/data/delegates.h"
#include "engine/data/shown_rows.h"
#include "engine/expr/symbols.h"

// The row is a position in the primary buffer and is not checked here. The typist is the report in
// which the user typed the value, or null if there is none.
void vxRowSetItemValue(VX_INSTANCE& instance, int row, int column, const Value& value, const VX_INSTANCE* typist) {
    RowSet& rows = *instance.rows.set;
    // A report that shares the rows can have other decimal places in its columns. The value is rounded for the column
    // of the report that owns the rows.
    const VX_COLUMN_DESC& kept = ownerOfRows(instance).table->column(column);
    rows.edit(rows.rows()[row], column, valueForColumn(value, kept));
    vxItemChangedRefresh(instance, row, column, typist);
}

// Takes an id and not a position, so the row may also be in another buffer. Windows are told only
// if it is in the primary one.
void vxSetBlobItemData(VX_INSTANCE& instance, RowId row, int column, LargeBytes content) {
    RowSet& rows = *instance.rows.set;
    const LargeObject* before = rows.largeObject(row, column);
    // The edit replaces the whole object, so the background has to be carried over from the old
    // one.
    rows.editLargeObject(row, column, {std::move(content), before ? before->background : LargeBytes()});
    const int position = rows.positionOf(row, RowBuffer::primary);
    if (position >= 0) vxItemChangedRefresh(instance, position, column);
}

// Regrouping can move the row to another position. So its id is taken first, and the position is
// looked up again before the windows hear of the item.
void vxItemChangedRefresh(VX_INSTANCE& instance, int row, int column, const VX_INSTANCE* typist) {
    const std::shared_ptr<RowSet> rows = instance.rows.set;
    const RowId id = rows->rows()[row];
    if (placesMayChange(instance) && vxRegroupRows(instance)) {
        tellRowsChanged(instance);
        checkPinned();
        row = rows->positionOf(id, RowBuffer::primary);
        // The row is no longer in the primary buffer, so there is no position to report.
        if (row < 0) return;
    }
    tellWindows(instance, [&](DataEditDelegate& window, VX_INSTANCE& shows) {
        using enum DataEditDelegate::From;
        // Only the typist's window is told that the change came from its own edit. Without a
        // typist, all windows get elsewhere.
        window.itemChanged(shows, row, column, &shows == typist ? edit : elsewhere);
    });
}

void refreshEdits(VX_INSTANCE& owner) {
    const std::shared_ptr<RowSet> rows = owner.rows.set;
    allOfLiveInstances(rows->shownBy, [](VX_INSTANCE& shows) {
        const int row = exprState(shows).edit->currentRow(shows);
        // A negative current row ends the loop before its first pass, so a report without a
        // current row is left alone.
        for (int column = 1; row >= 0 && column <= shows.table->columnCount(); ++column)
            shows.data->edit->itemChanged(shows, row, column, DataEditDelegate::From::unknown);
        return true;
    });
}

ItemStatus rowStatus(const RowSet& rows, RowId row) {
    const RowMarks marks = rows.marks(row);
    if (marks.isNew) return marks.modified ? ItemStatus::newAndModified : ItemStatus::isNew;
    return marks.modified ? ItemStatus::modified : ItemStatus::notModified;
}

void setRowStatus(RowSet& rows, RowId row, ItemStatus status) {
    RowMarks marks = rows.marks(row);
    switch (status) {
        case ItemStatus::notModified:
            // The mark for new rows stays, so a row that was newAndModified becomes isNew and not
            // notModified.
            marks.modified = false;
            // isItemModified judges rows that are not new by their originals, so these must go
            // together with the mark.
            rows.dropOriginals(row);
            break;
        case ItemStatus::modified:
            // Builds the marks anew: only isBeingSent survives, and the mark for new rows is
            // cleared.
            marks = {.modified = true, .isBeingSent = marks.isBeingSent};
            break;
        case ItemStatus::isNew:
            marks.isNew = true;
            break;
        case ItemStatus::newAndModified:
            marks = {.isNew = true, .modified = true, .isBeingSent = marks.isBeingSent};
    }
    rows.setMarks(row, marks);
}

// Rows in the deleted buffer are not counted, nor are new rows that nobody has modified.
int modifiedRows(const RowSet& rows) {
    int modified = 0;
    for (const RowBuffer buffer : {RowBuffer::primary, RowBuffer::filtered})
        for (const RowId row : rows.rows(buffer)) modified += int{rows.marks(row).modified};
    return modified;
}

bool isItemModified(const RowSet& rows, RowId row, int column) {
    const RowMarks marks = rows.marks(row);
    // In a row that is not new, a stored original is what makes an item modified. A new row is
    // judged by whether the item has any content.
    if (!marks.isNew) return rows.original(row, column).has_value();
    const LargeObject* object = rows.largeObject(row, column);
    return marks.modified && (!rows.isNull(row, column) || (object && object->content.given()));
}

void setItemModified(RowSet& rows, RowId row, int column, bool modified) {
    RowMarks marks = rows.marks(row);
    if (modified) {
        // The current value serves as the original, so the item counts as modified although its
        // value is the same. An original that is already there is kept, because it holds the
        // earlier value.
        if (!rows.original(row, column)) rows.setOriginal(row, column, rows.value(row, column));
        marks.modified = true;
        marks.updated = false;
    } else {
        rows.setOriginal(row, column, {});
        // The row stays modified as long as another item still has an original.
        if (!rows.hasOriginals(row)) marks.modified = false;
    }
    rows.setMarks(row, marks);
}

Expected<int> vxGetRowIdFromRow(VX_INSTANCE& instance, int row, RowBuffer buffer) {
    const std::span<const RowId> rows = instance.rows.set->rows(buffer);
    if (row < 0 || row >= static_cast<int>(rows.size())) return Status::badRow;
    return static_cast<int>(rows[row]);
}

Expected<int> vxGetRowFromRowId(VX_INSTANCE& instance, int rowId, RowBuffer buffer) {
    const RowSet& rows = *instance.rows.set;
    // Ids start at 1. If the last id is 7, then 0 and 8 are bad rows. An id from 1 to 7 that is
    // not in this buffer gives the negative position from positionOf instead.
    if (rowId < 1 || static_cast<RowId>(rowId) > rows.lastId()) return Status::badRow;
    return rows.positionOf(static_cast<RowId>(rowId), buffer);
}
