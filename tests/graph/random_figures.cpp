// Random reports whose charts, groups and totals contain computed amounts. The test computes the same amounts with
// whole numbers, and compares the results. After a row has changed, the program must get the new amounts, even if
// nothing has been painted since.
//
// For a long run: ORVEX_STEPS=3000 ORVEX_SEED=7 test_graph --gtest_filter=*RandomFigures*
#include "engine/data/data.h"
#include "engine/data/groups.h"
#include "engine/expr/aggregates.h"
#include "engine/expr/compile.h"
#include "engine/expr/eval.h"
#include "engine/graph/data.h"
#include "engine/graph/report_graph.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/names.h"
#include "platform/settings/settings.h"
#include "tests/given_number.h"
#include "tests/paint/report.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <random>

namespace {

// Amounts are compared as whole numbers of ten-thousandths.
constexpr int parts = 10000;

// A price of 19.99 is kept as 1999 cents and a discount of 0.05 as 5 percent. Every expected
// amount can therefore be computed without rounding.
struct Line {
    std::int64_t cents, pieces, percent;
    std::string shop;
};

// Pairs an expression for the report with a function that returns the same amount in
// ten-thousandths. With a price of 0.10, 3 pieces and a discount of 0.05, the first one gives 10 *
// 3 * 95 = 2850, which is 0.2850. An `amount / pieces` is the price again, because the column
// `amount` is written without the discount. A new expression needs a function that is exact in
// ten-thousandths.
constexpr struct {
    const char* text;
    std::int64_t (*valueOf)(const Line& line);
} amounts[] = {
    {"price * pieces * (1 - discount)",
     [](const Line& line) { return line.cents * line.pieces * (100 - line.percent); }},
    {"amount / pieces", [](const Line& line) { return line.cents * 100; }},
    {"price + discount", [](const Line& line) { return (line.cents + line.percent) * 100; }},
    {"price * 1.1 - price * 0.1 + 0.1 + 0.2", [](const Line& line) { return (line.cents + 30) * 100; }},
    {"pieces * 0.1", [](const Line& line) { return line.pieces * 1000; }},
    {"price", [](const Line& line) { return line.cents * 100; }},
};

using Sums = std::map<std::int64_t, std::int64_t>;

class RandomFigures : public testing::Test {
protected:
    // Replaces the settings of the last `tryOne`, which may contain a decimal comma, even if an
    // assertion has ended the test early.
    ~RandomFigures() override { useSettings(u""); }

    // Returns a number from 0 to `end` - 1, so `end` must be positive. The plain remainder gives
    // the same numbers with every standard library, which the standard distributions do not
    // promise. An additional call changes the reports of all seeds.
    std::int64_t below(int end) { return static_cast<std::int64_t>(random_() % static_cast<unsigned>(end)); }

    // Two of three prices come from the short list, so that several rows often have the same
    // amount and share a group. There is at least one piece, because an expression divides by
    // `pieces`. The members in braces are evaluated from left to right, which keeps the order of
    // the random numbers fixed.
    Line anyLine() {
        static constexpr std::int64_t prices[] = {10, 20, 30, 99, 297, 495, 1999, 123456789};
        return {below(3) ? prices[below(8)] : below(100000), 1 + below(12), below(3) * 5 + below(2),
                std::string(1, static_cast<char>('A' + below(3)))};
    }

    // Sorts, groups and draws the chart by the same expression, so that all three must agree on
    // which amounts are equal. The optional series divides the items by shop but leaves the sum of
    // a category as it is.
    static std::string definition(const char* amount, const std::vector<Line>& lines, bool hasSeries) {
        std::ostringstream text;
        text << "release 10; orvex(units=1) header(height=200) summary(height=0) footer(height=0) detail(height=10)\n"
                "table(column=(type=decimal(2) name=price dbname=\"p\") column=(type=long name=pieces dbname=\"n\") "
                "column=(type=decimal(2) name=discount dbname=\"d\") column=(type=decimal(2) name=amount dbname=\"a\") "
                "column=(type=char(1) name=shop dbname=\"s\") sort=\""
             << amount << " A shop A\")\ndata(";
        // Writes a number that is not negative with two decimals and a comma behind it: 1999
        // becomes "19.99, " and 5 becomes "0.05, ". Whole numbers are used throughout, so no
        // rounding can enter the data.
        const auto cents = [&](std::int64_t value) {
            text << value / 100 << '.' << char('0' + value / 10 % 10) << char('0' + value % 10) << ", ";
        };
        for (const Line& line : lines) {
            text << (&line == &lines.front() ? "" : ", ");
            cents(line.cents);
            text << line.pieces << ", ";
            cents(line.percent);
            cents(line.cents * line.pieces);
            text << '"' << line.shop << '"';
        }
        text << ")\ngroup(level=1 header.height=0 trailer.height=0 by=(\"" << amount
             << "\"))\ngraph(band=header name=chart x=\"0\" y=\"0\" width=\"300\" height=\"200\" graphtype=\"7\" "
             << (hasSeries ? "series=\"shop\" " : "") << "category=\"" << amount
             << "\" values=\"sum(pieces for graph)\")";
        return text.str();
    }

    // Aggregates are registered after compiling and before evaluating. An expression that does not
    // compile throws, so a typing error cannot pass as a number. Rows count from 0.
    static double evaluate(VX_INSTANCE& instance, const std::string& expression, int row = 0) {
        const Attr value = vxCompileExprForInstance(instance, fromUtf8(expression).view(), Root::any);
        if (!value) throw std::invalid_argument(expression);
        vxExprRegisterAggregates(instance, value);
        VX_EVAL_CONTEXT context(instance, row);
        return numberIn(evalValue(value, context));
    }
    // Builds a call from its pieces: "sum", "price" and " for all distinct" become "sum(price for
    // all distinct)".
    static double evaluate(VX_INSTANCE& instance, const std::string& function, const char* amount, const char* behind,
                           int row = 0) {
        return evaluate(instance, function + "(" + amount + behind + ")", row);
    }

    static Sums sumsOf(const std::vector<Line>& lines, const auto& amount) {
        Sums sums;
        for (const Line& line : lines) sums[amount.valueOf(line)] += line.pieces;
        return sums;
    }
    // Rounding removes the small errors of binary fractions: 0.30000000000000004 becomes 3000,
    // like 0.3.
    static std::int64_t unitsOf(double amount) { return std::llround(amount * parts); }

    // In this chart, the categories are amounts, and the values are numbers of pieces. Returns the sum of the values in
    // each category, over all series. Expects that each amount has only one category.
    static Sums sumsOf(const CgrGraph& graph) {
        Sums sums;
        // Places count from 1, as `shownItem` expects, while the vector of categories counts from
        // 0.
        for (int place = 1; place <= graph.categoryCount(); ++place) {
            const std::int64_t amount = unitsOf(*grNumberOf(graph.categories[static_cast<std::size_t>(place) - 1]));
            // Two categories that differ only in their last bits round to the same key. Without
            // this check, the map would add them up and hide that they were separated.
            EXPECT_FALSE(sums.contains(amount)) << amount << " is there twice";
            for (const CgrSeries& series : graph.series)
                if (const CgrItem* item = series.shownItem(place)) sums[amount] += std::llround(*grNumberOf(item->y));
        }
        return sums;
    }

    // Compares chart, groups and totals with the amounts computed from `lines`, which must hold
    // the same values as the rows, in any order. The assertion for the chart leaves only this
    // function, so callers look at `HasFailure`.
    static void check(VX_INSTANCE& instance, const std::vector<Line>& lines, const auto& amount) {
        const Sums sums = sumsOf(lines, amount);
        // The chart is fetched before the rows are sorted again, so a changed row must show in it
        // without that help.
        const std::shared_ptr<CgrGraph> graph = vxGraphByName(instance, u"chart");
        ASSERT_TRUE(graph);
        EXPECT_EQ(sumsOf(*graph), sums);

        // A changed amount may belong to another place and another group. The comparisons of
        // groups and neighbours below need the new order.
        vxResortRows(instance);
        Sums groups;
        std::int64_t all = 0, distinct = 0;
        // The loop has its own copy of the first rows, which stays valid whatever the evaluations
        // do to the groups. Index 0 is group level 1.
        for (const int row : std::vector(groupsOf(instance).firstRows.at(0))) {
            const std::int64_t key = unitsOf(evaluate(instance, amount.text, row));
            EXPECT_FALSE(groups.contains(key)) << key << " has two groups";
            groups[key] = std::llround(evaluate(instance, "sum(pieces for group 1)", row));
        }
        EXPECT_EQ(groups, sums);
        for (const Line& line : lines) all += amount.valueOf(line);
        for (const auto& [key, sum] : sums) distinct += key;
        // The largest possible total, 60 rows of 12 pieces at 1234567.89, is about 9e12 units and
        // fits exactly into a double. The division is then the only rounding, and the sums must
        // match its result to the last bit.
        const auto exactly = [](std::int64_t units) { return static_cast<double>(units) / parts; };
        EXPECT_EQ(evaluate(instance, "count", amount.text, " for all distinct"), static_cast<double>(sums.size()));
        EXPECT_EQ(evaluate(instance, "sum", amount.text, " for all"), exactly(all));
        EXPECT_EQ(evaluate(instance, "sum", amount.text, " for all distinct"), exactly(distinct));
        EXPECT_DOUBLE_EQ(evaluate(instance, "max", amount.text, " for all"), exactly(sums.rbegin()->first));

        // Rows with equal amounts are sorted by shop.
        for (int row = 1; row < static_cast<int>(lines.size()); ++row) {
            const auto shopAt = [&](int at) {
                return textIn(instance.rows.set->value(instance.rows.set->rows()[at], 5));
            };
            // Amounts are compared after rounding. If the sort had separated equal amounts by
            // their last bits, their shops could be out of order here.
            const bool isSame =
                unitsOf(evaluate(instance, amount.text, row - 1)) == unitsOf(evaluate(instance, amount.text, row));
            EXPECT_TRUE(!isSame || shopAt(row - 1).view() <= shopAt(row).view()) << row;
        }
    }

    // Everything random in a report follows from the seed, so a failing seed can be repeated
    // alone.
    void tryOne(unsigned seed) {
        random_.seed(seed);
        // About half of the reports run with a decimal comma. The definition is written with
        // points in both cases, and the expected amounts are the same.
        useSettings(below(2) ? u"" : u"[intl]\nsDecimal=,\nsThousand=.");
        std::vector<Line> lines;
        // There are 1 to 60 rows. `check` reads the largest amount from the map, so there must be
        // at least one.
        for (std::int64_t i = 1 + below(60); i > 0; --i) lines.push_back(anyLine());
        const auto& amount = amounts[below(std::size(amounts))];
        SCOPED_TRACE(amount.text);
        CompiledFromText report(definition(amount.text, lines, below(2) == 0));
        VX_INSTANCE& instance = report.instance();
        {
            // Builds the chart from the unchanged rows. It is not built explicitly again, so
            // `check` shows whether the chart follows the later changes.
            const EvaluationRow first(instance, 0);
            vxGraphGobBuildGraph(instance, *as<VX_GOB_GRAPH>(objectNamed(instance, u"chart")), {300, 200});
        }
        check(instance, lines, amount);
        // Change one row. The sort has moved the rows, so find it by its values.
        for (int change = 0; change < 3 && !HasFailure(); ++change) {
            const int row = static_cast<int>(below(static_cast<int>(lines.size())));
            // Returns a cell in hundredths. This gives the cents of a price and the percent of a
            // discount, but 100 times the pieces, hence the factor in the comparison below.
            const auto cell = [&](int column) {
                return std::llround(100 * numberIn(instance.rows.set->value(instance.rows.set->rows()[row], column)));
            };
            // Lines that differ only in their shop are interchangeable here, because the expected
            // sums do not depend on the shop.
            const auto same = std::ranges::find_if(lines, [&](const Line& line) {
                return line.cents == cell(1) && line.pieces * 100 == cell(2) && line.percent == cell(3);
            });
            ASSERT_NE(same, lines.end());
            same->percent = below(20);
            // Column 3 is the discount, so 7 percent is set as 0.07. The line and the row must
            // change together. Expressions without the discount must keep their amounts.
            vxRowSetItemValue(instance, row, 3, static_cast<double>(same->percent) / 100);
            check(instance, lines, amount);
        }
    }

    std::mt19937 random_;
};

TEST_F(RandomFigures, chartsGroupsAndTotalsHaveExactAmounts) {
    // Without other numbers, the seeds 1 to 100 are tried. The loop ends at the first failure, and
    // the trace names its seed.
    const unsigned count = givenNumber("ORVEX_STEPS", 100), first = givenNumber("ORVEX_SEED", 1);
    for (unsigned seed = first; seed < first + count && !HasFailure(); ++seed) {
        SCOPED_TRACE("seed " + std::to_string(seed));
        tryOne(seed);
    }
}

}  // namespace
