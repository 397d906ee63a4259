// Parses literals, and the names of columns, computed fields and retrieval arguments.
#include "engine/expr/node.h"
#include "engine/expr/parser.h"

#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/number_digits.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <optional>

namespace {

using T = TokenKind;
using K = ExprKind;

ExprKind argumentKind(ColumnType type) {
    switch (type) {
        case ColumnType::text:
            return K::textArgument;
        case ColumnType::datetime:
        case ColumnType::date:
            return K::dateArgument;
        case ColumnType::time:
            return K::timeArgument;
        default:
            return K::numberArgument;
    }
}

// The parts of a word such as `staff.salary.original`: the name of the column, and whether the word refers to the value
// that the column had before it was changed.
struct ColumnWord {
    std::u16string_view name;
    bool original = false;
};

ColumnWord columnWord(std::u16string_view word) {
    ColumnWord parts{word};
    std::size_t period = word.rfind(u'.');
    if (period == word.npos) return parts;
    if (isWord(word.substr(period + 1), "original")) {
        parts.original = true;
        parts.name = word.substr(0, period);
        period = parts.name.rfind(u'.');
    }
    if (period == word.npos) return parts;
    // The name of the table does not matter, because columns are found by their own names. But it must not contain a
    // period.
    const std::u16string_view table = parts.name.substr(0, period);
    parts.name = table.find(u'.') == table.npos ? parts.name.substr(period + 1) : std::u16string_view();
    return parts;
}

}  // namespace

double numberOf(const Token& token) { return parseNumber(token.content, NumberForm::neutral).value_or(nullNumber); }

bool hasLongNumber(const Token& token) {
    if (token.kind != TokenKind::integer && token.kind != TokenKind::real) return false;
    const std::u16string_view digits = token.content.substr(0, token.content.find_first_of(u"eE"));
    const std::size_t first = std::min(digits.find_first_not_of(u"0."), digits.size());
    return std::ranges::count_if(digits.substr(first), isDigit) > doubleDigits;
}

std::optional<ExprKind> columnKind(ColumnType type) {
    switch (type) {
        case ColumnType::text:
            return K::textColumn;
        case ColumnType::number:
        case ColumnType::decimal:
        case ColumnType::real:
        case ColumnType::wholeNumber:
        case ColumnType::unsignedNumber:
            return K::numberColumn;
        case ColumnType::datetime:
            return K::datetimeColumn;
        case ColumnType::date:
            return K::dateColumn;
        case ColumnType::time:
            return K::timeColumn;
        default:
            return {};
    }
}

ExprParser::Node ExprParser::literal(const Token& token) {
    const auto moment = [&](ExprKind kind, DateTimeMode mode) {
        const std::optional<VX_DATETIME> value = parseDateTime(token.content, mode);
        if (!value) throw Mistake::badExpression;  // for example 30 February
        Node node = made(kind);
        node->datetime = *value;
        return node;
    };
    switch (token.kind) {
        case T::date:
            return moment(K::dateLiteral, DateTimeMode::date);
        case T::time:
            return moment(K::timeLiteral, DateTimeMode::time);
        case T::datetime:
            return moment(K::datetimeLiteral, DateTimeMode::datetime);
        default:
            break;
    }
    const bool isText = token.kind == T::string;
    Node node = made(isText ? K::textLiteral : K::numberLiteral);
    if (isText)
        node->text = token.text();
    else
        node->number = numberOf(token);
    if (hasLongNumber(token)) node->text = Text(token.content);
    return node;
}

ExprParser::Node ExprParser::columnByNumber(const Token& token) {
    const bool original = scanner_.accept(T::period);
    if (original && !scanner_.acceptWord("original")) throw Mistake::badColumn;
    return column(static_cast<int>(std::min(numberOf(token), 1e6)), original);
}

ExprParser::Node ExprParser::columnReference(const Token& word) {
    const ColumnWord parts = columnWord(word.content);
    const int number = findColumn(symbols_, parts.name);
    return number ? column(number, parts.original) : nullptr;
}

ExprParser::Node ExprParser::column(int number, bool original) {
    if (!symbols_.hasColumn(number)) throw Mistake::badColumn;
    const int offset = rowOffset();
    const VX_SYMBOL_TABLE::Column& described = symbols_.column(number);
    const std::optional<ExprKind> kind = columnKind(described.type);
    if (!kind) throw Mistake::badColumn;
    Node node = made(*kind);
    node->column = number;
    node->original = original;
    node->rowOffset = offset;
    return node;
}

// Parses the offset in brackets after a column: x[1] is its value in the next row, x[-1] in the previous one.
int ExprParser::rowOffset() {
    if (!scanner_.accept(u'[')) return 0;
    const int direction = scanner_.accept(u'-') ? -1 : 1;
    const std::optional<Token> number = scanner_.takeNumber();
    if (!number || !scanner_.accept(u']')) throw Mistake::badColumn;
    return direction * static_cast<int>(std::min(numberOf(*number), 1e9));
}

// Makes a reference to a computed field. Returns null if there is no such field, if its own expression is the one that
// is being compiled, or if its expression is not compiled yet: the field has no type until then, so an expression that
// uses it has to wait.
ExprParser::Node ExprParser::fieldReference(const Token& word) {
    static constexpr KindsByType kinds{K::numberField, K::textField, K::dateField, K::timeField};
    const Text name = lowerCase(Text(word.content.substr(0, word.content.find(u'.'))));
    const std::optional<ResultType> type = symbols_.fieldType(name);
    if (!type) return nullptr;
    Node node = made(kinds.of(*type));
    if (*type == ResultType::boolean) node->result = *type;
    node->text = name;
    return node;
}

ExprParser::Node ExprParser::argumentReference(const Token& word) {
    if (!symbols_.arguments) return nullptr;
    const std::vector<RetrievalArgument>& arguments = *symbols_.arguments;
    const auto found = std::ranges::find_if(
        arguments, [&](const RetrievalArgument& argument) { return sameName(argument.name, word.content); });
    if (found == arguments.end()) return nullptr;
    // A retrieval argument that is a list counts as one text.
    Node node = made(found->isList ? K::textArgument : argumentKind(found->type));
    node->column = static_cast<int>(found - arguments.begin());
    return node;
}
