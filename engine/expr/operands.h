// Functions that the evaluators share: they read rows, fields, arguments and aggregates, and evaluate operands.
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

// A row in the table of an evaluator: the function that evaluates one kind of node.
template <class Rule>
struct RuleRow {
    ExprKind kind;
    Rule rule;
};

// Makes an array from a table of RuleRows. The array has an element for each kind: its function, or null. The compiler
// reports an error unless each kind with one of these result types is in the table exactly once. Aggregates need no
// function, because they are computed from the rows of the report.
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
bool hasRow(const VX_EVAL_CONTEXT& context, int row);        // `row` is a position in the buffer of the context, from 0
RowId rowAt(const VX_EVAL_CONTEXT& context, int rowOffset);  // 0 if there is no such row
int primaryRowCount(const VX_EVAL_CONTEXT& context);

// Read the column to which a node refers.
std::optional<Value> columnDecimal(const VX_EXPR_NODE* node,
                                   const VX_EVAL_CONTEXT& context);  // std::nullopt if it is not a decimal column
double columnNumber(const VX_EXPR_NODE& column, const VX_EVAL_CONTEXT& context);
Text columnText(const VX_EXPR_NODE& column, const VX_EVAL_CONTEXT& context);
VX_DATETIME columnDateTime(const VX_EXPR_NODE& column, const VX_EVAL_CONTEXT& context);

// Compares two operands by all their digits. One of them must be a literal with more than 15 digits, and the other one
// a decimal column or another such literal. Returns -1, 0 or 1. Returns std::nullopt if a value is null, and for all
// other operands, which are compared as amounts (amounts.h).
std::optional<int> exactOrder(const VX_EXPR_NODE& a, const VX_EXPR_NODE& b, const VX_EVAL_CONTEXT& context);

// Returns the value of the computed field that a node names.
Value fieldValue(const VX_EXPR_NODE& field, VX_EVAL_CONTEXT& context);
// Returns the result of an aggregate, or null if the aggregate is not registered.
Value aggregateValue(const VX_EXPR_NODE& aggregate, VX_EVAL_CONTEXT& context);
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

// Returns how numbers are written in the first operand, which is a text. If this is the text that the user is typing
// (GETTEXT), the edit decides. In all other texts, numbers are written as the regional settings say.
NumberForm numberFormOf(const VX_EXPR_NODE& node, const VX_EVAL_CONTEXT& context);

// Returns the branch of an IF that its condition chooses. The second branch is chosen only if the condition is false.
// If the condition cannot be evaluated (Truth::failed), the first branch is chosen.
inline const VX_EXPR_NODE* chosenBranch(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context) {
    return node.operand(vxEvalBoolean(node.operand(0), context) == Truth::no ? 2 : 1);
}
inline const VX_EXPR_NODE* chosenCase(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context) {
    const std::size_t chosen = vxCaseSelect(node, context);
    return chosen ? node.operand(chosen) : nullptr;
}

double vxPageNumber(VX_EVAL_CONTEXT& context, bool absolute);
double vxPageCount(VX_EVAL_CONTEXT& context);
double vxPageAcross(VX_EVAL_CONTEXT& context);
double vxPageCountAcross(VX_EVAL_CONTEXT& context);
double evalRowHeight(VX_EVAL_CONTEXT& context);
