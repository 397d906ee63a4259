// Finds a row or item again after the program was notified of something. Meanwhile the program may have deleted, added
// and sorted rows, or retrieved all of them again.
#pragma once

#include "engine/data/row_key.h"
#include "engine/layout/viewport.h"

// The row that was at the given position when this object was made. If the row has been deleted, the next one takes its
// place, or the last one if there is no next. After all rows were retrieved again, the row is found by its key. If it
// has no key, the old position is used, even if there is no longer a row at this position. The functions may retrieve
// further rows to look for it.
class TrackedRow {
public:
    TrackedRow(VX_INSTANCE& instance, int row);  // from 0; -1 for none
    RowId id() const { return row_.id(); }       // 0 for none
    int find() const;                            // the position of the row now, or of the one that took its place
    bool hasMoved() const { return find() != number_; }
    bool isGone() const;
    bool isOf(const VX_INSTANCE& instance) const { return instance_ == &instance; }

private:
    // Whether the old position is still used. This is so if the order has not changed, or if all rows were retrieved
    // again and the row has no key.
    bool isAsBefore() const;
    void findAgain() const;

    VX_INSTANCE* instance_;
    int number_;
    // The value of RowSet::orderedAt() when the row had the position `number_`. As long as this value is the same, no
    // row has moved. 0 after the row was looked for by its key.
    mutable std::uint64_t orderedAt_;
    mutable KeyedRow row_, next_;
};

class TrackedItem {
public:
    TrackedItem(VX_INSTANCE& instance, Item item);
    Item find() const;
    bool isGone() const { return row_.isGone(); }
    bool isCurrent() const;

private:
    VX_INSTANCE& instance_;
    const Item item_;
    const VX_GOB_COLUMN* const column_;
    const TrackedRow row_;
};
