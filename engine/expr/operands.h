// What the evaluators share: reading rows, fields, arguments and aggregates, and taking operands apart.
#pragma once

#include "engine/data/rows.h"
#include "engine/expr/eval.h"
#include "engine/expr/questions.h"

#include <array>
#include <span>

// One function for each kind of node that an evaluator serves; null for all others.
template <class Rule>
struct RuleRow {
    ExprKind kind;
    Rule rule;
};

// Stops the compiler, which then tells the kind.
constexpr void needsOneRule(ExprKind, std::size_t rules) {
    if (rules != 1) throw "each kind that yields such a value has one rule";
}

// Aggregates have none: their values are made from the rows beforehand.
template <ResultType... results, class Rule, std::size_t count>
consteval std::array<Rule, exprKindCount> rulesByKind(const RuleRow<Rule> (&rows)[count]) {
    std::array<Rule, exprKindCount> rules{};
    std::array<std::size_t, exprKindCount> counts{};
    for (const RuleRow<Rule>& row : rows) {
        rules[static_cast<std::size_t>(row.kind)] = row.rule;
        ++counts[static_cast<std::size_t>(row.kind)];
    }
    for (const ExprKindFacts& kind : exprKinds) {
        const bool isAggregate = kind.form == ExprForm::aggregate || kind.form == ExprForm::ordered;
        if (((kind.result == results) || ...) && !isAggregate)
            needsOneRule(kind.kind, counts[static_cast<std::size_t>(kind.kind)]);
    }
    return rules;
}

// Rows
bool hasRow(const VX_EVAL_CONTEXT& context, int row);        // from 0, in the context's buffer
RowId rowAt(const VX_EVAL_CONTEXT& context, int rowOffset);  // 0 outside the rows
int primaryRowCount(const VX_EVAL_CONTEXT& context);

// The value that a column node names, by its type.
double columnNumber(const VX_EXPR_NODE& column, const VX_EVAL_CONTEXT& context);
Text columnText(const VX_EXPR_NODE& column, const VX_EVAL_CONTEXT& context);
VX_DATETIME columnDateTime(const VX_EXPR_NODE& column, const VX_EVAL_CONTEXT& context);

Value fieldValue(const VX_EXPR_NODE& field, VX_EVAL_CONTEXT& context);          // a computed field named by the node
Value aggregateValue(const VX_EXPR_NODE& aggregate, VX_EVAL_CONTEXT& context);  // null until it is registered
const std::vector<Value>* argumentValues(const VX_EXPR_NODE& argument, const VX_EVAL_CONTEXT& context);

// One type out of a value that may hold any; null for the others.
double numberIn(const Value& value);
Text textIn(const Value& value);
VX_DATETIME dateTimeIn(const Value& value);

inline double numberOf(const VX_EXPR_NODE& node, std::size_t operand, VX_EVAL_CONTEXT& context) {
    return vxEvalNumber(node.operand(operand), context);
}
inline Text textOf(const VX_EXPR_NODE& node, std::size_t operand, VX_EVAL_CONTEXT& context) {
    return vxEvalString(node.operand(operand), context);
}
inline VX_DATETIME dateTimeOf(const VX_EXPR_NODE& node, std::size_t operand, VX_EVAL_CONTEXT& context) {
    return vxEvalDateTime(node.operand(operand), context);
}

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
double vxRowHeight(VX_EVAL_CONTEXT& context);
