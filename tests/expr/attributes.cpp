// Attributes of objects: a constant, or an expression with a constant to fall back on.
#include "engine/expr/attr_value.h"
#include "engine/model/evaluation_row.h"
#include "engine/rows/rows.h"
#include "platform/settings/settings.h"
#include "platform/values/date_time.h"
#include "tests/expr/report.h"

#include <gtest/gtest.h>

namespace {

// The report has two rows: x is 5 in the first and null in the second. Lengths are in thousandths of an inch, at 100
// pixels per inch.
struct Attributes : testing::Test {
    TestReport report;
    VX_INSTANCE& instance = report.instance;

    Attributes() {
        useSettings(u"");
        const auto rows = std::make_shared<RowSet>(*instance.table);
        rows->store(rows->append(), 1, 5.0);
        rows->append();
        instance.rows.set = rows;
        instance.units = DisplayUnits::thousandthsOfInch;
        instance.devicePixelsPerInchAcross = instance.devicePixelsPerInchDown = 100;
    }
    Attr attribute(const char* text, Root root) { return report.compile(text, root, Written::value).value; }
};

std::string shown(const VX_DATETIME& value) {
    return hasDate(value) ? toUtf8(plainText(value, DateTimeMode::date)) : "null";
}

}  // namespace

// An attribute can have a constant and an expression, with a tab between them.
TEST_F(Attributes, useConstantNumberIfExpressionIsNull) {
    const struct {
        const char* text;
        Units units;
        int inFirstRow, inSecondRow, literal;
    } cases[] = {
        {"100", Units::none, 100, 100, 100},
        {"100", Units::across, 10, 10, 10},
        {"100\tx * 100", Units::down, 50, 10, 10},  // x is null in the second row, so the constant is used
        {"7\t-1.9", Units::none, -1, -1, 7},
        // A number can be a colour, so all 32 bits are kept: 4294967295 becomes -1.
        {"0\t4294967295", Units::none, -1, -1, 0},
    };
    for (const auto& [text, units, inFirstRow, inSecondRow, literal] : cases) {
        const Attr value = attribute(text, Root::whole);
        value->units = units;
        for (const int row : {0, 1, 0}) {  // an expression is evaluated at every use
            const EvaluationRow scope(instance, row);
            EXPECT_EQ(numberOf(instance, value), row == 0 ? inFirstRow : inSecondRow) << text;
        }
        EXPECT_EQ(vxAttrLiteralValue(instance, value), literal) << text;
        EXPECT_EQ(value->needsEvaluation, value->tree != nullptr) << text;
    }
    EXPECT_EQ(numberOf(instance, Attr()), 0);
}

TEST_F(Attributes, conditionsCanBeWordsNumbersOrExpressions) {
    const struct {
        const char* text;
        Root root;
        bool holds;
    } cases[] = {
        {"yes", Root::boolean, true},
        {"no", Root::boolean, false},
        {"no\tx = 5", Root::boolean, true},
        {"yes\tx > 5", Root::boolean, false},
        {"1", Root::whole, true},
        {"0", Root::whole, false},
        {"0\tif(x = 5, 1, 0)", Root::whole, true},
    };
    for (const auto& [text, root, holds] : cases) {
        const Attr value = attribute(text, root);
        EXPECT_EQ(evalBooleanAttr(instance, value), holds) << text;
        EXPECT_EQ(numberOf(instance, value), holds) << text;
    }
}

// If the expression is null, a text has the value of the constant, but a date is null.
TEST_F(Attributes, useConstantTextIfExpressionIsNull) {
    EXPECT_EQ(vxEvalStringAttr(instance, attribute("a constant", Root::text)), u"a constant");
    EXPECT_EQ(vxEvalStringAttr(instance, attribute("none\tname", Root::text)), u"none");
    for (int use = 0; use < 2; ++use) {
        EXPECT_EQ(shown(vxEvalDateTimeAttr(instance, attribute("2007-01-31", Root::datetime))), "2007-01-31");
        EXPECT_EQ(shown(vxEvalDateTimeAttr(instance, attribute("2007-01-31\thired", Root::datetime))), "null");
    }
}

// Display formats follow the regional settings, even if these change while the report is open.
TEST_F(Attributes, formatsFollowRegionalSettings) {
    const struct {
        const char *text, *shown, *elsewhere;
    } cases[] = {
        {"0.00", "1234.50", "1234,50"},
        {"#,##0.00", "1,234.50", "1.234,50"},
        {"[Currency]", "$1,234.50", "€1.234,50"},
        {"0\tif(x = 5, '#,##0', '0')", "1,235", "1.235"},
    };
    for (const auto& [text, here, elsewhere] : cases) {
        const Attr value = attribute(text, Root::format);
        value->valueType = ColumnType::number;
        for (const char* expected : {here, elsewhere, here}) {
            useSettings(expected == here ? u"" : u"[intl]\nsDecimal=,\nsThousand=.\nsCurrency=€");
            const auto format = vxEvalFormatAttr(instance, value);
            ASSERT_TRUE(format) << text;
            EXPECT_EQ(toUtf8(formattedValue(1234.5, *format).text), expected) << text;
            EXPECT_EQ(vxEvalFormatAttr(instance, value) == format, !value->tree) << text << " is prepared once";
        }
    }
}

TEST_F(Attributes, mousePointersAreStockShapesOrFiles) {
    const struct {
        const char* text;
        int stockCode;
        const char* file;
    } cases[] = {
        {"HourGlass!", 9, ""},        {"beam!", 3, ""}, {"Arrow!\tif(x = 5, 'Cross!', 'Help!')", 2, ""},
        {"hand.cur", 99, "hand.cur"}, {"", 0, ""},
    };
    for (const auto& [text, stockCode, file] : cases) {
        const PointerShape shape = vxEvalPointerAttr(instance, attribute(text, Root::pointer));
        EXPECT_EQ(shape.stockCode, stockCode) << text;
        EXPECT_EQ(toUtf8(shape.file), file) << text;
    }
}

TEST_F(Attributes, resultsAreConvertedToText) {
    const struct {
        const char *expression, *text;
    } cases[] = {
        {"x = 5", "true"},
        {"x / 2", "2.5"},
        {"y", ""},
        {"name", ""},
        {"bitmap('a.png')", "a.png"},
        {"2007-01-31", "1/31/07"},
        {"2007-01-31 10:20:30", "1/31/07 10:20:30"},
        {"10:20:30", "10:20:30"},
        {"10:20:30.5", "10:20:30:5"},
    };
    for (const auto& [expression, text] : cases)
        EXPECT_EQ(toUtf8(vxEvalExprText(instance, report.compile(expression).value)), text) << expression;
    const EvaluationRow scope(instance, 9);  // for a number after the last row, the last row is evaluated
    EXPECT_EQ(vxEvalExprText(instance, report.compile("getrow()").value), u"2");
}
