// Finds a row after all rows were retrieved again, by the values of its key columns.
#pragma once

#include "engine/rows/remembered_row.h"

#include <utility>
#include <vector>

using RowKey = std::vector<std::pair<int, Value>>;  // columns and their values

RowKey keyOfRow(const RowSet& rows, RowId row, const std::vector<int>& columns);
// Finds a row by its key, even if the filter hides it. Returns 0 if there is none, or if a value of the key is null.
RowId rowWithKey(const RowSet& rows, const RowKey& key);

struct LastKey;
// Reads the keys by which each KeyedRow can find its row later. Call it before all rows are discarded.
void noteLastKeys(VX_INSTANCE& owner);

// Remembers a row by its id, and finds it by its key after all rows were retrieved again. The key is read just before
// the old rows are discarded. An earlier key could be out of date: a new row may get its key only when it is saved, and
// programs save before they retrieve. If the report has no key columns, the row is found if the same values are still
// at the same position.
class KeyedRow {
public:
    KeyedRow() = default;  // no row
    KeyedRow(const std::shared_ptr<RowSet>& rows, RowId row, RowKey key);
    // Takes the key from the key columns of the report that owns the rows.
    KeyedRow(VX_INSTANCE& instance, const std::shared_ptr<RowSet>& rows, RowId row);

    RowId id() const { return row_.id(); }  // the id in the rows from which the row was taken; 0 if there is no row
    bool hasKey() const;                    // whether it can be found by its key
    // Whether `rows` are still those from which the row was taken.
    bool isOf(const RowSet& rows) const { return row_.isOf(rows); }

    // Returns -1 if the row is not in the primary buffer, or if `rows` are others than those from which it was taken.
    int positionIn(const RowSet& rows) const { return row_.positionIn(rows); }
    KeyedRow as(const std::shared_ptr<RowSet>& rows, RowId row) const;

    // Returns the id that the row has in `rows`. Returns 0 if the row is not there, or has not been retrieved yet.
    // After all rows were retrieved again, a row that the filter hides is found only by its key, and a row in the
    // deleted buffer is not found.
    RowId in(const RowSet& rows) const;
    // Does the same as in() for the rows of a report. If the report has other rows now, and the row has a key but is
    // not among those that have been fetched so far, fetches all, which may send events.
    RowId fetchedIn(VX_INSTANCE& instance) const;

private:
    void follow(const std::shared_ptr<RowSet>& rows, RowKey key);
    const RowKey& key() const;

    RememberedRow row_;
    std::shared_ptr<LastKey> key_;
};
