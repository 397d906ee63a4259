// Evaluates expressions that return a number.
#include "engine/expr/node.h"
#include "engine/expr/operands.h"
#include "engine/expr/symbols.h"
#include "platform/settings/settings.h"
#include "platform/text/encoding.h"
#include "platform/values/amounts.h"
#include "platform/values/date_time.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

namespace {

using Node = const VX_EXPR_NODE&;
using Context = VX_EVAL_CONTEXT&;
using Rule = double (*)(Node, Context);

template <auto function>  // a function of one number; null if the number is null
double one(Node node, Context context) {
    const double x = numberOf(node, 0, context);
    // Null is an ordinary double that equals itself, so it must be caught here. A function such as
    // the negation in the table would otherwise calculate with it as if it were a real number.
    return x == nullNumber ? nullNumber : function(x);
}

template <auto function>  // a function of two numbers; both are evaluated, even if the first one is null
double two(Node node, Context context) {
    const double x = numberOf(node, 0, context);
    const double y = numberOf(node, 1, context);
    // The functions passed in can rely on getting two numbers that are not null. They only deal
    // with cases of their own, such as the zero in `divided`.
    return x == nullNumber || y == nullNumber ? nullNumber : function(x, y);
}

// Null depends on given() and not on the length. A text that is given but empty still reaches the
// function, so `firstUnit` and `firstByte` have to handle it.
template <auto function>
double ofText(Node node, Context context) {
    const Text text = textOf(node, 0, context);
    return text.given() ? function(text) : nullNumber;
}

template <auto function>  // a function that reads a number in a text
double ofNumberText(Node node, Context context) {
    const Text text = textOf(node, 0, context);
    return text.given() ? function(text, numberFormOf(node, context)) : nullNumber;
}

template <auto function>  // a function of a date; null if the value has no date part
double ofDate(Node node, Context context) {
    const VX_DATETIME date = dateTimeOf(node, 0, context);
    return hasDate(date) ? function(date) : nullNumber;
}

// The counterpart of `ofDate` for the time part: null if the value has none.
template <auto function>
double ofTime(Node node, Context context) {
    const VX_DATETIME time = dateTimeOf(node, 0, context);
    return hasTime(time) ? function(time) : nullNumber;
}

// Arithmetic

double sumOf(Node node, Context context) {
    double sum = numberOf(node, 0, context);
    for (std::size_t i = 1; i < node.operands.size(); ++i) {
        const double x = numberOf(node, i, context);
        // Null sticks: once one operand is null, the sum stays null, whatever follows. The
        // remaining operands are evaluated all the same.
        sum = sum == nullNumber || x == nullNumber ? nullNumber : sumOfAmounts(sum, x);
    }
    return sum;
}

// A zero divisor gives null instead of the infinity or NaN of a floating-point division. This also
// holds for 0 / 0.
double divided(double x, double y) { return y == 0 ? nullNumber : x / y; }

// Raises `x` to the power of `y`. If `y` is between 0 and 1, a negative `x` only has a result if `y` stands for an odd
// root, such as 1/3.
double raised(double x, double y) {
    if (x >= 0 || y <= 0 || y >= 1) return std::pow(x, y);
    // For y = 1/3 this is 3, and for y = 2/3 it is 1.5, which the next line rejects because it is
    // not whole.
    const double root = 1 / y;
    const bool isOdd = std::floor(root) == root && std::fmod(root, 2) != 0;
    // std::pow has no real result for a negative base and a fractional exponent, so the root is
    // taken of the positive number and the sign is put back. For x = -8 and y = 1/3 that is -(8 to
    // the power of 1/3) = -2. For y = 1/2 the root is 2, which is even, so the result is null.
    return isOdd ? -std::pow(-x, y) : nullNumber;
}

// Mathematics

double factorial(double x) {
    // 170! is the largest factorial that fits in a double, so 171 and above give null instead of
    // infinity. Fractions and numbers below 1 give null too.
    if (std::floor(x) != x || x < 1 || x >= 171) return nullNumber;
    double product = 1;
    // Starts at 2, so x = 1 skips the loop and keeps the product 1. For x = 4 the product becomes
    // 2, 6 and then 24.
    for (double factor = 2; factor <= x; ++factor) product *= factor;
    return product;
}

double randomUpTo(double x) {
    if (x <= 0) return nullNumber;
    // Each thread has its own generator, seeded once on first use. Later calls continue its
    // sequence, and threads need no lock.
    thread_local std::minstd_rand generator{std::random_device{}()};
    const double next = std::uniform_int_distribution<int>(0, 32767)(generator);
    // The quotient is always below 1, so rounding up never goes beyond the next whole number from
    // x. For x = 6, a `next` of 16384 gives 3 and 32767 gives 6. There are only 32768 possible
    // values of `next`, and so no more different results than that for any x.
    return std::ceil(next / 32768 * x);
}

double rgb(Node node, Context context) {
    const double red = numberOf(node, 0, context), green = numberOf(node, 1, context),
                 blue = numberOf(node, 2, context);
    if (red == nullNumber || green == nullNumber || blue == nullNumber) return nullNumber;
    // Red is in the lowest byte and blue in the highest of the three. The mask keeps each part
    // between 0 and 255, so one colour cannot spill into the next. Red 255, green 128 and blue 0
    // give 128 * 256 + 255 = 33023.
    return (lowInt32(blue) & 255) * 65536 + (lowInt32(green) & 255) * 256 + (lowInt32(red) & 255);
}

// Lengths and positions in texts. The functions whose names end in A work with bytes in the code page of the engine.

double positionIn(auto text, auto sought, std::size_t from) {
    // `from` counts from 0, but the result counts from 1, so that 0 can mean "not found".
    // Searching "banana" for "an" from 2 finds index 3 and returns 4. An empty `sought` must be
    // caught first, because find() would report a match at `from`.
    if (text.empty() || sought.empty() || from >= text.size()) return 0;
    const std::size_t found = text.find(sought, from);
    return found == text.npos ? 0 : static_cast<double>(found + 1);
}

// Returns the index at which a search begins. It counts from 0 and is at most 32766.
std::size_t searchStart(Node node, Context context, bool& isNull) {
    if (!node.operand(2)) return 0;
    const double start = numberOf(node, 2, context);
    // Only ever sets the flag, so a null that the caller found in its texts is kept. The returned
    // index means nothing when the flag is set.
    isNull |= start == nullNumber;
    if (start > 32767) return 32766;
    // The limits are tested before the conversion, so only a number that fits is converted. A
    // start of 5 gives index 4, and 1 or less begins at index 0.
    return start > 1 ? static_cast<std::size_t>(start) - 1 : 0;
}

double pos(Node node, Context context) {
    const Text text = textOf(node, 0, context), sought = textOf(node, 1, context);
    bool isNull = !text.given() || !sought.given();
    // This must come before the test of `isNull`, because a null start position also makes the
    // result null.
    const std::size_t start = searchStart(node, context, isNull);
    return isNull ? nullNumber : positionIn(text.view(), sought.view(), start);
}

double posA(Node node, Context context) {
    const Text text = textOf(node, 0, context), sought = textOf(node, 1, context);
    bool isNull = !text.given() || !sought.given();
    const std::size_t start = searchStart(node, context, isNull);
    if (isNull) return nullNumber;
    const EncodedText bytes = encodeText(text), soughtBytes = encodeText(sought);
    // -1 tells a text that could not be encoded completely from 0, which means "not found", and
    // from null.
    if (!bytes.complete || !soughtBytes.complete) return -1;
    // The positions are bytes here, both in `start` and in the result. They differ from those of
    // `pos` as soon as a character before them takes more than one byte.
    return positionIn(std::string_view(bytes.bytes), std::string_view(soughtBytes.bytes), start);
}

double lastPos(Node node, Context context) {
    const Text text = textOf(node, 0, context), sought = textOf(node, 1, context);
    std::size_t limit = text.size();
    if (node.operand(2)) {
        const double given = numberOf(node, 2, context);
        if (given == nullNumber) return nullNumber;
        // The third operand says how many units from the beginning are searched. It is limited to
        // 0 to 32767 before the conversion to an unsigned type, and then to the length of the
        // text.
        limit = std::min(limit, static_cast<std::size_t>(std::clamp(nearestInt32(given), 0, 32767)));
    }
    if (!text.given() || !sought.given()) return nullNumber;
    // Without this line, rfind() would find an empty text at the end of the searched part and
    // return a position.
    if (sought.empty()) return 0;
    // A match must lie completely within the first `limit` units. In "banana", the last "an" is at
    // position 4, but with a limit of 4 only "bana" is searched and the result is 2.
    const std::size_t found = text.view().substr(0, limit).rfind(sought.view());
    return found == std::u16string_view::npos ? 0 : static_cast<double>(found + 1);
}

// Returns a UTF-16 unit, so a character outside the basic plane gives the first half of its
// surrogate pair. `unitCount` counts such a character as two.
double firstUnit(const Text& text) { return text.empty() ? 0 : text.view()[0]; }
double unitCount(const Text& text) { return static_cast<double>(text.size()); }
double firstByte(const Text& text) {
    // Encodes the first unit only, so characters later in the text that cannot be encoded do not
    // matter.
    const EncodedText first = encodeText(text.view().substr(0, 1));
    if (!first.complete) return -1;
    // The cast keeps bytes from 128 upwards positive where char is signed: the byte 0xE9 gives 233
    // and not -23.
    return first.bytes.empty() ? 0 : static_cast<unsigned char>(first.bytes[0]);
}
double byteCount(const Text& text) {
    const EncodedText encoded = encodeText(text);
    return encoded.complete ? static_cast<double>(encoded.bytes.size()) : -1;
}

// Conversions of texts

double toNumber(const Text& text, NumberForm form) { return leadingNumber(text, form); }
// A text that cannot be parsed gives 0 here. Only a text that is not given becomes null, and
// `ofNumberText` has already handled that.
double toReal(const Text& text, NumberForm form) { return parseNumber(text, form).value_or(0); }

double wholeIn(const Text& text, NumberForm form, double least, double most) {
    const std::optional<double> number = parseNumber(text, form);
    if (!number) return 0;
    // This looks at how the number is written and not at its value, so a decimal point or an
    // exponent gives null even if the value is whole. It comes before the range test, so a number
    // with a fraction is null and not 0, however large it is.
    if (asciiNumber(text, form).find_first_of(".e") != std::string::npos) return nullNumber;
    // Both limits are still valid: `toInteger` keeps 32767 but turns 32768 into 0.
    return *number > most || *number < least ? 0 : *number;
}
double toLong(const Text& text, NumberForm form) { return wholeIn(text, form, -2147483648.0, 2147483647.0); }
double toInteger(const Text& text, NumberForm form) { return wholeIn(text, form, -32768, 32767); }

// Dates

double daysAfter(Node node, Context context) {
    const VX_DATETIME from = dateTimeOf(node, 0, context), to = dateTimeOf(node, 1, context);
    // The order of the arguments matters, as the difference is counted from the first operand to
    // the second.
    return hasDate(from) && hasDate(to) ? static_cast<double>(daysBetween(from, to)) : nullNumber;
}

double secondsAfter(Node node, Context context) {
    const VX_DATETIME from = dateTimeOf(node, 0, context), to = dateTimeOf(node, 1, context);
    return hasTime(from) && hasTime(to) ? static_cast<double>(secondsBetween(from, to)) : nullNumber;
}

// Rows and settings

double currentRow(Node, Context context) {
    const int row = exprState(context.instance).edit->currentRow(context.instance);
    // The row comes from the instance and not from context.row, so unlike `rowNumber` the result
    // does not depend on the row being evaluated. A negative row means that there is none.
    return row < 0 ? nullNumber : row + 1;
}

double profileInt(Node node, Context context) {
    const Text file = textOf(node, 0, context), section = textOf(node, 1, context), key = textOf(node, 2, context);
    const double otherwise = numberOf(node, 3, context);
    // A null default makes the result null before the settings are read, even if the key exists
    // there.
    if (!file.given() || !section.given() || !key.given() || otherwise == nullNumber) return nullNumber;
    return profileNumber(file, section, key, lowInt32(otherwise));
}

// Each column for a value in a crosstab belongs to one key on each level, for example to a year and a month. Returns
// the numbers that one row contains in the columns for one value: in all of them, or only in those that belong to a
// certain key. Leaves out nulls. Only the crosstab itself knows to which value and keys a column belongs, so it is
// asked even if another report shows its rows.
std::vector<double> crosstabCells(Node node, Context context) {
    std::vector<double> cells;
    const RowId row = rowAt(context, node.rowOffset);
    // An empty result can mean a missing row or a row without numbers. `crosstab` therefore tests
    // the row itself before it calls this function.
    if (!row) return cells;
    const bool ofKey = formOf(node.kind) == ExprForm::crosstabOfKey;
    const std::vector<VX_INSTANCE*>& shownBy = context.rows->set->shownBy;
    VX_INSTANCE& owner = shownBy.empty() ? context.instance : *shownBy.front();
    ExprCrosstabDelegate& crosstab = *exprState(owner).crosstab;
    for (int column = 1; column <= context.rows->set->columnCount(); ++column) {
        const bool isTested = ofKey ? crosstab.matchesKey(owner, column, node.column, node.keyLevel, node.text)
                                    : crosstab.isValue(owner, column, node.column);
        if (!isTested) continue;
        const double cell = context.rows->set->number(row, column);
        // Nulls are left out here, so they neither count nor lower an average. Cells of 10, null
        // and 20 give the count 2 and the average 15.
        if (cell != nullNumber) cells.push_back(cell);
    }
    return cells;
}

double crosstab(Node node, Context context) {
    if (!rowAt(context, node.rowOffset)) return nullNumber;
    const std::vector<double> cells = crosstabCells(node, context);
    AmountTotal total;
    for (const double cell : cells) total.add(cell);
    const double sum = total.value();
    // Sum and count come first because they also have a result for a row without any numbers. The
    // other kinds do not.
    switch (node.kind) {
        case ExprKind::crosstabSum:
        case ExprKind::crosstabSumOfKey:
            return sum;
        case ExprKind::crosstabCount:
        case ExprKind::crosstabCountOfKey:
            return static_cast<double>(cells.size());
        default:
            break;
    }
    // Protects what follows: the average would divide by zero, and the minimum and maximum would
    // read through the end iterator of an empty vector.
    if (cells.empty()) return nullNumber;
    switch (node.kind) {
        case ExprKind::crosstabAvg:
        case ExprKind::crosstabAvgOfKey:
            return sum / static_cast<double>(cells.size());
        case ExprKind::crosstabMin:
        case ExprKind::crosstabMinOfKey:
            return *std::ranges::min_element(cells);
        // Stands for the two kinds of maximum. Any further kind that the table sends to this
        // function would also end up here unless it gets a case of its own.
        default:
            return *std::ranges::max_element(cells);
    }
}

// Returns the value of a computed field as a number. If the value is a text, such as the file name of a picture, the
// number at the beginning of the text is used.
double numberField(Node node, Context context) {
    const Value value = fieldValue(node, context);
    // A truth value becomes 1 or 0.
    if (const bool* yes = std::get_if<bool>(&value)) return *yes;
    const Text* text = std::get_if<Text>(&value);
    return text ? leadingNumber(*text, NumberForm::regional) : numberIn(value);
}

// Returns the number of a row, from 1. In a sort key, every row has the number 1.
double rowNumber(Node node, Context context) {
    // Rows are stored from 0. With context.row = 4 and an offset of -1, the result is 4 - 1 + 1 =
    // 4.
    return (context.rowAlone ? 0.0 : double(context.row)) + node.rowOffset + 1;
}

double numberArgument(Node node, Context context) {
    const std::vector<Value>* values = argumentValues(node, context);
    // An argument can hold several values, but only the first one counts as its number.
    return values && !values->empty() ? numberIn(values->front()) : nullNumber;
}

// Links each kind of node to the function that evaluates it. The math functions of the standard
// library are wrapped in lambdas because they are overloaded and cannot be template arguments by
// name alone. The rules for case and if call vxEvalNumber again, for the chosen branch only. Dates
// store the year from 1900 and the month from 0, so a stored 124 and 0 become 2024 and 1.
constexpr RuleRow<Rule> rows[] = {
    {ExprKind::numberColumn, [](Node node, Context context) { return columnNumber(node, context); }},
    {ExprKind::numberLiteral, [](Node node, Context) { return node.number; }},
    {ExprKind::numberField, numberField},
    {ExprKind::numberArgument, numberArgument},
    {ExprKind::callNumber, [](Node node, Context context) { return numberIn(vxCallGlobalFunction(node, context)); }},
    {ExprKind::caseNumber, [](Node node, Context c) { return vxEvalNumber(chosenCase(node, c), c); }},
    {ExprKind::ifNumber, [](Node node, Context c) { return vxEvalNumber(chosenBranch(node, c), c); }},

    {ExprKind::negative, one<[](double x) { return -x; }>},
    {ExprKind::multiply, two<[](double x, double y) { return x * y; }>},
    {ExprKind::add, sumOf},
    {ExprKind::subtract, two<[](double x, double y) { return sumOfAmounts(x, -y); }>},
    {ExprKind::divide, two<divided>},
    {ExprKind::power, two<raised>},

    {ExprKind::abs, one<[](double x) { return std::fabs(x); }>},
    {ExprKind::ceiling, one<ceilingOfAmount>},
    {ExprKind::floor, one<floorOfAmount>},
    {ExprKind::sign, one<[](double x) { return double((x > 0) - (x < 0)); }>},
    {ExprKind::sqrt, one<[](double x) { return x < 0 ? nullNumber : std::sqrt(x); }>},
    {ExprKind::exp, one<[](double x) { return std::exp(x); }>},
    {ExprKind::log, one<[](double x) { return std::log(x); }>},
    {ExprKind::logTen, one<[](double x) { return std::log10(x); }>},
    {ExprKind::cos, one<[](double x) { return std::cos(x); }>},
    {ExprKind::sin, one<[](double x) { return std::sin(x); }>},
    {ExprKind::tan, one<[](double x) { return std::tan(x); }>},
    {ExprKind::atan, one<[](double x) { return std::atan(x); }>},
    {ExprKind::asin, one<[](double x) { return std::asin(x); }>},
    {ExprKind::acos, one<[](double x) { return std::acos(x); }>},
    {ExprKind::pi, one<[](double x) { return x * std::numbers::pi; }>},
    {ExprKind::mod, two<remainderOfDivision>},
    {ExprKind::fact, one<factorial>},
    {ExprKind::rand, one<randomUpTo>},
    {ExprKind::round, two<roundedAmount>},
    {ExprKind::truncate, two<truncatedAmount>},
    {ExprKind::rgb, rgb},

    {ExprKind::asc, ofText<firstUnit>},
    {ExprKind::ascA, ofText<firstByte>},
    {ExprKind::len, ofText<unitCount>},
    {ExprKind::lenA, ofText<byteCount>},
    {ExprKind::pos, pos},
    {ExprKind::posA, posA},
    {ExprKind::lastPos, lastPos},
    {ExprKind::toNumber, ofNumberText<toNumber>},
    {ExprKind::toReal, ofNumberText<toReal>},
    {ExprKind::toLong, ofNumberText<toLong>},
    {ExprKind::toInteger, ofNumberText<toInteger>},

    {ExprKind::year, ofDate<[](const VX_DATETIME& date) { return date.year + 1900.0; }>},
    {ExprKind::month, ofDate<[](const VX_DATETIME& date) { return date.month + 1.0; }>},
    {ExprKind::day, ofDate<[](const VX_DATETIME& date) { return double(date.day); }>},
    {ExprKind::dayNumber, ofDate<[](const VX_DATETIME& date) { return weekday(date) + 1.0; }>},
    {ExprKind::hour, ofTime<[](const VX_DATETIME& time) { return double(time.hour); }>},
    {ExprKind::minute, ofTime<[](const VX_DATETIME& time) { return double(time.minute); }>},
    {ExprKind::second, ofTime<[](const VX_DATETIME& time) { return double(time.second); }>},
    {ExprKind::daysAfter, daysAfter},
    {ExprKind::secondsAfter, secondsAfter},

    {ExprKind::getRow, rowNumber},
    {ExprKind::currentRow, currentRow},
    {ExprKind::rowCount, [](Node, Context context) { return double(primaryRowCount(context)); }},
    {ExprKind::profileInt, profileInt},
    {ExprKind::page, [](Node, Context context) { return vxPageNumber(context, false); }},
    {ExprKind::pageAbs, [](Node, Context context) { return vxPageNumber(context, true); }},
    {ExprKind::pageCount, [](Node, Context context) { return vxPageCount(context); }},
    {ExprKind::pageAcross, [](Node, Context context) { return vxPageAcross(context); }},
    {ExprKind::pageCountAcross, [](Node, Context context) { return vxPageCountAcross(context); }},
    {ExprKind::rowHeight, [](Node, Context context) { return evalRowHeight(context); }},

    {ExprKind::crosstabSum, crosstab},
    {ExprKind::crosstabSumOfKey, crosstab},
    {ExprKind::crosstabAvg, crosstab},
    {ExprKind::crosstabAvgOfKey, crosstab},
    {ExprKind::crosstabCount, crosstab},
    {ExprKind::crosstabCountOfKey, crosstab},
    {ExprKind::crosstabMin, crosstab},
    {ExprKind::crosstabMinOfKey, crosstab},
    {ExprKind::crosstabMax, crosstab},
    {ExprKind::crosstabMaxOfKey, crosstab},
};
// Built at compile time and indexed by the numeric value of the kind. A kind without a number rule
// has a null entry, which vxEvalNumber tests for.
constexpr auto rules = rulesByKind<rows, ResultType::number>();

}  // namespace

double vxEvalNumber(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context) {
    if (!node) return nullNumber;
    if (const Rule rule = rules[static_cast<std::size_t>(node->kind)]) return rule(*node, context);
    // Aggregates have no row in the table and are recognized here. Any other kind without a rule
    // gives null.
    return isAggregate(node->kind) ? numberIn(aggregateValue(*node, context)) : nullNumber;
}

double vxEvalNumber(const Attr& value, VX_EVAL_CONTEXT& context) {
    if (!value) return nullNumber;
    // Must live until the evaluation is over, so it is a named local and not a temporary. If it
    // cannot be entered, the result is null and the literal is not used either.
    const ExpressionScope scope(context, value);
    if (!scope.canEnter()) return nullNumber;
    // An attribute whose root is a text is evaluated as text, and the number at its beginning
    // counts. This path returns directly and does not reach the fallback at the end.
    if (value->root == Root::text) {
        const Text text = vxEvalString(value, context);
        return text.given() ? leadingNumber(text, NumberForm::regional) : nullNumber;
    }
    const double result = vxEvalNumber(value->tree.get(), context);
    // The literal stands in if there is no tree, since a null node evaluates to null, and also if
    // the expression itself gives null.
    return result == nullNumber ? numberIn(value->literal) : result;
}
