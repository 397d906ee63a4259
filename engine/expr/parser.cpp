#include "engine/expr/parser.h"

#include "engine/expr/node.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <utility>

// AND and OR have the same precedence. Operators of the same precedence are applied from left to right. But NOT at the
// beginning of a condition applies to all the rest: `not x = 1 and y = 2` means `not (x = 1 and y = 2)`.
const ExprParser::Operator ExprParser::operators[] = {
    {"and", ExprKind::logicalAnd, 1},
    {"or", ExprKind::logicalOr, 1},
    {"<", ExprKind::numberLess, 2},
    {"<=", ExprKind::numberLessEqual, 2},
    {"<>", ExprKind::numberNotEqual, 2},
    {"=", ExprKind::numberEqual, 2},
    {">", ExprKind::numberGreater, 2},
    {">=", ExprKind::numberGreaterEqual, 2},
    {"not", ExprKind::logicalNot, 3},
    {"like", ExprKind::like, 4},
    {"in", ExprKind::inNumbers, 4},
    {"between", ExprKind::betweenNumbers, 4},
    {"+", ExprKind::add, 5},
    {"-", ExprKind::subtract, 5},
    {"*", ExprKind::multiply, 6},
    {"/", ExprKind::divide, 6},
    {"^", ExprKind::power, 7},
};

namespace {

using T = TokenKind;
using K = ExprKind;

constexpr int notPrecedence = 3;
constexpr int testPrecedence = 4;  // the precedence of LIKE, IN and BETWEEN

bool isComparison(ExprKind kind) { return kind <= K::numberGreaterEqual; }
bool isTest(ExprKind kind) { return kind == K::like || kind == K::inNumbers || kind == K::betweenNumbers; }

ExprKind negated(ExprKind comparison) {
    switch (comparison) {
        case K::numberLess:
            return K::numberGreaterEqual;
        case K::numberLessEqual:
            return K::numberGreater;
        case K::numberNotEqual:
            return K::numberEqual;
        case K::numberEqual:
            return K::numberNotEqual;
        case K::numberGreater:
            return K::numberLessEqual;
        default:
            return K::numberLess;
    }
}

// Returns the kind of node that compares operands of this type. `comparison` is the kind that the same operator has for
// numbers: for numberLess and texts, the result is textLess.
ExprKind comparisonOf(ExprKind comparison, ResultType type) {
    const auto moved = [&](ExprKind less) {
        return static_cast<ExprKind>(static_cast<int>(comparison) + static_cast<int>(less));
    };
    switch (type) {
        case ResultType::number:
            return comparison;
        case ResultType::text:
            return moved(K::textLess);
        case ResultType::time:
            return moved(K::timeLess);
        case ResultType::date:
            return moved(K::dateLess);
        default:
            throw Mistake::wantsNumber;
    }
}

// Returns the kind of IN or BETWEEN. `type` is the type of the tested value.
ExprKind testOf(const KindsByType& kinds, ResultType type) {
    switch (type) {
        case ResultType::number:
        case ResultType::text:
        case ResultType::date:
        case ResultType::time:
            return kinds.of(type);
        default:
            throw Mistake::badExpression;
    }
}

}  // namespace

Mistake wanted(ResultType type) {
    switch (type) {
        case ResultType::text:
            return Mistake::wantsText;
        case ResultType::number:
            return Mistake::wantsNumber;
        case ResultType::boolean:
            return Mistake::wantsBoolean;
        case ResultType::time:
            return Mistake::wantsTime;
        case ResultType::date:
            return Mistake::wantsDatetime;
        default:
            return Mistake::wantsPicture;
    }
}

// Operators

void ExprParser::end() {
    if (!scanner_.atEnd()) throw Mistake::badExpression;
}

ExprParser::Node ExprParser::expression() {
    if (++nesting_ > maxNesting) throw Mistake::badExpression;
    const std::size_t outer = operators_.size();
    Node first = operand();
    if (first) {
        operands_.push_back(std::move(first));
        while (const Operator* next = takeOperator()) operatorAndOperand(*next, outer);
        reduce(outer, 0);
        first = popOperand();
    }
    --nesting_;
    return first;
}

const ExprParser::Operator* ExprParser::nextOperator() {
    const Token& token = scanner_.peek();
    if (token.kind != T::punctuation && token.kind != T::word) return nullptr;
    const auto found =
        std::ranges::find_if(operators, [&](const Operator& row) { return isWord(token.content, row.word); });
    return found == std::end(operators) ? nullptr : found;
}

const ExprParser::Operator* ExprParser::takeOperator() {
    const Operator* found = nextOperator();
    if (found) scanner_.next();
    return found;
}

// Takes the operator that follows an operand and NOT, as in `x not in (1, 2)`. A comparison is replaced by its
// opposite. For LIKE, IN and BETWEEN, NOT is applied to the result.
const ExprParser::Operator* ExprParser::takeNegated(std::size_t outer, const Operator& negation) {
    const Operator* next = takeOperator();
    if (next && isComparison(next->kind)) return std::ranges::find(operators, negated(next->kind), &Operator::kind);
    if (!next || !isTest(next->kind)) throw Mistake::badExpression;
    reduce(outer, notPrecedence);
    operators_.push_back(&negation);
    return next;
}

void ExprParser::operatorAndOperand(const Operator& first, std::size_t outer) {
    const Operator& sign = first.kind == K::logicalNot ? *takeNegated(outer, first) : first;
    reduce(outer, sign.precedence);
    switch (sign.kind) {
        case K::like:
            return like();
        case K::inNumbers:
            return in();
        case K::betweenNumbers:
            return between();
        default:
            break;
    }
    operators_.push_back(&sign);
    Node right = operand();
    if (!right) throw Mistake::badExpression;
    operands_.push_back(std::move(right));
}

void ExprParser::reduce(std::size_t outer, int precedence) {
    while (operators_.size() > outer && operators_.back()->precedence >= precedence) {
        const ExprKind kind = operators_.back()->kind;
        operators_.pop_back();
        Node right = popOperand();
        if (kind == K::logicalNot) {
            operands_.push_back(made(kind, {std::move(right)}));
        } else {
            Node left = popOperand();
            operands_.push_back(joined(kind, std::move(left), std::move(right)));
        }
    }
}

ExprParser::Node ExprParser::popOperand() {
    Node node = std::move(operands_.back());
    operands_.pop_back();
    return node;
}

ExprParser::Node ExprParser::joined(ExprKind kind, Node left, Node right) {
    const auto both = [&](ResultType type) { return left->result == type && right->result == type; };
    if (isComparison(kind)) return compared(kind, std::move(left), std::move(right));
    if (kind == K::logicalAnd || kind == K::logicalOr) {
        if (!both(ResultType::boolean)) throw Mistake::wantsBoolean;
    } else if (kind == K::add && (left->result == ResultType::text || right->result == ResultType::text)) {
        kind = K::concatenate;
    } else {
        countAsNumber(left.get());
        countAsNumber(right.get());
        if (!both(ResultType::number)) throw Mistake::wantsNumber;
    }
    if (formOf(kind) == ExprForm::chain && left->kind == kind) {
        left->depth = std::max(left->depth, static_cast<std::uint16_t>(right->depth + 1));
        left->operands.push_back(std::move(right));
        return checked(std::move(left));
    }
    return made(kind, {std::move(left), std::move(right)});
}

ExprParser::Node ExprParser::compared(ExprKind kind, Node left, Node right) {
    countAsNumber(left.get());
    countAsNumber(right.get());
    if (left->result != right->result) throw Mistake::differentTypes;
    kind = comparisonOf(kind, left->result);
    if (kind == K::textEqual) {
        if (left->kind == K::textLiteral && right->kind == K::textColumn) std::swap(left, right);
        if (left->kind == K::textColumn && right->kind == K::textLiteral) kind = K::columnIsText;
    }
    return made(kind, {std::move(left), std::move(right)});
}

ExprParser::Node ExprParser::made(ExprKind kind, std::vector<ExprTree> operands) {
    return checked(vxNewExprNode(kind, std::move(operands)));
}

ExprParser::Node ExprParser::checked(Node node) {
    if (node->depth > maxDepth) throw Mistake::badExpression;
    return node;
}

// LIKE, IN and BETWEEN. The tested value is already on the stack of operands.

void ExprParser::like() {  // the pattern is an expression, so it includes all operators that follow
    Node pattern = expression();
    if (!pattern) throw Mistake::badExpression;
    Node escape;
    if (scanner_.acceptWord("escape") && !(escape = expression())) throw Mistake::badExpression;
    Node text = popOperand();
    if (text->result != ResultType::text || pattern->result != ResultType::text) throw Mistake::wantsText;
    std::vector<ExprTree> parts{std::move(text), std::move(pattern)};
    if (escape) parts.push_back(std::move(escape));
    operands_.push_back(made(K::like, std::move(parts)));
}

void ExprParser::in() {
    static constexpr KindsByType kinds{K::inNumbers, K::inTexts, K::inDates, K::inTimes};
    if (!scanner_.accept(T::open)) throw Mistake::badExpression;
    countAsNumber(operands_.back().get());
    std::vector<ExprTree> parts{popOperand()};
    do {
        Node item = expression();
        countAsNumber(item.get());
        if (!item || item->result != parts[0]->result) throw Mistake::badExpression;
        parts.push_back(std::move(item));
    } while (scanner_.accept(u','));
    if (!scanner_.accept(T::close)) throw Mistake::badExpression;
    const ExprKind kind = testOf(kinds, parts[0]->result);
    operands_.push_back(made(kind, std::move(parts)));
    nothingTighter();
}

// Parses the bounds of BETWEEN. Only the lower bound must have the type of the tested value. If the upper bound has no
// value of this type, the result is false.
void ExprParser::between() {
    static constexpr KindsByType kinds{K::betweenNumbers, K::betweenTexts, K::betweenDates, K::betweenTimes};
    Node low = operand();
    if (!low || !scanner_.acceptWord("and")) throw Mistake::badExpression;
    Node high = operand();
    Node value = popOperand();
    countAsNumber(value.get());
    countAsNumber(low.get());
    if (!high || value->result != low->result) throw Mistake::badExpression;
    const ExprKind kind = testOf(kinds, low->result);
    operands_.push_back(made(kind, {std::move(value), std::move(low), std::move(high)}));
    nothingTighter();
}

// Refuses an arithmetic operator after IN and BETWEEN. Otherwise, `x between 1 and 5 + 'a'` would append the text to
// the result of BETWEEN.
void ExprParser::nothingTighter() {
    const Operator* next = nextOperator();
    if (next && next->precedence > testPrecedence) throw Mistake::badExpression;
}

// Operands

ExprParser::Node ExprParser::operand() {
    if (scanner_.acceptWord("not")) {
        Node denied = expression();
        if (vxExprResultType(denied.get()) != ResultType::boolean) throw Mistake::wantsBoolean;
        return made(K::logicalNot, {std::move(denied)});
    }
    if (scanner_.accept(u'-')) {
        Node number = primary();
        countAsNumber(number.get());
        if (vxExprResultType(number.get()) != ResultType::number) throw Mistake::wantsNumber;
        return made(K::negative, {std::move(number)});
    }
    return primary();
}

ExprParser::Node ExprParser::primary() {
    const Token token = scanner_.peek();
    switch (token.kind) {
        case T::word:
            return named(token);
        case T::columnNumber:
            return columnByNumber(scanner_.next());
        case T::open:
            return parenthesis();
        case T::string:
        case T::integer:
        case T::real:
        case T::date:
        case T::time:
        case T::datetime:
            return literal(scanner_.next());
        default:
            return nullptr;
    }
}

ExprParser::Node ExprParser::parenthesis() {
    scanner_.next();
    Node inner = expression();
    if (!inner) throw Mistake::badExpression;
    if (!scanner_.accept(T::close)) throw Mistake::missingClose;
    return inner;
}

// Parses an operand that begins with a name. Before "(", this is always the name of a function, even if a column has
// the same name.
ExprParser::Node ExprParser::named(const Token& word) {
    scanner_.next();
    Node node;
    if (scanner_.peek().kind != T::open) {
        node = columnReference(word);
        if (!node) node = fieldReference(word);
        if (!node) node = argumentReference(word);
    }
    if (!node) node = functionCall(word);
    if (!node) scanner_.putBack(word);
    return node;
}
