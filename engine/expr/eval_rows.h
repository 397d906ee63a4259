// Evaluates one expression for many rows: for filters, computed columns, keys of sorts and groups, and arguments of
// aggregates.
//
// The rows begin with `firstRow` in the buffer of the context. The row of the context is ignored, and undefined
// afterwards. Each node is evaluated for a block of rows before the next node, so its kind, types and columns are
// looked up only once for the block. The values are the same as those of eval.h.
#pragma once

#include "engine/expr/eval.h"

#include <span>

// For callers that evaluate `count` rows block by block: returns the best size of a block.
int rowsAtOnce(const VX_EVAL_CONTEXT& context, int count);

void evalRows(const Attr& value, VX_EVAL_CONTEXT& context, int firstRow, std::span<Truth> results);
void evalRows(const Attr& value, VX_EVAL_CONTEXT& context, int firstRow, std::span<double> results);
void evalRows(const Attr& value, VX_EVAL_CONTEXT& context, int firstRow, std::span<Text> results);
void evalRows(const Attr& value, VX_EVAL_CONTEXT& context, int firstRow, std::span<VX_DATETIME> results);

// The same for a tree. The context must already have the aggregates of the tree (see ExpressionScope).
void evalRows(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context, int firstRow, std::span<Truth> results);
void evalRows(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context, int firstRow, std::span<double> results);
void evalRows(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context, int firstRow, std::span<Text> results);
void evalRows(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context, int firstRow, std::span<VX_DATETIME> results);
