// Evaluates an expression for one row.
//
// There is a function for each type of result. If the node has no value of this type, or if there is no node, it
// returns null, or Truth::no for conditions. Errors are not reported. For example, a division by 0 returns null, and
// the caller decides what that means. Functions of the program may be called. If they destroy a report that is still
// needed, InstanceGone is thrown.
//
// eval_rows.h evaluates many rows at once, attr_value.h attributes of objects.
#pragma once

#include "engine/expr/context.h"

#include <cstdint>

// The result of a condition. At present, no condition returns `failed`. It would stay `failed` under `and` and `not`;
// IF would take it for true, a filter for false.
enum class Truth : std::int8_t { failed = -1, no = 0, yes = 1 };

double vxEvalNumber(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context);
Text vxEvalString(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context);
VX_DATETIME vxEvalDateTime(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context);
Truth vxEvalBoolean(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context);

// Evaluate an attribute: its expression, or its literal if the expression is null or missing. If the attribute is a
// text, vxEvalNumber() returns the number at the beginning of the text.
double vxEvalNumber(const Attr& value, VX_EVAL_CONTEXT& context);
Text vxEvalString(const Attr& value, VX_EVAL_CONTEXT& context);
// Returns the result of the expression of an attribute, or null if the attribute has no expression. The literal of the
// attribute is never used.
VX_DATETIME vxEvalDateTime(const Attr& value, VX_EVAL_CONTEXT& context);
Truth vxEvalBoolean(const Attr& value, VX_EVAL_CONTEXT& context);  // Truth::no if there is no expression

// Return a value of whatever type the expression has.
Value evalValue(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context);
Value evalValue(const Attr& value, VX_EVAL_CONTEXT& context);
// Does the same as evalValue(), but if the expression consists of one decimal column, the value keeps all its digits.
// Use this for values that are shown or passed on.
Value evalExactValue(const Attr& value, VX_EVAL_CONTEXT& context);

// Evaluates an expression, and converts the result to text with the default formats, as the operator + does with its
// operands.
Text vxEvalAsDisplayText(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context);

// Chooses the clause of a CASE. Returns the index of its THEN value among the operands, or that of the ELSE value.
// Returns 0 if no clause matches and there is no ELSE.
std::size_t vxCaseSelect(const VX_EXPR_NODE& choice, VX_EVAL_CONTEXT& context);

// Calls a function of the program. Returns null without calling it if the program no longer has this function with
// these arguments, or while DESCRIBE evaluates an expression. If such calls are nested too deeply, all further calls
// return null until the outermost one has finished.
Value vxCallGlobalFunction(const VX_EXPR_NODE& call, VX_EVAL_CONTEXT& context);
