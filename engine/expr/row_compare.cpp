#include "engine/expr/row_compare.h"

#include "engine/expr/compare.h"
#include "engine/expr/operands.h"
#include "platform/text/collation.h"

#include <variant>

// The values of the key, in the form in which they compare fastest.
struct RowKeys::Values {
    std::variant<std::vector<double>, std::vector<VX_DATETIME>, std::vector<Text>, std::vector<Truth>,
                 std::vector<Value>>
        values;
    bool descending = false, byCode = false;
    ResultType type = ResultType::none;
};

namespace {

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

struct Order {
    ResultType type;
    bool byCode;

    int operator()(double a, double b) const { return vxCompareDouble(a, b); }
    int operator()(const Text& a, const Text& b) const { return byCode ? compareByCode(a, b) : compareByLocale(a, b); }
    int operator()(const VX_DATETIME& a, const VX_DATETIME& b) const {
        return type == ResultType::time ? vxCompareTime(a, b) : vxCompareDateTime(a, b);
    }
    int operator()(Truth a, Truth b) const { return (a > b) - (a < b); }
    int operator()(const Value& a, const Value& b) const { return compareValues(a, b, byCode); }
};

bool isNullKey(double value) { return value == nullNumber; }
bool isNullKey(const Text& value) { return !value.given(); }
bool isNullKey(const VX_DATETIME& value) { return value.year == ORVEX_NO_DATE && value.hour == ORVEX_NO_TIME; }
bool isNullKey(Truth value) { return value == Truth::failed; }
bool isNullKey(const Value& value) { return isNull(value); }

}  // namespace

RowKeys::RowKeys(const Attr& key, SortOrder order, VX_EVAL_CONTEXT& context, int firstRow, int count)
    : values_(std::make_unique<Values>()) {
    values_->descending = order == SortOrder::descending || order == SortOrder::descendingByCode;
    values_->byCode = order == SortOrder::ascendingByCode || order == SortOrder::descendingByCode;
    values_->type = vxExprResultType(key.get());
    const bool wasAlone = std::exchange(context.rowAlone, true);
    if (isDecimalColumn(key, context)) {
        values_->values = columnValues(key->tree->column, context, firstRow, count);
    } else {
        switch (values_->type) {
            case ResultType::number:
                values_->values = evaluated<double>(key, context, firstRow, count);
                break;
            case ResultType::date:
            case ResultType::time:
                values_->values = evaluated<VX_DATETIME>(key, context, firstRow, count);
                break;
            case ResultType::boolean:
                values_->values = evaluated<Truth>(key, context, firstRow, count);
                break;
            default:
                values_->values = evaluated<Text>(key, context, firstRow, count);
        }
    }
    context.rowAlone = wasAlone;
}

RowKeys::RowKeys(RowKeys&&) noexcept = default;
RowKeys::~RowKeys() = default;

int RowKeys::compare(int a, int b) const {
    return std::visit(
        [&](const auto& values) {
            const auto& first = values[static_cast<std::size_t>(a)];
            const auto& second = values[static_cast<std::size_t>(b)];
            const int order = Order{values_->type, values_->byCode}(first, second);
            if (!values_->descending || isNullKey(first) || isNullKey(second)) return order;
            return -order;
        },
        values_->values);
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
