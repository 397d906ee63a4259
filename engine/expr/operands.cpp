/*
 * Supplies the values behind the leaves of an expression tree: rows, columns, computed fields,
 * aggregates and arguments. The node says what is wanted, relative to the row, buffer and row set
 * in the context. Each column reader goes through readColumn() and rowAt(), so a missing row or
 * column becomes a null instead of an error. Computed fields lead back into the evaluator and
 * leave their results in the fields list of the context, while aggregates are answered by the
 * delegate of the instance.
 */
#include "engine/expr/operands.h"

#include "engine/expr/aggregates.h"
#include "engine/expr/symbols.h"
#include "engine/expr/tree.h"
#include "engine/model/column_object.h"
#include "platform/values/decimal.h"

#include <algorithm>

bool hasRow(const VX_EVAL_CONTEXT& context, int row) {
    const RowSet* set = context.rows->set.get();
    return set && row >= 0 && row < set->count(static_cast<RowBuffer>(context.buffer));
}

RowId rowAt(const VX_EVAL_CONTEXT& context, int rowOffset) {
    if (context.rowAlone && rowOffset != 0) return 0;
    // The rows behind are stored in reverse, with the nearest one last. With three of them, offset
    // 1 reads the last element, offset 3 the first, and offset 4 finds no row. Offsets of 0 or
    // less still go to the buffer.
    if (context.rowsBehind && rowOffset > 0) {
        const auto place = static_cast<std::size_t>(rowOffset);
        return place <= context.rowsBehind->size() ? context.rowsBehind->end()[-rowOffset] : 0;
    }
    // The sum is formed in 64 bits because a large offset could overflow an int. Row 2 with offset
    // -3 gives -1, which is no row.
    const std::int64_t row = std::int64_t{context.row} + rowOffset;
    if (row < 0 || row > INT32_MAX || !hasRow(context, static_cast<int>(row))) return 0;
    return context.rows->set->rows(static_cast<RowBuffer>(context.buffer))[row];
}

int primaryRowCount(const VX_EVAL_CONTEXT& context) {
    // Rows 0 to `row` make `row` + 1, so row 4 with three rows behind it gives 8.
    if (context.rowsBehind) return context.row + 1 + static_cast<int>(context.rowsBehind->size());
    return context.rows->set ? context.rows->set->count() : 0;
}

namespace {

// Reads the column and the row to which a node refers. Returns `missing` if one of them does not exist.
template <class Read, class Result>
Result readColumn(const VX_EXPR_NODE& node, const VX_EVAL_CONTEXT& context, Result missing, Read read) {
    const RowId row = rowAt(context, node.rowOffset);
    if (!row || node.column > context.rows->set->columnCount()) return missing;
    return read(*context.rows->set, row);
}

}  // namespace

std::optional<Value> columnDecimal(const VX_EXPR_NODE* node, const VX_EVAL_CONTEXT& context) {
    const RowSet* set = context.rows->set.get();
    // The column number must be checked before its type is requested. Past this test the result is
    // never std::nullopt: a missing row gives a null Value.
    if (!node || node->kind != ExprKind::numberColumn || !set || node->column > set->columnCount() ||
        set->type(node->column) != ColumnType::decimal)
        return {};
    return readColumn(*node, context, Value(), [&](const RowSet& rows, RowId row) {
        return node->original ? rows.valueBefore(row, node->column) : rows.value(row, node->column);
    });
}

// Digits are compared because doubles can merge neighbours: 12345678901234567 and
// 12345678901234568 are the same double, but here the result is -1.
std::optional<int> exactOrder(const VX_EXPR_NODE& a, const VX_EXPR_NODE& b, const VX_EVAL_CONTEXT& context) {
    const auto literalIn = [](const VX_EXPR_NODE& node) {
        const VX_EXPR_NODE* const literal = node.kind == ExprKind::negative ? node.operand(0) : &node;
        return literal->kind == ExprKind::numberLiteral ? literal : nullptr;
    };
    const auto isLong = [&](const VX_EXPR_NODE& node) {
        const VX_EXPR_NODE* const literal = literalIn(node);
        return literal && literal->text.given();
    };
    if (!isLong(a) && !isLong(b)) return {};
    const auto decimalOf = [&](const VX_EXPR_NODE& node) -> std::optional<VX_DECIMAL> {
        if (const VX_EXPR_NODE* const literal = literalIn(node)) {
            const std::string digits = asciiNumber(literal->text, NumberForm::neutral);
            // A negative literal is a `negative` node around an unsigned one, so the sign has to
            // be put back before parsing.
            return parseDecimal((literal == &node ? "" : "-") + digits, keepScale);
        }
        const std::optional<Value> value = columnDecimal(&node, context);
        const VX_DECIMAL* const decimal = value ? std::get_if<VX_DECIMAL>(&*value) : nullptr;
        return decimal ? std::optional(*decimal) : std::nullopt;
    };
    const std::optional<VX_DECIMAL> x = decimalOf(a), y = decimalOf(b);
    return x && y ? std::optional(compareDecimals(*x, *y)) : std::nullopt;
}

double columnNumber(const VX_EXPR_NODE& node, const VX_EVAL_CONTEXT& context) {
    return readColumn(node, context, nullNumber, [&](const RowSet& rows, RowId row) {
        return node.original ? numberIn(rows.valueBefore(row, node.column)) : rows.number(row, node.column);
    });
}

Text columnText(const VX_EXPR_NODE& node, const VX_EVAL_CONTEXT& context) {
    return readColumn(node, context, Text(), [&](const RowSet& rows, RowId row) {
        return node.original ? textIn(rows.valueBefore(row, node.column)) : rows.text(row, node.column);
    });
}

VX_DATETIME columnDateTime(const VX_EXPR_NODE& node, const VX_EVAL_CONTEXT& context) {
    return readColumn(node, context, nullDateTime, [&](const RowSet& rows, RowId row) {
        return node.original ? dateTimeIn(rows.valueBefore(row, node.column)) : rows.datetime(row, node.column);
    });
}

Value fieldValue(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context) {
    const VX_GOB_COMPUTE* const compute = fieldNamedBy(node, context.instance);
    if (!compute || !compute->expression) return {};

    // An entry that is not yet known belongs to a field still being evaluated. Returning null for
    // it ends the recursion of a field that refers to itself, directly or through others.
    const auto known = std::ranges::find(context.fields, compute, &VX_EVAL_CONTEXT::Field::object);
    if (known != context.fields.end()) return known->isKnown ? known->value : Value();

    ExpressionScope scope(context, compute->expression);
    if (!scope.canEnter()) return {};
    // The entry is added before the evaluation so that nested references find it. It is addressed
    // by position afterwards, since nested fields can lengthen the list meanwhile.
    const std::size_t place = context.fields.size();
    context.fields.push_back({compute});
    Value value = evalValue(compute->expression, context);
    context.fields[place].value = value;
    context.fields[place].isKnown = true;
    return value;
}

NumberForm numberFormOf(const VX_EXPR_NODE& node, const VX_EVAL_CONTEXT& context) {
    const VX_EXPR_NODE* text = node.operand(0);
    // Trimming does not change who wrote the number, so GETTEXT is also recognised inside nested
    // trims.
    while (text &&
           (text->kind == ExprKind::trim || text->kind == ExprKind::leftTrim || text->kind == ExprKind::rightTrim))
        text = text->operand(0);
    const bool isEdited = text && text->kind == ExprKind::getText;
    return isEdited ? exprState(context.instance).edit->numbersInEdit(context.instance) : NumberForm::regional;
}

Value aggregateValue(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context) {
    const AggregatePlaces* places = context.aggregates;
    if (!places || node.place >= places->size() || !(*places)[node.place]) return {};
    // This copy shares ownership, so the entry outlives any change to the places during the
    // update, which must precede reading the result.
    const std::shared_ptr<AggregateEntry> entry = (*places)[node.place];
    ExprDataDelegate& answers = *exprState(context.instance).aggregates;
    answers.bringUpToDate(context.instance);
    return answers.result(*entry, context);
}

const std::vector<Value>* argumentValues(const VX_EXPR_NODE& node, const VX_EVAL_CONTEXT& context) {
    const RowSet* set = context.rows->set.get();
    // Unlike a column, an argument counts from 0. A negative index becomes a huge unsigned one and
    // fails the range test. The returned pointer refers into the row set, which keeps ownership.
    const auto index = static_cast<std::size_t>(node.column);
    return set && index < set->arguments.size() ? &set->arguments[index] : nullptr;
}
