// Results of the registered aggregates, computed when they are read.
//
// An aggregate runs over ranges of rows: all rows, those of a page or of an object, or each group of a level. What its
// arguments read, another aggregate perhaps, is computed on the way, so each comes after those it depends on.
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

// One value for each range; of a running sum, one for each row.
using AggregateValues = std::variant<std::vector<double>, std::vector<Text>, std::vector<VX_DATETIME>>;

// Sums, extremes and their kin are joined from pieces: one for each block of rows of a range. So a changed value needs
// only its piece computed again, and the result is the same as if all had been.
struct Total {
    double count = 0;
    AmountTotal sum;
};
// Around a mean that moves along: large values that lie close together keep their digits.
struct Spread {
    double count = 0, mean = 0, squares = 0;
};
struct AggregatePieces {
    std::variant<std::monostate, std::vector<Total>, std::vector<Spread>, std::vector<double>, std::vector<Text>,
                 std::vector<VX_DATETIME>>
        values;                         // none: the function has no pieces
    std::vector<int> firstRows;         // of each
    std::vector<std::uint32_t> ofRows;  // where values count once: the piece of each, which equal ones share
    std::vector<bool> areSummed;        // of a running sum: whether the rows of each have theirs
    bool exist() const { return !std::holds_alternative<std::monostate>(values); }
};

class SortedRanges;

struct AggregateResult {
    std::uint64_t entry = 0;  // the number of the registered aggregate
    StateOfRows madeFrom;
    std::uint64_t groups = 0;       // their version
    std::optional<RowReads> reads;  // what its arguments read
    AggregatePieces pieces;
    std::shared_ptr<SortedRanges> sorted;  // with all others that have the same order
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
    std::size_t with(int row) const {  // the one that the row is in
        return static_cast<std::size_t>(std::ranges::upper_bound(firstRows, row) - firstRows.begin()) - 1;
    }
    RowRange all() const { return {firstRows.empty() ? end : firstRows[0], end}; }
};

// Whether one's pieces are the other's: an average has those of the sum of the same values, and the count.
bool haveSamePieces(const VX_EXPR_NODE& a, const VX_EXPR_NODE& b);

// `sorted` is for functions that look for a place in an order (order_statistics.h); MEDIAN can do without. Pieces are
// made unless they are given.
AggregateValues computeAggregate(VX_INSTANCE& instance, const AggregateEntry& entry, const RangesOfRows& ranges,
                                 const SortedRanges* sorted, AggregatePieces& pieces);
// Brings its values up to date after a few rows changed, for functions with pieces.
void updateAggregate(VX_INSTANCE& instance, const AggregateEntry& entry, const RangesOfRows& ranges,
                     std::span<const int> changedRows, AggregatePieces& pieces, AggregateValues& values);
// Groups of a level changed places, and nothing else since that state: the totals of its groups, and of those within,
// go with them. All others are old.
void swapTotalsOfGroups(VX_INSTANCE& instance, int level, const SwappedRows& swapped, const StateOfRows& before,
                        std::uint64_t versionBefore);
// Running sums are added up where somebody asks for one: in the piece that the row is in.
void sumPieceOf(VX_INSTANCE& instance, const AggregateEntry& entry, const RangesOfRows& ranges, int row,
                AggregatePieces& pieces, AggregateValues& values);
