// Evaluates conditions: comparisons, logical operators, lists, ranges, patterns, and functions about rows.
#include "engine/expr/compare.h"
#include "engine/expr/like.h"
#include "engine/expr/operands.h"
#include "platform/text/pattern.h"
#include "platform/values/date_time.h"
#include "platform/values/number_text.h"

namespace {

using Node = const VX_EXPR_NODE&;
using Context = VX_EVAL_CONTEXT&;
using Rule = Truth (*)(Node, Context);

Truth truth(bool holds) { return holds ? Truth::yes : Truth::no; }

// Comparisons. For each type of operands there are six kinds of nodes, such as textLess, in the same order as the
// values of Comparison. If one of the operands is null, the result is false, even for <>.

Comparison comparisonOf(Node node, ExprKind first) {
    return static_cast<Comparison>(static_cast<int>(node.kind) - static_cast<int>(first));
}

Truth compareNumbers(Node node, Context context) {
    if (const auto order = exactOrder(*node.operand(0), *node.operand(1), context))
        return truth(holdsForNumbers(comparisonOf(node, ExprKind::numberLess), *order, 0));
    const double a = numberOf(node, 0, context), b = numberOf(node, 1, context);
    return truth(a != nullNumber && b != nullNumber && holdsForNumbers(comparisonOf(node, ExprKind::numberLess), a, b));
}

Truth compareTexts(Node node, Context context) {
    const Text a = textOf(node, 0, context), b = textOf(node, 1, context);
    // If a text column is compared with a literal by <>, the result must be the opposite of columnIsText() for every
    // text. So this comparison ignores the order of the locale, as columnIsText() does.
    if (isColumnUnlikeText(node)) return truth(a.given() && b.given() && !equalButForBlanks(a, b));
    return truth(a.given() && b.given() && holdsForTexts(comparisonOf(node, ExprKind::textLess), a, b));
}

Truth compareTimes(Node node, Context context) {
    const VX_DATETIME a = dateTimeOf(node, 0, context), b = dateTimeOf(node, 1, context);
    return truth(hasTime(a) && hasTime(b) && holdsForTimes(comparisonOf(node, ExprKind::timeLess), a, b));
}

Truth compareDates(Node node, Context context) {
    const VX_DATETIME a = dateTimeOf(node, 0, context), b = dateTimeOf(node, 1, context);
    return truth(hasDate(a) && hasDate(b) && holdsForDates(comparisonOf(node, ExprKind::dateLess), a, b));
}

Truth columnIsText(Node node, Context context) {
    const Text value = columnText(*node.operand(0), context);
    return truth(value.given() && equalButForBlanks(value, node.operand(1)->text));
}

// Logic

Truth allOf(Node node, Context context) {
    for (const ExprTree& operand : node.operands)
        if (const Truth result = vxEvalBoolean(operand.get(), context); result != Truth::yes) return result;
    return Truth::yes;
}

Truth anyOf(Node node, Context context) {
    Truth result = Truth::no;
    for (const ExprTree& operand : node.operands) {
        result = vxEvalBoolean(operand.get(), context);
        if (result == Truth::yes) break;
    }
    return result;
}

Truth notOf(Node node, Context context) {
    const Truth result = vxEvalBoolean(node.operand(0), context);
    return result == Truth::failed ? result : truth(result == Truth::no);
}

// IN and BETWEEN, which compare texts by code unit. The tested value is the first operand. If it is null, the result is
// false.

template <class Type>
struct Exact;

template <>
struct Exact<double> {
    static double read(Node node, std::size_t i, Context context) { return numberOf(node, i, context); }
    static bool isNull(double value) { return value == nullNumber; }
    static int compare(double a, double b) { return compareAmounts(a, b); }
};
template <>
struct Exact<Text> {
    static Text read(Node node, std::size_t i, Context context) { return textOf(node, i, context); }
    static bool isNull(const Text& value) { return !value.given(); }
    static int compare(const Text& a, const Text& b) { return compareByCode(a, b); }
};
struct Moment {
    static VX_DATETIME read(Node node, std::size_t i, Context context) { return dateTimeOf(node, i, context); }
    static bool isNull(const VX_DATETIME& value) { return !hasDate(value); }
    static int compare(const VX_DATETIME& a, const VX_DATETIME& b) { return compareMoments(a, b); }
};
struct TimeOfDay : Moment {
    static bool isNull(const VX_DATETIME& value) { return !hasTime(value); }
    static int compare(const VX_DATETIME& a, const VX_DATETIME& b) { return vxCompareTime(a, b); }
};

// Whether a value is equal to one of the items. The numbers are sorted, so it is enough to compare those next to the
// place where the value would be inserted.
bool isListed(const ListedItems& items, double value) {
    const auto next = std::ranges::lower_bound(items.numbers, value);
    return (next != items.numbers.end() && areEqualAmounts(value, *next)) ||
           (next != items.numbers.begin() && areEqualAmounts(value, *std::prev(next)));
}
bool isListed(const ListedItems& items, const Text& value) {
    return std::ranges::binary_search(items.texts, value.view(), {}, &Text::view);
}
// Never called, because dates and times have no ListedItems. But isIn() would not compile without it.
bool isListed(const ListedItems&, const VX_DATETIME&) { return false; }

template <class Type>
Truth isIn(Node node, Context context) {
    const auto value = Type::read(node, 0, context);
    if (Type::isNull(value)) return Truth::no;
    if (node.listed) return truth(isListed(*node.listed, value));
    for (std::size_t i = 1; i < node.operands.size(); ++i) {
        if (const auto order = exactOrder(*node.operand(0), *node.operand(i), context)) {
            if (*order == 0) return Truth::yes;
            continue;
        }
        const auto item = Type::read(node, i, context);
        if (!Type::isNull(item) && Type::compare(value, item) == 0) return Truth::yes;
    }
    return Truth::no;
}

template <class Type>
Truth isBetween(Node node, Context context) {
    const auto value = Type::read(node, 0, context);
    if (Type::isNull(value)) return Truth::no;
    const auto lower = Type::read(node, 1, context);
    if (Type::isNull(lower)) return Truth::no;
    const auto upper = Type::read(node, 2, context);
    const auto orderTo = [&](std::size_t bound, const auto& read) {
        const std::optional<int> exact = exactOrder(*node.operand(0), *node.operand(bound), context);
        return exact ? *exact : Type::compare(value, read);
    };
    return truth(!Type::isNull(upper) && orderTo(1, lower) >= 0 && orderTo(2, upper) <= 0);
}

// Patterns

Truth like(Node node, Context context) {
    const Text text = textOf(node, 0, context), pattern = textOf(node, 1, context);
    char16_t escape = 0;
    if (node.operand(2)) {
        const Text given = textOf(node, 2, context);
        if (!given.given()) return Truth::no;
        escape = *given.c_str();
    }
    return truth(text.given() && pattern.given() && LikePattern(pattern, escape).matches(text));
}

Truth match(Node node, Context context) {
    const Text text = textOf(node, 0, context), pattern = textOf(node, 1, context);
    if (!text.given() || !pattern.given()) return Truth::no;
    // The last pattern is kept, because it is usually the same for each row.
    static thread_local struct {
        Text source;
        std::optional<Pattern> prepared;
    } last;
    if (!last.source.given() || last.source != pattern.view()) last = {pattern, Pattern::prepare(pattern)};
    return truth(last.prepared && last.prepared->isIn(text));
}

// Functions of the expression language that test a value or a row, such as ISNULL and ISROWMODIFIED

Truth isNumberText(Node node, Context context) {
    const Text text = textOf(node, 0, context);
    return truth(text.given() && isNumber(text, numberFormOf(node, context)));
}

template <DateTimeMode mode>
Truth isMoment(Node node, Context context) {
    const Text text = textOf(node, 0, context);
    return truth(text.given() && parseDateTime(text, mode));
}

Truth isNullDate(Node node, Context context) {
    const VX_DATETIME value = dateTimeOf(node, 0, context);
    return truth(!hasDate(value) && !hasTime(value));
}

// Returns the row whose number is the argument, counted from 1, or 0 if there is no such row. Without an argument, or
// if the argument is null, returns the row of the context.
RowId askedRow(Node node, Context context) {
    const double number = node.operand(0) ? numberOf(node, 0, context) : nullNumber;
    if (number == nullNumber) return rowAt(context, 0);
    const int row = nearestInt32(number);
    if (row < 1 || !hasRow(context, row - 1)) return 0;
    return context.rows->set->rows(static_cast<RowBuffer>(context.buffer))[row - 1];
}

Truth isRowModified(Node node, Context context) {
    const RowId row = askedRow(node, context);
    return truth(row && context.rows->set->marks(row).modified);
}
// Whether a row is new. In query mode the rows contain criteria, which are never saved. Such rows don't count as new,
// so that users can enter criteria for columns that are protected in new rows.
Truth isRowNew(Node node, Context context) {
    const RowId row = askedRow(node, context);
    return truth(row && !context.instance.queryMode && context.rows->set->marks(row).isNew);
}
Truth isSelected(Node node, Context context) {
    const RowId row = askedRow(node, context);
    return truth(row && context.rows->view && context.rows->view->isSelected(row));
}

Truth hostAnswer(Node node, Context context) {
    const Value answer = vxCallGlobalFunction(node, context);
    const bool* yes = std::get_if<bool>(&answer);
    return truth(yes && *yes);
}

Truth yesNoField(Node node, Context context) {
    const Value value = fieldValue(node, context);
    const bool* yes = std::get_if<bool>(&value);
    return truth(yes && *yes);
}

constexpr RuleRow<Rule> rows[] = {
    {ExprKind::numberLess, compareNumbers},
    {ExprKind::numberLessEqual, compareNumbers},
    {ExprKind::numberNotEqual, compareNumbers},
    {ExprKind::numberEqual, compareNumbers},
    {ExprKind::numberGreater, compareNumbers},
    {ExprKind::numberGreaterEqual, compareNumbers},
    {ExprKind::textLess, compareTexts},
    {ExprKind::textLessEqual, compareTexts},
    {ExprKind::textNotEqual, compareTexts},
    {ExprKind::textEqual, compareTexts},
    {ExprKind::textGreater, compareTexts},
    {ExprKind::textGreaterEqual, compareTexts},
    {ExprKind::timeLess, compareTimes},
    {ExprKind::timeLessEqual, compareTimes},
    {ExprKind::timeNotEqual, compareTimes},
    {ExprKind::timeEqual, compareTimes},
    {ExprKind::timeGreater, compareTimes},
    {ExprKind::timeGreaterEqual, compareTimes},
    {ExprKind::dateLess, compareDates},
    {ExprKind::dateLessEqual, compareDates},
    {ExprKind::dateNotEqual, compareDates},
    {ExprKind::dateEqual, compareDates},
    {ExprKind::dateGreater, compareDates},
    {ExprKind::dateGreaterEqual, compareDates},
    {ExprKind::columnIsText, columnIsText},

    {ExprKind::logicalAnd, allOf},
    {ExprKind::logicalOr, anyOf},
    {ExprKind::logicalNot, notOf},

    {ExprKind::inNumbers, isIn<Exact<double>>},
    {ExprKind::inTexts, isIn<Exact<Text>>},
    {ExprKind::inDates, isIn<Moment>},
    {ExprKind::inTimes, isIn<TimeOfDay>},
    {ExprKind::betweenNumbers, isBetween<Exact<double>>},
    {ExprKind::betweenTexts, isBetween<Exact<Text>>},
    {ExprKind::betweenDates, isBetween<Moment>},
    {ExprKind::betweenTimes, isBetween<TimeOfDay>},
    {ExprKind::like, like},
    {ExprKind::match, match},

    {ExprKind::isNumber, isNumberText},
    {ExprKind::isDate, isMoment<DateTimeMode::date>},
    {ExprKind::isTime, isMoment<DateTimeMode::time>},
    {ExprKind::isNullNumber, [](Node node, Context c) { return truth(numberOf(node, 0, c) == nullNumber); }},
    {ExprKind::isNullText, [](Node node, Context c) { return truth(!textOf(node, 0, c).given()); }},
    {ExprKind::isNullDate, isNullDate},
    {ExprKind::isRowModified, isRowModified},
    {ExprKind::isRowNew, isRowNew},
    {ExprKind::isSelected, isSelected},
    {ExprKind::callBoolean, hostAnswer},
    {ExprKind::numberField, yesNoField},
};
constexpr auto rules = rulesByKind<rows, ResultType::boolean>();

}  // namespace

Truth vxEvalBoolean(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context) {
    if (!node) return Truth::no;
    const Rule rule = rules[static_cast<std::size_t>(node->kind)];
    return rule ? rule(*node, context) : Truth::no;
}

Truth vxEvalBoolean(const Attr& value, VX_EVAL_CONTEXT& context) {
    if (!value) return Truth::no;
    const ExpressionScope scope(context, value);
    return scope.canEnter() ? vxEvalBoolean(value->tree.get(), context) : Truth::no;
}
