#include "engine/expr/row_compare.h"

#include "engine/expr/compare.h"
#include "engine/expr/operands.h"
#include "platform/memory/temporary_change.h"
#include "platform/values/collation.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstring>
#include <numeric>
#include <string>
#include <unordered_map>

namespace {

// Sort keys of texts. Compared byte by byte, they have the same order as the texts. The key of null is empty.
class TextKeys {
public:
    void append(const Text& text, bool byCode) {
        if (text.given()) {
            if (byCode)
                appendUnits(text);
            else
                appendSortKey(bytes_, text);
        }
        ends_.push_back(bytes_.size());
    }

    std::string_view operator[](std::size_t row) const {
        return std::string_view(bytes_).substr(ends_[row], ends_[row + 1] - ends_[row]);
    }

    // Returns the number of bytes with which all keys begin, apart from the empty keys of nulls. Names often begin in
    // the same way, such as "Customer 1", "Customer 2" ...
    std::size_t sharedBytes() const {
        std::string_view common;
        for (std::size_t row = 0; row + 1 < ends_.size(); ++row) {
            const std::string_view key = (*this)[row];
            if (key.empty()) continue;
            if (common.empty()) common = key;
            const auto differs = std::ranges::mismatch(common, key).in1;
            common = std::string_view(common.begin(), differs);
            if (common.empty()) break;
        }
        return common.size();
    }

private:
    void appendUnits(std::u16string_view text) {
        bytes_ += '\1';  // so that the key of an empty text is not empty, which would mean null
        for (const char16_t unit : text) {
            bytes_ += static_cast<char>(unit >> 8);
            bytes_ += static_cast<char>(unit);
        }
    }

    std::string bytes_;
    std::vector<std::size_t> ends_ = {0};
};

// Texts of a column in which many are the same, such as names of towns. Each different text is stored and sorted only
// once; a row has the number of its text.
class RepeatedTexts {
public:
    // Returns false if so many texts are different that this class has no advantage. Then read the texts back with
    // forEach(), and use TextKeys.
    bool add(const Text& text) {
        constexpr std::size_t few = 2048, repeats = 4;
        if (!text.given()) {
            numbers_.push_back(0);
            return true;
        }
        const auto [found, isNew] = known_.try_emplace(text.view(), static_cast<std::uint32_t>(texts_.size() + 1));
        if (isNew) texts_.push_back(text);
        numbers_.push_back(found->second);
        return texts_.size() < few || texts_.size() * repeats < numbers_.size();
    }

    template <class Use>
    void forEach(Use use) const {
        for (const std::uint32_t number : numbers_) use(number ? texts_[number - 1] : Text());
    }

    // Appends a rank for each row, which is the rank of its text in the requested order. Texts with equal keys have the
    // same rank.
    void appendRanks(std::vector<std::uint64_t>& ranks, bool byCode, bool descending) const {
        TextKeys keys;
        for (const Text& text : texts_) keys.append(text, byCode);
        std::vector<std::uint32_t> order(texts_.size()), places(texts_.size() + 1);
        std::iota(order.begin(), order.end(), 0u);
        std::ranges::sort(order, {}, [&](std::uint32_t text) { return keys[text]; });
        if (descending) std::ranges::reverse(order);
        std::uint32_t place = 0;  // the rank of null
        for (std::size_t i = 0; i < order.size(); ++i) {
            if (i == 0 || keys[order[i]] != keys[order[i - 1]]) ++place;
            places[order[i] + 1] = place;
        }
        for (const std::uint32_t number : numbers_) ranks.push_back(places[number]);
    }

private:
    std::vector<Text> texts_;
    std::unordered_map<std::u16string_view, std::uint32_t> known_;
    std::vector<std::uint32_t> numbers_;  // for each row the number of its text, from 1; 0 is null
};

// A rank is a number that replaces a value when rows are sorted: earlier values have smaller ranks. Null has rank 0.

std::uint64_t rankOf(double value) {
    if (value == nullNumber) return 0;
    if (std::isnan(value)) return ~std::uint64_t{1};
    const auto bits = std::bit_cast<std::uint64_t>(value + 0.0);  // -0 and 0 are equal
    constexpr std::uint64_t sign = std::uint64_t{1} << 63;
    return bits & sign ? ~bits : bits | sign;
}

std::uint64_t rankOf(const VX_DATETIME& value, bool isTime) {
    const bool hasTime = value.hour != ORVEX_NO_TIME;
    if (isTime ? !hasTime : value.year == ORVEX_NO_DATE) return 0;
    std::uint64_t rank = isTime ? 0 : static_cast<std::uint64_t>(value.year + 0x8000);
    const auto append = [&](std::uint64_t part, unsigned bits) {
        rank = rank << bits | std::min(part, (std::uint64_t{1} << bits) - 1);
    };
    append(isTime ? 0 : value.month, 4);
    append(isTime ? 0 : value.day, 5);
    append(hasTime ? value.hour + 1u : 0, 5);
    append(hasTime ? value.minute : 0, 6);
    append(hasTime ? value.second : 0, 6);
    append(hasTime ? value.microsecond : 0, 20);
    return rank;
}

// The rank of a text consists of 8 bytes of its key. The bytes with which all keys begin are skipped. Texts with the
// same rank can still differ in later bytes.
std::uint64_t rankOf(std::string_view textKey, std::size_t sharedBytes) {
    unsigned char first[8] = {};
    if (textKey.size() > sharedBytes)
        std::memcpy(first, textKey.data() + sharedBytes, std::min<std::size_t>(8, textKey.size() - sharedBytes));
    std::uint64_t rank = 0;
    for (const unsigned char byte : first) rank = rank << 8 | byte;
    return rank;
}

// Sorts by the bits from `lowest` to `highest`, without `highest` itself. The lower bits contain the original
// positions, so equal entries keep their order.
void sortByBits(std::vector<std::uint64_t>& entries, unsigned lowest, unsigned highest) {
    constexpr std::size_t few = 1000;
    if (entries.size() < few) {
        std::ranges::sort(entries);
        return;
    }
    constexpr unsigned digitBits = 11;
    std::vector<std::uint64_t> sorted(entries.size());
    for (unsigned shift = lowest; shift < highest; shift += digitBits) {
        const auto digit = [&](std::uint64_t entry) { return entry >> shift & ((1u << digitBits) - 1); };
        std::array<std::uint32_t, 1 << digitBits> places{};
        for (const std::uint64_t entry : entries) ++places[digit(entry)];
        std::exclusive_scan(places.begin(), places.end(), places.begin(), 0u);
        for (const std::uint64_t entry : entries) sorted[places[digit(entry)]++] = entry;
        entries.swap(sorted);
    }
}

}  // namespace

namespace {

bool isColumnOfNumbers(const VX_EXPR_NODE* key) { return key && key->kind == ExprKind::numberColumn; }

// Whether numbers are sorted by all their digits, not only by the first 15 (amounts.h). This is so if rows are sorted
// by a column of numbers, which can contain times in seconds with more digits, as machines log them.
bool isSortedExactly(const VX_EXPR_NODE* key, const VX_EVAL_CONTEXT& context) {
    return context.rowAlone && isColumnOfNumbers(key);
}

}  // namespace

int decimalColumnOf(const VX_EXPR_NODE* key, const VX_EVAL_CONTEXT& context) {
    const RowSet* set = context.rows->set.get();
    const bool isColumn = isColumnOfNumbers(key) && set && !key->original && key->rowOffset == 0 &&
                          key->column <= set->columnCount() && set->type(key->column) == ColumnType::decimal;
    return isColumn ? key->column : 0;
}

std::vector<Value> columnValues(int column, const VX_EVAL_CONTEXT& context, int firstRow, int count) {
    const RowSet& set = *context.rows->set;
    const std::span<const RowId> rows = set.rows(context.buffer).subspan(firstRow, count);
    const std::vector<std::uint32_t> places = set.asTheyLie(rows);
    std::vector<Value> values(rows.size());
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const std::size_t place = places.empty() ? i : places[i];
        values[place] = set.value(rows[place], column);
    }
    return values;
}

namespace {

Value asKey(Value value, const VX_EXPR_NODE* key, const VX_EVAL_CONTEXT& context) {
    const double* const number = std::get_if<double>(&value);
    if (!number) return value;
    if (std::optional<Value> decimal = columnDecimal(key, context)) return *std::move(decimal);
    return isSortedExactly(key, context) ? *number : keyOfAmount(*number);
}

}  // namespace

Value evalKey(const VX_EXPR_NODE* key, VX_EVAL_CONTEXT& context) {
    return asKey(evalValue(key, context), key, context);
}
Value evalKey(const Attr& key, VX_EVAL_CONTEXT& context) {
    return asKey(evalValue(key, context), key->tree.get(), context);
}

struct RowKeys::Values {
    std::vector<std::uint64_t> ranks;  // one for each row; the row with the smallest rank comes first
    bool descending = false;

    // The texts or decimals, if there are any, decide between rows with the same rank.
    TextKeys texts;
    std::vector<Value> decimals;
    bool hasTexts = false;

    bool ranksDecide() const { return !hasTexts && decimals.empty(); }
    bool isNull(std::size_t row) const { return hasTexts ? texts[row].empty() : ranks[row] == 0; }
    void addRank(std::uint64_t rank, bool isNull) { ranks.push_back(descending && !isNull ? ~rank : rank); }
    void addRank(std::uint64_t rank) { addRank(rank, rank == 0); }

    int compare(std::size_t a, std::size_t b) const {
        if (ranks[a] != ranks[b]) return ranks[a] < ranks[b] ? -1 : 1;
        if (ranksDecide()) return 0;
        const int found = hasTexts ? texts[a].compare(texts[b]) : compareValues(decimals[a], decimals[b]);
        const int order = (found > 0) - (found < 0);
        return descending && !isNull(a) && !isNull(b) ? -order : order;
    }

    template <class Type, class Use>
    static void evaluate(const Attr& key, VX_EVAL_CONTEXT& context, std::span<const Run> runs, Use use) {
        std::vector<Type> values;
        for (const auto& [firstRow, count] : runs) {
            const int blockSize = rowsAtOnce(context, count);
            for (int done = 0; done < count; done += blockSize) {
                const auto size = static_cast<std::size_t>(std::min(blockSize, count - done));
                if (values.size() < size) values.resize(size);
                const auto block = std::span(values).first(size);
                evalRows(key, context, firstRow + done, block);
                for (const Type& value : block) use(value);
            }
        }
    }
};

RowKeys::RowKeys(const Attr& key, SortOrder order, VX_EVAL_CONTEXT& context, int firstRow, int count)
    : RowKeys(key, order, context, std::vector{Run{firstRow, count}}) {}

RowKeys::RowKeys(const Attr& key, SortOrder order, VX_EVAL_CONTEXT& context, std::span<const int> rows)
    : RowKeys(key, order, context, runsOf(rows)) {}

std::vector<RowKeys::Run> RowKeys::runsOf(std::span<const int> rows) {
    std::vector<Run> runs;
    for (const int row : rows) {
        if (!runs.empty() && runs.back().firstRow + runs.back().count == row)
            ++runs.back().count;
        else
            runs.push_back({row, 1});
    }
    return runs;
}

RowKeys::RowKeys(const Attr& key, SortOrder order, VX_EVAL_CONTEXT& context, const std::vector<Run>& runs)
    : values_(std::make_unique<Values>()) {
    Values& values = *values_;
    values.descending = order == SortOrder::descending || order == SortOrder::descendingByCode;
    std::size_t count = 0;
    for (const Run& run : runs) count += static_cast<std::size_t>(run.count);
    values.ranks.reserve(count);
    const ResultType type = vxExprResultType(key.get());
    if (const int column = decimalColumnOf(key->tree.get(), context)) {
        for (const Run& run : runs) {
            for (Value& value : columnValues(column, context, run.firstRow, run.count)) {
                values.addRank(rankOf(numberIn(value)));
                values.decimals.push_back(std::move(value));
            }
        }
    } else if (type == ResultType::number) {
        const bool isColumn = isColumnOfNumbers(key->tree.get());
        Values::evaluate<double>(key, context, runs,
                                 [&](double value) { values.addRank(rankOf(isColumn ? value : keyOfAmount(value))); });
    } else if (type == ResultType::date || type == ResultType::time) {
        Values::evaluate<VX_DATETIME>(key, context, runs, [&](const VX_DATETIME& value) {
            values.addRank(rankOf(value, type == ResultType::time));
        });
    } else if (type == ResultType::boolean) {
        Values::evaluate<Truth>(key, context, runs,
                                [&](Truth value) { values.addRank(static_cast<std::uint64_t>(value) + 1); });
    } else {
        const bool byCode = order == SortOrder::ascendingByCode || order == SortOrder::descendingByCode;
        RepeatedTexts repeated;
        Values::evaluate<Text>(key, context, runs, [&](const Text& value) {
            if (values.hasTexts) return values.texts.append(value, byCode);
            if (repeated.add(value)) return;
            repeated.forEach([&](const Text& text) { values.texts.append(text, byCode); });
            values.hasTexts = true;
        });
        if (!values.hasTexts) {
            repeated.appendRanks(values.ranks, byCode, values.descending);
            return;
        }
        const std::size_t sharedBytes = values.texts.sharedBytes();
        for (std::size_t row = 0; row < count; ++row)
            values.addRank(rankOf(values.texts[row], sharedBytes), values.texts[row].empty());
    }
}

RowKeys::RowKeys(RowKeys&&) noexcept = default;
RowKeys::~RowKeys() = default;

int RowKeys::compare(int a, int b) const {
    return values_->compare(static_cast<std::size_t>(a), static_cast<std::size_t>(b));
}

bool RowKeys::isNull(int row) const { return values_->isNull(static_cast<std::size_t>(row)); }

// Sorts the rows by this key alone, and keeps the order of equal rows. First, a 64-bit number for each row is sorted.
// It consists of the rank, or as many bits of it as fit, and the position of the row. Then rows that are equal so far
// are compared exactly.
void RowKeys::sort(std::vector<int>& rows) const {
    const std::vector<std::uint64_t>& ranks = values_->ranks;
    if (rows.size() < 2) return;
    const auto [lowest, highest] = std::ranges::minmax(ranks);
    const unsigned placeBits = std::bit_width(rows.size() - 1), rankBits = std::bit_width(highest - lowest);
    const unsigned lostBits = placeBits + rankBits > 64 ? placeBits + rankBits - 64 : 0;

    std::vector<std::uint64_t> entries(rows.size());
    for (std::size_t place = 0; place < rows.size(); ++place)
        entries[place] = (ranks[rows[place]] - lowest) >> lostBits << placeBits | place;
    sortByBits(entries, placeBits, placeBits + rankBits - lostBits);

    const std::vector<int> before = rows;
    const std::uint64_t placeMask = (std::uint64_t{1} << placeBits) - 1;
    for (std::size_t place = 0; place < rows.size(); ++place) rows[place] = before[entries[place] & placeMask];
    if (lostBits == 0 && values_->ranksDecide()) return;

    const auto isBefore = [&](int a, int b) { return compare(a, b) < 0; };
    for (std::size_t first = 0, end; first < rows.size(); first = end) {
        for (end = first + 1; end < rows.size() && entries[end] >> placeBits == entries[first] >> placeBits;) ++end;
        const auto equal = std::span(rows).subspan(first, end - first);
        if (!std::ranges::is_sorted(equal, isBefore)) std::ranges::stable_sort(equal, isBefore);
    }
}

std::vector<int> orderOf(std::span<const RowKeys> keys, int count) {
    std::vector<int> rows(count);
    std::iota(rows.begin(), rows.end(), 0);
    for (std::size_t key = keys.size(); key-- > 0;) keys[key].sort(rows);
    return rows;
}

int vxCompareRowsByExpr(VX_EVAL_CONTEXT& context, const Attr& key, int rowA, int rowB, bool* nullDecided, bool byCode) {
    if (!key) return 0;
    const auto valueOf = [&](int row) {
        context.moveTo(row);
        return evalKey(key, context);
    };
    const TemporaryChange alone(context.rowAlone, true);
    const Value a = valueOf(rowA), b = valueOf(rowB);
    if (nullDecided) *nullDecided = isNull(a) || isNull(b);
    return compareValues(a, b, byCode);
}
