// Expressions in web pages. Each one is computed by the engine and, after its translation, by JavaScript. The results
// must be equal.
//
// The expressions are evaluated for a row with x 5, y null, name 'Ann  ', hired 2007-01-31, start 10:20:30, stamp
// 2007-01-31 23:59:50 and year 3.
#include "engine/data/data.h"
#include "engine/expr/eval.h"
#include "engine/rows/rows.h"
#include "engine/web/script/library.h"
#include "engine/web/script/translator.h"
#include "engine/web/script/values.h"
#include "platform/settings/settings.h"
#include "platform/values/date_time.h"
#include "tests/expr/report.h"
#include "tests/web_script/browser.h"

#include <sstream>

namespace {

// An expression and its value. `inBrowser` is the value in the browser if it is meant to differ.
struct Case {
    // Compiled once per case. The engine evaluates the resulting tree, and the translator turns
    // the same tree into JavaScript.
    const char* text;
    // Compared character by character with the display text, so trailing spaces count, as in "Ann
    // ". A null result is written as "null", which is not the same as the empty text expected for
    // mid('abc', 10).
    const char* value;
    // A null pointer means that both sides must give `value`. The text "null" means that the
    // browser must give null where the engine does not.
    const char* inBrowser = nullptr;
};

// The order matters, because the output of the script is matched to these entries line by line.
// Each value must therefore fit on one line. Expressions are evaluated for the first row, which
// has index 0 inside but is row 1 for getrow() and isrowmodified(). An index in brackets is an
// offset from that row: x[1] reads 8 from the second row, while x[5] and x[-1] lie outside the two
// rows and give null. By contrast, isrowmodified(2) names the second row by its number.
constexpr Case cases[] = {
    // Values
    {"x", "5"},
    {"y", "null"},
    {"name", "Ann  "},
    {"hired", "1/31/07"},
    {"start", "10:20:30"},
    {"stamp", "1/31/07 23:59:50"},
    {"x[1]", "8"},
    {"x[1] - x.original[1]", "1"},
    {"x[5]", "null"},
    {"x[-1]", "null"},
    {"twice + 1", "11"},
    {"if(high, 'yes', 'no')", "yes"},
    {"high + 1", "2"},
    {"'a\"b\\\\c</script>'", "a\"b\\\\c</script>"},

    // Operators
    {"1 + 2 * 3 ^ 2", "19"},
    {"x * 2 - year / 4", "9.25"},
    {"-x", "-5"},
    {"-(-x)", "5"},
    {"y + 1", "null"},
    {"x + 1 + 2 + year", "11"},
    {"'No. ' + 12.5", "No. 12.5"},
    {"'since ' + hired + ', ' + (x = 5)", "since 1/31/07, true"},
    {"'x' + y", "null"},
    {"0.1 + 0.2", "0.3"},
    {"0.1 + 0.2 > 0.3 or 0.1 + 0.2 <> 0.3 or not 0.00000000000000000016 > 0", "false"},
    {"x / 0", "null"},
    {"sqrt(-x)", "null"},
    {"x / 0 > 4 or x / 0 < 4 or 0 - x / 0 < 4 or sqrt(-x) < 4", "false"},
    {"if(isnull(x / 0 + 1), 'none', 'some') + left('abc', 2 / x)", "none"},
    {"(-8) ^ (1 / 3)", "-2"},
    {"isnull((-8) ^ 0.5)", "true"},
    {"hour(hired) + 1", "null"},

    // Conditions
    {"x > 4 and year < 4", "true"},
    {"x = 5 or x = 6 and x = 7", "false"},
    {"y = 1", "false"},
    {"not y = 1", "true"},
    {"y = 1 or x = 5", "true"},
    {"name = 'Ann'", "true"},
    {"name <> 'Bob'", "true"},
    {"'abc' < 'Two' and 'abc' < 'ABC' and 'a  ' = left('a', 1)", "true"},
    {"hired = datetime(hired)", "true"},
    {"hired < stamp", "true"},
    {"hired < 2007-02-01", "true"},
    {"start < 10:20:30.5", "true"},
    {"x in (1, 5, 7)", "true"},
    {"x in (1, y)", "false", "null"},  // in the browser, the result is null if a value of the list is null
    {"'b' in ('a', 'b')", "true"},
    {"hired in (2007-01-31)", "true"},
    {"start in (10:20:30, 11:00:00)", "true"},
    {"x between 1 and 5", "true"},
    {"y between 1 and 5", "false"},
    {"'b' between 'a' and 'c'", "true"},
    {"hired between 2007-01-01 and 2007-01-30", "false"},
    {"datetime(hired) between 2007-01-01 and 2007-01-31 and datetime(hired) in (2007-01-31)", "true"},
    {"start between 10:00:00 and 10:20:30", "true"},
    {"'a%c' like 'a!%_' escape '!'", "true"},
    {"name like 'A%'", "true"},
    {"'a.c' like 'abc'", "false"},
    {"'Mia Miller' like '%M_ller%%'", "true"},
    {"match('abc', '^a')", "true"},
    {"match('a(b', 'a(')", "true"},
    {"match('a|b', '^[^x-z]|b$')", "true"},
    {"match('abc', '*')", "false"},
    {"match('a1', '[z-a]')", "false"},
    {"isnull(y)", "true"},
    {"isnull(x)", "false"},
    {"isnull(date('x'))", "true"},
    {"isnumber('12.5')", "true"},
    {"isnumber('1.2.3')", "false"},
    {"isnumber('1,234.5')", "true"},
    {"isnumber('')", "false"},
    {"isdate('2007-01-31')", "true"},
    {"isdate('31')", "false"},
    {"istime('10:20')", "true"},
    {"isrowmodified()", "false"},
    {"isrowmodified(2)", "true"},
    {"isrownew()", "false"},
    {"isrownew(2)", "false"},
    {"isrowmodified(9)", "false"},

    // Numbers
    {"abs(-2.5)", "2.5"},
    {"ceiling(-1.2)", "-1"},
    {"int(-1.5)", "-2"},
    {"sign(-3)", "-1"},
    {"sqrt(16)", "4"},
    {"exp(0) + log(1)", "1"},
    {"logten(1000)", "3"},
    {"round(cos(0) + sin(0) + tan(0) + acos(1) + asin(0) + atan(0), 6)", "1"},
    {"round(pi(1), 4)", "3.1416"},
    {"mod(-20, 6)", "-2"},
    {"fact(4)", "24"},
    {"fact(0)", "null"},
    {"fact(3.5)", "null"},
    {"fact(y)", "null"},
    {"rand(1)", "1"},
    {"round(2.5, 0)", "3"},
    {"round(-2.5, 0)", "-3"},
    {"round(1.005, 2)", "1.01"},
    {"round(1234.5, -2)", "1200"},
    {"truncate(-1.99, 1)", "-1.9"},
    {"truncate(1.99, 0)", "1"},

    // Results are exact, as if calculated on paper. With binary fractions, 10.3 - 10 would be 0.3000000000000007.
    {"truncate(8.20, 2) + truncate(-5.10, 2)", "3.1"},
    {"truncate(1.159, 2)", "1.15"},
    {"int(4.35 * 100)", "435"},
    {"ceiling(0.07 * 100)", "7"},
    {"string(7.50 * 1.19, '0.00') + string(round(7.50 * 1.19, 2)) + string(7.50 * 1.19)", "8.938.938.925"},
    {"round(546.30 * 11 * (1 - 15 / 100), 2)", "5107.91"},
    {"5.05 + 5.10 = 10.15 and not 5.05 + 5.10 <> 10.15 and 5.05 + 5.10 >= 10.15", "true"},
    {"5.05 + 5.10 > 10.15 or 5.05 + 5.10 < 10.15 or 5.05 + 5.10 = 10.16", "false"},
    {"5.05 + 5.10 in (1, 10.15) and 5.05 + 5.10 between 10.15 and 10.15", "true"},
    {"5.05 + 5.10 - 10.15", "0"},
    {"10.3 - 10", "0.3"},
    {"mod(10.3, 1) + mod(0.3, 0.1)", "0.3"},
    {"9007199254740991 = 9007199254740990", "false"},
    {"12345678901234567 between 12345678901234567 and 12345678901234567", "true"},
    {"12345678901234568 between 1 and 12345678901234567", "false"},
    {"12345678901234568 = 12345678901234567 or -12345678901234567 < -12345678901234568", "false"},
    {"12345678901234568 in (1, 12345678901234567)", "false"},
    {"rgb(255, 0, 1)", "65791"},

    // Texts
    {"asc('A') + asca('A')", "130"},
    {"char(65) + char(0) + chara(321)", "AA"},
    {"len('abc  ')", "5"},
    {"upper('Plum') + lower('PLUM')", "PLUMplum"},
    {"wordcap('two WORDS')", "Two Words"},
    {"'<' + trim('  a  ') + lefttrim('  a ') + righttrim(' a  ') + '>'", "<aa  a>"},
    {"left('abc', 2) + right('abc', 2)", "abbc"},
    {"right('abc', 9)", "abc"},
    {"left(name, x)", "Ann  "},
    {"mid('abcdef', 3)", "cdef"},
    {"mid('abcdef', 3, 2)", "cd"},
    {"mid('abc', 10)", ""},
    {"replace('abcdef', 2, 3, 'X')", "aXef"},
    {"replace('abc', 10, 1, 'X')", "abcX"},
    {"fill('ab', 5)", "ababa"},
    {"left('👍b', 1) + fill('👍', 3) + mid('a👍b', 3) + right('b👍', 1) + replace('👍b', 2, 1, 'x')", "👍bxb"},
    {"string('👍👎', '@-@') + char(128077) + left('👍b', 2)", "👍-👎👍👍"},
    {"name <> 'Ann' or name = 'Bob' or 'Ann' <> name", "false"},
    {"space(3) + '|'", "   |"},
    {"pos('abcabc', 'c', 4)", "6"},
    {"pos('abc', 'x')", "0"},
    {"lastpos('abcabc', 'bc')", "5"},
    {"pos('abc', '') + pos('abc', 'a', 9) + pos('abc', 'a', 0)", "1"},
    {"lastpos('abcabc', 'bc', 5)", "2"},
    {"lastpos('abc', '')", "0"},
    {"number('12.5') + real('1e3')", "1012.5"},
    {"string(number('10:11')) + ' ' + string(number('-7.5x')) + ' ' + string(real('7x')) + ' ' + string(number(' .5'))",
     "10 -7.5 0 0.5"},
    {"long('-7.5')", "null"},
    {"long('1e3')", "null"},
    {"integer('32768') + integer('-32768') + long('99999999999')", "-32768"},
    {"long('12') + integer('-7')", "5"},
    {"number('abc') + len(string(integer('x')))", "1"},
    {"len(fill('a', -1))", "null"},
    {"relativedate(date(2007, 2, 30), 1)", "null"},
    {"string(1234.5, '#,##0.00')", "1,234.50"},
    {"string(y, '0;-0;zero;none')", "none"},
    {"string(x / 0, '0%;-0%;zero;none')", "none"},
    {"asc(left(name, 0))", "0"},
    {"string(x)", "5"},
    {"string(7 * 1234.567) + 0.1 * 3", "8641.9690.3"},
    {"'a' + x / 0", "null"},
    {"upper(string(date('x'), 'd mmm'))", "null"},
    {"string('123', '@-@')", "1-23"},
    {"string(hired, 'd. mmmm yyyy')", "31. January 2007"},
    {"string(start)", "10:20:30"},
    {"string(stamp, 'hh:mm am/pm')", "11:59 pm"},
    {"string(x, if(y = 1, '0', '0.0'))", "5.0"},

    // Dates
    {"year(hired) * 10000 + month(hired) * 100 + day(hired)", "20070131"},
    {"hour(start) + minute(start) + second(start)", "60"},
    {"daynumber(hired)", "4"},
    {"dayname(hired)", "Wednesday"},
    {"daysafter(hired, 2007-02-02)", "2"},
    {"daysafter(hired, 2006-12-31)", "-31"},
    {"secondsafter(start, 10:20:35)", "5"},
    {"relativedate(hired, 1)", "2/1/07"},
    {"relativedate(hired, 394)", "2/29/08"},
    {"relativedate(hired, -31)", "12/31/06"},
    {"relativetime(start, 30)", "10:21:00"},
    {"relativetime(23:59:50, 10)", "null"},
    {"relativetime(00:00:05, -6)", "null"},
    {"date('2007-02-28')", "2/28/07"},
    {"date('2007-02-30')", "null"},
    {"day(date('nothing'))", "null"},
    {"date('28 Feb 2007')", "2/28/07"},
    {"date('2/28/07')", "2/28/07"},
    {"date('Wednesday, January 31, 2007')", "1/31/07"},
    {"date(stamp)", "1/31/07"},
    {"date(2007, 1, 31)", "1/31/07"},
    {"date(2007.9, 1.5, 1)", "1/1/07"},
    {"date(2007, 2, 30)", "null"},
    {"time('9:30 pm')", "21:30:00"},
    {"time(stamp)", "23:59:50"},
    {"time('x')", "null"},
    {"datetime('2007-01-31 10:00:01')", "1/31/07 10:00:01"},
    {"datetime(hired, start)", "1/31/07 10:20:30"},
    {"datetime(hired, start) = stamp", "false"},
    {"today() > hired", "true"},
    {"date(string(today(), 'yyyy-mm-dd')) between date(today()) and date(today())", "true"},

    // Conditional values, and functions about the report
    {"if(x > 4, 'much', 'little')", "much"},
    {"if(y = 1, 1, 2)", "2"},
    {"if(x > 4, y, 2)", "null"},
    {"if(x > 4, if(year > 4, 1, 2), 3)", "2"},
    {"if(x = 5, hired, today())", "1/31/07"},
    {"if(x = 5, start, now())", "10:20:30"},
    {"getrow()", "1"},
    {"rowcount()", "2"},
    {"page() + pagecount() + pageacross() + pagecountacross()", "4"},
    {"gettext()", "typed"},
    {"profileint('none.ini', 'a', 'b', 7)", "7"},
    {"profilestring('none.ini', 'a', 'b', 'x')", "x"},
};

struct OnePage : ExprLayoutDelegate {
    PageFacts facts(VX_INSTANCE&) override { return {}; }
};
// Supplies the result of gettext() for the engine. The script made by pageWith passes the same
// word to its expression context, so the two must be changed together.
struct TypedText : ExprEditDelegate {
    Text textInEdit(VX_INSTANCE&) override { return u"typed"; }
};

// The report on which the engine evaluates the cases. pageWith copies its rows into JavaScript but
// writes the computed fields, the state of the changed row and the edited text by hand, so a
// change to any of these is needed in both places.
struct PageReport : TestReport {
    OnePage pages;
    TypedText edit;

    PageReport() {
        useSettings(u"");
        startRows(instance);
        // The row set is reached through the instance, so startRows has to run before this line.
        RowSet& rows = *instance.rows.set;
        const RowId first = rows.append(), second = rows.append();
        // The numbers are column numbers, and the translated expressions use the same ones as
        // indexes: x is column 1, hired is 4 and year is 8. Columns 2 and 7 get no value in either
        // row, and the cases about null depend on y staying without one.
        rows.store(first, 1, 5.0);
        rows.store(first, 3, Text(u"Ann  "));
        // The parsed result is dereferenced without a check, so these texts must be valid for the
        // mode given with them.
        rows.store(first, 4, *parseDateTime(u"2007-01-31", DateTimeMode::date));
        rows.store(first, 5, *parseDateTime(u"10:20:30", DateTimeMode::time));
        rows.store(first, 6, *parseDateTime(u"2007-01-31 23:59:50", DateTimeMode::datetime));
        rows.store(first, 8, 3.0);
        rows.store(second, 1, 7.0);
        // Storing 7 and then editing it to 8 keeps 7 as the original value and marks the row as
        // modified. This gives x[1] - x.original[1] = 8 - 7 = 1 and makes isrowmodified(2) true,
        // while the first row, which is only stored, stays unmodified.
        rows.edit(second, 1, 8.0);
        // Computed fields that cases refer to by name. With x = 5, twice is 10, so twice + 1 is
        // 11. The condition high is true and counts as 1 in arithmetic, so high + 1 is 2.
        addField(u"twice", "x * 2");
        addField(u"high", "x > 4");
        // The state keeps a pointer to a member of this object, so a copied or moved report would
        // still refer to the edit of the first one.
        exprState(instance).edit = &edit;
    }

    // Evaluates for the row with index 0, the same row that the context in the script uses. The
    // scope is a named variable so that it lasts until the evaluation is finished. A result that
    // is not given becomes "null", just as the script prints it.
    std::string value(const Attr& expression) {
        VX_EVAL_CONTEXT context(instance, 0);
        const ExpressionScope scope(context, expression);
        const Text shown = vxEvalAsDisplayText(expression->tree.get(), context);
        return shown.given() ? toUtf8(shown) : "null";
    }
};

// Chooses the kind of result that the translator has to assign. Dates and times share one kind,
// and whatever is not listed is treated as text.
ScriptResult resultOf(const Attr& expression) {
    switch (vxExprResultType(expression->tree.get())) {
        case ResultType::boolean:
            return ScriptResult::boolean;
        case ResultType::number:
            return ScriptResult::number;
        case ResultType::date:
        case ResultType::time:
            return ScriptResult::moment;
        default:
            return ScriptResult::text;
    }
}

// The list of needed sections is dropped, because pageWith puts all script groups into the page
// anyway.
std::u16string translated(const Attr& expression, bool javaScript40 = true) {
    VX_SECTION_LIST sections;
    // If there is no translation, the word "none" lands directly before the return statement of
    // the calling test. That is a syntax error in JavaScript, so the script can't run and the gap
    // can't pass as a value.
    return CvxJSExprTranslator(javaScript40)
        .Translate(resultOf(expression), expression, u"result", sections)
        .value_or(u"none");
}

// Returns a script with the whole library and with the rows of the report.
std::u16string pageWith(PageReport& report) {
    // Later parts are appended to this text. The library has to come first, since the statements
    // below create objects of its classes as soon as they run.
    std::u16string page = clientLibraryText({.javaScript40 = true, .inputForm = true}, allScriptGroups);
    clientTemplate().ExpandSection(u"VX_LogTen", page);
    // The row count is written by hand and must match both the rows that PageReport appends and
    // the loop below. The case rowcount() expects 2.
    page += u"var vx = new HTVX_OrvexClass('vx');\nvx.rowCount = 2;\n";
    for (int row = 0; row < 2; ++row) {
        page += u"vx.rows[" + utf16(std::to_string(row).c_str()) + u"] = new HTVX_RowClass('', 0";
        // Starts at 1 because index 0 of a row in the script does not hold a column value: the
        // status and the original values are set there below. Column n therefore ends up at index
        // n, where translated expressions look for it, as in rows[row][1] for x.
        for (int column = 1; column <= 8; ++column) {
            // Turns the position of the row into its id, since values are looked up by id.
            const RowId id = report.instance.rows.set->rows()[static_cast<std::size_t>(row)];
            page += u", ";
            WriteValueLiteral(page, report.instance.table->column(column).type,
                              report.instance.rows.set->value(id, column));
        }
        page += u");\n";
    }
    // The loop above wrote only current values, so the second row has x = 8 but no trace of the
    // edit. Its status and the original 7 are added here. The two compute functions repeat the
    // fields twice and high of PageReport. The function show runs one translated expression for
    // row 0 and prints one line. Its comparison with null also catches undefined, so a script that
    // assigns no result prints null too.
    page +=
        u"vx.rows[1][0].itemStatus = 1;\nvx.rows[1][0].original[1] = 7;\n"
        u"vx.gobs.twice = { compute: function (ctx) { return vx.rows[ctx.row][1] * 2; } };\n"
        u"vx.gobs.high = { compute: function (ctx) { return vx.rows[ctx.row][1] > 4; } };\n"
        u"var context = new HTVX_ExprContext(vx, 0, 'typed');\n"
        u"function show(compute) {\n"
        u"    var value = new HTVX_ComputeGob('field', 0, compute).compute(context);\n"
        u"    console.log(value == null ? 'null' : VX_GeneralText(value));\n}\n";
    return page;
}

}  // namespace

// Checks that size alone breaks neither the translation nor the script. Only the values are
// compared here, not the JavaScript text.
TEST(ExpressionsInTheBrowser, mayBeLongOrDeeplyNested) {
    PageReport report;
    std::string longOne = "x = 0", steepOne = "x";
    // The first condition, x = 0, is false and the 20000 others are true, so the result is true
    // only if the rest of the chain counts.
    for (int i = 0; i < 20000; ++i) longOne += " or x = 5";
    // Each operator takes the result of the one before it as its left operand, so 498 rounds give
    // 996 nested operations. Each round subtracts 1 and adds it again, which leaves x at 5.
    for (int i = 0; i < 498; ++i) steepOne += " - 1 + 1";
    std::u16string page = pageWith(report);
    // The calls of show run in this order, which gives the expected output: "true" for the long
    // expression, then "5" for the nested one.
    for (const std::string& text : {longOne, steepOne})
        page += u"show(function (exprCtx) {\nvar result;\n" + translated(report.compile(text.c_str()).value) +
                u"return result;\n});\n";
    EXPECT_EQ(runScript(page), "true\n5\n");
}

// Works in two passes over the table. The first checks the engine and adds one call of show per
// case to a single script. The second reads the output of that script in the same order. Running
// one script for all cases means that a translation with a syntax error makes every case fail, not
// just its own.
TEST(ExpressionsInTheBrowser, haveTheSameValuesAsInTheEngine) {
    PageReport report;
    std::u16string page = pageWith(report);
    for (const Case& each : cases) {
        const CompiledExpr compiled = report.compile(each.text);
        // Has to stop the test, because the next steps use the compiled tree. Skipping a case
        // instead would also shift all later lines of output against the table.
        ASSERT_TRUE(compiled.value) << each.text << ": " << toUtf8(compiled.error);
        // The engine is held to `value` even where the browser may differ: x in (1, y) must be
        // false here and null in the script.
        EXPECT_EQ(report.value(compiled.value), each.value) << each.text;
        page +=
            u"show(function (exprCtx) {\n    var result;\n" + translated(compiled.value) + u"    return result;\n});\n";
    }
    std::istringstream lines(runScript(page));
    std::string line;
    for (const Case& each : cases) {
        // If the script stops early, the line read is empty, so the remaining cases fail unless
        // they expect an empty text.
        std::getline(lines, line);
        EXPECT_EQ(line, each.inBrowser ? each.inBrowser : each.value) << each.text;
    }
    // Reads all that is left, across line breaks, because output after the last case would
    // otherwise go unnoticed.
    std::getline(lines, line, '\0');
    EXPECT_EQ(line, "");
}
