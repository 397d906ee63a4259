// Remembers a row for later use. By then the row may have moved or disappeared, and the report may show other rows.
// After all rows were retrieved again, only a KeyedRow (engine/data/row_key.h) can find the row.
//
// Code that remembers many rows of one set should store their ids, and compare RowSet::generation() once.
#pragma once

#include "engine/rows/rows.h"

#include <algorithm>
#include <array>

class RememberedRow {
public:
    RememberedRow() = default;  // no row
    RememberedRow(const std::shared_ptr<RowSet>& rows, RowId row)
        : rows_(rows), generation_(rows->generation()), row_(row) {}

    RowId id() const { return row_; }  // 0 for no row
    bool isOf(const RowSet& rows) const { return rows_.lock().get() == &rows && generation_ == rows.generation(); }

    // Returns the position, counted from 0. Returns -1 if the row is not in this buffer, or if `rows` is another set or
    // has got other rows.
    int positionIn(const RowSet& rows, RowBuffer buffer = RowBuffer::primary) const {
        return isOf(rows) ? rows.positionOf(row_, buffer) : -1;
    }
    // Whether the row still exists in any buffer. Filtered and deleted rows count, because they can come back.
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
