/*
 * Evaluates expressions to the texts that users see: operands of a concatenation, results of
 * STRING with or without a format, and items of a list. Values without a format get the default
 * ones, and explicit formats are prepared by vxPrepareDisplayFormat() for the type of the value.
 * Null and empty texts are kept apart throughout, because a null operand makes a whole
 * concatenation null. While XSL-FO is written, page numbers and page counts are replaced by marks
 * before any formatting takes place.
 */
#include "engine/expr/display_text.h"

#include "engine/expr/default_formats.h"
#include "engine/expr/node.h"
#include "engine/expr/operands.h"
#include "engine/expr/symbols.h"
#include "platform/values/date_time.h"

namespace {

constexpr std::size_t longestConcatenation = 32000;

Text withFormat(const DisplayFormat& format, double value) {
    std::u16string text;
    // Null is a special number here, so it has to be caught before it is formatted like any other.
    value == nullNumber ? format.formatNull(text) : format.formatNumber(value, text);
    return Text(text);
}

// Formats a number. If the expression consists of one decimal column, all digits of its value are used.
Text withFormat(const DisplayFormat& format, const VX_EXPR_NODE* number, VX_EVAL_CONTEXT& context) {
    // A double holds only about 15 to 17 significant digits, so a longer decimal would be rounded
    // on the way through vxEvalNumber(). That way is taken only if there is no exact decimal.
    const std::optional<Value> value = columnDecimal(number, context);
    const VX_DECIMAL* exact = value ? std::get_if<VX_DECIMAL>(&*value) : nullptr;
    if (!exact) return withFormat(format, vxEvalNumber(number, context));
    std::u16string text;
    format.formatDecimal(*exact, text);
    return Text(text);
}

Text withFormat(const DisplayFormat& format, const VX_DATETIME& value) {
    std::u16string text;
    format.formatDateTime(value, text);
    return Text(text);
}

Text markText(char16_t mark) { return Text(std::u16string_view(&mark, 1)); }

// The format argument of STRING, which can be null.
Text formatOf(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context) { return textOf(node, 1, context); }

// Returning null rather than an empty text matters to evalConcatenation(), which would simply join
// an empty one.
Text numberText(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context) {
    const Text text = withFormat(defaultFormats().number, node, context);
    // The default format writes null as an empty text. In that case, return a null text.
    return text.empty() ? Text() : text;
}

}  // namespace

// Returns 0 if the number has to be evaluated as usual. Only the top node is looked at: page()
// alone gets a mark, but page() + 1 is calculated.
char16_t pageMark(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context) {
    const bool isPage = node && (node->kind == ExprKind::page || node->kind == ExprKind::pageAbs);
    if (!isPage && !(node && node->kind == ExprKind::pageCount)) return 0;
    if (!exprState(context.instance).pages->facts(context.instance).writingXslFo) return 0;
    return isPage ? pageNumberMark : pageCountMark;
}

Text vxEvalAsDisplayText(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context) {
    switch (vxExprResultType(node)) {
        case ResultType::text:
            return vxEvalString(node, context);
        case ResultType::number: {
            const char16_t mark = pageMark(node, context);
            return mark ? markText(mark) : numberText(node, context);
        }
        case ResultType::boolean:
            return vxEvalBoolean(node, context) == Truth::no ? Text(u"false") : Text(u"true");
        case ResultType::time:
        case ResultType::date: {
            const VX_DATETIME value = vxEvalDateTime(node, context);
            const bool isTime = vxExprResultType(node) == ResultType::time;
            // The part that the type calls for must be there, otherwise the result is null.
            if (isTime ? !hasTime(value) : !hasDate(value)) return {};
            std::u16string text;
            appendDefault(isTime ? timeOf(value) : value, text);
            return Text(text);
        }
        default:
            return {};
    }
}

Text evalConcatenation(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context) {
    std::u16string joined;
    bool isNull = false;
    for (const ExprTree& operand : node.operands) {
        const Text text = vxEvalAsDisplayText(operand.get(), context);
        // Once null, the result stays null, but the remaining operands are still evaluated. A text
        // that gets too long becomes null and is not cut off: 31990 characters and 10 more are
        // joined, while 11 more give null.
        isNull |= !text.given() || joined.size() + text.size() > longestConcatenation;
        if (!isNull) joined += text.view();
    }
    return isNull ? Text() : Text(joined);
}

Text evalStringOfNumber(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context) {
    // Tested first, so a page number that gets a mark ignores its format argument, which is not
    // even evaluated.
    if (const char16_t mark = pageMark(node.operand(0), context)) return markText(mark);
    if (!node.operand(1)) return numberText(node.operand(0), context);
    const Text format = formatOf(node, context);
    if (!format.given()) return {};
    // If the number is null, it is formatted all the same, because a format can have a section for null.
    return withFormat(*vxPrepareDisplayFormat(format, ColumnType::number), node.operand(0), context);
}

Text evalStringOfDate(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context) {
    const bool isTime = node.kind == ExprKind::timeToText;
    const VX_DATETIME value = dateTimeOf(node, 0, context);
    // Chosen by the value if STRING has no format argument: a date at midnight is written without
    // its time.
    Text format = isTime ? u"[time]" : !hasTime(value) || isMidnight(value) ? u"[general]" : u"[shortdate] [time]";
    if (node.operand(1)) format = formatOf(node, context);
    // A null format and a missing date or time both give null. Unlike a number, a null date is not
    // passed to the format.
    if (!format.given() || (isTime ? !hasTime(value) : !hasDate(value))) return {};
    const ColumnType type = isTime ? ColumnType::time : ColumnType::datetime;
    return withFormat(*vxPrepareDisplayFormat(format, type), value);
}

Text evalStringOfText(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context) {
    const Text value = textOf(node, 0, context);
    if (!node.operand(1)) return value;
    const Text format = formatOf(node, context);
    if (!format.given()) return {};
    const auto prepared = vxPrepareDisplayFormat(format, ColumnType::text);
    // Text has no default format to fall back on, so with an invalid format the value is returned
    // unchanged, even if it is null.
    if (!prepared) return value;
    std::u16string text;
    value.given() ? prepared->formatText(value, text) : prepared->formatNull(text);
    return Text(text);
}

// Numbers are written bare, everything else between single quotes, and a null date or time as two
// quotes with nothing between them. Numeric values must come with ColumnType::number: with another
// numeric type, such as decimal, they would be read as dates.
void appendListItem(std::u16string& to, const Value& value, ColumnType type) {
    if (type == ColumnType::number) {
        to += withFormat(defaultFormats().number, numberIn(value));
        return;
    }
    to += u'\'';
    if (type == ColumnType::text)
        to += textIn(value);
    else if (!isNull(value))
        to += plainText(dateTimeIn(value), partsOf(type));
    to += u'\'';
}
