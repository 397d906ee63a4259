// Sorted rows for MEDIAN, MODE, LARGE and SMALL. Aggregates that need the same order share them.
#pragma once

#include "engine/data/aggregates.h"
#include "engine/expr/row_compare.h"

#include <optional>

bool looksForPlace(const VX_EXPR_NODE& aggregate);  // whether it is MEDIAN, MODE, LARGE or SMALL
// Whether it is a MEDIAN without DISTINCT. It can be found without sorting the rows. Sorted rows are used only if other
// aggregates need the same order anyway.
bool isPlainMedian(const VX_EXPR_NODE& aggregate);
bool haveSameOrder(const VX_EXPR_NODE& a, const VX_EXPR_NODE& b);

class SortedRanges {
public:
    SortedRanges(VX_INSTANCE& instance, const AggregateEntry& entry, const RangesOfRows& ranges);

    // Moves a few changed rows to their new positions. Returns false if everything has to be sorted again.
    bool follow(VX_INSTANCE& instance, const AggregateEntry& entry, std::span<const int> changedRows);

    // The row that has the value of the aggregate; `position` is the argument of LARGE and SMALL.
    std::optional<int> large(std::size_t range, double position) const;
    std::optional<int> small(std::size_t range, double position) const;
    std::optional<int> mode(std::size_t range) const;
    // Returns the two rows in the middle of the sorted values. If there is only one, returns it twice.
    std::optional<std::pair<int, int>> median(std::size_t range) const;

private:
    // The rows of a range. First come those that do not count: rows without a value and, with DISTINCT, repeated ones.
    struct Part {
        std::span<const int> rows;
        std::size_t nulls = 0;
    };
    Part part(std::size_t range) const;
    std::size_t startOf(std::size_t range) const { return static_cast<std::size_t>(ranges_.first(range) - firstRow_); }
    void moveRow(std::size_t from, std::size_t to);

    const std::vector<int> firstRows_;
    const RangesOfRows ranges_;
    const int firstRow_;
    std::vector<int> rows_;
    std::vector<char> differs_;       // by position: whether the value differs from the one before
    std::vector<std::size_t> nulls_;  // by range: how many rows have no value or, with DISTINCT, a repeated one
};
