/*
 * Checks what aggregates return for a whole report, a group, a page or an object, and whether
 * their results stay right when rows change. The tests fill a SmallReport with lines of name, x
 * and day, where a dash is null, and compare results as text. An expression is given as text or
 * compiled once and evaluated again after changes, so that an outdated result would show. The
 * random test collects its results before vxRecalcAllAggregates and compares them with those found
 * afterwards.
 */
#include "engine/data/delegates.h"
#include "tests/data/report.h"
#include "tests/given_number.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <random>

namespace {

struct Case {
    const char* expression;
    const char* value;
};

void expectValues(const SmallReport& report, std::initializer_list<Case> cases, int row = 0) {
    for (const auto& [expression, value] : cases) EXPECT_EQ(report.evaluate(expression, row), value) << expression;
}

}  // namespace

TEST(Aggregates, coverAllRows) {
    // x is 5, null, 7, 5 and 7. The null is left out, so the average is 24 / 4 = 6. The deviations
    // are -1, 1, -1 and 1, which gives a variance of 4 / 4 = 1. The last day comes from the fourth
    // row, because the fifth has none.
    const SmallReport report({"Ann 5 1", "Bob - -", "ann 7 3", "Cid 5 2", "Ann 7 -"});
    // Two rows have the largest x, 7. For large, the later one comes first: Ann from the fifth
    // row, then ann from the third. For small, the earlier of equal rows comes first. A place of
    // 1.9 means 1. With distinct name, the second Ann is skipped: 5 + 7 + 5 = 17.
    expectValues(report, {
                             {"sum(x for all)", "24"},
                             {"avg(x)", "6"},
                             {"count(x)", "4"},
                             {"count(name)", "5"},
                             {"count(day)", "3"},
                             {"first(day)", "January 1"},
                             {"last(day)", "January 2"},
                             {"max(name)", "ann"},  // compares character codes
                             {"min(name)", "Ann"},
                             {"max(day)", "January 3"},
                             {"min(x)", "5"},
                             {"varp(x)", "1"},
                             {"stdevp(x)", "1"},
                             {"median(x)", "6"},
                             {"mode(x)", "5"},
                             {"large(name, x, 1)", "Ann"},
                             {"large(name, x, 2)", "ann"},
                             {"large(name, x, 5)", "Bob"},  // a null counts as the smallest value
                             {"large(name, x, 6)", "-"},
                             {"large(name, x, 1.9)", "Ann"},
                             {"small(name, x, 1)", "Ann"},
                             {"small(name, x, 4)", "Ann"},
                             {"small(name, x, 5)", "-"},
                             {"small(name, x, 0)", "-"},
                             {"small(name, day, 2)", "Cid"},
                             // DISTINCT uses each different value once. If a column follows, as in `distinct name`,
                             // only the first row with each name is used.
                             {"sum(x for all distinct)", "12"},
                             {"count(name for all distinct)", "4"},
                             {"sum(x for all distinct name)", "17"},
                             {"last(x for all distinct day)", "7"},
                             {"median(x for all distinct)", "6"},
                             {"count(left(name, 0) for all distinct)", "1"},  // an empty text is a value
                         });
    // Row 1 is Bob, whose null adds nothing to the 5 before it.
    EXPECT_EQ(report.evaluate("cumulativesum(x)", 1), "5");
    EXPECT_EQ(report.evaluate("cumulativesum(x)", 4), "24");
    EXPECT_EQ(report.evaluate("cumulativesum(x)", 5), "-");
}

TEST(Aggregates, haveResultsForFewOrNoValues) {
    const std::initializer_list<Case> nothing = {
        {"sum(x)", "0"},   {"count(x)", "0"}, {"avg(x)", "-"},  {"max(name)", "-"},         {"first(day)", "-"},
        {"stdev(x)", "-"}, {"var(x)", "-"},   {"mode(x)", "-"}, {"large(name, x, 1)", "-"}, {"median(x)", "-"},
    };
    expectValues(SmallReport(), nothing);
    expectValues(SmallReport({"- -"}), nothing);
    // A single value has no spread: stdev gives 0, although the usual divisor, the number of
    // values less one, is 0 here.
    expectValues(SmallReport({"Ann 3", "Bob -"}),
                 {{"stdev(x)", "0"}, {"varp(x)", "0"}, {"median(x)", "3"}, {"mode(x)", "-"}});
    expectValues(SmallReport({"- 1", "- 2", "- 2", "- 3", "- 3"}), {{"mode(x)", "2"}, {"median(x)", "2"}});
    // If x is null everywhere, the rows still have places. They all tie, so small begins with the
    // first row and large with the last.
    expectValues(SmallReport({"Ann -", "Bob -"}),
                 {{"small(name, x, 1)", "Ann"}, {"large(name, x, 1)", "Bob"}, {"small(name, x, 3)", "-"}});
}

TEST(Aggregates, varianceOfLargeValuesIsExact) {
    // The deviations from the mean are -6, -3, 3 and 6, and their squares add up to 90: 90 / 3 =
    // 30 and 90 / 4 = 22.5. The squares of the values themselves are near 1e18, where doubles are
    // 128 apart, so sums of these would lose the result.
    const SmallReport report({"- 1000000004", "- 1000000007", "- 1000000013", "- 1000000016"});
    expectValues(report, {{"var(x)", "30"}, {"varp(x)", "22.5"}});
}

// An aggregate can have two expressions after "distinct". If their values were joined to one text, "ab" and "c" would
// be equal to "a" and "bc".
TEST(Aggregates, distinctComparesEachOfItsExpressions) {
    SmallReport report({"ab 1", "a 2"});
    report.rows().store(1, 3, {});
    // The first Ann row stands for its name although its x is null. The 5 is skipped and only
    // Bob's 2 counts.
    expectValues(SmallReport({"Ann -", "Ann 5", "Bob 2"}),
                 {{"sum(x for all distinct name)", "2"}, {"median(x for all distinct name)", "2"}});
    // The second sum sees the pairs ab, c and a, bc. Joined, both would be abc, and the sum would
    // be only 1.
    expectValues(report, {{"sum(x for all distinct name, x)", "3"},
                          {"sum(x for all distinct name, if(x = 1, 'c', 'bc'))", "3"}});
}

TEST(Aggregates, followChanges) {
    SmallReport report({"Ann 1", "Bob 2"});
    const Attr total = report.compile("sum(x)");
    EXPECT_EQ(report.evaluate(total), "3");
    vxRowSetItemValue(report.instance(), 1, 2, 5.0);
    EXPECT_EQ(report.evaluate(total), "6");
    vxRowDelete(report.instance(), 0);
    EXPECT_EQ(report.evaluate(total), "5");
    vxResetRows(report.instance());
    EXPECT_EQ(report.evaluate(total), "0");
}

// Changes a long report at random. Results that are based on earlier ones must be the same as if everything were
// computed again.
TEST(Aggregates, followRandomChanges) {
    SmallReport report;
    for (int i = 0; i < 3000; ++i) {
        const std::string name = i % 7 ? "n" + std::to_string(i / 700) : "-";
        report.add({(name + " " + std::to_string(i % 91) + " " + std::to_string(i / 900 + 1)).c_str()});
    }
    report.groupBy({"day"});
    // Most sevenths are not exact in binary, so adding or subtracting them in another order can
    // change the last digits.
    report.addField(u"part", "x / 7");
    report.addField(u"share", "x / sum(x)");
    std::vector<std::string> expressions = {"sum(x + x[1])", "sum(share)", "max(name for all distinct x)",
                                            "sum(if(isRowModified(), 1, 0))"};
    for (const char* function :
         {"sum", "avg", "count", "max", "min", "first", "last", "var", "stdevp", "median", "mode"})
        for (const char* range : {"all", "group 1", "all distinct"})
            for (const char* argument : {"x", "part"})
                expressions.push_back(std::string(function) + "(" + argument + " for " + range + ")");
    for (const char* text :
         {"max(name)", "min(name for group 1)", "count(day)", "cumulativesum(x for group 1)", "cumulativesum(part)",
          "cumulativesum(x for all distinct)", "large(name, x, 3)", "small(x, name, 9 for group 1)",
          "large(day, part, 700 for group 1)", "small(x, x, 2 for all distinct name)"})
        expressions.push_back(text);
    std::vector<Attr> kept;
    // Compiled before the first change, so that later results can build on earlier ones. The index
    // is the same as in expressions, which names a failure.
    for (const std::string& expression : expressions) kept.push_back(report.compile(expression.c_str()));

    std::mt19937 random(givenNumber("ORVEX_SEED", 7));
    // end must not be 0. The row count stays far above it: 12 steps delete at most 4 rows each, of
    // 3000.
    const auto below = [&](int end) { return static_cast<int>(random() % static_cast<unsigned>(end)); };
    for (int step = 0; step < 12; ++step) {
        for (int change = below(4); change >= 0; --change) {
            const int row = below(report.rows().count());
            if (below(3) == 0) vxRowSetItemValue(report.instance(), row, 1, Text(u"z"));
            if (below(3) != 0)
                vxRowSetItemValue(report.instance(), row, 2, below(9) ? Value(below(100) / 3.0) : Value());
            if (below(9) == 0)
                vxRowSetItemValue(report.instance(), row, 3, VX_DATETIME{0, 124, 0, 9, ORVEX_NO_TIME, 0, 0, 0});
            // The deletion comes last, because afterwards row would name another row or none.
            if (below(9) == 0) vxRowDelete(report.instance(), row);
        }
        const int row = below(report.rows().count());
        const auto digitsOf = [&](const Attr& expression) {
            VX_EVAL_CONTEXT context(report.instance(), row);
            const Value value = evalValue(expression, context);
            // 17 significant digits identify a double exactly, so a difference in the last bit is
            // found too. Other types leave this text empty.
            char digits[32] = "";
            if (const double* number = std::get_if<double>(&value))
                std::snprintf(digits, sizeof digits, "%.17g", *number);
            return SmallReport::shown(value) + " " + digits;
        };
        std::vector<std::string> found;
        for (const Attr& expression : kept) found.push_back(digitsOf(expression));
        vxRecalcAllAggregates(report.instance());
        for (std::size_t i = 0; i < kept.size(); ++i)
            ASSERT_EQ(found[i], digitsOf(kept[i])) << expressions[i] << " after step " << step;
    }
}

// A computed field can use other computed fields. It is computed after them, even if they are totals of other rows. Two
// fields that need each other's values are null.
TEST(Aggregates, canUseOtherAggregates) {
    // total is 4 in each row, mean is 12 / 3 = 4, and share is 0.25, 0.75 and 1. Row 0 belongs to
    // the two Ann rows, whose means add up to 8 and whose shares add up to 1.
    SmallReport report({"Ann 1", "Ann 3", "Bob 4"});
    report.groupBy({"name"});
    report.addField(u"total", "sum(x for group 1)");
    report.addField(u"mean", "avg(total for all)");
    report.addField(u"share", "x / mean");
    expectValues(report,
                 {{"max(total for all)", "4"}, {"sum(mean for group 1)", "8"}, {"sum(share for group 1)", "1"}});

    // back does not exist yet, so circle starts as a constant and gets its real expression later.
    // The reference is used after another field was added, so addField must leave existing fields
    // in place.
    VX_GOB_COMPUTE& circle = report.addField(u"circle", "1");
    report.addField(u"back", "max(circle for all)");
    circle.expression = report.compile("max(back for all)");
    EXPECT_EQ(report.evaluate("back"), "-");
}

TEST(Aggregates, coverTheRowsOfAGroup) {
    // Day 2 continues from Ann to Bob, but a new outer key also begins a new inner group. The
    // inner sum in row 2 is therefore 3 and not 3 + 4 + 5 = 12.
    SmallReport report({"Ann 1 1", "Ann 2 1", "Ann 3 2", "Bob 4 2", "Bob 5 2"});
    report.groupBy({"name", "day"});
    const struct {
        int row;
        const char *outer, *inner, *running, *median;
    } cases[] = {
        {0, "6", "3", "1", "2"},   {1, "6", "3", "3", "2"},   {2, "6", "3", "6", "2"},
        {3, "9", "9", "4", "4.5"}, {4, "9", "9", "9", "4.5"},
    };
    for (const auto& [row, outer, inner, running, median] : cases) {
        EXPECT_EQ(report.evaluate("sum(x for group 1)", row), outer) << row;
        EXPECT_EQ(report.evaluate("sum(x for group 2)", row), inner) << row;
        EXPECT_EQ(report.evaluate("cumulativesum(x for group 1)", row), running) << row;
        EXPECT_EQ(report.evaluate("median(x for group 1)", row), median) << row;
    }
    EXPECT_EQ(report.evaluate("sum(x for group 1)", -1), "-");
    EXPECT_EQ(report.evaluate("sum(x for group 1)", 5), "-");
}

// A page or a chart begins to show other rows of the report. Its sum must be that of the rows which it shows now,
// although no value has changed.
TEST(Aggregates, coverTheRowsOfAPageOrObject) {
    SmallReport report({"a 1", "b 2", "c 4", "d 8"});
    struct Page : DataEditDelegate {
        // The end is excluded: rows 0 and 1 give 1 + 2 = 3. It may also lie beyond the last row,
        // as with {2, 9} below.
        RowRange shown = {0, 2};
        RowRange rowsShown(VX_INSTANCE&) override { return shown; }
    } page;
    report.instance().data->edit = &page;
    const Attr ofPage = report.compile("sum(x for page)"), ofObject = report.compile("sum(x for object)");
    EXPECT_EQ(report.evaluate(ofPage, 3), "3");
    page.shown = {2, 9};
    EXPECT_EQ(report.evaluate(ofPage, 0), "12");
    // The end is excluded here too: rows 1 and 2 give 2 + 4 = 6.
    vxCalcObjectAggregates(report.instance(), 1, 3);
    EXPECT_EQ(report.evaluate(ofObject), "6");
    vxCalcObjectAggregates(report.instance(), 0, 0);
    EXPECT_EQ(report.evaluate(ofObject), "0");
}
