// A row that somebody comes back to later. It may have moved by then, or gone, and its report may show other rows. When
// all rows are read again these are others, which only a key finds: see engine/data/row_key.h.
//
// Whoever works with many rows of a set at once compares its generation() himself.
#pragma once

#include "engine/rows/rows.h"

#include <algorithm>
#include <array>

class RememberedRow {
public:
    RememberedRow() = default;  // none
    RememberedRow(const std::shared_ptr<RowSet>& rows, RowId row)
        : rows_(rows), generation_(rows->generation()), row_(row) {}

    RowId id() const { return row_; }  // 0: none
    bool isOf(const RowSet& rows) const { return rows_.lock().get() == &rows && generation_ == rows.generation(); }

    // From 0; -1 when it is not there, or when these are other rows.
    int positionIn(const RowSet& rows, RowBuffer buffer = RowBuffer::primary) const {
        return isOf(rows) ? rows.positionOf(row_, buffer) : -1;
    }
    // Also where nobody sees it: a filter may show it again, and people take back what they deleted.
    bool isKeptIn(const RowSet& rows) const {
        using enum RowBuffer;
        return std::ranges::any_of(std::array{primary, filtered, deleted},
                                   [&](RowBuffer buffer) { return positionIn(rows, buffer) >= 0; });
    }

private:
    std::weak_ptr<const RowSet> rows_;
    std::uint32_t generation_ = 0;
    RowId row_ = 0;
};
