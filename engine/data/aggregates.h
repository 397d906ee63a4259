// The results of registered aggregates (engine/expr/aggregates.h), which are computed when they are read.
//
// An aggregate is computed for ranges of rows: all rows, the rows on a page, the rows for an object such as a chart, or
// the rows in each group of a level. If the arguments of an aggregate use another one, that one is computed first.
#pragma once

#include "engine/data/row_reads.h"
#include "engine/data/swapped_rows.h"
#include "engine/expr/aggregates.h"
#include "platform/values/amounts.h"

#include <algorithm>
#include <deque>
#include <memory>
#include <optional>
#include <span>
#include <variant>
#include <vector>

// One value for each range. A running sum has one for each row.
using AggregateValues = std::variant<std::vector<double>, std::vector<Text>, std::vector<VX_DATETIME>>;

// Sums, extremes and similar results are combined from pieces, usually one for each block of rows in a range. So if a
// value has changed, usually only its piece has to be computed again. The result is exactly the same as if all pieces
// had been computed again.
struct Total {
    double count = 0;
    AmountTotal sum;
};
// For variances: the number of values, their mean so far, and the sum of the squared differences from it. Large values
// that are close together keep their digits this way.
struct Spread {
    double count = 0, mean = 0, squares = 0;
};
struct AggregatePieces {
    std::variant<std::monostate, std::vector<Total>, std::vector<Spread>, std::vector<double>, std::vector<Text>,
                 std::vector<VX_DATETIME>>
        values;                  // std::monostate if not computed yet, or if the function has no pieces
    std::vector<int> firstRows;  // the first row of each block of rows
    // With DISTINCT, a piece can consist of all rows with certain values, instead of a block of rows. Then this is the
    // number of the piece for each row. Otherwise empty.
    std::vector<std::uint32_t> ofRows;
    std::vector<bool> areSummed;  // for running sums, by piece: whether the sums of its rows have been computed
    bool exist() const { return !std::holds_alternative<std::monostate>(values); }
};

class SortedRanges;

struct AggregateResult {
    std::uint64_t entry = 0;  // the number of the registered aggregate
    StateOfRows madeFrom;
    std::uint64_t groups = 0;       // for results of groups: the GroupState::version to which they belong
    std::optional<RowReads> reads;  // the columns that the arguments and DISTINCT keys read
    AggregatePieces pieces;
    std::shared_ptr<SortedRanges> sorted;  // shared by aggregates that need the same order
    RowRange rows;
    bool isBeingMade = false;  // true while the result is being computed; in this time, the aggregate is null
    AggregateValues values;
};

struct AggregateResults {
    // The results for each kind of range. The index of a kind is its number (an AggregateRange, or the level of a
    // group) minus `objectRows`, which is the smallest of these numbers. The results for one kind are in the order of
    // AggregateEntry::slot. A deque does not move results when others are added.
    std::deque<std::deque<AggregateResult>> ranges;
};

// Adjacent ranges of rows.
struct RangesOfRows {
    std::span<const int> firstRows;
    int end = 0;

    std::size_t count() const { return firstRows.size(); }
    int first(std::size_t range) const { return firstRows[range]; }
    int endOf(std::size_t range) const { return range + 1 < count() ? firstRows[range + 1] : end; }
    std::size_t with(int row) const {  // the range that contains the row
        return static_cast<std::size_t>(std::ranges::upper_bound(firstRows, row) - firstRows.begin()) - 1;
    }
    RowRange all() const { return {firstRows.empty() ? end : firstRows[0], end}; }
};

// Whether two aggregates for the same ranges can share their pieces (AggregatePieces). For example, the average and the
// sum of the same values can.
bool haveSamePieces(const VX_EXPR_NODE& a, const VX_EXPR_NODE& b);

// Computes an aggregate for all ranges. Running sums are left to sumPieceOf(). `sorted` is for functions that need
// sorted rows (order_statistics.h). MEDIAN also works without `sorted`. `pieces` are the results for parts of the rows,
// from which the aggregate is combined. The function computes them unless they exist already.
AggregateValues computeAggregate(VX_INSTANCE& instance, const AggregateEntry& entry, const RangesOfRows& ranges,
                                 const SortedRanges* sorted, AggregatePieces& pieces);
// Updates the values after a few rows have changed. Running sums are left to sumPieceOf(). Call it only if the
// aggregate has pieces (AggregatePieces::exist()).
void updateAggregate(VX_INSTANCE& instance, const AggregateEntry& entry, const RangesOfRows& ranges,
                     std::span<const int> changedRows, AggregatePieces& pieces, AggregateValues& values);
// Call it if groups of a level have changed places with each other, and nothing else has changed since `before`. If an
// aggregate is combined from blocks of rows, its results for these groups, and for the groups within them, change
// places, too, and are not computed again. This does not work for running sums. All results that were not moved in this
// way are outdated afterwards.
void swapTotalsOfGroups(VX_INSTANCE& instance, int level, const SwappedRows& swapped, const StateOfRows& before,
                        std::uint64_t versionBefore);
// Computes the running sums for all rows of the piece that contains `row`, unless this was done before. Call it before
// you read the running sum of a row, because computeAggregate() does not compute running sums.
void sumPieceOf(VX_INSTANCE& instance, const AggregateEntry& entry, const RangesOfRows& ranges, int row,
                AggregatePieces& pieces, AggregateValues& values);
