/*
 * Computes aggregate functions such as sums, extremes and medians over ranges of rows, and
 * computes them again cheaply when some rows change. computeAggregate() divides the ranges into
 * pieces, lets Computation find an intermediate result for each piece, and joins these to one
 * result per range; functions without pieces read their values from the rows. The caller keeps
 * AggregatePieces between calls, because updateAggregate() replaces just the pieces and ranges
 * that hold changed rows. Running sums are filled in later: computeAggregate() returns an array
 * that has no sums yet, and sumPieceOf() must run for a row before its sum is read.
 */
#include "engine/data/aggregates.h"
#include "engine/data/distinct.h"
#include "engine/data/order_statistics.h"
#include "engine/expr/compare.h"
#include "engine/expr/eval_rows.h"
#include "engine/expr/tree.h"

#include <algorithm>
#include <cmath>

namespace {

// The last one, atPlace, covers the functions whose result depends on the order of the values:
// median, mode, large and small.
enum class Function { sum, average, count, runningSum, first, last, max, min, stdev, stdevp, var, varp, atPlace };

// A function has one kind, or four that follow each other: for numbers, texts, dates and times.
constexpr struct {
    // The kinds of a family must follow each other in ExprKind in the order number, text, date,
    // time, because the constructor of Computation gets the type from the distance to this first
    // kind.
    ExprKind firstKind;
    int types;
    Function function;
} families[] = {
    {ExprKind::sum, 1, Function::sum},
    {ExprKind::average, 1, Function::average},
    {ExprKind::countNumbers, 4, Function::count},
    {ExprKind::cumulativeSum, 1, Function::runningSum},
    {ExprKind::firstNumber, 4, Function::first},
    {ExprKind::lastNumber, 4, Function::last},
    {ExprKind::maxNumber, 4, Function::max},
    {ExprKind::minNumber, 4, Function::min},
    {ExprKind::stdev, 1, Function::stdev},
    {ExprKind::stdevp, 1, Function::stdevp},
    {ExprKind::var, 1, Function::var},
    {ExprKind::varp, 1, Function::varp},
    {ExprKind::median, 1, Function::atPlace},
    {ExprKind::mode, 1, Function::atPlace},
    {ExprKind::largeNumber, 4, Function::atPlace},
    {ExprKind::smallNumber, 4, Function::atPlace},
};

// Updates mean and sum of squared differences without keeping the values. For 2 and then 4, the
// mean goes from 2 to 3 and squares from 0 to 2 * (4 - 3) = 2. The second factor needs the new
// mean, so the order of the lines matters.
void add(Spread& spread, double value) {
    const double difference = value - spread.mean;
    spread.mean += difference / ++spread.count;
    spread.squares += difference * (value - spread.mean);
}

double resultOf(const Spread& spread, Function function) {
    if (spread.count == 0) return nullNumber;
    // A single value has no spread. Returning here also keeps the sample functions from dividing
    // by count - 1 = 0.
    if (spread.count == 1) return 0;
    const bool isSample = function == Function::stdev || function == Function::var;
    // For the values 2 and 4, squares is 2, so the sample variance is 2 / 1 = 2 and the variance
    // of the whole population is 2 / 2 = 1.
    const double variance = spread.squares / (isSample ? spread.count - 1 : spread.count);
    return function == Function::stdev || function == Function::stdevp ? std::sqrt(variance) : variance;
}

// Without any values, a count is 0 and an average is null. Running sums do not come here, because
// computeAggregate() returns before it combines their pieces.
double resultOf(const Total& total, Function function) {
    if (function == Function::sum) return total.sum.value();
    if (function == Function::count) return total.count;
    return total.count == 0 ? nullNumber : total.sum.value() / total.count;
}

// Tells which aggregates can share pieces. Sum, average and count of numbers all need a Total, and
// the four functions for spread all need a Spread. The value rowsAlone does not mean that there
// are no pieces: max and min have them, but their pieces fit no other function.
enum class PiecesOf { rowsAlone, totals, spreads };
PiecesOf piecesOf(ExprKind kind) {
    switch (kind) {
        case ExprKind::sum:
        case ExprKind::average:
        case ExprKind::countNumbers:
        case ExprKind::cumulativeSum:
            return PiecesOf::totals;
        case ExprKind::stdev:
        case ExprKind::stdevp:
        case ExprKind::var:
        case ExprKind::varp:
            return PiecesOf::spreads;
        default:
            return PiecesOf::rowsAlone;
    }
}

// The number of rows in a full block. A range of 2500 rows that begins at row 0 gets pieces at 0,
// 1024 and 2048, so a change in row 1500 makes it necessary to read 1024 rows again, not 2500.
constexpr int blockSize = 1024;

using PieceValues = decltype(AggregatePieces::values);

// Whether the rows of a range are divided into pieces (AggregatePieces) by their DISTINCT keys, and not into blocks.
// That is so for some functions with DISTINCT, such as sum(): all rows of a range that DISTINCT treats as equal belong
// to the same piece. Running sums always go from row to row, so their pieces are blocks.
bool countsKeys(const VX_EXPR_NODE& aggregate) {
    return aggregate.distinct && piecesOf(aggregate.kind) != PiecesOf::rowsAlone &&
           aggregate.kind != ExprKind::cumulativeSum;
}

// Evaluates one aggregate over the given ranges. It keeps references to the aggregate and to the
// ranges, so both must outlive it. The ranges can also be pieces: then pieces() gives one result
// for each piece.
class Computation {
public:
    Computation(VX_INSTANCE& instance, const AggregateEntry& entry, const RangesOfRows& ranges)
        : node_(*entry.aggregate), ranges_(ranges), context_(instance, 0), scope_(context_, &node_, entry.inner) {
        constexpr ResultType types[] = {ResultType::number, ResultType::text, ResultType::date, ResultType::time};
        for (const auto& [firstKind, typeCount, function] : families) {
            // If the kind is two after firstNumber, the distance is 2, which gives Function::first
            // with the type date. A distance outside of the family means that another family has
            // the kind.
            const int type = static_cast<int>(node_.kind) - static_cast<int>(firstKind);
            if (type < 0 || type >= typeCount) continue;
            function_ = function;
            type_ = types[type];
        }
    }

    // Computes the pieces (AggregatePieces) of an aggregate for which countsKeys() is true. In each range of rows, all
    // rows that DISTINCT treats as equal belong to the same piece. If `wanted` is not null, only the pieces marked in
    // it are computed.
    PieceValues piecesOfKeys(AggregatePieces& pieces, const std::vector<bool>* wanted = nullptr) {
        // From here on, resultCount() counts pieces and forEachValue() passes indexes of pieces.
        // The caller must have given `pieces` its firstRows and an ofRows with room for all rows,
        // because forEachValue() writes to ofRows. The result has a place for each piece, but with
        // `wanted` the places of unmarked pieces stay empty.
        byKey_ = &pieces;
        wanted_ = wanted;
        return this->pieces();
    }
    // Finds the piece for the present key of one row, without reading the other rows of the range.
    std::size_t pieceOfKeyIn(int row, const AggregatePieces& pieces) {
        DistinctRows distinct(node_);
        // The answer is not needed here. The call gives `distinct` the key of the row, from which
        // placeOfKey() then chooses the place.
        isRepeated(distinct, row);
        const auto [first, count] = piecesOfRange(ranges_.with(row), pieces);
        return first + distinct.placeOfKey(count);
    }

    // Computes the pieces from which the aggregate is combined (AggregatePieces). The result is empty for functions
    // that cannot be combined from pieces.
    PieceValues pieces() {
        switch (function_) {
            case Function::sum:
            case Function::average:
            case Function::runningSum:
                return totals();
            case Function::count:
                // Numbers get full totals although a count needs no sum, so that sum and average
                // of the same expression can use the same pieces.
                if (type_ == ResultType::number) return totals();
                return withType<PieceValues>([&]<class Type>() -> PieceValues { return counts<Type>(); });
            case Function::max:
            case Function::min:
                return withType<PieceValues>([&]<class Type>() -> PieceValues { return extremes<Type>(); });
            case Function::stdev:
            case Function::stdevp:
            case Function::var:
            case Function::varp:
                return spreads();
            default:
                return {};
        }
    }

    AggregateValues resultOfPieces(const AggregatePieces& pieces, const RangesOfRows& ranges) const;

    // Computes the running sum of each row, beginning with `total`. A row without a value has the same sum as the row
    // before.
    void runningSums(AmountTotal total, std::span<double> sums) {
        // Rows without a value keep this 0, so they repeat the sum before them: with a total of 10
        // and the values 5, null and 2, the sums are 15, 15 and 17. `sums` must have one element
        // for each row of the ranges.
        std::ranges::fill(sums, 0);
        const int first = ranges_.all().first;
        forEachValue<double>([&](std::size_t, int row, double value) { sums[row - first] = value; });
        for (double& sum : sums) {
            total.add(sum);
            sum = total.value();
        }
    }

    // Handles the functions for which pieces() returns nothing. Without `sorted`, all functions
    // except first and last are computed as a median, so mode, large and small need it.
    AggregateValues run(const SortedRanges* sorted) {
        switch (function_) {
            case Function::first:
            case Function::last:
                return withType<AggregateValues>([&]<class Type>() -> AggregateValues { return ends<Type>(); });
            default:
                if (!sorted) return medians();
                return withType<AggregateValues>(
                    [&]<class Type>() -> AggregateValues { return valuesAtPlaces<Type>(*sorted); });
        }
    }

private:
    template <class Result, class Visit>
    Result withType(Visit visit) {
        if (type_ == ResultType::number) return visit.template operator()<double>();
        if (type_ == ResultType::text) return visit.template operator()<Text>();
        // Dates and times share one C++ type. Where they differ, in isNullValue() and order(),
        // type_ decides.
        return visit.template operator()<VX_DATETIME>();
    }

    template <class Type>
    std::vector<Type> nulls() const {
        if constexpr (std::is_same_v<Type, double>)
            return std::vector<double>(resultCount(), nullNumber);
        else if constexpr (std::is_same_v<Type, VX_DATETIME>)
            return std::vector<VX_DATETIME>(resultCount(), nullDateTime);
        else
            return std::vector<Type>(resultCount());
    }

    bool isNullValue(double value) const { return value == nullNumber; }
    bool isNullValue(const Text& value) const { return !value.given(); }
    bool isNullValue(const VX_DATETIME& value) const {
        return type_ == ResultType::time ? value.hour == ORVEX_NO_TIME : value.year == ORVEX_NO_DATE;
    }

    // While pieces are computed by key, there is one result per piece instead of one per range.
    std::size_t resultCount() const { return byKey_ ? byKey_->firstRows.size() : ranges_.count(); }
    // Returns the index of the first piece of a range and the number of its pieces. With pieces at
    // rows 0, 1024 and 1500 and a range of the rows 0 to 1499, that is 0 and 2. The range must
    // have rows, because its last row is looked up.
    std::pair<std::size_t, std::size_t> piecesOfRange(std::size_t range, const AggregatePieces& pieces) const {
        const RangesOfRows all = {pieces.firstRows, ranges_.end};
        const std::size_t first = all.with(ranges_.first(range));
        return {first, all.with(ranges_.endOf(range) - 1) + 1 - first};
    }

    // Calls use(range, row, value) for each value that is not null. Leaves out rows that DISTINCT treats as repeated.
    // For piecesOfKeys(), `use` gets the index of a piece (AggregatePieces) in place of the range, and only the values
    // of the pieces that are being computed.
    template <class Type, class Use>
    void forEachValue(Use use) {
        // Goes through the rows in ascending order, so all values of a range come before those of
        // the next one; medians() depends on this. Values are evaluated in blocks, whose borders
        // need not match those of the ranges. The state of DISTINCT therefore lives on from block
        // to block and is reset where a range begins.
        const auto [first, end] = ranges_.all();
        if (first == end) return;
        // With `wanted`, rows are taken one by one, so that those of other pieces can be skipped
        // without evaluating them.
        const int atOnce = wanted_ ? 1 : rowsAtOnce(context_, end - first);
        std::vector<Type> values(atOnce);
        DistinctRows distinct(node_);
        // If DISTINCT compares something other than the values themselves, a row has a key even
        // when its value is null.
        const bool hasKeys = node_.distinct && !distinct.comparesValues(context_);
        std::size_t range = 0;
        std::pair<std::size_t, std::size_t> pieces;
        if (byKey_) pieces = piecesOfRange(range, *byKey_);
        for (int block = first; block < end; block += atOnce) {
            // Skipping rows does not change which of the remaining ones are repeated, because
            // equal rows of a range are in the same piece. The pieces in ofRows must be up to date
            // before this.
            if (wanted_ && !(*wanted_)[byKey_->ofRows[block - first]]) continue;
            const int blockEnd = std::min(end, block + atOnce);
            evalRows(*node_.operand(0), context_, block, std::span(values).first(blockEnd - block));
            for (int row = block; row < blockEnd;) {
                // This is a loop because several ranges can end before the next row, for example
                // when all their rows were skipped.
                while (row >= ranges_.endOf(range)) {
                    ++range;
                    distinct.startRange();
                    if (byKey_) pieces = piecesOfRange(range, *byKey_);
                }
                for (const int stop = std::min(blockEnd, ranges_.endOf(range)); row < stop; ++row) {
                    const Type& value = values[row - block];
                    const bool hasKey = hasKeys || (node_.distinct && !isNullValue(value));
                    // This must come before placeOfKey() below, which uses the key that was
                    // compared last.
                    const bool isRepeated =
                        hasKey && (hasKeys ? this->isRepeated(distinct, row) : distinct.isRepeated(value));
                    std::size_t place = range;
                    if (byKey_) {
                        place = pieces.first + (hasKey ? distinct.placeOfKey(pieces.second) : 0);
                        // Stored for null and repeated values too. If such a row changes later,
                        // updatePiecesOfKeys() has to know the piece that it leaves.
                        byKey_->ofRows[row - first] = static_cast<std::uint32_t>(place);
                    }
                    if (!isRepeated && !isNullValue(value)) use(place, row, value);
                }
            }
        }
    }
    bool isRepeated(DistinctRows& distinct, int row) {
        context_.moveTo(row);
        return distinct.isRepeated(context_);
    }

    // Collects sum and count together, whichever of them the function needs, so that the pieces
    // fit all functions for which piecesOf() says totals.
    std::vector<Total> totals() {
        std::vector<Total> totals(resultCount());
        forEachValue<double>([&](std::size_t range, int, double value) {
            totals[range].sum.add(value);
            ++totals[range].count;
        });
        return totals;
    }

    template <class Type>
    std::vector<Total> counts() {
        std::vector<Total> totals(resultCount());
        forEachValue<Type>([&](std::size_t range, int, const Type&) { ++totals[range].count; });
        return totals;
    }

    std::vector<Spread> spreads() {
        std::vector<Spread> spreads(resultCount());
        forEachValue<double>([&](std::size_t range, int, double value) { add(spreads[range], value); });
        return spreads;
    }

    // Needs at least one piece, since it begins with a copy of the first.
    template <class Piece>
    Piece joined(std::span<const Piece> pieces) const {
        Piece all = pieces.front();
        for (const Piece& piece : pieces.subspan(1)) join(all, piece);
        return all;
    }
    void join(Total& all, const Total& piece) const {
        all.count += piece.count;
        all.sum.add(piece.sum);
    }
    // Joins two spreads as if all values had been added to one. {2, 4} has mean 3 and squares 2;
    // joined with {9}, the difference is 6, squares becomes 2 + 36 * 2 * 1 / 3 = 26 and the mean 3
    // + 6 / 3 = 5.
    void join(Spread& all, const Spread& piece) const {
        // Two empty pieces would otherwise lead to a division of 0 by 0.
        if (piece.count == 0) return;
        const double count = all.count + piece.count, difference = piece.mean - all.mean;
        // Uses the old count and mean of `all`, so it must come before they are changed.
        all.squares += piece.squares + difference * difference * all.count * piece.count / count;
        all.mean += difference * piece.count / count;
        all.count = count;
    }
    // Keeps the larger or smaller value. Nulls are ignored unless there is nothing else, and of
    // equal values the earlier one stays. The comparison has to return exactly 1 or -1 for values
    // that differ.
    template <class Type>
    void join(Type& all, const Type& value) const {
        if (!isNullValue(value) && (isNullValue(all) || order(value, all) == (function_ == Function::max ? 1 : -1)))
            all = value;
    }

    // For max and min, the joined pieces are already the results. Totals and spreads go to the two
    // overloads below, which still have to apply the function.
    template <class Type>
    AggregateValues results(const std::vector<Type>& values) const {
        return values;
    }
    AggregateValues results(const std::vector<Total>& totals) const { return resultsOfEach(totals); }
    AggregateValues results(const std::vector<Spread>& spreads) const { return resultsOfEach(spreads); }
    template <class Piece>
    std::vector<double> resultsOfEach(const std::vector<Piece>& pieces) const {
        std::vector<double> results;
        results.reserve(pieces.size());
        for (const Piece& piece : pieces) results.push_back(resultOf(piece, function_));
        return results;
    }

    template <class Type>
    std::vector<Type> extremes() {
        std::vector<Type> found = nulls<Type>();
        forEachValue<Type>([&](std::size_t range, int, const Type& value) { join(found[range], value); });
        return found;
    }
    int order(double a, double b) const { return vxCompareDouble(a, b); }
    int order(const Text& a, const Text& b) const { return compareByCode(a, b); }
    int order(const VX_DATETIME& a, const VX_DATETIME& b) const {
        return type_ == ResultType::time ? vxCompareTime(a, b) : vxCompareDateTime(a, b);
    }

    // Finds the results of FIRST and LAST. Reads each range only until it finds a value.
    template <class Type>
    std::vector<Type> ends() {
        std::vector<Type> found = nulls<Type>();
        DistinctRows distinct(node_);
        for (std::size_t range = 0; range < ranges_.count(); ++range) {
            distinct.startRange();
            const bool forward = function_ == Function::first;
            const int size = ranges_.endOf(range) - ranges_.first(range);
            // Null values do not end the search, so FIRST gives the first value that is not null.
            // If the range has none, the result stays null.
            for (int i = 0; i < size && isNullValue(found[range]); ++i) {
                const int row = forward ? ranges_.first(range) + i : ranges_.endOf(range) - 1 - i;
                if (!node_.distinct || !isRepeated(distinct, row)) found[range] = valueAt<Type>(0, row);
            }
        }
        return found;
    }

    template <class Type>
    Type valueAt(std::size_t operand, int row) {
        context_.moveTo(row);
        if constexpr (std::is_same_v<Type, double>)
            return vxEvalNumber(node_.operand(operand), context_);
        else if constexpr (std::is_same_v<Type, Text>)
            return vxEvalString(node_.operand(operand), context_);
        else
            return vxEvalDateTime(node_.operand(operand), context_);
    }

    // Computes MEDIAN without sorting the rows, because sorting takes much longer.
    std::vector<double> medians() {
        std::vector<double> results = nulls<double>(), values;
        std::size_t current = 0;
        const auto endRange = [&] {
            if (values.empty()) return;
            // nth_element() puts the upper middle value here and no larger value before it, so the
            // largest value before it is the lower middle. For 7, 1, 5 and 3, the upper one is 5,
            // the lower one 3 and the median 4. With an odd number of values both are the same.
            const auto upper = values.begin() + std::ssize(values) / 2;
            std::ranges::nth_element(values, upper);
            const double lower = values.size() % 2 ? *upper : *std::max_element(values.begin(), upper);
            results[current] = (lower + *upper) / 2;
            values.clear();
        };
        forEachValue<double>([&](std::size_t range, int row, double value) {
            // The collected values still belong to the old range, so they must be finished before
            // `current` changes.
            if (range != current) endRange();
            current = range;
            if (values.empty()) values.reserve(ranges_.endOf(range) - row);
            values.push_back(value);
        });
        // No further value follows the last range, so it has to be finished here.
        endRange();
        return results;
    }

    // `sorted` gives only the numbers of rows, so the value of the chosen row is evaluated here.
    template <class Type>
    std::vector<Type> valuesAtPlaces(const SortedRanges& sorted) {
        std::vector<Type> found = nulls<Type>();
        for (std::size_t range = 0; range < ranges_.count(); ++range) {
            // Half of a sum exists just for numbers. Without this condition the code would not
            // compile for texts and dates.
            if constexpr (std::is_same_v<Type, double>) {
                if (node_.kind == ExprKind::median) {
                    if (const auto middle = sorted.median(range))
                        found[range] = (valueAt<Type>(0, middle->first) + valueAt<Type>(0, middle->second)) / 2;
                    continue;
                }
            }
            if (const std::optional<int> row = placeOf(sorted, range)) found[range] = valueAt<Type>(0, *row);
        }
        return found;
    }
    std::optional<int> placeOf(const SortedRanges& sorted, std::size_t range) {
        if (node_.kind == ExprKind::mode) return sorted.mode(range);
        // An empty range has no row for which the position could be evaluated. Its result stays
        // null.
        if (ranges_.first(range) == ranges_.endOf(range)) return {};
        // The position is an expression that can differ between ranges, but within a range its
        // first row decides.
        const double position = valueAt<double>(2, ranges_.first(range));
        const bool isLarge = node_.kind >= ExprKind::largeNumber && node_.kind <= ExprKind::largeTime;
        return isLarge ? sorted.large(range, position) : sorted.small(range, position);
    }

    const VX_EXPR_NODE& node_;
    const RangesOfRows& ranges_;
    VX_EVAL_CONTEXT context_;
    const ExpressionScope scope_;
    Function function_ = Function::sum;
    ResultType type_ = ResultType::number;  // the type of the argument
    // Set only by piecesOfKeys(). If it is not null, forEachValue() reports pieces and also writes
    // ofRows.
    AggregatePieces* byKey_ = nullptr;
    const std::vector<bool>* wanted_ = nullptr;
};

// Defined after the class, because one of the compilers cannot handle this visitor while the class is incomplete.
AggregateValues Computation::resultOfPieces(const AggregatePieces& pieces, const RangesOfRows& ranges) const {
    return std::visit(
        [&](const auto& all) -> AggregateValues {
            using Pieces = std::remove_cvref_t<decltype(all)>;
            if constexpr (std::is_same_v<Pieces, std::monostate>) {
                return {};
            } else {
                // Each range has at least one piece, so equal numbers mean that there is nothing
                // to join.
                if (all.size() == ranges.count()) return results(all);
                Pieces ofRanges;
                ofRanges.reserve(ranges.count());
                // `ranges` can be a single range from the middle of the table, as in
                // updateAggregate(), while `pieces` covers all ranges. So the first piece has to
                // be searched for, which needs firstRows in ascending order.
                auto end = std::ranges::lower_bound(pieces.firstRows, ranges.all().first);
                for (std::size_t range = 0; range < ranges.count(); ++range) {
                    // Takes one piece without looking at its row, so that even an empty range has
                    // something to join. The loop then adds the others that begin before the end
                    // of the range.
                    const auto first = end++;
                    while (end != pieces.firstRows.end() && *end < ranges.endOf(range)) ++end;
                    ofRanges.push_back(joined(std::span(all).subspan(first - pieces.firstRows.begin(), end - first)));
                }
                return results(ofRanges);
            }
        },
        pieces.values);
}

std::vector<int> firstRowsOfPieces(const AggregateEntry& entry, const RangesOfRows& ranges) {
    std::vector<int> firstRows;
    firstRows.reserve(ranges.count());
    for (std::size_t range = 0; range < ranges.count(); ++range) {
        firstRows.push_back(ranges.first(range));
        // With DISTINCT, separate blocks could both count the same value. So the range stays in
        // one piece, unless its pieces are chosen by key, which keeps equal rows together.
        const bool isWhole = entry.aggregate->distinct && !countsKeys(*entry.aggregate);
        for (int row = ranges.first(range) + blockSize; !isWhole && row < ranges.endOf(range); row += blockSize)
            firstRows.push_back(row);
    }
    return firstRows;
}

}  // namespace

// Pieces can be shared by different functions, such as sum and average of the same operands, or
// stdev and varp. The test of countsKeys() separates sum from a running sum with DISTINCT, because
// their pieces are divided differently.
bool haveSamePieces(const VX_EXPR_NODE& a, const VX_EXPR_NODE& b) {
    return piecesOf(a.kind) != PiecesOf::rowsAlone && piecesOf(a.kind) == piecesOf(b.kind) &&
           a.distinct == b.distinct && countsKeys(a) == countsKeys(b) &&
           std::ranges::equal(a.operands, b.operands, vxExprEqual);
}

AggregateValues computeAggregate(VX_INSTANCE& instance, const AggregateEntry& entry, const RangesOfRows& ranges,
                                 const SortedRanges* sorted, AggregatePieces& pieces) {
    // Pieces that the caller passes in are used as they are. They can come from another aggregate
    // if haveSamePieces() is true for both.
    if (!pieces.exist()) {
        pieces.firstRows = firstRowsOfPieces(entry, ranges);
        if (countsKeys(*entry.aggregate)) {
            pieces.ofRows.resize(static_cast<std::size_t>(ranges.end - ranges.all().first));
            pieces.values = Computation(instance, entry, ranges).piecesOfKeys(pieces);
        } else {
            // Treats each piece as a range of its own, so that pieces() returns one intermediate
            // result per piece.
            const RangesOfRows all = {pieces.firstRows, ranges.end};
            pieces.values = Computation(instance, entry, all).pieces();
        }
    }
    if (!pieces.exist()) pieces.firstRows = {};
    if (entry.aggregate->kind == ExprKind::cumulativeSum) {
        // No piece has its running sums yet. The returned array has the right size, and
        // sumPieceOf() fills it piece by piece when a row is needed.
        pieces.areSummed.assign(pieces.firstRows.size(), false);
        return std::vector<double>(ranges.end - ranges.all().first);
    }
    Computation computation(instance, entry, ranges);
    return pieces.exist() ? computation.resultOfPieces(pieces, ranges) : computation.run(sorted);
}

namespace {

// Moves one element between two sets of pieces. Both must hold the same type, otherwise std::get
// throws an exception.
void takePiece(PieceValues& from, std::size_t place, PieceValues& to, std::size_t piece) {
    std::visit(
        [&](auto& kept) {
            using Kept = std::remove_reference_t<decltype(kept)>;
            if constexpr (!std::is_same_v<Kept, std::monostate>) kept[piece] = std::move(std::get<Kept>(from)[place]);
        },
        to);
}

void updatePieces(VX_INSTANCE& instance, const AggregateEntry& entry, const RangesOfRows& ranges,
                  std::span<const int> changedRows, AggregatePieces& pieces) {
    const RangesOfRows all = {pieces.firstRows, ranges.end};
    // This is no valid index, so the first changed row is never taken for a repetition. After
    // that, neighbouring changed rows in the same piece cause one computation.
    std::size_t last = all.count();
    for (const int row : changedRows) {
        const std::size_t piece = all.with(row);
        if (std::exchange(last, piece) == piece) continue;
        const RangesOfRows changed = {all.firstRows.subspan(piece, 1), all.endOf(piece)};
        PieceValues again = Computation(instance, entry, changed).pieces();
        takePiece(again, 0, pieces.values, piece);
    }
}

// Computes some pieces again: those to which the values of the changed rows belonged, and those to which they belong
// now.
void updatePiecesOfKeys(VX_INSTANCE& instance, const AggregateEntry& entry, const RangesOfRows& ranges,
                        std::span<const int> changedRows, AggregatePieces& pieces) {
    std::vector<bool> wanted(pieces.firstRows.size());
    for (const int row : changedRows) {
        // A reference, because the old piece must be marked before the new one overwrites it. If a
        // value moves from piece 2 to piece 5, both are computed again: one loses the row and the
        // other gains it.
        std::uint32_t& piece = pieces.ofRows[row - ranges.all().first];
        wanted[piece] = true;
        piece = static_cast<std::uint32_t>(Computation(instance, entry, ranges).pieceOfKeyIn(row, pieces));
        wanted[piece] = true;
    }
    // Has to wait until ofRows is right for all changed rows, because it decides which rows are
    // read.
    PieceValues again = Computation(instance, entry, ranges).piecesOfKeys(pieces, &wanted);
    for (std::size_t piece = 0; piece < wanted.size(); ++piece)
        if (wanted[piece]) takePiece(again, piece, pieces.values, piece);
}

}  // namespace

// Expects pieces and values from an earlier computeAggregate() with the same ranges. The pieces
// are updated first, since the results are joined from them.
void updateAggregate(VX_INSTANCE& instance, const AggregateEntry& entry, const RangesOfRows& ranges,
                     std::span<const int> changedRows, AggregatePieces& pieces, AggregateValues& values) {
    const bool isByKey = countsKeys(*entry.aggregate);
    (isByKey ? updatePiecesOfKeys : updatePieces)(instance, entry, ranges, changedRows, pieces);
    if (entry.aggregate->kind == ExprKind::cumulativeSum) {
        // A changed value affects all later sums of its range, so the pieces from here to the end
        // are marked for summing again. This needs at least one changed row, and the first one
        // must be in the earliest changed piece.
        const auto first =
            static_cast<std::ptrdiff_t>(RangesOfRows{pieces.firstRows, ranges.end}.with(changedRows.front()));
        std::fill(pieces.areSummed.begin() + first, pieces.areSummed.end(), false);
        return;
    }
    std::size_t last = ranges.count();
    for (const int row : changedRows) {
        const std::size_t range = ranges.with(row);
        if (std::exchange(last, range) == range) continue;
        const RangesOfRows changed = {ranges.firstRows.subspan(range, 1), ranges.endOf(range)};
        // Joins the pieces of this one range again, including those that did not change, and reads
        // no rows.
        AggregateValues again = Computation(instance, entry, changed).resultOfPieces(pieces, changed);
        std::visit(
            [&](auto& kept) { kept[range] = std::move(std::get<std::remove_reference_t<decltype(kept)>>(again)[0]); },
            values);
    }
}

// Fills in the running sums of the piece that contains `row`, unless that was done before.
void sumPieceOf(VX_INSTANCE& instance, const AggregateEntry& entry, const RangesOfRows& ranges, int row,
                AggregatePieces& pieces, AggregateValues& values) {
    const RangesOfRows all = {pieces.firstRows, ranges.end};
    const std::size_t piece = all.with(row);
    if (pieces.areSummed[piece]) return;
    AmountTotal before;
    // Starts at the first piece of the range, so sums begin anew in each range. For row 2100 of a
    // range that begins at row 0, the totals of the pieces at 0 and 1024 are added, and only the
    // rows from 2048 on are evaluated.
    for (std::size_t i = all.with(ranges.first(ranges.with(row))); i < piece; ++i)
        before.add(std::get<std::vector<Total>>(pieces.values)[i].sum);
    const RangesOfRows summed = {all.firstRows.subspan(piece, 1), all.endOf(piece)};
    const int first = all.first(piece), end = all.endOf(piece);
    // `values` has one sum per row, counted from the first row of all ranges, so the row numbers
    // of the piece are shifted by that row.
    const auto sums = std::span(std::get<std::vector<double>>(values)).subspan(first - ranges.all().first, end - first);
    Computation(instance, entry, summed).runningSums(before, sums);
    pieces.areSummed[piece] = true;
}
