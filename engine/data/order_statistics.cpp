/*
 * Sorts the rows of each range once and then answers LARGE, SMALL, MODE and MEDIAN by position.
 * The constructor fills rows_ range by range, with the rows that do not count in front; nulls_
 * holds their number, and differs_ marks where the value changes. The queries read only these
 * lists, evaluate no expression and return row numbers, not values. After a few rows have changed,
 * follow() repairs the lists in place. If it returns false, it has not touched them.
 */
#include "engine/data/order_statistics.h"

#include "engine/data/distinct.h"
#include "engine/expr/tree.h"

#include <algorithm>
#include <initializer_list>

namespace {

std::size_t orderOperand(const VX_EXPR_NODE& aggregate) { return formOf(aggregate.kind) == ExprForm::ordered ? 1 : 0; }

Attr orderOfEntry(const AggregateEntry& entry) {
    const ExprTree& order = entry.aggregate->operands[orderOperand(*entry.aggregate)];
    Attr key = Attr::make();
    key->tree = order;
    key->aggregates = entry.inner;
    switch (order->result) {
        case ResultType::text:
            key->root = Root::text;
            break;
        case ResultType::date:
            key->root = Root::datetime;
            break;
        case ResultType::time:
            key->root = Root::time;
            break;
        default:
            // Any result that is not a text, date or time is compared as a number.
            key->root = Root::number;
    }
    return key;
}

}  // namespace

bool looksForPlace(const VX_EXPR_NODE& aggregate) {
    return formOf(aggregate.kind) == ExprForm::ordered || aggregate.kind == ExprKind::median ||
           aggregate.kind == ExprKind::mode;
}

bool isPlainMedian(const VX_EXPR_NODE& aggregate) { return aggregate.kind == ExprKind::median && !aggregate.distinct; }

// Each side looks up its own operand, so LARGE and MEDIAN can share sorted rows although the
// expression is operand 1 in one and operand 0 in the other. DISTINCT has to match because it
// decides which rows count.
bool haveSameOrder(const VX_EXPR_NODE& a, const VX_EXPR_NODE& b) {
    const auto keysOf = [](const VX_EXPR_NODE& node) { return std::span(node.operands).subspan(node.argumentCount()); };
    return a.distinct == b.distinct && vxExprEqual(a.operands[orderOperand(a)], b.operands[orderOperand(b)]) &&
           std::ranges::equal(keysOf(a), keysOf(b), vxExprEqual);
}

SortedRanges::SortedRanges(VX_INSTANCE& instance, const AggregateEntry& entry, const RangesOfRows& ranges)
    : firstRows_(ranges.firstRows.begin(), ranges.firstRows.end()),
      ranges_{firstRows_, ranges.end},
      firstRow_(ranges.all().first),
      nulls_(ranges.count()) {
    const auto [first, end] = ranges.all();
    const int count = end - first;
    VX_EVAL_CONTEXT context(instance, first);
    const RowKeys keys(orderOfEntry(entry), SortOrder::ascending, context, first, count);

    // In each range, the rows that do not count come first, in their original order: those without a value and, with
    // DISTINCT, repeated ones. The sorted rows follow.
    const ExpressionScope scope(context, entry.aggregate.get(), entry.inner);
    DistinctRows distinct(*entry.aggregate);
    std::vector<std::uint32_t> rangeOf(count);
    std::vector<bool> isNull(count);
    rows_.resize(count);
    std::vector<std::size_t> next(ranges.count());
    for (std::size_t range = 0; range < ranges.count(); ++range) {
        distinct.startRange();
        // With first = 10, a range that starts at row 14 fills rows_ from place 4.
        next[range] = static_cast<std::size_t>(ranges.first(range) - first);
        for (int row = ranges.first(range); row < ranges.endOf(range); ++row) {
            const auto at = static_cast<std::size_t>(row - first);
            rangeOf[at] = static_cast<std::uint32_t>(range);
            isNull[at] = keys.isNull(row - first);
            if (entry.aggregate->distinct) {
                context.moveTo(row);
                // Call isRepeated() even if the row has no value. It remembers the key of the row, and later rows with
                // the same key count as repeated.
                isNull[at] = distinct.isRepeated(context) || isNull[at];
            }
            if (!isNull[at]) continue;
            ++nulls_[range];
            rows_[next[range]++] = row;
        }
    }
    // This order covers all ranges together. Each row goes to the next free place of its own
    // range, which leaves every range sorted: with rows 0 and 1 in one range and 2 and 3 in the
    // next, the order 3, 0, 2, 1 gives 0, 1, 3, 2.
    for (const int row : orderOf(std::span(&keys, 1), count)) {
        const auto at = static_cast<std::size_t>(row);
        if (!isNull[at]) rows_[next[rangeOf[at]]++] = row + first;
    }
    // The flag at the start of a range compares with a row of another range. mode() does not read
    // it.
    differs_.resize(rows_.size());
    for (std::size_t i = 1; i < rows_.size(); ++i)
        differs_[i] = keys.compare(rows_[i - 1] - first, rows_[i] - first) != 0;
}

// The rows in between shift by one place: moving 1 to 3 turns a, b, c, d into a, c, d, b.
void SortedRanges::moveRow(std::size_t from, std::size_t to) {
    const auto move = [&](auto& list) {
        const auto begin = list.begin(), row = begin + std::ptrdiff_t(from), place = begin + std::ptrdiff_t(to);
        from < to ? std::rotate(row, row + 1, place + 1) : std::rotate(place, row, row + 1);
    };
    move(rows_);
    move(differs_);
}

bool SortedRanges::follow(VX_INSTANCE& instance, const AggregateEntry& entry, std::span<const int> changedRows) {
    constexpr std::size_t few = 16;
    // With DISTINCT, a changed row can alter which other rows count as repeated, so moving only
    // the changed rows is not enough.
    if (entry.aggregate->distinct || changedRows.size() > few) return false;
    VX_EVAL_CONTEXT context(instance, firstRow_);
    const Attr key = orderOfEntry(entry);
    const auto keysOf = [&](std::initializer_list<int> rows) {
        return RowKeys(key, SortOrder::ascending, context, std::span(rows.begin(), rows.size()));
    };
    const auto differ = [&](int a, int b) { return keysOf({a, b}).compare(0, 1) != 0; };

    // First move all changed rows out of the sorted part, to the end of their range.
    std::vector<std::size_t> waiting(ranges_.count());
    for (const int row : changedRows) {
        const std::size_t range = ranges_.with(row);
        const std::size_t start = startOf(range), last = start + part(range).rows.size() - 1;
        const std::size_t place =
            std::ranges::find(rows_.begin() + std::ptrdiff_t(start), rows_.end(), row) - rows_.begin();
        if (place < start + nulls_[range]) --nulls_[range];
        // The next row gets a new predecessor, and differs from it if either step was a change. If
        // the first 5 leaves 3, 5, 5, its flag 1 passes to the second 5.
        if (place < last) differs_[place + 1] |= differs_[place];
        moveRow(place, last);
        ++waiting[range];
    }
    for (std::size_t range = 0; range < ranges_.count(); ++range) {
        const std::size_t start = startOf(range), end = start + part(range).rows.size();
        // The part before the waiting rows holds only rows that are in order by their current
        // values, as the binary search needs. It grows by one with each row put back.
        for (std::size_t next = end - waiting[range]; next < end; ++next) {
            const int row = rows_[next];
            const auto sorted = std::span(rows_).subspan(start, next - start);
            const auto place = std::ranges::partition_point(sorted, [&](int other) {
                const int order = keysOf({other, row}).compare(0, 1);
                return order < 0 || (order == 0 && other < row);
            });
            const std::size_t at = start + (place - sorted.begin());
            moveRow(next, at);
            // Only two flags depend on the inserted row: its own and that of the row now behind
            // it.
            if (at > start) differs_[at] = differ(rows_[at - 1], row);
            if (at < next) differs_[at + 1] = differ(row, rows_[at + 1]);
            if (keysOf({row}).isNull(0)) ++nulls_[range];
        }
    }
    return true;
}

SortedRanges::Part SortedRanges::part(std::size_t range) const {
    const int size = ranges_.endOf(range) - ranges_.first(range);
    return {std::span(rows_).subspan(startOf(range), size), nulls_[range]};
}

std::optional<int> SortedRanges::large(std::size_t range, double position) const {
    const auto [rows, nulls] = part(range);
    // NaN fails this condition, too. Fractions are cut off: with 5 rows, 5.9 gives rows[0], but 6
    // gives nothing.
    if (!(position >= 1 && position < static_cast<double>(rows.size()) + 1)) return {};
    return rows[rows.size() - static_cast<std::size_t>(position)];
}

std::optional<int> SortedRanges::small(std::size_t range, double position) const {
    const auto [rows, nulls] = part(range);
    const std::size_t first = nulls == rows.size() ? 0 : nulls;  // if all rows are null, any of them will do
    // With 5 rows, 2 of them null, position 1 gives rows[2], and position 4 gives nothing.
    if (!(position >= 1 && position < static_cast<double>(rows.size() - first) + 1)) return {};
    return rows[first + static_cast<std::size_t>(position) - 1];
}

// Returns a row with the most frequent value, or std::nullopt if all values differ.
std::optional<int> SortedRanges::mode(std::size_t range) const {
    const auto [rows, nulls] = part(range);
    const std::size_t start = startOf(range);
    // A value has to occur twice to be found. Among equally frequent values the smallest wins,
    // because a later run must be longer: 2, 2, 5, 5 gives a row with 2.
    std::size_t longest = 1, run = 1;
    std::optional<int> found;
    for (std::size_t i = nulls + 1; i < rows.size(); ++i) {
        run = differs_[start + i] ? 1 : run + 1;
        if (run <= longest) continue;
        longest = run;
        found = rows[i];
    }
    return found;
}

std::optional<std::pair<int, int>> SortedRanges::median(std::size_t range) const {
    const auto [rows, nulls] = part(range);
    const std::size_t values = rows.size() - nulls;
    if (values == 0) return {};
    // After the nulls, 4 values give places 1 and 2, and 5 values give place 2 twice.
    return std::pair(rows[nulls + (values - 1) / 2], rows[nulls + values / 2]);
}
