// Parses aggregates, such as sum(x for group 1 distinct name).
#include "engine/expr/parser.h"
#include "engine/expr/tree.h"

#include <algorithm>

namespace {

using T = TokenKind;
using K = ExprKind;

// Called on the tree of an argument before the aggregate node around it is made, so an aggregate
// inside another one, as in sum(x + max(y)), ends the parse with nestedAggregate.
void mustHoldNoAggregate(const VX_EXPR_NODE& argument) {
    if (vxExprHasAggregate(&argument)) throw Mistake::nestedAggregate;
}

}  // namespace

// Reads the arguments, then the range, then the distinct keys, in the order in which they are
// written. The closing parenthesis is left to functionCall.
ExprParser::Node ExprParser::aggregate(const ExprFunction& function) {
    std::vector<ExprTree> arguments{argument(function.arguments[0])};
    for (int index = 1; index < function.required; ++index)
        arguments.push_back(nextArgument(function.arguments[index]));
    const bool isOrdered = function.form == CallForm::ordered;
    // The ordered form has its second argument checked instead of the first, so its table entry
    // must require at least two arguments.
    mustHoldNoAggregate(*arguments[isOrdered ? 1 : 0]);

    // The type must be read here, because the next line moves the arguments away.
    const ExprKind kind = function.kinds.of(arguments[0]->result);
    Node node = aggregateNode(kind, std::move(arguments), range());
    distinctKeys(*node);
    return checked(std::move(node));
}

// Parses PERCENT, a value divided by the sum of the values in the range, and CUMULATIVEPERCENT, the running sum divided
// by this sum. The tree of the value is used twice.
ExprParser::Node ExprParser::percent(CallForm form) {
    const bool cumulative = form == CallForm::cumulativePercent;
    const ExprTree value = argument(Argument::number);
    mustHoldNoAggregate(*value);
    // range() returns objectRows for both "for object" and "for crosstab", so only this flag tells
    // them apart.
    bool isCrosstab = false;
    const std::int16_t rows = range(&isCrosstab);
    if (isCrosstab && !cumulative) throw Mistake::percentOfCrosstab;

    // The cumulative form makes two aggregate nodes over the same rows, and each gets its own
    // place. It reads no distinct keys, so a "distinct" after its range fails in functionCall,
    // where the closing parenthesis is expected.
    const ExprTree part = cumulative ? aggregateNode(K::cumulativeSum, {value}, rows) : value;
    Node sum = aggregateNode(K::sum, {value}, rows);
    if (!cumulative) distinctKeys(*sum);
    return made(K::divide, {part, checked(std::move(sum))});
}

ExprParser::Node ExprParser::aggregateNode(ExprKind kind, std::vector<ExprTree> arguments, std::int16_t range) {
    Node node = made(kind, std::move(arguments));
    node->range = range;
    // Numbers the aggregates in the order in which their nodes are made, from the current value of
    // aggregates_. The places of two nodes made by one parser therefore differ.
    node->place = aggregates_++;
    return node;
}

std::int16_t ExprParser::range(bool* isCrosstab) {
    // Without a word here the range is all rows. A word other than "for" is a mistake, so
    // "distinct" can follow only a written range.
    if (scanner_.peek().kind != T::word) return allRows;
    if (!scanner_.acceptWord("for")) throw Mistake::badExpression;
    if (scanner_.acceptWord("all")) return allRows;
    if (scanner_.acceptWord("page")) return pageRows;
    if (scanner_.acceptWord("graph") || scanner_.acceptWord("object")) return objectRows;
    if (scanner_.acceptWord("crosstab")) {
        if (isCrosstab) *isCrosstab = true;
        return objectRows;
    }
    scanner_.acceptWord("group");  // "for 2" is "for group 2"
    const std::optional<Token> number = scanner_.takeNumber();
    if (!number) throw Mistake::badExpression;
    const double level = numberOf(*number);
    // The negated form also refuses NaN, for which both comparisons are false. Levels are written
    // from 1 but returned from 0: "for group 2" gives 1.
    if (!(level >= 1 && level <= symbols_.groupCount)) throw Mistake::badGroupLevel;
    return static_cast<std::int16_t>(level - 1);
}

void ExprParser::distinctKeys(VX_EXPR_NODE& node) {
    if (scanner_.peek().kind != T::word) return;
    if (!scanner_.acceptWord("distinct")) throw Mistake::badArgument;
    node.distinct = true;
    // The first key may be missing: "distinct" alone sets the flag and adds no operands. After a
    // comma, however, a key is required.
    Node key = expression();
    while (key) {
        countAsNumber(key.get());
        const ResultType type = key->result;
        if (type != ResultType::text && type != ResultType::number && type != ResultType::time &&
            type != ResultType::date)
            throw Mistake::badArgument;
        // The keys join the operands after the node was made, so its depth has to be raised here.
        // A key of depth 4 makes it at least 5.
        node.depth = std::max(node.depth, static_cast<std::uint16_t>(key->depth + 1));
        node.operands.push_back(std::move(key));
        if (!scanner_.accept(u',')) return;
        if (!(key = expression())) throw Mistake::badArgument;
    }
}
