#include "engine/data/aggregates.h"
#include "engine/data/distinct.h"
#include "engine/data/order_statistics.h"
#include "engine/expr/compare.h"
#include "engine/expr/eval_rows.h"

#include <algorithm>
#include <cmath>

namespace {

enum class Function { sum, average, count, runningSum, first, last, max, min, stdev, stdevp, var, varp, atPlace };

// Kinds with four types follow each other: of numbers, texts, dates and times.
constexpr struct {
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

// Spread around a mean that moves along: large values that lie close together keep their digits.
struct Spread {
    double count = 0, mean = 0, squares = 0;

    void add(double value) {
        const double difference = value - mean;
        mean += difference / ++count;
        squares += difference * (value - mean);
    }
    double result(Function function) const {
        if (count == 0) return nullNumber;
        if (count == 1) return 0;
        const bool isSample = function == Function::stdev || function == Function::var;
        const double variance = squares / (isSample ? count - 1 : count);
        return function == Function::stdev || function == Function::stdevp ? std::sqrt(variance) : variance;
    }
};

class Computation {
public:
    Computation(VX_INSTANCE& instance, const AggregateEntry& entry, const RangesOfRows& ranges)
        : node_(*entry.aggregate), ranges_(ranges), context_(instance, 0), scope_(context_, &node_, entry.inner) {
        constexpr ResultType types[] = {ResultType::number, ResultType::text, ResultType::date, ResultType::time};
        for (const auto& [firstKind, typeCount, function] : families) {
            const int type = static_cast<int>(node_.kind) - static_cast<int>(firstKind);
            if (type < 0 || type >= typeCount) continue;
            function_ = function;
            type_ = types[type];
        }
    }

    AggregateValues run(const SortedRanges* sorted) {
        switch (function_) {
            case Function::sum:
                return sums();
            case Function::average:
                return averages();
            case Function::count:
                return withType([&]<class Type>() -> AggregateValues { return counts<Type>(); });
            case Function::runningSum:
                return runningSums();
            case Function::first:
            case Function::last:
                return withType([&]<class Type>() -> AggregateValues { return ends<Type>(); });
            case Function::max:
            case Function::min:
                return withType([&]<class Type>() -> AggregateValues { return extremes<Type>(); });
            case Function::atPlace:
                return withType([&]<class Type>() -> AggregateValues { return valuesAtPlaces<Type>(*sorted); });
            default:
                return spreads();
        }
    }

private:
    static constexpr int blockSize = 1024;

    template <class Visit>
    AggregateValues withType(Visit visit) {
        if (type_ == ResultType::number) return visit.template operator()<double>();
        if (type_ == ResultType::text) return visit.template operator()<Text>();
        return visit.template operator()<VX_DATETIME>();
    }

    template <class Type>
    std::vector<Type> nulls() const {
        if constexpr (std::is_same_v<Type, double>)
            return std::vector<double>(ranges_.count(), nullNumber);
        else if constexpr (std::is_same_v<Type, VX_DATETIME>)
            return std::vector<VX_DATETIME>(ranges_.count(), nullDateTime);
        else
            return std::vector<Type>(ranges_.count());
    }

    bool isNullValue(double value) const { return value == nullNumber; }
    bool isNullValue(const Text& value) const { return !value.given(); }
    bool isNullValue(const VX_DATETIME& value) const {
        return type_ == ResultType::time ? value.hour == ORVEX_NO_TIME : value.year == ORVEX_NO_DATE;
    }

    // Calls use(range, row, value) for each value that counts.
    template <class Type, class Use>
    void forEachValue(Use use) {
        const auto [first, end] = ranges_.all();
        std::vector<Type> values(blockSize);
        DistinctRows distinct(node_);
        std::size_t range = 0;
        for (int block = first; block < end; block += blockSize) {
            const int blockEnd = std::min(end, block + blockSize);
            vxEvalRows(*node_.operand(0), context_, block, std::span(values).first(blockEnd - block));
            for (int row = block; row < blockEnd;) {
                if (row == ranges_.endOf(range)) {
                    ++range;
                    distinct.startRange();
                }
                for (const int stop = std::min(blockEnd, ranges_.endOf(range)); row < stop; ++row) {
                    if (node_.distinct && isRepeated(distinct, row)) continue;
                    const Type& value = values[static_cast<std::size_t>(row - block)];
                    if (!isNullValue(value)) use(range, row, value);
                }
            }
        }
    }
    bool isRepeated(DistinctRows& distinct, int row) {
        context_.moveTo(row);
        return distinct.isRepeated(context_);
    }

    std::vector<double> sums() {
        std::vector<double> sums(ranges_.count());
        forEachValue<double>([&](std::size_t range, int, double value) { sums[range] += value; });
        return sums;
    }

    template <class Type>
    std::vector<double> counts() {
        std::vector<double> counts(ranges_.count());
        forEachValue<Type>([&](std::size_t range, int, const Type&) { ++counts[range]; });
        return counts;
    }

    std::vector<double> averages() {
        std::vector<double> sums(ranges_.count()), counts(ranges_.count());
        forEachValue<double>([&](std::size_t range, int, double value) {
            sums[range] += value;
            ++counts[range];
        });
        for (std::size_t range = 0; range < sums.size(); ++range)
            sums[range] = counts[range] == 0 ? nullNumber : sums[range] / counts[range];
        return sums;
    }

    std::vector<double> spreads() {
        std::vector<Spread> spreads(ranges_.count());
        forEachValue<double>([&](std::size_t range, int, double value) { spreads[range].add(value); });
        std::vector<double> results;
        for (const Spread& spread : spreads) results.push_back(spread.result(function_));
        return results;
    }

    // Rows without a value keep the sum of those before.
    std::vector<double> runningSums() {
        const auto [first, end] = ranges_.all();
        std::vector<double> sums(static_cast<std::size_t>(end - first));
        forEachValue<double>([&, first = first](std::size_t, int row, double value) {
            sums[static_cast<std::size_t>(row - first)] = value;
        });
        for (std::size_t range = 0; range < ranges_.count(); ++range) {
            for (int row = ranges_.first(range) + 1; row < ranges_.endOf(range); ++row)
                sums[static_cast<std::size_t>(row - first)] += sums[static_cast<std::size_t>(row - first - 1)];
        }
        return sums;
    }

    template <class Type>
    std::vector<Type> extremes() {
        std::vector<Type> found = nulls<Type>();
        const int wanted = function_ == Function::max ? 1 : -1;
        forEachValue<Type>([&](std::size_t range, int, const Type& value) {
            if (isNullValue(found[range]) || order(value, found[range]) == wanted) found[range] = value;
        });
        return found;
    }
    int order(double a, double b) const { return vxCompareDouble(a, b); }
    int order(const Text& a, const Text& b) const { return compareByCode(a, b); }
    int order(const VX_DATETIME& a, const VX_DATETIME& b) const {
        return type_ == ResultType::time ? vxCompareTime(a, b) : vxCompareDateTime(a, b);
    }

    // FIRST and LAST look at few rows of each range.
    template <class Type>
    std::vector<Type> ends() {
        std::vector<Type> found = nulls<Type>();
        DistinctRows distinct(node_);
        for (std::size_t range = 0; range < ranges_.count(); ++range) {
            distinct.startRange();
            const bool forward = function_ == Function::first;
            const int size = ranges_.endOf(range) - ranges_.first(range);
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

    template <class Type>
    std::vector<Type> valuesAtPlaces(const SortedRanges& sorted) {
        std::vector<Type> found = nulls<Type>();
        for (std::size_t range = 0; range < ranges_.count(); ++range) {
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
        if (ranges_.first(range) == ranges_.endOf(range)) return {};
        const double position = valueAt<double>(2, ranges_.first(range));
        const bool isLarge = node_.kind >= ExprKind::largeNumber && node_.kind <= ExprKind::largeTime;
        return isLarge ? sorted.large(range, position) : sorted.small(range, position);
    }

    const VX_EXPR_NODE& node_;
    const RangesOfRows& ranges_;
    VX_EVAL_CONTEXT context_;
    const ExpressionScope scope_;
    Function function_ = Function::sum;
    ResultType type_ = ResultType::number;  // of the argument
};

}  // namespace

AggregateValues computeAggregate(VX_INSTANCE& instance, const AggregateEntry& entry, const RangesOfRows& ranges,
                                 const SortedRanges* sorted) {
    return Computation(instance, entry, ranges).run(sorted);
}
