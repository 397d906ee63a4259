// Parses calls of functions: of built-in functions, which are described in a table (functions.h), and of functions of
// the program.
#include "engine/expr/node.h"
#include "engine/expr/parser.h"

#include "platform/text/unicode.h"

#include <algorithm>

namespace {

using T = TokenKind;
using K = ExprKind;

// Returns the mistake if an argument of this type is not allowed, otherwise std::nullopt.
std::optional<Mistake> misfit(Argument argument, ResultType type) {
    // Gives no mistake if the type matches, and otherwise the mistake that wanted() has for the
    // expected type.
    const auto mustBe = [type](ResultType one) { return type == one ? std::nullopt : std::optional(wanted(one)); };
    switch (argument) {
        case Argument::text:
            return mustBe(ResultType::text);
        case Argument::number:
            return mustBe(ResultType::number);
        case Argument::boolean:
            return mustBe(ResultType::boolean);
        case Argument::date:
            return mustBe(ResultType::date);
        // A date is accepted at once. Other types fall through to the test for time, so a wrong
        // one is reported as if a time had been expected.
        case Argument::timeOrDate:
            if (type == ResultType::date) return {};
            [[fallthrough]];
        case Argument::time:
            return mustBe(ResultType::time);
        // Other kinds of argument, such as Argument::any, take a value of whatever type, but not
        // an expression without a type.
        default:
            return type == ResultType::none ? std::optional(Mistake::badArgument) : std::nullopt;
    }
}

// The kind of a call node depends on the result type that the host declares. A function that gives
// no value cannot be used in an expression, so none ends in badArgument.
ExprKind callKind(ResultType type) {
    switch (type) {
        case ResultType::text:
            return K::callText;
        case ResultType::number:
            return K::callNumber;
        case ResultType::boolean:
            return K::callBoolean;
        case ResultType::date:
            return K::callDate;
        case ResultType::time:
            return K::callTime;
        default:
            throw Mistake::badArgument;
    }
}

}  // namespace

// Arguments

ExprParser::Node ExprParser::argument(Argument type) {
    // Callers such as dateCall use the node without testing it for null. They rely on the check of
    // misfit below to throw first.
    Node node = expression();
    if (type == Argument::number) countAsNumber(node.get());
    if (const auto wrong = misfit(type, vxExprResultType(node.get()))) throw *wrong;
    return node;
}

ExprParser::Node ExprParser::nextArgument(Argument type) {
    comma();
    return argument(type);
}

void ExprParser::comma() {
    if (!scanner_.accept(u',')) throw Mistake::missingComma;
}

// Calls

ExprParser::Node ExprParser::functionCall(const Token& name) {
    // A built-in function takes precedence over a function of the program with the same name. Null
    // means that the name is no function call, so that the caller can try something else.
    const ExprFunction* function = findExprFunction(name.content);
    const bool isCall = scanner_.accept(T::open);
    if (!function && !(isCall && symbols_.hostFunctions)) return nullptr;
    if (!isCall) throw Mistake::openExpected;
    Node node = function ? builtInCall(*function) : hostCall(lowerCase(name.text()));
    // The parsers of the separate forms stop after their last argument. Surplus arguments are
    // therefore noticed here, as a missing parenthesis.
    if (!scanner_.accept(T::close)) throw Mistake::closeExpected;
    return node;
}

// The types are collected next to the trees because the host finds a function by its name and the
// types of its arguments together.
ExprParser::Node ExprParser::hostCall(const Text& name) {
    std::vector<ExprTree> arguments;
    std::vector<ResultType> types;
    if (scanner_.peek().kind != T::close) {
        do {
            arguments.push_back(argument(Argument::any));
            types.push_back(arguments.back()->result);
        } while (scanner_.accept(u','));
    }
    // Tested before the host is asked, so that a syntax error in the list is reported as such and
    // not as an unknown function or a bad argument.
    if (scanner_.peek().kind != T::close) throw Mistake::closeExpected;
    const ExprHostDelegate::Signature signature = symbols_.hostFunctions->find(name, types);
    if (signature.found == ExprHostDelegate::Found::unknown) throw Mistake::unknownFunction;
    // The name is known at this point, so what does not fit is the arguments.
    if (signature.found != ExprHostDelegate::Found::yes) throw Mistake::badArgument;
    Node node = made(callKind(signature.result), std::move(arguments));
    node->text = name;
    return node;
}

ExprParser::Node ExprParser::builtInCall(const ExprFunction& function) {
    switch (function.form) {
        case CallForm::plain:
            return plainCall(function);
        case CallForm::conditional:
            return conditional(function);
        case CallForm::date:
            return dateCall();
        case CallForm::datetime:
            return datetimeCall();
        case CallForm::time:
            return timeCall();
        case CallForm::crosstab:
            return crosstabCall(function);
        case CallForm::choice:
            return choice(function);
        case CallForm::aggregate:
        case CallForm::ordered:
            return aggregate(function);
        case CallForm::percent:
        case CallForm::cumulativePercent:
            return percent(function.form);
        case CallForm::lookup:
            return lookup(function);
        case CallForm::refused:
            // Refused functions are in the table, so their names are recognized, but a call of one
            // ends in the throw below.
            break;
    }
    throw Mistake::badArgument;
}

ExprParser::Node ExprParser::plainCall(const ExprFunction& function) {
    std::vector<ExprTree> operands;
    for (const Argument type : function.arguments) {
        if (type == Argument::none) break;
        // With one required argument out of two, the second is optional: it is read only if a
        // comma follows. If none is required, the first is read unless the parenthesis closes at
        // once.
        const bool isOptional = static_cast<int>(operands.size()) >= function.required;
        const bool isFirst = operands.empty();
        if (isOptional && (isFirst ? scanner_.peek().kind == T::close : !scanner_.peek().is(u','))) break;
        operands.push_back(isFirst ? argument(type) : nextArgument(type));
    }
    // The first operand decides between the kinds of the function. Its type is taken before the
    // operands are moved.
    const ResultType type = operands.empty() ? ResultType::none : operands[0]->result;
    return made(function.kinds.of(type), std::move(operands));
}

ExprParser::Node ExprParser::lookup(const ExprFunction& function) {
    // Takes the token directly instead of parsing an expression, because only a column, by name or
    // by number, is allowed here. Other tokens, and names that are no column, leave `column` null.
    const Token token = scanner_.next();
    Node column;
    if (token.kind == T::word) column = columnReference(token);
    if (token.kind == T::columnNumber) column = columnByNumber(token);
    if (!column) throw Mistake::badArgument;
    return made(function.kinds.number, {std::move(column)});
}

ExprParser::Node ExprParser::conditional(const ExprFunction& function) {
    Node condition = argument(Argument::boolean);
    Node then = nextArgument(Argument::any);
    Node otherwise = nextArgument(Argument::any);
    // Both branches are passed to countAsNumber before their types are compared, and the common
    // type then selects the kind of the node.
    countAsNumber(then.get());
    countAsNumber(otherwise.get());
    if (then->result != otherwise->result) throw Mistake::branchTypes;
    const ExprKind kind = function.kinds.of(then->result);
    return made(kind, {std::move(condition), std::move(then), std::move(otherwise)});
}

// The type of the first argument decides how many follow: a text or a date stands alone, while a
// number must be followed by two more.
ExprParser::Node ExprParser::dateCall() {
    Node first = argument(Argument::any);
    switch (first->result) {
        case ResultType::text:
            return made(K::textToDate, {std::move(first)});
        case ResultType::date:
            return made(K::datePart, {std::move(first)});
        case ResultType::number: {
            Node month = nextArgument(Argument::number);
            Node day = nextArgument(Argument::number);
            return made(K::makeDate, {std::move(first), std::move(month), std::move(day)});
        }
        default:
            throw Mistake::badArgument;
    }
}

ExprParser::Node ExprParser::datetimeCall() {
    Node first = argument(Argument::any);
    if (first->result == ResultType::text) return made(K::textToDatetime, {std::move(first)});
    if (first->result != ResultType::date) throw Mistake::badArgument;
    // The node has one operand or two, depending on whether a time is given.
    std::vector<ExprTree> parts{std::move(first)};
    if (scanner_.peek().is(u',')) parts.push_back(nextArgument(Argument::time));
    return made(K::makeDatetime, std::move(parts));
}

ExprParser::Node ExprParser::timeCall() {
    Node first = argument(Argument::any);
    if (first->result == ResultType::text) return made(K::textToTime, {std::move(first)});
    if (first->result != ResultType::date) throw Mistake::badArgument;
    return made(K::timePart, {std::move(first)});
}

// Parses the arguments of a crosstab function. The first one is the number of a value in the crosstab. Two more
// arguments can follow, which choose the columns with a certain key: the level of the key, and its text.
ExprParser::Node ExprParser::crosstabCall(const ExprFunction& function) {
    const auto number = [this] {
        const std::optional<Token> token = scanner_.takeNumber();
        if (!token) throw Mistake::badArgument;
        // The limit is applied before the conversion, so that a huge number cannot overflow the
        // int: 40000 becomes 32767.
        return static_cast<int>(std::min(numberOf(*token), 32767.0));
    };
    const int value = number();
    if (!scanner_.accept(u',')) {
        Node node = made(function.kinds.number);
        node->column = value;
        return node;
    }
    // In ExprKind, the form with a key must stand exactly 37 places after the plain form of the
    // same function. Inserting or moving kinds between them breaks this sum without an error from
    // the compiler.
    constexpr int distanceOfKeyForms = 37;
    Node node = made(static_cast<ExprKind>(static_cast<int>(function.kinds.number) + distanceOfKeyForms));
    node->column = value;
    node->keyLevel = number();
    comma();
    // The key has to be a literal text. It is stored in the node itself and not as an operand.
    const std::optional<Token> key = scanner_.take(T::string);
    if (!key) throw Mistake::badArgument;
    node->text = key->text();
    return node;
}

// Parses a CASE, such as case(x when 1, 2 then 'a' when 3 to 5 then 'b' when is > 5 then 'c' else 'd').
ExprParser::Node ExprParser::choice(const ExprFunction& function) {
    Node selector = argument(Argument::any);
    countAsNumber(selector.get());
    // The operands are the selector, then a pair of items and value for each "when", then the
    // value of "else" if there is one. Two branches give 5 operands, or 6 with "else", so an even
    // count means that "else" is present.
    std::vector<ExprTree> parts{std::move(selector)};
    ResultType type = ResultType::none;
    const auto takeValue = [&] {
        Node value = argument(Argument::any);
        countAsNumber(value.get());
        // The first value sets the type of the whole CASE, and the later ones, including that of
        // "else", must have the same.
        if (type == ResultType::none) type = value->result;
        if (value->result != type) throw Mistake::badArgument;
        parts.push_back(std::move(value));
    };
    while (scanner_.acceptWord("when")) {
        parts.push_back(whenItems());
        if (parts.back()->result != parts[0]->result || !scanner_.acceptWord("then")) throw Mistake::badArgument;
        takeValue();
    }
    // This also catches a CASE without any "when", since `type` is then still none. The test comes
    // before "else", so "else" alone is not enough.
    const bool isValue =
        type == ResultType::number || type == ResultType::text || type == ResultType::date || type == ResultType::time;
    if (!isValue) throw Mistake::badArgument;
    if (scanner_.acceptWord("else")) takeValue();
    return made(function.kinds.of(type), std::move(parts));
}

ExprParser::Node ExprParser::whenItems() {
    std::vector<ExprTree> items;
    do {
        items.push_back(whenItem());
        // Since all items of one "when" have the type of the first, choice can compare the whole
        // list with the selector at once.
        if (items.back()->result != items[0]->result) throw Mistake::badExpression;
    } while (scanner_.accept(u','));
    return made(K::whenItems, std::move(items));
}

ExprParser::Node ExprParser::whenItem() {
    // There are three forms: "is > 5" becomes a comparison with one operand, "3 to 5" a whenRange
    // with two, and a plain 1 stays the value itself, without a node around it.
    const bool isCompared = scanner_.acceptWord("is");
    const ExprKind comparison = isCompared ? whenComparison() : K::whenRange;
    Node value = expression();
    if (!value) throw Mistake::badExpression;
    countAsNumber(value.get());
    if (isCompared) return made(comparison, {std::move(value)});
    if (!scanner_.acceptWord("to")) return value;
    Node high = expression();
    countAsNumber(high.get());
    if (vxExprResultType(high.get()) != value->result) throw Mistake::badExpression;
    return made(K::whenRange, {std::move(value), std::move(high)});
}

ExprKind ExprParser::whenComparison() {
    const Operator* sign = takeOperator();
    // K::add stands for a missing operator. It is not among the cases, so it leads to the same
    // mistake as an operator that does not compare.
    switch (sign ? sign->kind : K::add) {
        case K::numberEqual:
            return K::whenEqual;
        case K::numberGreaterEqual:
            return K::whenGreaterEqual;
        case K::numberGreater:
            return K::whenGreater;
        case K::numberLessEqual:
            return K::whenLessEqual;
        case K::numberLess:
            return K::whenLess;
        case K::numberNotEqual:
            return K::whenNotEqual;
        default:
            throw Mistake::badExpression;
    }
}
