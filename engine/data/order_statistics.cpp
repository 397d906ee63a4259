#include "engine/data/order_statistics.h"

#include "engine/data/distinct.h"
#include "engine/expr/tree.h"

#include <algorithm>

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

bool haveSameOrder(const VX_EXPR_NODE& a, const VX_EXPR_NODE& b) {
    const auto keysOf = [](const VX_EXPR_NODE& node) { return std::span(node.operands).subspan(node.argumentCount()); };
    return a.distinct == b.distinct && vxExprEqual(a.operands[orderOperand(a)], b.operands[orderOperand(b)]) &&
           std::ranges::equal(keysOf(a), keysOf(b), vxExprEqual);
}

SortedRanges::SortedRanges(VX_INSTANCE& instance, const AggregateEntry& entry, const RangesOfRows& ranges)
    : ranges_(ranges), nulls_(ranges.count()) {
    const auto [first, end] = ranges.all();
    const int count = end - first;
    VX_EVAL_CONTEXT context(instance, first);
    keys_.emplace(orderOfEntry(entry), SortOrder::ascending, context, first, count);

    // Rows without a value come first, in their own order; then the others, each at the next place of its range.
    const ExpressionScope scope(context, entry.aggregate.get(), entry.inner);
    DistinctRows distinct(*entry.aggregate);
    std::vector<std::uint32_t> rangeOf(count);
    std::vector<bool> isNull(count);
    rows_.resize(count);
    std::vector<std::size_t> next(ranges.count());
    for (std::size_t range = 0; range < ranges.count(); ++range) {
        distinct.startRange();
        next[range] = static_cast<std::size_t>(ranges.first(range) - first);
        for (int row = ranges.first(range); row < ranges.endOf(range); ++row) {
            const auto at = static_cast<std::size_t>(row - first);
            rangeOf[at] = static_cast<std::uint32_t>(range);
            isNull[at] = keys_->isNull(row - first);
            if (entry.aggregate->distinct) {
                context.moveTo(row);
                isNull[at] = distinct.isRepeated(context) || isNull[at];  // a row without a value has a key, too
            }
            if (!isNull[at]) continue;
            ++nulls_[range];
            rows_[next[range]++] = row;
        }
    }
    for (const int row : orderOf(std::span(&*keys_, 1), count)) {
        const auto at = static_cast<std::size_t>(row);
        if (!isNull[at]) rows_[next[rangeOf[at]]++] = row + first;
    }
}

SortedRanges::Part SortedRanges::part(std::size_t range) const {
    const int start = ranges_.first(range), size = ranges_.endOf(range) - start;
    const auto offset = static_cast<std::size_t>(start - ranges_.all().first);
    return {std::span(rows_).subspan(offset, size), nulls_[range]};
}

std::optional<int> SortedRanges::large(std::size_t range, double position) const {
    const auto [rows, nulls] = part(range);
    if (!(position >= 1 && position < static_cast<double>(rows.size()) + 1)) return {};
    return rows[rows.size() - static_cast<std::size_t>(position)];
}

std::optional<int> SortedRanges::small(std::size_t range, double position) const {
    const auto [rows, nulls] = part(range);
    const std::size_t first = nulls == rows.size() ? 0 : nulls;  // without any order all rows are equal
    if (!(position >= 1 && position < static_cast<double>(rows.size() - first) + 1)) return {};
    return rows[first + static_cast<std::size_t>(position) - 1];
}

// The value that stands there most often; none when all differ.
std::optional<int> SortedRanges::mode(std::size_t range) const {
    const auto [rows, nulls] = part(range);
    const int first = ranges_.all().first;
    std::size_t longest = 1, run = 1;
    std::optional<int> found;
    for (std::size_t i = nulls + 1; i < rows.size(); ++i) {
        run = keys_->compare(rows[i - 1] - first, rows[i] - first) == 0 ? run + 1 : 1;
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
    return std::pair(rows[nulls + (values - 1) / 2], rows[nulls + values / 2]);
}
