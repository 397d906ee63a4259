// Converts values to text: for the operator +, for the function STRING, and for lists of retrieval arguments.
#pragma once

#include "engine/expr/eval.h"

#include <string>

// While an XSL-FO document is written, the numbers of its pages are not known yet. Where PAGE, PAGEABS or PAGECOUNT is
// converted to text, one of these characters is written instead, and the writer of the document replaces it. Users do
// not type such characters.
inline constexpr char16_t pageNumberMark = 0xFDD0, pageCountMark = 0xFDD1;

Text evalConcatenation(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context);
Text evalStringOfNumber(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context);
Text evalStringOfDate(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context);  // also for a time
Text evalStringOfText(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context);

// Returns the character that stands for the result of PAGE, PAGEABS or PAGECOUNT while an XSL-FO document is written.
// Returns 0 for other nodes, and at other times.
char16_t pageMark(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context);

void appendListItem(std::u16string& to, const Value& value, ColumnType type);
