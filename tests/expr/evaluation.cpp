// The values of expressions, from the text of the expression to the text that the user sees. Each expression is
// evaluated for a single row and for all rows at once.
#include "engine/expr/row_compare.h"
#include "engine/rows/rows.h"
#include "platform/values/date_time.h"
#include "tests/expr/report.h"

#include <gtest/gtest.h>

namespace {

struct Rows : TestReport {
    Rows() {
        const auto rows = std::make_shared<RowSet>(*instance.table);
        const RowId first = rows->append(), second = rows->append();
        rows->store(first, 1, 5.0);
        rows->store(first, 3, Text(u"Ann  "));
        rows->store(first, 4, *parseDateTime(u"2007-01-31", DateTimeMode::date));
        rows->store(second, 1, 7.0);
        instance.rows.set = rows;
    }

    std::string shown(const Attr& value, int row) {
        VX_EVAL_CONTEXT context(instance, row);
        const Text text = vxEvalAsDisplayText(value->tree.get(), context);
        return text.given() ? toUtf8(text) : "null";
    }

    // Expects the same values whether the rows are evaluated one by one or all at once.
    template <class Result, class Evaluate>
    void expectSameTogether(const Attr& value, Evaluate alone, const char* text) {
        std::vector<Result> together(2);
        VX_EVAL_CONTEXT context(instance);
        evalRows(value, context, 0, std::span(together));
        for (int row = 0; row < 2; ++row) {
            VX_EVAL_CONTEXT rowContext(instance, row);
            EXPECT_EQ(together[static_cast<std::size_t>(row)], alone(value, rowContext)) << text << " in row " << row;
        }
    }
};

}  // namespace

TEST(Evaluation, givesTheSameValuesForOneRowAndForAllAtOnce) {
    Rows report;
    const struct {
        const char* text;
        // The value in the first row, where x is 5, name 'Ann  ' and hired 2007-01-31. In the second row, x is 7.
        const char* value;
    } cases[] = {
        {"1 / 0", "null"},
        {"0 / 1", "0"},
        {"(0 - 8) ^ (1/3)", "-2"},
        {"-8 ^ 2", "64"},
        {"round(2.5, 0)", "3"},
        {"round(1.005, 2)", "1.01"},
        {"round(1234.5, -2)", "1200"},
        {"truncate(-1.99, 1)", "-1.9"},
        {"fact(0)", "null"},
        {"fact(5)", "120"},
        {"int(-1.5)", "-2"},
        {"pos('abcabc', 'c', 4)", "6"},
        {"pos('abc', 'b', 0)", "2"},
        {"lastpos('abcabc', 'bc', 4)", "2"},
        {"long('1.5')", "null"},
        {"long('abc')", "0"},
        {"rgb(0, 0, 255)", "16711680"},
        {"x[1]", "7"},
        {"x[2]", "null"},
        {"x[-1]", "null"},
        {"getrow()", "1"},
        {"rowcount()", "2"},
        {"year(hired)", "2007"},
        {"month(hired)", "1"},
        {"x + x[1]", "12"},
        {"x = 5", "true"},
        {"x * 2 / (x - 5)", "null"},
        {"-x - 1 < 0 and (y = 1 or name like 'A%')", "true"},
        {"x not between 1 and 5", "false"},
        {"y = 1", "false"},
        {"not y = 1", "true"},
        {"y not = 1", "false"},
        {"name = 'Ann'", "true"},
        {"name in ('Ann')", "false"},
        {"'a%' like 'a!%' escape '!'", "true"},
        {"left('abc', 0)", ""},
        {"right('abc', -1)", "abc"},
        {"mid('abcdef', 3, 2)", "cd"},
        {"replace('abcdef', 2, 3, 'X')", "aXef"},
        {"fill('ab', 5)", "ababa"},
        {"space(0)", " "},
        {"wordcap('hELLO wORLD')", "Hello World"},
        {"'v' + (1 = 1)", "vtrue"},
        {"string(1 = 1)", "null"},
        {"'Total: ' + 12.5", "Total: 12.5"},
        {"'x' + y", "null"},
        {"string(date(2007, 1, 31))", "1/31/07"},
        {"relativetime(23:59:50, 10)", "null"},
        {"string(relativetime(23:59:50, 9))", "23:59:59"},
        {"case(x when 1, 2 then 10 when 3 to 5 then 20 when is > 5 then 30 else 0)", "20"},
        {"case(x when 1 then 'a')", "null"},
        {"if(y > 1, 'a', 'b')", "b"},
        {"isnull(y)", "true"},
        {"1e308 * 10 - 1e308 * 10 >= 5", "false"},  // a NaN is unequal to 5, but neither greater nor less
        {"1e308 * 10 - 1e308 * 10 <> 5", "true"},
        {"isrownew(1)", "false"},
        {"isrownew(0)", "false"},
        {"ids", "null"},
        {"daysafter(hired, 2007-02-02)", "2"},
        {"datetime(hired, 10:20:30) = 2007-01-31 10:20:30", "true"},
        {"sum(x)", "null"},
        {"page()", "1"},
        {"char(65)", "A"},
        {"asc('A')", "65"},
        {"lena('é')", "1"},
        {"string(1234.5, '#,##0.00')", "1,234.50"},
        {"match('abc', '^a')", "true"},
        {"isdate('2007-01-31')", "true"},
        {"number('12.5') + 1", "13.5"},
    };
    for (const auto& [text, expected] : cases) {
        const CompiledExpr compiled = report.compile(text);
        ASSERT_TRUE(compiled.value) << text << ": " << toUtf8(compiled.error);
        const Attr& value = compiled.value;
        EXPECT_EQ(report.shown(value, 0), expected) << text;
        if (value->root == Root::number)
            report.expectSameTogether<double>(
                value, [](auto&... a) { return vxEvalNumber(a...); }, text);
        if (value->root == Root::text)
            report.expectSameTogether<Text>(
                value, [](auto&... a) { return vxEvalString(a...); }, text);
        if (value->root == Root::boolean)
            report.expectSameTogether<Truth>(
                value, [](auto&... a) { return vxEvalBoolean(a...); }, text);
    }
}

// In a sort key, each row is evaluated as if it were the only one: its number is 1, and it has no neighbours.
TEST(Evaluation, sortKeysSeeOnlyTheirOwnRow) {
    Rows report;
    VX_EVAL_CONTEXT context(report.instance);
    const struct {
        const char* key;
        int order;  // the result of comparing the first row with the second
    } cases[] = {{"x", -1}, {"-x", 1}, {"getrow()", 0}, {"x[1]", 0}, {"name", 1}, {"x > 6", -1}};
    for (const auto& [key, order] : cases) {
        const Attr value = report.compile(key).value;
        EXPECT_EQ(vxCompareRowsByExpr(context, value, 0, 1), order) << key;
        context.rowAlone = true;
        EXPECT_EQ(RowKeys(value, SortOrder::ascending, context, 0, 2).compare(0, 1), order) << key;
        context.rowAlone = false;
    }
}
