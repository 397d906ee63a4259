// Evaluates expressions that return a date, a datetime or a time.
#include "engine/expr/node.h"
#include "engine/expr/operands.h"
#include "engine/expr/symbols.h"
#include "platform/values/date_time.h"
#include "platform/values/number_text.h"

namespace {

using Node = const VX_EXPR_NODE&;
using Context = VX_EVAL_CONTEXT&;
using Rule = VX_DATETIME (*)(Node, Context);

VX_DATETIME relativeDate(Node node, Context context) {
    const VX_DATETIME date = dateTimeOf(node, 0, context);
    const double days = numberOf(node, 1, context);
    if (!hasDate(date) || days == nullNumber) return nullDateTime;
    return addDays(date, nearestInt32(days)).value_or(nullDateTime);
}

// Adds seconds to a time. If the result would be on the next or the previous day, it is null.
VX_DATETIME relativeTime(Node node, Context context) {
    const VX_DATETIME time = dateTimeOf(node, 0, context);
    const double seconds = numberOf(node, 1, context);
    if (!hasTime(time) || seconds == nullNumber) return nullDateTime;
    const std::int64_t moved = time.hour * 3600 + time.minute * 60 + time.second + std::int64_t{nearestInt32(seconds)};
    if (moved < 0 || moved >= 86400) return nullDateTime;
    const int second = static_cast<int>(moved);
    return makeTime(second / 3600, second % 3600 / 60, second % 60, static_cast<int>(time.microsecond))
        .value_or(nullDateTime);
}

// The current date and time. During a print job, this is the time at which the job began, so that every page shows the
// same time.
VX_DATETIME today(Node, Context context) {
    const auto printStart = exprState(context.instance).pages->printStart(context.instance);
    return printStart ? *printStart : currentDateTime();
}

template <DateTimeMode mode>
VX_DATETIME parsed(Node node, Context context) {
    const Text text = textOf(node, 0, context);
    return text.given() ? parseDateTime(text, mode).value_or(nullDateTime) : nullDateTime;
}

// Makes a date from a year, a month and a day. They are checked before their decimals are cut off, so a month of 12.5
// is invalid, and 1.5 is January.
VX_DATETIME makeDateOf(Node node, Context context) {
    const double year = numberOf(node, 0, context), month = numberOf(node, 1, context),
                 day = numberOf(node, 2, context);
    const auto isWithin = [](double number, double most) { return number >= 1 && number <= most; };
    if (!isWithin(year, 32000) || !isWithin(month, 12) || !isWithin(day, 31)) return nullDateTime;
    return makeDate(static_cast<int>(year), static_cast<int>(month), static_cast<int>(day)).value_or(nullDateTime);
}

VX_DATETIME makeDatetimeOf(Node node, Context context) {
    const VX_DATETIME date = dateTimeOf(node, 0, context);
    if (!hasDate(date)) return nullDateTime;
    if (!node.operand(1)) return joinDateTime(date, *makeTime(0, 0, 0));
    const VX_DATETIME time = dateTimeOf(node, 1, context);
    return hasTime(time) ? joinDateTime(date, time) : nullDateTime;
}

VX_DATETIME argument(Node node, Context context) {
    const std::vector<Value>* values = argumentValues(node, context);
    return values && !values->empty() ? dateTimeIn(values->front()) : nullDateTime;
}

constexpr RuleRow<Rule> rows[] = {
    {ExprKind::dateColumn, [](Node node, Context context) { return columnDateTime(node, context); }},
    {ExprKind::timeColumn, [](Node node, Context context) { return columnDateTime(node, context); }},
    {ExprKind::datetimeColumn, [](Node node, Context context) { return columnDateTime(node, context); }},
    {ExprKind::dateLiteral, [](Node node, Context) { return dateOf(node.datetime); }},
    {ExprKind::timeLiteral, [](Node node, Context) { return timeOf(node.datetime); }},
    {ExprKind::datetimeLiteral, [](Node node, Context) { return node.datetime; }},
    {ExprKind::dateField, [](Node node, Context context) { return dateTimeIn(fieldValue(node, context)); }},
    {ExprKind::timeField, [](Node node, Context context) { return dateTimeIn(fieldValue(node, context)); }},
    {ExprKind::dateArgument, argument},
    {ExprKind::timeArgument, argument},
    {ExprKind::callDate, [](Node node, Context context) { return dateTimeIn(vxCallGlobalFunction(node, context)); }},
    {ExprKind::callTime,
     [](Node node, Context context) { return timeOf(dateTimeIn(vxCallGlobalFunction(node, context))); }},
    {ExprKind::caseDate, [](Node node, Context c) { return vxEvalDateTime(chosenCase(node, c), c); }},
    {ExprKind::caseTime, [](Node node, Context c) { return timeOf(vxEvalDateTime(chosenCase(node, c), c)); }},
    {ExprKind::ifDate, [](Node node, Context c) { return vxEvalDateTime(chosenBranch(node, c), c); }},
    {ExprKind::ifTime, [](Node node, Context c) { return vxEvalDateTime(chosenBranch(node, c), c); }},

    {ExprKind::today, today},
    {ExprKind::now, [](Node node, Context context) { return timeOf(today(node, context)); }},
    {ExprKind::relativeDate, relativeDate},
    {ExprKind::relativeTime, relativeTime},
    {ExprKind::textToDate, parsed<DateTimeMode::date>},
    {ExprKind::textToDatetime, parsed<DateTimeMode::datetime>},
    {ExprKind::textToTime, parsed<DateTimeMode::time>},
    {ExprKind::datePart, [](Node node, Context context) { return dateOf(dateTimeOf(node, 0, context)); }},
    {ExprKind::timePart, [](Node node, Context context) { return timeOf(dateTimeOf(node, 0, context)); }},
    {ExprKind::makeDate, makeDateOf},
    {ExprKind::makeDatetime, makeDatetimeOf},
};
constexpr auto rules = rulesByKind<rows, ResultType::date, ResultType::time>();

}  // namespace

VX_DATETIME vxEvalDateTime(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context) {
    if (!node) return nullDateTime;
    if (const Rule rule = rules[static_cast<std::size_t>(node->kind)]) return rule(*node, context);
    return isAggregate(node->kind) ? dateTimeIn(aggregateValue(*node, context)) : nullDateTime;
}

VX_DATETIME vxEvalDateTime(const Attr& value, VX_EVAL_CONTEXT& context) {
    if (!value) return nullDateTime;
    const ExpressionScope scope(context, value);
    return scope.canEnter() ? vxEvalDateTime(value->tree.get(), context) : nullDateTime;
}
