// A row that somebody comes back to later. It may have moved by then, or gone, and its report may show other rows.
#pragma once

#include "engine/rows/rows.h"

class RememberedRow {
public:
    RememberedRow() = default;  // none
    RememberedRow(const std::shared_ptr<RowSet>& rows, RowId row)
        : rows_(rows), generation_(rows->generation()), row_(row) {}

    // From 0; -1 when it is not there, or when these are other rows.
    int positionIn(const RowSet& rows, RowBuffer buffer = RowBuffer::primary) const {
        const bool isOfThese = rows_.lock().get() == &rows && generation_ == rows.generation();
        return isOfThese ? rows.positionOf(row_, buffer) : -1;
    }

private:
    std::weak_ptr<const RowSet> rows_;
    std::uint32_t generation_ = 0;
    RowId row_ = 0;
};
