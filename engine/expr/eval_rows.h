// The values of one expression for many rows: filters, computed columns, keys of sorts and groups, arguments of
// aggregates.
//
// The rows are `firstRow` and on in the context's buffer; the context's own row does not matter and is undefined
// afterwards. Each node is evaluated for a block of rows before the next one, so that its kind, types and columns are
// looked up once for the block. Values are those of eval.h.
#pragma once

#include "engine/expr/eval.h"

#include <span>

// How many of so many rows are best evaluated at a time by callers that go on to the next ones then.
int rowsAtOnce(const VX_EVAL_CONTEXT& context, int count);

void evalRows(const Attr& value, VX_EVAL_CONTEXT& context, int firstRow, std::span<Truth> results);
void evalRows(const Attr& value, VX_EVAL_CONTEXT& context, int firstRow, std::span<double> results);
void evalRows(const Attr& value, VX_EVAL_CONTEXT& context, int firstRow, std::span<Text> results);
void evalRows(const Attr& value, VX_EVAL_CONTEXT& context, int firstRow, std::span<VX_DATETIME> results);

// Several rows at once of a tree whose aggregates the context already names (see ExpressionScope).
void evalRows(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context, int firstRow, std::span<Truth> results);
void evalRows(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context, int firstRow, std::span<double> results);
void evalRows(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context, int firstRow, std::span<Text> results);
void evalRows(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context, int firstRow, std::span<VX_DATETIME> results);
