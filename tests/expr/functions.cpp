// A reference of the expression language: what each function returns for usual and for unusual arguments.
//
// The expressions are evaluated for a row with x 5, y null, name 'Ann  ', hired 2007-01-31, start 10:20:30, stamp
// 2007-01-31 23:59:50 and year 3. In a second row, x was changed from 7 to 8. The retrieval arguments are region
// 'North', since 2007-01-31, ids 1 and 2.5, and limit 10. OtherRooms simulates the other parts of the engine that some
// functions need: pages, typed text, items and crosstabs.
#include "engine/expr/functions.h"
#include "engine/data/data.h"
#include "engine/expr/aggregates.h"
#include "engine/rows/rows.h"
#include "platform/settings/settings.h"
#include "platform/values/date_time.h"
#include "tests/expr/report.h"

#include "engine/expr/eval.h"

#include <gtest/gtest.h>

#include <cctype>
#include <set>

namespace {

struct OtherRooms : ExprEditDelegate, ExprPropsDelegate, ExprCrosstabDelegate, ExprLayoutDelegate {
    int currentRow(VX_INSTANCE&) override { return 1; }
    Text textInEdit(VX_INSTANCE&) override { return u"typed"; }
    Text itemText(VX_INSTANCE&, int row, int column) override {
        return fromUtf8("item " + std::to_string(row) + "/" + std::to_string(column));
    }

    Text describe(VX_INSTANCE&, std::u16string_view request) override {
        return request == u"x.type" ? u"column" : u"!";
    }

    // This test has no crosstab. The next two functions act as if the columns x, y and year showed value 1 of a
    // crosstab. Of these columns, only year belongs to the key 2007.
    bool isValue(VX_INSTANCE&, int column, int value) override {
        return value == 1 && (column == 1 || column == 2 || column == 8);
    }
    bool matchesKey(VX_INSTANCE& instance, int column, int value, int level, const Text& key) override {
        return isValue(instance, column, value) && column == 8 && level == 1 && key == u"2007";
    }

    // Each row is on a page of its own.
    PageFacts facts(VX_INSTANCE&) override {
        PageFacts facts;
        facts.pageHeight = 100;
        return facts;
    }
    RowPlace placeOf(VX_INSTANCE&, int row) override { return {.page = row + 1, .ownHeight = 20}; }
};

struct FunctionReport : TestReport {
    OtherRooms rooms;

    FunctionReport() {
        useSettings(u"");
        const VX_DATETIME now = *parseDateTime(u"2026-12-23 10:20:30", DateTimeMode::datetime);
        setClock(&now);
        startRows(instance);
        RowSet* const rows = instance.rows.set.get();
        const RowId first = rows->append(), second = rows->append();
        rows->store(first, 1, 5.0);
        rows->store(first, 3, Text(u"Ann  "));
        rows->store(first, 4, *parseDateTime(u"2007-01-31", DateTimeMode::date));
        rows->store(first, 5, *parseDateTime(u"10:20:30", DateTimeMode::time));
        rows->store(first, 6, *parseDateTime(u"2007-01-31 23:59:50", DateTimeMode::datetime));
        rows->store(first, 8, 3.0);
        rows->store(second, 1, 7.0);
        rows->edit(second, 1, 8.0);
        const VX_DATETIME since = *makeDate(2007, 1, 31);
        rows->arguments = {{Text(u"North")}, {since}, {1.0, 2.5}, {10.0}};
        addField(u"twice", "x * 2");
        addField(u"high", "x > 4");
        instance.rows.view->select(second, true);
        ExprState& state = exprState(instance);
        state.edit = &rooms;
        state.describe = &rooms;
        state.crosstab = &rooms;
        state.pages = &rooms;
    }
    ~FunctionReport() { setClock(nullptr); }

    std::string value(const char* text) {
        const CompiledExpr compiled = compile(text);
        if (!compiled.value) return "[" + toUtf8(compiled.error) + "]";
        vxExprRegisterAggregates(instance, compiled.value);
        VX_EVAL_CONTEXT context(instance, 0);
        const ExpressionScope scope(context, compiled.value);
        const Text shown = vxEvalAsDisplayText(compiled.value->tree.get(), context);
        return shown.given() ? toUtf8(shown) : "null";
    }
};

struct Case {
    const char* text;
    const char* value;
};

constexpr Case values[] = {
    {"x", "5"},
    {"#1", "5"},
    {"x[1]", "8"},  // x of the next row
    {"x[-1]", "null"},
    {"x[1] - x.original[1]", "1"},
    {"name.original", "Ann  "},  // the value has not been changed
    {"hired", "1/31/07"},
    {"stamp", "1/31/07 23:59:50"},
    {"start", "10:20:30"},
    {"twice", "10"},   // a computed field
    {"high", "true"},  // a condition, which counts as a number where one is needed
    {"if(high and not x = 6, 'yes', 'no') + high", "yestrue"},
    {"high + 1", "2"},
    {"if(high = 1, high, 7)", "1"},
    {"case(high when 1 then 'yes')", "yes"},
    {"high in (1) and high between 1 and 2 and -high < 0", "true"},
    {"1 in (0, high) and 1 between high and 2", "true"},
    {"case(1 when high then 'yes') + case(3 when high to 4 then 'yes') + case(2 when is > high then 'yes')",
     "yesyesyes"},
    {"region", "North"},
    {"since", "1/31/07"},
    {"ids", "1 2.5"},  // a list of numbers becomes one text
    {"limit / 4", "2.5"},
};

constexpr Case conditions[] = {
    // Comparisons with null are false, so NOT before a comparison makes it true
    {"y = 1", "false"},
    {"y <> 1", "false"},
    {"y = y", "false"},
    {"y not = 1", "false"},
    {"not y = 1", "true"},
    {"y in (1) or y between 0 and 9", "false"},
    {"name like string(y)", "false"},
    // Comparisons ignore rounding errors of numbers, and spaces at the end of texts
    {"1 = 1.0000000000000004", "true"},
    {"1 <> 1.0000000000000004", "false"},
    {"'abc  ' = 'abc'", "true"},
    {"name = 'Ann'", "true"},
    {"'a' < 'B'", "true"},  // the order of the locale
    {"'a' = 'A'", "false"},
    {"hired = datetime(hired)", "true"},  // beside a date and time, a date means midnight
    {"hired < stamp", "true"},
    {"start < 10:20:30.5", "true"},
    // In lists and ranges, numbers and dates are compared as above, but spaces at the end of a text count
    {"datetime(hired) in (hired) and hired in (datetime(hired))", "true"},
    {"datetime(hired) between 2007-01-01 and hired and not stamp between 2007-01-01 and hired", "true"},
    {"1 in (1.0000000000000004)", "true"},
    {"name in ('Ann')", "false"},
    {"0.1 + 0.2 in (7, 0.3, -2.5) and -2.5 in (7, 0.3, -2.5) and not 0.31 in (7, 0.3, -2.5)", "true"},
    {"y in (7, 0.3, -2.5) or 7 in (8, 9) or 'b' in ('c', 'B', '')", "false"},
    {"'b' in ('c', 'b', 'a') and '' in ('c', '')", "true"},
    {"'B' between 'a' and 'c'", "false"},  // texts are compared by the codes of their characters
    {"'b' between 'a' and 'c'", "true"},
    {"x between 1 and 5", "true"},
    {"start between 10:00:00 and 10:20:30", "true"},
    // LIKE. More cases are in like.cpp
    {"'abc' like 'a%'", "true"},
    {"'abc' like 'a_c'", "true"},
    {"'a%' like 'a!%' escape '!'", "true"},
    {"'a%' like 'a!%' escape string(y)", "false"},
    // AND and OR have the same precedence
    {"x = 5 or x = 6 and x = 7", "false"},
    {"x = 5 or (x = 6 and x = 7)", "true"},
};

constexpr Case operators[] = {
    {"1 + 2 * 3 ^ 2", "19"},
    {"-2 ^ 2", "4"},
    {"2 ^ -1", "0.5"},
    {"(0 - 8) ^ (1 / 3)", "-2"},  // a negative number has only odd roots
    {"(0 - 8) ^ 0.5", "null"},
    {"y + 1", "null"},
    {"-y", "null"},
    {"0 / 1", "0"},
    {"1 / 0", "null"},
    {"'No. ' + 12.5", "No. 12.5"},
    {"'since ' + hired", "since 1/31/07"},
    {"'v' + (1 = 1)", "vtrue"},
    {"'x' + y", "null"},
    {"len(fill('a', 31999) + 'b')", "32000"},
    {"len(fill('a', 32000) + 'b')", "null"},
};

constexpr Case numbers[] = {
    {"abs(-2.5)", "2.5"},
    {"abs(y)", "null"},
    {"ceiling(1.2)", "2"},
    {"ceiling(0.07 * 100)", "7"},
    {"int(4.35 * 100)", "435"},
    {"ceiling(-1.2)", "-1"},
    {"int(1.9)", "1"},
    {"int(-1.5)", "-2"},
    {"sign(-3)", "-1"},
    {"sign(0)", "0"},
    {"sqrt(16)", "4"},
    {"sqrt(-1)", "null"},
    {"exp(0)", "1"},
    {"log(1)", "0"},
    {"logten(1000)", "3"},
    {"round(cos(0), 6)", "1"},
    {"sin(0)", "0"},
    {"tan(0)", "0"},
    {"atan(0)", "0"},
    {"asin(0)", "0"},
    {"acos(1)", "0"},
    {"round(pi(1), 4)", "3.1416"},
    {"mod(20, 6)", "2"},
    {"mod(-20, 6)", "-2"},
    {"fact(4)", "24"},
    {"fact(0)", "null"},
    {"fact(3.5)", "null"},
    {"fact(171)", "null"},
    {"rand(0)", "null"},
    {"rand(1) <= 1", "true"},
    {"round(2.5, 0)", "3"},
    {"round(-2.5, 0)", "-3"},
    {"round(1.005, 2)", "1.01"},
    {"round(1234.5, -2)", "1200"},
    {"truncate(1.99, 0)", "1"},
    {"truncate(-1.99, 1)", "-1.9"},
    {"rgb(255, 0, 0)", "255"},
    {"rgb(0, 0, 255)", "16711680"},
    {"rgb(256, 0, 0)", "0"},
    // Results that are not finite numbers
    {"log(0)", "-Infinity"},
    {"log(-1)", "NaN"},
    {"log(-1) = log(-1)", "false"},
    {"log(-1) > 5 or log(-1) < 5", "false"},
};

// Aggregates are computed from several rows. `for group 1`, `for page` and `distinct` choose the rows.
constexpr Case overRows[] = {
    {"sum(x)", "13"},
    {"sum(x for group 1)", "13"},
    {"sum(y)", "0"},
    {"avg(y)", "null"},
    {"avg(x)", "6.5"},
    {"count(x)", "2"},
    {"count(name)", "1"},
    {"count(x = 5)", "0"},  // conditions are not counted
    {"count(name = 'Ann')", "0"},
    {"first(x)", "5"},
    {"last(x)", "8"},
    {"min(x)", "5"},
    {"max(x)", "8"},
    {"max(hired)", "1/31/07"},
    {"median(x)", "6.5"},
    {"mode(x)", "null"},  // no value occurs twice
    {"var(x)", "4.5"},
    {"varp(x)", "2.25"},
    {"round(stdev(x), 4)", "2.1213"},
    {"stdevp(x)", "1.5"},
    {"large(name, x, 2)", "Ann  "},  // the name of the row with the second largest x
    {"small(x, x, 1)", "5"},
    {"small(x, x, 3)", "null"},
    {"cumsum(x)", "5"},
    {"cumulativesum(x)", "5"},
    {"percent(x) = 5 / 13", "true"},
    {"cumpct(x) = 5 / 13", "true"},
    {"cumulativepercent(x) = 5 / 13", "true"},
    // These names are reserved, but cannot be used
    {"cumavg(x)", "[Invalid argument to function.]"},
    {"cumcount(x)", "[Invalid argument to function.]"},
    {"cummax(x)", "[Invalid argument to function.]"},
    {"cummin(x)", "[Invalid argument to function.]"},
    {"cumulativeavg(x)", "[Invalid argument to function.]"},
    {"cumulativecount(x)", "[Invalid argument to function.]"},
    {"cumulativemax(x)", "[Invalid argument to function.]"},
    {"cumulativemin(x)", "[Invalid argument to function.]"},
    {"previous(x)", "[Invalid argument to function.]"},
    // Functions of crosstabs. The first argument says which value of the crosstab is used. Further arguments select the
    // cells with a certain key
    {"crosstabsum(1)", "8"},
    {"crosstabavg(1)", "4"},
    {"crosstabcount(1)", "2"},
    {"crosstabmin(1)", "3"},
    {"crosstabmax(1)", "5"},
    {"crosstabmax(1, 1, '2007')", "3"},
    {"crosstabsum(2)", "0"},
    {"crosstabavg(2)", "null"},
};

constexpr Case texts[] = {
    {"asc('A')", "65"},
    {"asc('')", "0"},
    {"asca('A')", "65"},
    {"char(65)", "A"},
    {"char(0)", ""},
    {"chara(233)", "é"},
    {"len('abc  ')", "5"},
    {"lena('é')", "1"},
    {"lena('一')", "-1"},
    {"upper('Plum 3')", "PLUM 3"},
    {"lower('PLUM')", "plum"},
    {"wordcap('hELLO wORLD a-b')", "Hello World A-b"},
    {"trim('  a b  ')", "a b"},
    {"lefttrim('  a ')", "a "},
    {"righttrim(' a  ')", " a"},
    {"left('abc', 2)", "ab"},
    {"left('abc', 5)", "abc"},
    {"left('abc', -1)", ""},
    {"lefta('éa', 1)", "é"},
    {"right('abc', 2)", "bc"},
    {"right('abc', -1)", "abc"},
    {"righta('aé', 1)", "é"},
    {"mid('abcdef', 3)", "cdef"},
    {"mid('abcdef', 0, 2)", "ab"},
    {"mid('abc', 10)", ""},
    {"mid('abc', 2, -1)", ""},
    {"mida('abc', 2, 1)", "b"},
    {"replace('abcdef', 2, 3, 'X')", "aXef"},
    {"replace('abc', 10, 1, 'X')", "abcX"},
    {"replace('abc', 1, 0, 'X')", "Xabc"},
    {"replacea('abc', 2, 1, 'é')", "aéc"},
    {"fill('ab', 5)", "ababa"},
    {"fill('', 3)", ""},
    {"fill('ab', 32001)", "null"},
    {"fill('ab', log(-1))", "null"},
    {"filla('ab', 3)", "aba"},
    {"space(3) + '|'", "   |"},
    {"space(0)", " "},
    {"space(-1)", "null"},
    {"len(space(40000))", "40000"},
    {"pos('abcabc', 'c', 4)", "6"},
    {"pos('abc', 'x')", "0"},
    {"pos('abc', 'b', 40000)", "0"},
    {"posa('éab', 'b')", "3"},
    {"lastpos('abcabc', 'bc')", "5"},
    {"lastpos('abcabc', 'bc', 4)", "2"},
    {"lastpos('abc', 'c', 0)", "0"},
    {"lastpos('abc', 'c', log(-1))", "0"},
    {"match('abc', '^a')", "true"},
    {"match('abc', '^b')", "false"},
    {"number('12.5')", "12.5"},
    {"number('abc')", "0"},
    {"real('1e3')", "1000"},
    {"real('x')", "0"},
    {"long('12')", "12"},
    {"long('1.5')", "null"},
    {"long('99999999999')", "0"},
    {"integer('40000')", "0"},
    {"integer('-7')", "-7"},
    {"isnumber('12.5')", "true"},
    {"isnumber('1.2.3')", "false"},
    {"string(1234.5, '#,##0.00')", "1,234.50"},
    {"string(y, '0;-0;zero;none')", "none"},
    {"string(y)", "null"},
    {"string('abc')", "abc"},
    {"string('123', '@-@')", "1-23"},
    {"string(1 = 1)", "null"},
};

constexpr Case moments[] = {
    {"year(hired)", "2007"},
    {"month(hired)", "1"},
    {"day(hired)", "31"},
    {"daynumber(hired)", "4"},  // Sunday is 1
    {"dayname(hired)", "Wednesday"},
    {"daysafter(hired, 2007-02-02)", "2"},
    {"daysafter(hired, 2006-12-31)", "-31"},
    {"relativedate(hired, 1)", "2/1/07"},
    {"hour(start)", "10"},
    {"minute(start)", "20"},
    {"second(start)", "30"},
    {"hour(hired)", "null"},
    {"secondsafter(start, 10:20:35)", "5"},
    {"relativetime(start, 30)", "10:21:00"},
    {"relativetime(23:59:50, 10)", "null"},
    {"relativetime(00:00:05, -6)", "null"},
    {"date('2007-02-28')", "2/28/07"},
    {"date('2007-02-30')", "null"},
    {"date(stamp)", "1/31/07"},
    {"date(2007.9, 1.5, 1)", "1/1/07"},
    {"date(2007, 13, 1)", "null"},
    {"datetime('2007-01-31 10:00:00')", "1/31/07 10:00:00"},
    {"datetime(hired)", "1/31/07 00:00:00"},
    {"datetime(hired, start)", "1/31/07 10:20:30"},
    {"time('23:59:50')", "23:59:50"},
    {"time('x')", "null"},
    {"time(stamp)", "23:59:50"},
    {"today()", "12/23/26 10:20:30"},
    {"now()", "10:20:30"},
    {"today() = 2026-12-23", "false"},  // today() includes the time, and a date is at midnight
    {"date('2026-12-23') < today()", "true"},
    {"date(today()) = 2026-12-23", "true"},
    {"isdate('2007-01-31')", "true"},
    {"isdate('31')", "false"},
    {"istime('10:20')", "true"},
};

constexpr Case others[] = {
    {"if(x > 4, 'much', 'little')", "much"},
    {"if(y = 1, 1, 2)", "2"},
    {"case(x when 1, 2 then 10 when 3 to 5 then 20 when is > 5 then 30 else 0)", "20"},
    {"case(y when is <> 5 then 1 else 2)", "2"},
    {"case('c' when 'b' to 'd' then 1 else 0)", "1"},
    {"case(datetime(hired) when 2007-01-01 to 2007-01-31 then 1) + case(datetime(hired) when hired then 1)", "2"},
    {"case('B' when 'b' to 'd' then 1 else 0)", "0"},
    {"case(x = 5 when x = 5 then 1 else 0)", "0"},  // CASE cannot compare conditions, so it returns the value of ELSE
    {"isnull(y)", "true"},
    {"isnull(name)", "false"},
    {"getrow()", "1"},
    {"rowcount()", "2"},
    {"isrowmodified()", "false"},
    {"isrowmodified(2)", "true"},
    {"isrownew(2)", "false"},
    {"isselected(2)", "true"},
    {"isselected(3)", "false"},
    {"currentrow()", "2"},
    {"gettext()", "typed"},
    {"lookupdisplay(name)", "item 0/3"},
    {"lookupdisplay(name[2])", "null"},
    {"bitmap('a.png')", "null"},  // a picture has no text
    {"describe('x.type')", "column"},
    {"describe(gettext())", "!"},
    {"page()", "1"},
    {"pageabs()", "1"},
    {"pagecount()", "2"},
    {"pageacross()", "1"},
    {"pagecountacross()", "1"},
    {"rowheight()", "20"},
    {"profileint('none.ini', 'a', 'b', 7)", "7"},
    {"profilestring('none.ini', 'a', 'b', 'x')", "x"},
    {"profilestring('../etc/passwd', 'a', 'b', 'x')", "x"},
};

// Collects the names of the functions that an expression calls: the word before each "(".
void collectFunctions(std::string_view text, std::set<std::string>& names) {
    for (std::size_t at = text.find('('); at != text.npos; at = text.find('(', at + 1)) {
        std::size_t start = at;
        while (start > 0 && std::isalpha(static_cast<unsigned char>(text[start - 1]))) --start;
        names.emplace(text.substr(start, at - start));
    }
}

}  // namespace

TEST(Functions, returnTheValuesListedAbove) {
    FunctionReport report;
    std::set<std::string> shown;
    const std::span<const Case> topics[] = {values, operators, conditions, numbers, texts, moments, overRows, others};
    for (const std::span<const Case> topic : topics)
        for (const auto& [text, value] : topic) {
            EXPECT_EQ(report.value(text), value) << text;
            collectFunctions(text, shown);
        }
    for (const ExprFunction& function : exprFunctions())
        EXPECT_TRUE(shown.contains(toUtf8(lowerCase(Text(function.name)))))
            << toUtf8(function.name) << " has no value in this file";
}
