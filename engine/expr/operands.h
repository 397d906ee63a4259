// What the evaluators share: reading rows, fields, arguments and aggregates, and taking operands apart.
#pragma once

#include "engine/expr/delegates.h"
#include "engine/expr/eval.h"
#include "engine/expr/node.h"
#include "engine/model/rows_by_kind.h"
#include "engine/rows/rows.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <span>

// One function for each kind of node that an evaluator serves, by its number; null for all others.
template <class Rule>
struct RuleRow {
    ExprKind kind;
    Rule rule;
};

// A kind with one of these results needs a rule, unless it is an aggregate, whose value is made from the rows.
template <const auto& rows, ResultType... results>
consteval auto rulesByKind() {
    constexpr auto wrong = std::ranges::find_if(exprKinds, [](const ExprKindFacts& kind) {
        const bool isAggregate = kind.form == ExprForm::aggregate || kind.form == ExprForm::ordered;
        return ((kind.result == results) || ...) && !isAggregate && rowsFor(rows, kind.kind) != 1;
    });
    if constexpr (wrong != std::end(exprKinds)) needsOneRow<rows, wrong->kind>();
    std::array<decltype(rows[0].rule), exprKindCount> rules{};
    for (const auto& row : rows) rules[static_cast<std::size_t>(row.kind)] = row.rule;
    return rules;
}

// Rows
bool hasRow(const VX_EVAL_CONTEXT& context, int row);        // from 0, in the context's buffer
RowId rowAt(const VX_EVAL_CONTEXT& context, int rowOffset);  // 0 outside the rows
int primaryRowCount(const VX_EVAL_CONTEXT& context);

// The value that a column node names, by its type.
std::optional<Value> columnDecimal(const VX_EXPR_NODE* node,
                                   const VX_EVAL_CONTEXT& context);  // none: it is no such column
double columnNumber(const VX_EXPR_NODE& column, const VX_EVAL_CONTEXT& context);
Text columnText(const VX_EXPR_NODE& column, const VX_EVAL_CONTEXT& context);
VX_DATETIME columnDateTime(const VX_EXPR_NODE& column, const VX_EVAL_CONTEXT& context);

// -1, 0 or 1 for a column's decimal and a number that stands in the expression, where one has more digits than a
// double. Nothing for other operands: they are compared as amounts.
std::optional<int> exactOrder(const VX_EXPR_NODE& a, const VX_EXPR_NODE& b, const VX_EVAL_CONTEXT& context);

Value fieldValue(const VX_EXPR_NODE& field, VX_EVAL_CONTEXT& context);          // a computed field named by the node
Value aggregateValue(const VX_EXPR_NODE& aggregate, VX_EVAL_CONTEXT& context);  // null until it is registered
const std::vector<Value>* argumentValues(const VX_EXPR_NODE& argument, const VX_EVAL_CONTEXT& context);

inline double numberOf(const VX_EXPR_NODE& node, std::size_t operand, VX_EVAL_CONTEXT& context) {
    return vxEvalNumber(node.operand(operand), context);
}
inline Text textOf(const VX_EXPR_NODE& node, std::size_t operand, VX_EVAL_CONTEXT& context) {
    return vxEvalString(node.operand(operand), context);
}
inline VX_DATETIME dateTimeOf(const VX_EXPR_NODE& node, std::size_t operand, VX_EVAL_CONTEXT& context) {
    return vxEvalDateTime(node.operand(operand), context);
}

// How the text that is the first operand writes numbers: the one of an edit as people type them.
NumberForm numberFormOf(const VX_EXPR_NODE& node, const VX_EVAL_CONTEXT& context);

// The branch of an IF that its condition chooses. Everything but "no" is true, a failed condition too.
inline const VX_EXPR_NODE* chosenBranch(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context) {
    return node.operand(vxEvalBoolean(node.operand(0), context) == Truth::no ? 2 : 1);
}
inline const VX_EXPR_NODE* chosenCase(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context) {
    const std::size_t chosen = vxCaseSelect(node, context);
    return chosen ? node.operand(chosen) : nullptr;
}

// Functions about pages
double vxPageNumber(VX_EVAL_CONTEXT& context, bool absolute);
double vxPageCount(VX_EVAL_CONTEXT& context);
double vxPageAcross(VX_EVAL_CONTEXT& context);
double vxPageCountAcross(VX_EVAL_CONTEXT& context);
double evalRowHeight(VX_EVAL_CONTEXT& context);
