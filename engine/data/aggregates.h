// Results of the registered aggregates, computed when they are read.
//
// An aggregate runs over ranges of rows: all rows, those of a page or of an object, or each group of a level. What its
// arguments read, another aggregate perhaps, is computed on the way, so each comes after those it depends on.
#pragma once

#include "engine/data/data.h"
#include "engine/expr/aggregates.h"

#include <deque>
#include <span>
#include <variant>
#include <vector>

// One value for each range; of a running sum, one for each row.
using AggregateValues = std::variant<std::vector<double>, std::vector<Text>, std::vector<VX_DATETIME>>;

struct AggregateResult {
    std::uint64_t entry = 0;     // the number of the registered aggregate
    std::uint64_t madeFrom = 0;  // the state of the rows
    RowRange rows;
    bool isBeingMade = false;  // and null meanwhile
    AggregateValues values;
};

struct AggregateResults {
    // By range from objectRows on, then by slot. A result keeps its place while others are added.
    std::deque<std::deque<AggregateResult>> ranges;
};

// Ranges that follow each other.
struct RangesOfRows {
    std::span<const int> firstRows;
    int end = 0;

    std::size_t count() const { return firstRows.size(); }
    int first(std::size_t range) const { return firstRows[range]; }
    int endOf(std::size_t range) const { return range + 1 < count() ? firstRows[range + 1] : end; }
    RowRange all() const { return {firstRows.empty() ? end : firstRows[0], end}; }
};

class SortedRanges;

// `sorted` is for functions that look for a place in an order: see order_statistics.h.
AggregateValues computeAggregate(VX_INSTANCE& instance, const AggregateEntry& entry, const RangesOfRows& ranges,
                                 const SortedRanges* sorted);
