#include "engine/expr/row_compare.h"

#include "engine/expr/compare.h"
#include "engine/expr/operands.h"
#include "platform/text/collation.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <variant>

namespace {

// Texts as bytes whose order is theirs, one after the other. Null is the empty one.
class TextKeys {
public:
    TextKeys(std::span<const Text> texts, bool byCode) {
        ends_.reserve(texts.size() + 1);
        ends_.push_back(0);
        for (const Text& text : texts) {
            if (text.given()) append(text, byCode);
            ends_.push_back(bytes_.size());
        }
        skipWhatAllShare();
    }

    std::string_view operator[](std::size_t row) const {
        return std::string_view(bytes_).substr(ends_[row], ends_[row + 1] - ends_[row]);
    }

    // The first bytes that can differ.
    std::uint64_t rank(std::size_t row) const {
        const std::string_view key = (*this)[row];
        unsigned char first[8] = {};
        if (key.size() > shared_)
            std::memcpy(first, key.data() + shared_, std::min<std::size_t>(8, key.size() - shared_));
        std::uint64_t rank = 0;
        for (const unsigned char byte : first) rank = rank << 8 | byte;
        return rank;
    }

private:
    void append(std::u16string_view text, bool byCode) {
        if (!byCode) return appendSortKey(bytes_, text);
        bytes_ += '\1';  // an empty text is not null
        for (const char16_t unit : text) {
            bytes_ += static_cast<char>(unit >> 8);
            bytes_ += static_cast<char>(unit);
        }
    }

    // Names often begin alike: "Customer 1", "Customer 2" ...
    void skipWhatAllShare() {
        std::string_view common;
        for (std::size_t row = 0; row + 1 < ends_.size(); ++row) {
            const std::string_view key = (*this)[row];
            if (key.empty()) continue;
            if (common.empty()) common = key;
            const auto differs = std::mismatch(common.begin(), common.end(), key.begin(), key.end()).first;
            common = common.substr(0, static_cast<std::size_t>(differs - common.begin()));
            if (common.empty()) return;
        }
        shared_ = common.size();
    }

    std::string bytes_;
    std::vector<std::size_t> ends_;
    std::size_t shared_ = 0;
};

template <class Type>
std::vector<Type> evaluated(const Attr& key, VX_EVAL_CONTEXT& context, int firstRow, int count) {
    std::vector<Type> values(static_cast<std::size_t>(count));
    vxEvalRows(key, context, firstRow, std::span<Type>(values));
    return values;
}

// Decimals of a column are compared exactly, not as the numbers that expressions make of them.
bool isDecimalColumn(const Attr& key, const VX_EVAL_CONTEXT& context) {
    const VX_EXPR_NODE* tree = key->tree.get();
    const RowSet* set = context.rows->set.get();
    return tree && set && tree->kind == ExprKind::numberColumn && !tree->original && tree->rowOffset == 0 &&
           tree->column <= set->columnCount() && set->type(tree->column) == ColumnType::decimal;
}

std::vector<Value> columnValues(int column, const VX_EVAL_CONTEXT& context, int firstRow, int count) {
    std::vector<Value> values;
    for (int row = firstRow; row < firstRow + count; ++row) {
        const RowId id = context.rows->set->rows(static_cast<RowBuffer>(context.buffer))[static_cast<std::size_t>(row)];
        values.push_back(context.rows->set->value(id, column));
    }
    return values;
}

// A number for each value, so that a smaller one means an earlier value. Values with the same number may still differ.
// 0 is left to null.
std::uint64_t rankOf(double value) {
    if (value == nullNumber) return 0;
    if (std::isnan(value)) return ~std::uint64_t{0};
    const auto bits = std::bit_cast<std::uint64_t>(value + 0.0);  // -0 and 0 are equal
    constexpr std::uint64_t sign = std::uint64_t{1} << 63;
    return bits & sign ? ~bits : bits | sign;
}

std::uint64_t rankOf(const VX_DATETIME& value, bool isTime) {
    const auto part = [](std::uint64_t value, unsigned bits) {
        return std::min(value, (std::uint64_t{1} << bits) - 1);
    };
    std::uint64_t rank = 0;
    if (!isTime) {
        if (value.year == ORVEX_NO_DATE) return 0;
        rank = static_cast<std::uint64_t>(value.year + 0x8000) << 9 | part(value.month, 4) << 5 | part(value.day, 5);
    }
    const bool hasTime = value.hour != ORVEX_NO_TIME;
    rank = rank << 5 | (hasTime ? part(value.hour + 1u, 5) : 0);
    if (!hasTime) return rank << 32;
    return rank << 32 | part(value.minute, 6) << 26 | part(value.second, 6) << 20 | part(value.microsecond, 20);
}

std::uint64_t rankOf(Truth value) { return static_cast<std::uint64_t>(value) + 1; }
std::uint64_t rankOf(const Value& value) { return rankOf(numberIn(value)); }

bool isNullKey(const std::vector<double>& values, std::size_t row) { return values[row] == nullNumber; }
bool isNullKey(const std::vector<Truth>& values, std::size_t row) { return values[row] == Truth::failed; }
bool isNullKey(const std::vector<Value>& values, std::size_t row) { return isNull(values[row]); }
bool isNullKey(const TextKeys& values, std::size_t row) { return values[row].empty(); }
bool isNullKey(const std::vector<VX_DATETIME>& values, std::size_t row) {
    return values[row].year == ORVEX_NO_DATE && values[row].hour == ORVEX_NO_TIME;
}

}  // namespace

struct RowKeys::Values {
    std::variant<std::vector<double>, std::vector<VX_DATETIME>, TextKeys, std::vector<Truth>, std::vector<Value>>
        values;
    bool isTime = false, descending = false;
    std::vector<std::uint64_t> ranks;  // in the order asked for; 0 for null

    int order(const std::vector<double>& all, std::size_t a, std::size_t b) const {
        return vxCompareDouble(all[a], all[b]);
    }
    int order(const std::vector<VX_DATETIME>& all, std::size_t a, std::size_t b) const {
        return isTime ? vxCompareTime(all[a], all[b]) : vxCompareDateTime(all[a], all[b]);
    }
    int order(const TextKeys& all, std::size_t a, std::size_t b) const {
        const int difference = all[a].compare(all[b]);
        return (difference > 0) - (difference < 0);
    }
    int order(const std::vector<Truth>& all, std::size_t a, std::size_t b) const {
        return (all[a] > all[b]) - (all[a] < all[b]);
    }
    int order(const std::vector<Value>& all, std::size_t a, std::size_t b) const {
        return compareValues(all[a], all[b]);
    }

    std::uint64_t rank(const TextKeys& all, std::size_t row) const { return all.rank(row); }
    std::uint64_t rank(const std::vector<VX_DATETIME>& all, std::size_t row) const { return rankOf(all[row], isTime); }
    std::uint64_t rank(const auto& all, std::size_t row) const { return rankOf(all[row]); }

    void makeRanks(std::size_t count) {
        ranks.resize(count);
        std::visit(
            [&](const auto& all) {
                for (std::size_t row = 0; row < count; ++row) {
                    if (isNullKey(all, row)) continue;
                    ranks[row] = descending ? ~rank(all, row) : rank(all, row);
                }
            },
            values);
    }

    int compare(std::size_t a, std::size_t b) const {
        if (ranks[a] != ranks[b]) return ranks[a] < ranks[b] ? -1 : 1;
        return std::visit(
            [&](const auto& all) {
                const int result = order(all, a, b);
                return descending && !isNullKey(all, a) && !isNullKey(all, b) ? -result : result;
            },
            values);
    }
};

RowKeys::RowKeys(const Attr& key, SortOrder order, VX_EVAL_CONTEXT& context, int firstRow, int count)
    : values_(std::make_unique<Values>()) {
    values_->descending = order == SortOrder::descending || order == SortOrder::descendingByCode;
    const bool byCode = order == SortOrder::ascendingByCode || order == SortOrder::descendingByCode;
    const ResultType type = vxExprResultType(key.get());
    if (isDecimalColumn(key, context)) {
        values_->values = columnValues(key->tree->column, context, firstRow, count);
    } else if (type == ResultType::number) {
        values_->values = evaluated<double>(key, context, firstRow, count);
    } else if (type == ResultType::date || type == ResultType::time) {
        values_->isTime = type == ResultType::time;
        values_->values = evaluated<VX_DATETIME>(key, context, firstRow, count);
    } else if (type == ResultType::boolean) {
        values_->values = evaluated<Truth>(key, context, firstRow, count);
    } else {
        values_->values = TextKeys(evaluated<Text>(key, context, firstRow, count), byCode);
    }
    values_->makeRanks(static_cast<std::size_t>(count));
}

RowKeys::RowKeys(RowKeys&&) noexcept = default;
RowKeys::~RowKeys() = default;

int RowKeys::compare(int a, int b) const {
    return values_->compare(static_cast<std::size_t>(a), static_cast<std::size_t>(b));
}

bool RowKeys::isNull(int row) const {
    return std::visit([&](const auto& all) { return isNullKey(all, static_cast<std::size_t>(row)); }, values_->values);
}

// Most comparisons are decided by the ranks of the first key, which lie side by side.
std::vector<int> orderOf(std::span<const RowKeys> keys, int count) {
    struct Entry {
        std::uint64_t rank;
        int row;
    };
    std::vector<Entry> entries;
    entries.reserve(static_cast<std::size_t>(count));
    for (int row = 0; row < count; ++row)
        entries.push_back({keys.empty() ? 0 : keys[0].values_->ranks[static_cast<std::size_t>(row)], row});
    std::ranges::sort(entries, [&](const Entry& a, const Entry& b) {
        if (a.rank != b.rank) return a.rank < b.rank;
        for (const RowKeys& key : keys)
            if (const int order = key.compare(a.row, b.row)) return order < 0;
        return a.row < b.row;
    });
    std::vector<int> order;
    order.reserve(entries.size());
    for (const Entry& entry : entries) order.push_back(entry.row);
    return order;
}

int vxCompareRowsByExpr(VX_EVAL_CONTEXT& context, const Attr& key, int rowA, int rowB, bool* nullDecided, bool byCode) {
    if (!key) return 0;
    const auto valueOf = [&](int row) {
        context.moveTo(row);
        return isDecimalColumn(key, context) ? columnValues(key->tree->column, context, row, 1).front()
                                             : vxEvalValue(key, context);
    };
    const bool wasAlone = std::exchange(context.rowAlone, true);
    const Value a = valueOf(rowA), b = valueOf(rowB);
    context.rowAlone = wasAlone;
    if (nullDecided) *nullDecided = isNull(a) || isNull(b);
    return compareValues(a, b, byCode);
}
