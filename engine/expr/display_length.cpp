/*
 * Estimates how long the result of an expression can get, without evaluating it. lengthOf() gives
 * fixed lengths for types other than text and passes text nodes to textLength(), which calls it
 * again for the operands, so the estimate is built from the leaves of the tree upwards.
 */
#include "engine/expr/compile.h"
#include "engine/expr/node.h"

#include <algorithm>
#include <numeric>

namespace {

using K = ExprKind;

constexpr int unknownLength = 255;
constexpr int longestText = 32000;

// Declared here because textLength() and lengthOf() call each other.
int lengthOf(const VX_SYMBOL_TABLE& symbols, const VX_EXPR_NODE* node);

// Returns the number of characters that an operand specifies, multiplied by `times`, or unknownLength if the operand is
// not a literal number.
int countIn(const VX_EXPR_NODE* operand, double times = 1) {
    if (!operand || operand->kind != K::numberLiteral) return unknownLength;
    // Limited before the conversion, because converting a double that does not fit into an int is
    // undefined. A literal 50000 gives 32000.
    return static_cast<int>(std::clamp(operand->number * times, 0.0, double{longestText}));
}

int textLength(const VX_SYMBOL_TABLE& symbols, const VX_EXPR_NODE& node) {
    const auto length = [&](std::size_t operand) { return lengthOf(symbols, node.operand(operand)); };
    switch (node.kind) {
        case K::textColumn:
            // The tree can name a column that these symbols do not have, so this is tested before
            // the column is read.
            return symbols.hasColumn(node.column) ? symbols.column(node.column).length : unknownLength;
        case K::textLiteral:
            return static_cast<int>(std::min<std::size_t>(node.text.size(), longestText));
        case K::firstText:
        case K::lastText:
        case K::maxText:
        case K::minText:
        case K::largeText:
        case K::smallText:
        case K::character:
        case K::characterA:
        case K::lower:
        case K::upper:
        case K::leftTrim:
        case K::rightTrim:
        case K::trim:
        case K::wordCap:
        case K::describe:
            return length(0);
        case K::concatenate:
            return std::accumulate(node.operands.begin(), node.operands.end(), 0,
                                   [&](int sum, const ExprTree& operand) {
                                       // Limited after each operand, so the sum cannot overflow
                                       // however many there are. An operand of unknown length adds
                                       // 255 and a number adds 8: a literal of 3 characters and a
                                       // number make 11.
                                       return std::min(sum + lengthOf(symbols, operand.get()), longestText);
                                   });
        case K::fill:
        case K::fillA:
            return countIn(node.operand(1), length(0));
        case K::left:
        case K::leftA:
        case K::right:
        case K::rightA:
            // Only a literal count helps: left(name, 5) gives 5, but a count that is calculated
            // gives 255.
            return countIn(node.operand(1));
        case K::mid:
        case K::midA:
            return countIn(node.operand(2));
        case K::space:
            return countIn(node.operand(0));
        case K::replace:
        case K::replaceA:
            // Can exceed longestText, since each part can reach it. lengthOf() limits the sum.
            return length(0) + length(3);
        case K::dayName:
            return 10;
        case K::ifText:
            // Which branch applies depends on the row, so the longer one counts: 10 and 25 give
            // 25.
            return std::max(length(1), length(2));
        default:
            return unknownLength;
    }
}

int lengthOf(const VX_SYMBOL_TABLE& symbols, const VX_EXPR_NODE* node) {
    switch (vxExprResultType(node)) {
        case ResultType::boolean:
            return 6;
        case ResultType::number:
            return 8;
        case ResultType::date:
        case ResultType::time:
            return 12;
        case ResultType::text:
            return std::min(textLength(symbols, *node), longestText);
        default:
            return unknownLength;
    }
}

}  // namespace

int vxExprDisplayLength(const VX_SYMBOL_TABLE& symbols, const VX_EXPR_NODE* tree) { return lengthOf(symbols, tree); }
