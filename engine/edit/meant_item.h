// What a person goes to, while the host is asked and may delete, add and sort rows.
#pragma once

#include "engine/layout/viewport.h"
#include "engine/rows/remembered_row.h"

// When the row goes, the one behind it takes its place.
class MeantRow {
public:
    MeantRow(VX_INSTANCE& instance, int row);  // from 0; -1 for none
    RowId id() const { return row_.id(); }     // 0 for none
    int now() const;
    bool hasMoved() const { return now() != number_; }
    bool isGone() const;
    bool isOf(const VX_INSTANCE& instance) const { return &instance_ == &instance; }

private:
    bool isAsBefore() const;  // as far as anybody can tell: rows that were read again have other names

    VX_INSTANCE& instance_;
    const int number_;
    const std::uint64_t orderedAt_;
    RememberedRow row_, next_;
};

class MeantItem {
public:
    MeantItem(VX_INSTANCE& instance, Item item);
    Item now() const;
    bool isGone() const { return row_.isGone(); }

private:
    VX_INSTANCE& instance_;
    const Item item_;
    const VX_GOB_COLUMN* const column_;
    const MeantRow row_;
};
