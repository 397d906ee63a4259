// Rows that can be found again when all were read anew: by what the database holds in their key.
#pragma once

#include "engine/rows/remembered_row.h"

#include <utility>
#include <vector>

using RowKey = std::vector<std::pair<int, Value>>;  // columns and their values

RowKey keyOfRow(const RowSet& rows, RowId row, const std::vector<int>& columns);
RowId rowWithKey(const RowSet& rows, const RowKey& key);  // also a filtered one; 0: none, or the key is not whole

struct LastKey;
void noteLastKeys(VX_INSTANCE& owner);  // before all of its rows go

// A row that somebody left, works in or means: by its name, and by its key when all rows were read again. That is the
// last one it had, as programs save just before they read, and new rows get their keys then. Where its report has no
// key, it is found as long as the same values stand at the same place.
class KeyedRow {
public:
    KeyedRow() = default;  // none
    KeyedRow(const std::shared_ptr<RowSet>& rows, RowId row, RowKey key);
    KeyedRow(VX_INSTANCE& instance, const std::shared_ptr<RowSet>& rows, RowId row);  // by the key of its report

    RowId id() const { return row_.id(); }                           // where it is from; 0: none
    bool hasKey() const;                                             // one that finds it
    bool isOf(const RowSet& rows) const { return row_.isOf(rows); }  // these are still the rows where it is from

    int positionIn(const RowSet& rows) const { return row_.positionIn(rows); }  // -1: not there, or these are others
    KeyedRow as(const std::shared_ptr<RowSet>& rows, RowId row) const;

    // Its name in these rows, whatever buffer it is in. 0: it is not there, or has not been read yet.
    RowId in(const RowSet& rows) const;
    // The same in the rows that a report shows. Where they come as they are needed and it is not among the first, all
    // are read, and the program may hear of that.
    RowId fetchedIn(VX_INSTANCE& instance) const;

private:
    void follow(const std::shared_ptr<RowSet>& rows, RowKey key);
    const RowKey& key() const;

    RememberedRow row_;
    std::shared_ptr<LastKey> key_;  // null: none
};
