/*
 * Holds the table of the functions that an expression can call, and answers questions about it.
 * The table is constant and sorted by name in capitals, so a name is found by binary search after
 * its ASCII letters are made capitals. A second table, derived from the first at compile time,
 * tells by kind of node what a function reads besides its arguments. The examples for people come
 * from the same rows, with the range of the aggregates filled in. Nothing here changes at run
 * time, so pointers and spans to the rows stay valid.
 */
#include "engine/expr/functions.h"

#include <algorithm>
#include <string>

namespace {

using K = ExprKind;
using F = CallForm;
using A = Argument;
using R = Reads;

// A row with several kinds lists them in the order number, text, date, time; IF adds one for
// pictures, and ISNULL uses the kind for dates twice. The number after the arguments is how many
// are required: MID describes three but needs two. Rows without an example, such as CUMSUM, can be
// found by name but are not offered as examples. Refused rows must still name a kind and use
// `sum`, so they must not set a Reads, which would then apply to SUM as well. The same holds for
// `divide` in the percent rows.
constexpr ExprFunction functions[] = {
    {u"ABS", u"abs( x )", K::abs, F::plain, {A::number}, 1},
    {u"ACOS", u"acos( x )", K::acos, F::plain, {A::number}, 1},
    {u"ASC", u"asc( s )", K::asc, F::plain, {A::text}, 1},
    {u"ASCA", u"ascA( s )", K::ascA, F::plain, {A::text}, 1},
    {u"ASIN", u"asin( s )", K::asin, F::plain, {A::number}, 1},
    {u"ATAN", u"atan( s )", K::atan, F::plain, {A::number}, 1},
    {u"AVG", u"avg( #x for %s )", K::average, F::aggregate, {A::number}, 1},
    {u"BITMAP", u"bitmap ( s )", K::bitmap, F::plain, {A::text}, 1},
    {u"CASE",
     u"case( x when a then b when c then d... else e)",
     {K::caseNumber, K::caseText, K::caseDate, K::caseTime},
     F::choice},
    {u"CEILING", u"ceiling( x )", K::ceiling, F::plain, {A::number}, 1},
    {u"CHAR", u"char( x )", K::character, F::plain, {A::number}, 1},
    {u"CHARA", u"charA( x )", K::characterA, F::plain, {A::number}, 1},
    {u"COS", u"cos( x )", K::cos, F::plain, {A::number}, 1},
    {u"COUNT",
     u"count( #x for %s )",
     {K::countNumbers, K::countTexts, K::countDates, K::countTimes},
     F::aggregate,
     {A::any},
     1},
    {u"CROSSTABAVG", u"crosstabavg( 1 )", K::crosstabAvg, F::crosstab},
    {u"CROSSTABCOUNT", u"crosstabcount( 1 )", K::crosstabCount, F::crosstab},
    {u"CROSSTABMAX", u"crosstabmax( 1 )", K::crosstabMax, F::crosstab},
    {u"CROSSTABMIN", u"crosstabmin( 1 )", K::crosstabMin, F::crosstab},
    {u"CROSSTABSUM", u"crosstabsum( 1 )", K::crosstabSum, F::crosstab},
    {u"CUMAVG", {}, K::sum, F::refused},
    {u"CUMCOUNT", {}, K::sum, F::refused},
    {u"CUMMAX", {}, K::sum, F::refused},
    {u"CUMMIN", {}, K::sum, F::refused},
    {u"CUMPCT", {}, K::divide, F::cumulativePercent, {A::number}, 1},
    {u"CUMSUM", {}, K::cumulativeSum, F::aggregate, {A::number}, 1},
    {u"CUMULATIVEAVG", {}, K::sum, F::refused},
    {u"CUMULATIVECOUNT", {}, K::sum, F::refused},
    {u"CUMULATIVEMAX", {}, K::sum, F::refused},
    {u"CUMULATIVEMIN", {}, K::sum, F::refused},
    {u"CUMULATIVEPERCENT", u"cumulativePercent( #x for %s )", K::divide, F::cumulativePercent, {A::number}, 1},
    {u"CUMULATIVESUM", u"cumulativeSum( #x for %s )", K::cumulativeSum, F::aggregate, {A::number}, 1},
    {u"CURRENTROW", u"currentRow()", K::currentRow, F::plain, {}, 0, R::currentRow},
    {u"DATE", u"date( s )", K::textToDate, F::date},
    {u"DATETIME", u"datetime( s )", K::textToDatetime, F::datetime},
    {u"DAY", u"day( d )", K::day, F::plain, {A::date}, 1},
    {u"DAYNAME", u"dayname( d )", K::dayName, F::plain, {A::date}, 1},
    {u"DAYNUMBER", u"daynumber( d )", K::dayNumber, F::plain, {A::date}, 1},
    {u"DAYSAFTER", u"daysafter( d, d )", K::daysAfter, F::plain, {A::date, A::date}, 2},
    {u"DESCRIBE", u"describe( s )", K::describe, F::plain, {A::text}, 1, R::rowsShown},
    {u"EXP", u"exp( x )", K::exp, F::plain, {A::number}, 1},
    {u"FACT", u"fact( x )", K::fact, F::plain, {A::number}, 1},
    {u"FILL", u"fill( s, x )", K::fill, F::plain, {A::text, A::number}, 2},
    {u"FILLA", u"fillA( s, x )", K::fillA, F::plain, {A::text, A::number}, 2},
    {u"FIRST",
     u"first( #x for %s )",
     {K::firstNumber, K::firstText, K::firstDate, K::firstTime},
     F::aggregate,
     {A::any},
     1},
    {u"GETROW", u"getrow()", K::getRow, F::plain, {}, 0, R::rowsShown},
    {u"GETTEXT", u"gettext()", K::getText, F::plain, {}, 0, R::moment},
    {u"HOUR", u"hour( t )", K::hour, F::plain, {A::timeOrDate}, 1},
    {u"IF",
     u"if( b, t, f )",
     {K::ifNumber, K::ifText, K::ifDate, K::ifTime, K::ifPicture},
     F::conditional,
     {A::boolean, A::any, A::any},
     3},
    {u"INT", u"int( x )", K::floor, F::plain, {A::number}, 1},
    {u"INTEGER", u"integer( s )", K::toInteger, F::plain, {A::text}, 1},
    {u"ISDATE", u"isDate( s )", K::isDate, F::plain, {A::text}, 1},
    {u"ISNULL", u"isNull( x )", {K::isNullNumber, K::isNullText, K::isNullDate, K::isNullDate}, F::plain, {A::any}, 1},
    {u"ISNUMBER", u"isNumber( s )", K::isNumber, F::plain, {A::text}, 1},
    {u"ISROWMODIFIED", u"isRowModified()", K::isRowModified, F::plain, {A::number}, 0, R::changes},
    {u"ISROWNEW", u"isRowNew()", K::isRowNew, F::plain, {A::number}, 0, R::layout},
    {u"ISSELECTED", u"isSelected()", K::isSelected, F::plain, {A::number}, 0, R::selection},
    {u"ISTIME", u"isTime( s )", K::isTime, F::plain, {A::text}, 1},
    {u"LARGE",
     u"large( #x, #x, n for %s )",
     {K::largeNumber, K::largeText, K::largeDate, K::largeTime},
     F::ordered,
     {A::any, A::any, A::number},
     3},
    {u"LAST", u"last( #x for %s )", {K::lastNumber, K::lastText, K::lastDate, K::lastTime}, F::aggregate, {A::any}, 1},
    {u"LASTPOS", u"lastpos( s, s, x )", K::lastPos, F::plain, {A::text, A::text, A::number}, 2},
    {u"LEFT", u"left( s, n )", K::left, F::plain, {A::text, A::number}, 2},
    {u"LEFTA", u"leftA( s, n )", K::leftA, F::plain, {A::text, A::number}, 2},
    {u"LEFTTRIM", u"leftTrim( s )", K::leftTrim, F::plain, {A::text}, 1},
    {u"LEN", u"len( s )", K::len, F::plain, {A::text}, 1},
    {u"LENA", u"lenA( s )", K::lenA, F::plain, {A::text}, 1},
    {u"LOG", u"log( x )", K::log, F::plain, {A::number}, 1},
    {u"LOGTEN", u"logten( x )", K::logTen, F::plain, {A::number}, 1},
    {u"LONG", u"long( s )", K::toLong, F::plain, {A::text}, 1},
    {u"LOOKUPDISPLAY", u"lookupdisplay( #x )", K::lookupDisplay, F::lookup},
    {u"LOWER", u"lower( s )", K::lower, F::plain, {A::text}, 1},
    {u"MATCH", u"match( s, s )", K::match, F::plain, {A::text, A::text}, 2},
    {u"MAX", u"max( #x for %s )", {K::maxNumber, K::maxText, K::maxDate, K::maxTime}, F::aggregate, {A::any}, 1},
    {u"MEDIAN", u"median( #x for %s )", K::median, F::aggregate, {A::number}, 1},
    {u"MID", u"mid( s, start, len )", K::mid, F::plain, {A::text, A::number, A::number}, 2},
    {u"MIDA", u"midA( s, start, len )", K::midA, F::plain, {A::text, A::number, A::number}, 2},
    {u"MIN", u"min( #x for %s )", {K::minNumber, K::minText, K::minDate, K::minTime}, F::aggregate, {A::any}, 1},
    {u"MINUTE", u"minute( t )", K::minute, F::plain, {A::timeOrDate}, 1},
    {u"MOD", u"mod( x, y )", K::mod, F::plain, {A::number, A::number}, 2},
    {u"MODE", u"mode( #x for %s )", K::mode, F::aggregate, {A::number}, 1},
    {u"MONTH", u"month( d )", K::month, F::plain, {A::date}, 1},
    {u"NOW", u"now()", K::now, F::plain, {}, 0, R::clock},
    {u"NUMBER", u"number( s )", K::toNumber, F::plain, {A::text}, 1},
    {u"PAGE", u"page()", K::page, F::plain, {}, 0, R::rowsShown},
    {u"PAGEABS", u"pageabs()", K::pageAbs, F::plain, {}, 0, R::rowsShown},
    {u"PAGEACROSS", u"pageAcross()", K::pageAcross, F::plain, {}, 0, R::layout},
    {u"PAGECOUNT", u"pageCount()", K::pageCount, F::plain, {}, 0, R::rows},
    {u"PAGECOUNTACROSS", u"pageCountAcross()", K::pageCountAcross, F::plain, {}, 0, R::layout},
    {u"PERCENT", u"percent( #x for %s)", K::divide, F::percent, {A::number}, 1},
    {u"PI", u"pi( x )", K::pi, F::plain, {A::number}, 1},
    {u"POS", u"pos( s, s, x )", K::pos, F::plain, {A::text, A::text, A::number}, 2},
    {u"POSA", u"posA( s, s, x )", K::posA, F::plain, {A::text, A::text, A::number}, 2},
    {u"PREVIOUS", {}, K::sum, F::refused},
    {u"PROFILEINT", u"profileint( s, s, s, x)", K::profileInt, F::plain, {A::text, A::text, A::text, A::number}, 4},
    {u"PROFILESTRING",
     u"profilestring( s, s, s, s)",
     K::profileString,
     F::plain,
     {A::text, A::text, A::text, A::text},
     4},
    {u"RAND", u"rand( x )", K::rand, F::plain, {A::number}, 1, R::moment},
    {u"REAL", u"real( s )", K::toReal, F::plain, {A::text}, 1},
    {u"RELATIVEDATE", u"relativedate( d, x )", K::relativeDate, F::plain, {A::date, A::number}, 2},
    {u"RELATIVETIME", u"relativetime( t, x )", K::relativeTime, F::plain, {A::time, A::number}, 2},
    {u"REPLACE", u"replace( s, x, y, s )", K::replace, F::plain, {A::text, A::number, A::number, A::text}, 4},
    {u"REPLACEA", u"replaceA( s, x, y, s )", K::replaceA, F::plain, {A::text, A::number, A::number, A::text}, 4},
    {u"RGB", u"rgb( r, g, b)", K::rgb, F::plain, {A::number, A::number, A::number}, 3},
    {u"RIGHT", u"right( s, n )", K::right, F::plain, {A::text, A::number}, 2},
    {u"RIGHTA", u"rightA( s, n )", K::rightA, F::plain, {A::text, A::number}, 2},
    {u"RIGHTTRIM", u"rightTrim( s )", K::rightTrim, F::plain, {A::text}, 1},
    {u"ROUND", u"round( x, x )", K::round, F::plain, {A::number, A::number}, 2},
    {u"ROWCOUNT", u"rowcount()", K::rowCount, F::plain, {}, 0, R::rows},
    {u"ROWHEIGHT", u"rowheight()", K::rowHeight, F::plain, {}, 0, R::layout},
    {u"SECOND", u"second( t )", K::second, F::plain, {A::timeOrDate}, 1},
    {u"SECONDSAFTER", u"secondsafter( t, t )", K::secondsAfter, F::plain, {A::time, A::time}, 2},
    {u"SIGN", u"sign( x )", K::sign, F::plain, {A::number}, 1},
    {u"SIN", u"sin( x )", K::sin, F::plain, {A::number}, 1},
    {u"SMALL",
     u"small( #x, #x, n for %s )",
     {K::smallNumber, K::smallText, K::smallDate, K::smallTime},
     F::ordered,
     {A::any, A::any, A::number},
     3},
    {u"SPACE", u"space( x )", K::space, F::plain, {A::number}, 1},
    {u"SQRT", u"sqrt( x )", K::sqrt, F::plain, {A::number}, 1},
    {u"STDEV", u"stdev( #x for %s )", K::stdev, F::aggregate, {A::number}, 1},
    {u"STDEVP", u"stdevp( #x for %s )", K::stdevp, F::aggregate, {A::number}, 1},
    {u"STRING",
     u"string( x, s )",
     {K::numberToText, K::textToText, K::dateToText, K::timeToText},
     F::plain,
     {A::any, A::text},
     1},
    {u"SUM", u"sum( #x for %s )", K::sum, F::aggregate, {A::number}, 1},
    {u"TAN", u"tan( x )", K::tan, F::plain, {A::number}, 1},
    {u"TIME", u"time( s )", K::textToTime, F::time},
    {u"TODAY", u"today()", K::today, F::plain, {}, 0, R::clock},
    {u"TRIM", u"trim( s )", K::trim, F::plain, {A::text}, 1},
    {u"TRUNCATE", u"truncate( x, y )", K::truncate, F::plain, {A::number, A::number}, 2},
    {u"UPPER", u"upper( s )", K::upper, F::plain, {A::text}, 1},
    {u"VAR", u"var( #x for %s )", K::var, F::aggregate, {A::number}, 1},
    {u"VARP", u"varp( #x for %s )", K::varp, F::aggregate, {A::number}, 1},
    {u"WORDCAP", u"wordcap( s )", K::wordCap, F::plain, {A::text}, 1},
    {u"YEAR", u"year( d )", K::year, F::plain, {A::date}, 1},
};

// findExprFunction depends on this order, so a row in the wrong place stops the build instead of
// making names impossible to find. The order is by code unit, and a name stands before longer ones
// that begin with it: LEFT, LEFTA, LEFTTRIM.
static_assert(std::ranges::is_sorted(functions, {}, &ExprFunction::name), "these stand in the order of their names");

// Gives the size of the buffer in findExprFunction and follows the table by itself. At present it
// is 17, from CUMULATIVEPERCENT.
constexpr std::size_t longestName =
    std::ranges::max(functions, {}, [](const ExprFunction& row) { return row.name.size(); }).name.size();

// Turns the table around, from functions to kinds, so that readsOf needs no search. For example,
// the row of NOW stores `clock` at the index of K::now. Kinds that no row sets, such as those of
// operators and columns, keep the zero value of Reads.
constexpr auto readsByKind = [] {
    std::array<Reads, exprKindCount> reads{};
    // Several rows can share a kind. Those with Reads::arguments are passed over, so they can't
    // overwrite what another row has stored. If two rows gave different other values to one kind,
    // the later row would win, so such rows have to agree.
    for (const ExprFunction& function : functions)
        for (const ExprKind kind : function.kinds.all())
            if (function.reads != Reads::arguments) reads[static_cast<std::size_t>(kind)] = function.reads;
    return reads;
}();

}  // namespace

// The rows come in the order of their names, and the span refers to the table itself, not to a
// copy.
std::span<const ExprFunction> exprFunctions() { return functions; }

// Capitals and small letters are the same here, so "leftTrim" finds LEFTTRIM. Returns null for an
// unknown name. A refused function is found like the others, so the caller must look at its form.
const ExprFunction* findExprFunction(std::u16string_view name) {
    char16_t upper[longestName];
    // This has to come before the copy, because `upper` has room only for the longest name. A
    // longer name can't be in the table anyway.
    if (name.size() > longestName) return nullptr;
    // Changes only a to z, whose capitals are 32 lower: 97 becomes 65. Other characters stay as
    // they are and match nothing, since the names are plain ASCII capitals. The result doesn't
    // depend on a locale.
    std::transform(name.begin(), name.end(), upper, [](char16_t c) { return c >= u'a' && c <= u'z' ? c - 32 : c; });
    const std::u16string_view wanted(upper, name.size());
    const auto found = std::ranges::lower_bound(functions, wanted, {}, &ExprFunction::name);
    // The search returns the first name that isn't less than the wanted one, which needn't be
    // equal: "ABX" leads to ACOS. A name after the last row leads to the end, which must be ruled
    // out before `found` is read. An empty name leads to ABS and gives null.
    return found != std::end(functions) && found->name == wanted ? found : nullptr;
}

// The kind is used as an index without a check, so it must be a real kind below exprKindCount.
Reads readsOf(ExprKind kind) { return readsByKind[static_cast<std::size_t>(kind)]; }

// Returns the examples in the order of the table, so they are sorted by name. The table itself
// stays unchanged, since each example is copied before its range is filled in.
std::vector<Text> functionExamples(std::u16string_view range) {
    std::vector<Text> texts;
    for (const ExprFunction& function : functions) {
        // Leaves out the refused functions, and short names such as CUMPCT, whose long form has an
        // example.
        if (function.example.empty()) continue;
        std::u16string text(function.example);
        // An example has at most one "%s", so one replacement is enough; the 2 is its length. With
        // the range "group 2", "sum( #x for %s )" becomes "sum( #x for group 2 )". Examples of
        // functions without a range stay as they are.
        if (const std::size_t place = text.find(u"%s"); place != text.npos) text.replace(place, 2, range);
        texts.emplace_back(text);
    }
    return texts;
}
