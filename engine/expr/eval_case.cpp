// Evaluates CASE, functions of the program, and expressions of any type.
#include "engine/expr/compare.h"
#include "engine/expr/operands.h"
#include "engine/expr/symbols.h"
#include "platform/values/date_time.h"

namespace {

// Evaluates a node as a value of this type. Returns an empty Value if the result is one of the values that mean null,
// such as nullNumber.
Value valueAs(ResultType type, const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context) {
    switch (type) {
        case ResultType::text:
        case ResultType::picture: {
            Text text = vxEvalString(node, context);
            return text.given() ? Value(std::move(text)) : Value();
        }
        case ResultType::number: {
            const double number = vxEvalNumber(node, context);
            return number == nullNumber ? Value() : Value(number);
        }
        case ResultType::boolean: {
            const Truth truth = vxEvalBoolean(node, context);
            return truth == Truth::failed ? Value() : Value(truth == Truth::yes);
        }
        case ResultType::time: {
            const VX_DATETIME time = vxEvalDateTime(node, context);
            return hasTime(time) ? Value(time) : Value();
        }
        case ResultType::date: {
            const VX_DATETIME date = vxEvalDateTime(node, context);
            return hasDate(date) ? Value(date) : Value();
        }
        default:
            return {};
    }
}

Value typedValue(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context) {
    return valueAs(vxExprResultType(node), node, context);
}

// The value after CASE, which is evaluated only once.
struct Selector {
    const VX_EXPR_NODE* node;
    ResultType type;
    Value value;
};

// Whether the value after CASE and an item after WHEN compare as `comparison` says. Numbers, dates and times are
// compared as by the operators, texts by code unit. If the item is null, the result is false.
bool stands(const Selector& selector, Comparison comparison, const VX_EXPR_NODE* item, VX_EVAL_CONTEXT& context) {
    const bool isNumber = selector.type == ResultType::number;
    const std::optional<int> exact = isNumber ? exactOrder(*selector.node, *item, context) : std::nullopt;
    if (exact) return holdsForNumbers(comparison, *exact, 0);
    const Value value = valueAs(selector.type, item, context);
    if (isNull(value)) return false;
    if (isNumber) return holdsForNumbers(comparison, numberIn(selector.value), numberIn(value));
    if (selector.type == ResultType::time)
        return holdsForTimes(comparison, dateTimeIn(selector.value), dateTimeIn(value));
    if (selector.type == ResultType::date)
        return holdsForDates(comparison, dateTimeIn(selector.value), dateTimeIn(value));
    return holdsForNumbers(comparison, compareValues(selector.value, value, true), 0);
}

// Whether the selector matches an item after WHEN.
bool takes(const VX_EXPR_NODE& item, const Selector& selector, VX_EVAL_CONTEXT& context) {
    const auto is = [&](Comparison comparison, std::size_t operand = 0) {
        return stands(selector, comparison, item.operand(operand), context);
    };
    switch (item.kind) {
        case ExprKind::whenRange:
            return is(Comparison::greaterEqual) && is(Comparison::lessEqual, 1);
        case ExprKind::whenEqual:
            return is(Comparison::equal);
        case ExprKind::whenNotEqual:
            return is(Comparison::notEqual);
        case ExprKind::whenGreaterEqual:
            return is(Comparison::greaterEqual);
        case ExprKind::whenGreater:
            return is(Comparison::greater);
        case ExprKind::whenLessEqual:
            return is(Comparison::lessEqual);
        case ExprKind::whenLess:
            return is(Comparison::less);
        default:
            return stands(selector, Comparison::equal, &item, context);
    }
}

}  // namespace

// Chooses the clause of a CASE, or the ELSE value if no clause matches. If the value after CASE is null, a picture or a
// condition such as `x > 5`, no clause matches. A yes-or-no field is not a condition here, but counts as a number.
std::size_t vxCaseSelect(const VX_EXPR_NODE& choice, VX_EVAL_CONTEXT& context) {
    // The operands are the selector, pairs of WHEN and THEN, and perhaps ELSE.
    const bool hasElse = choice.operands.size() % 2 == 0;
    const std::size_t otherwise = hasElse ? choice.operands.size() - 1 : 0;
    const ResultType type = vxExprResultType(choice.operand(1));
    const Selector selector = {choice.operand(0), type, valueAs(type, choice.operand(0), context)};
    if (isNull(selector.value) || type == ResultType::boolean || type == ResultType::picture) return otherwise;
    for (std::size_t clause = 1; clause + 1 < choice.operands.size(); clause += 2)
        for (const ExprTree& item : choice.operand(clause)->operands)
            if (takes(*item, selector, context)) return clause + 1;
    return otherwise;
}

// Calls a function of the program, except while DESCRIBE evaluates an expression. This expression can come from the
// data of a row, and data must not run code.
Value vxCallGlobalFunction(const VX_EXPR_NODE& call, VX_EVAL_CONTEXT& context) {
    const ExprState& state = exprState(context.instance);
    ExprHostDelegate* functions = state.hostFunctions;
    if (!functions || state.requestDepth > 0) return {};
    std::vector<Value> arguments;
    std::vector<ResultType> types;
    for (const ExprTree& operand : call.operands) {
        types.push_back(vxExprResultType(operand.get()));
        Value value = typedValue(operand.get(), context);
        // A function of the program can get a datetime, but not a date without a time. Such a date is passed as null.
        if (types.back() == ResultType::date && !hasTime(dateTimeIn(value))) value = {};
        arguments.push_back(std::move(value));
    }
    if (functions->find(call.text, types).found != ExprHostDelegate::Found::yes) return {};
    return functions->call(context.instance, call.text, arguments);
}

Value evalValue(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context) { return typedValue(node, context); }

Value evalExactValue(const Attr& value, VX_EVAL_CONTEXT& context) {
    const auto exact = value ? columnDecimal(value->tree.get(), context) : std::nullopt;
    return exact && !isNull(*exact) ? *exact : evalValue(value, context);
}

Value evalValue(const Attr& value, VX_EVAL_CONTEXT& context) {
    if (!value) return {};
    const ExpressionScope scope(context, value);
    if (!scope.canEnter()) return {};
    Value result = typedValue(value->tree.get(), context);
    return isNull(result) ? value->literal : result;
}
