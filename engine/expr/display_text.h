// Values as texts: what + makes of its operands, the function STRING, and items of lists.
#pragma once

#include "engine/expr/eval.h"

#include <string>

// While pages are written for a later layout, page numbers are not known: PAGE and PAGECOUNT give these marks, which
// the writer replaces. Nothing that people type holds them.
inline constexpr char16_t pageNumberMark = 0xFDD0, pageCountMark = 0xFDD1;

Text evalConcatenation(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context);
Text evalStringOfNumber(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context);
Text evalStringOfDate(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context);  // also of a time
Text evalStringOfText(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context);

// The mark that stands for a page function, or 0.
char16_t pageMark(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context);

void appendListItem(std::u16string& to, const Value& value, ColumnType type);
