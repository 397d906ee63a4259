// What a person goes to, while the host is asked and may delete, add and sort rows, or read all of them again.
#pragma once

#include "engine/data/row_key.h"
#include "engine/layout/viewport.h"

// When the row goes, the one behind it takes its place. Where no key tells which row it was, its number holds when all
// are read again. Asking for it may read rows that come as they are needed.
class TrackedRow {
public:
    TrackedRow(VX_INSTANCE& instance, int row);  // from 0; -1 for none
    RowId id() const { return row_.id(); }       // 0 for none
    int find() const;                            // where it is then
    bool hasMoved() const { return find() != number_; }
    bool isGone() const;
    bool isOf(const VX_INSTANCE& instance) const { return instance_ == &instance; }

private:
    bool isAsBefore() const;  // as far as anybody can tell
    void findAgain() const;

    VX_INSTANCE* instance_;
    int number_;
    mutable std::uint64_t orderedAt_;  // 0 once they were read again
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
