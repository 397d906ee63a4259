// Evaluates one expression for many rows: for filters, for keys of sorts and groups, and for arguments of aggregates.
//
// The rows begin with `firstRow` in the buffer of the context. The row of the context is ignored, and undefined
// afterwards. If the rows are in memory and the expression has only simple nodes, such as columns and sums, each node
// is evaluated for a whole block of rows before the next node. So its kind, type and column are looked up only once for
// the block. The values are the same as those of eval.h, except that a text is never read as a number.
#pragma once

#include "engine/expr/eval.h"

#include <span>

// Returns how many rows to evaluate at once, for callers that go through `count` rows block by block.
int rowsAtOnce(const VX_EVAL_CONTEXT& context, int count);

void evalRows(const Attr& value, VX_EVAL_CONTEXT& context, int firstRow, std::span<Truth> results);
void evalRows(const Attr& value, VX_EVAL_CONTEXT& context, int firstRow, std::span<double> results);
void evalRows(const Attr& value, VX_EVAL_CONTEXT& context, int firstRow, std::span<Text> results);
void evalRows(const Attr& value, VX_EVAL_CONTEXT& context, int firstRow, std::span<VX_DATETIME> results);

// These functions evaluate a tree instead of an attribute. The context must already have the aggregates of the tree
// (see ExpressionScope).
void evalRows(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context, int firstRow, std::span<Truth> results);
void evalRows(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context, int firstRow, std::span<double> results);
void evalRows(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context, int firstRow, std::span<Text> results);
void evalRows(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context, int firstRow, std::span<VX_DATETIME> results);
