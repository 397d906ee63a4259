// The rows of a buffer in their order.
//
// Erased rows leave a gap in the list, which is closed only when all rows are needed in one piece, or some on both
// sides of the gap. So if another row is erased, only the rows between it and the gap have to be moved, even if the
// list has a million rows.
#pragma once

#include "platform/memory/large_vector.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>

using RowId = std::uint32_t;  // Counts from 1. A row keeps its id until all rows are discarded.

using RowIds = LargeVector<RowId>;

class RowList {
public:
    RowList() = default;
    RowList(RowIds rows) : rows_(std::move(rows)) {}

    std::size_t size() const { return rows_.size() - gapSize_; }
    RowIds& all() {
        if (gapSize_ > 0) {
            moveGap(size());
            rows_.resize(std::exchange(gap_, 0));
            gapSize_ = 0;
        }
        return rows_;
    }
    std::span<const RowId> some(std::size_t first, std::size_t count) {
        if (first < gap_ && first + count > gap_) all();
        return std::span<const RowId>(rows_).subspan(first < gap_ ? first : first + gapSize_, count);
    }
    void erase(std::size_t first, std::size_t count) {
        moveGap(first);
        gapSize_ += count;
    }

private:
    void moveGap(std::size_t place) {
        if (gapSize_ == 0) gap_ = place;
        const auto gap = rows_.begin() + static_cast<std::ptrdiff_t>(gap_), end = gap + std::ptrdiff_t(gapSize_);
        const auto to = rows_.begin() + static_cast<std::ptrdiff_t>(place);
        if (place > gap_)
            std::copy(end, to + std::ptrdiff_t(gapSize_), gap);
        else
            std::copy_backward(to, gap, end);
        gap_ = place;
    }

    RowIds rows_;
    std::size_t gap_ = 0, gapSize_ = 0;
};
