// The value of an expression for one row.
//
// Each evaluator serves the nodes whose result is of its type; any other node, and an absent one, is null. Nothing is
// reported: what cannot be computed is null, and the caller decides. Functions of the host may be called on the way and
// may destroy instances; InstanceGone then leaves the evaluation.
//
// For many rows at once see eval_rows.h, for attributes of objects attr_value.h.
#pragma once

#include "engine/expr/context.h"

#include <cstdint>

// A failed evaluation passes through `and` and `not`, is true for IF and not true for a filter.
enum class Truth : std::int8_t { failed = -1, no = 0, yes = 1 };

double vxEvalNumber(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context);
Text vxEvalString(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context);
VX_DATETIME vxEvalDateTime(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context);
Truth vxEvalBoolean(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context);

// A whole value: its expression, and the literal where that is null or missing.
double vxEvalNumber(const Attr& value, VX_EVAL_CONTEXT& context);
Text vxEvalString(const Attr& value, VX_EVAL_CONTEXT& context);
VX_DATETIME vxEvalDateTime(const Attr& value, VX_EVAL_CONTEXT& context);  // null stays null
Truth vxEvalBoolean(const Attr& value, VX_EVAL_CONTEXT& context);         // no, without an expression

// Of any type. A registered aggregate, a computed field: whatever it yields.
Value evalValue(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context);
Value evalValue(const Attr& value, VX_EVAL_CONTEXT& context);
// A value to be shown or handed on: a decimal column alone keeps all its digits.
Value evalExactValue(const Attr& value, VX_EVAL_CONTEXT& context);

// As a text with the default formats; what + makes of its operands.
Text vxEvalAsDisplayText(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context);

// The clause of a CASE that its selector chooses: the index of the THEN value among the operands, or that of the ELSE
// value. 0 when there is none.
std::size_t vxCaseSelect(const VX_EXPR_NODE& choice, VX_EVAL_CONTEXT& context);

// The value of a function of the host; null when it is unknown by now.
Value vxCallGlobalFunction(const VX_EXPR_NODE& call, VX_EVAL_CONTEXT& context);
