/*
 * Keeps copies of rows in a row set of its own, so that a row can be compared with the state it
 * had when it was noted, or put back into it. A map leads from a row's id to the id of its copy.
 * note() has to come first, because the methods that compare or give back look the row up with
 * at(), which throws for an unknown one. The list from changesOf() can go to editAgain(), which
 * applies it as edits on top of what the row holds by then.
 */
#include "engine/data/changes/travelled_rows.h"

#include "engine/expr/compare.h"

namespace {

LargeObject objectIn(const RowSet& rows, RowId row, int column) {
    const LargeObject* object = rows.largeObject(row, column);
    return object ? *object : LargeObject();
}

void copyRow(const RowSet& from, RowId row, RowSet& to, RowId copy) {
    // Asks both sides, because originals that only the target has must be cleared too.
    const bool hasOriginals = from.hasOriginals(row) || to.hasOriginals(copy);
    for (int column = 1; column <= to.columnCount(); ++column) {
        to.store(copy, column, from.value(row, column));
        if (from.largeObject(row, column) || to.largeObject(copy, column))
            to.storeLargeObject(copy, column, objectIn(from, row, column));
        if (hasOriginals) to.setOriginal(copy, column, from.original(row, column));  // forgets what the database holds
        // Has to follow setOriginal, which discards the unrounded value.
        to.setUnrounded(copy, column, from.unrounded(row, column));
    }
    RowMarks marks = from.marks(row);
    marks.isBeingSent = to.marks(copy).isBeingSent;
    to.setMarks(copy, marks);
}

}  // namespace

void editAgain(RowSet& rows, RowId row, const std::vector<ItemChange>& changes) {
    for (const auto& [column, value, object] : changes) {
        if (object)
            rows.editLargeObject(row, column, *object);
        else
            rows.edit(row, column, value);
    }
}

TravelledRows::TravelledRows(const RowSet& rows) : values_(rows.types()) { values_.keepOnDisk(rows.isOnDisk()); }

void TravelledRows::note(const RowSet& rows, RowId row, RowBuffer buffer) {
    // A row that is noted again overwrites its earlier copy, so values_ holds one copy for each
    // row.
    const auto known = rows_.find(row);
    const RowId copy = known == rows_.end() ? values_.append() : known->second.copy;
    copyRow(rows, row, values_, copy);
    rows_[row] = {copy, buffer};
}

void TravelledRows::giveBack(RowSet& rows, RowId row, RowId to) const {
    copyRow(values_, rows_.at(row).copy, rows, to);
}

bool TravelledRows::hadSameBefore(const RowSet& rows, RowId row) const {
    const RowId copy = rows_.at(row).copy;
    for (int column = 1; column <= rows.columnCount(); ++column)
        if (!areSameValues(rows.valueBefore(row, column), values_.valueBefore(copy, column))) return false;
    return true;
}

// Also items that the host marked
std::vector<ItemChange> TravelledRows::changesOf(const RowSet& rows, RowId row) const {
    const RowId copy = rows_.at(row).copy;
    std::vector<ItemChange> changes;
    for (int column = 1; column <= rows.columnCount(); ++column) {
        const Value value = rows.value(row, column);
        const LargeObject object = objectIn(rows, row, column);
        const bool hasOtherObject = !(object == objectIn(values_, copy, column));
        // An item that has gained an original counts as changed even if its value is the same as
        // before.
        const bool isMarked = rows.original(row, column) && !values_.original(copy, column);
        if (isMarked || hasOtherObject || !areSameValues(value, values_.value(copy, column)))
            changes.push_back({column, value, hasOtherObject ? std::optional(object) : std::nullopt});
    }
    return changes;
}
