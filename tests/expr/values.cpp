// How the texts of attributes, lists of expressions and sort keys are compiled.
#include "engine/expr/sort_spec.h"
#include "tests/expr/report.h"

#include <gtest/gtest.h>

namespace {

// Numbers lose their fraction, and each date or time is shown as "moment", so the tests see that
// there is one but not which.
std::string shown(const Value& value) {
    if (const double* number = std::get_if<double>(&value)) return std::to_string(static_cast<int>(*number));
    if (const Text* text = std::get_if<Text>(&value)) return toUtf8(*text);
    if (const bool* truth = std::get_if<bool>(&value)) return *truth ? "true" : "false";
    return isNull(value) ? "null" : "moment";
}

}  // namespace

// If a value has a constant and an expression, its text is the constant, a tab and the expression.
TEST(Values, canHaveAConstantAnExpressionOrBoth) {
    TestReport report;
    // The tab decides how a text is read. Without one, "x + 1" is a constant text for Root::text
    // and has no tree. With nothing before the tab, the constant is empty and only the expression
    // counts.
    const struct {
        Root root;
        const char* text;
        // For numbers, a constant that cannot be read is refused even if a valid expression
        // follows, as in "wide\t1". A datetime that cannot be read becomes null without an error.
        const char* literal;  // the constant, or the error message
        const char* tree;
    } cases[] = {
        {Root::whole, "120", "120", ""},
        {Root::whole, "-1.9", "-1", ""},
        {Root::whole, "120\tif(x > 1, 200, 100)", "120", "ifNumber(numberGreater(#1, 1), 200, 100)"},
        {Root::whole, "wide", "[Expecting NUMBER expression.]", ""},
        {Root::whole, "wide\t1", "[Expecting NUMBER expression.]", ""},
        {Root::whole, "1\tname", "[Expecting NUMBER expression.]", ""},
        {Root::text, "x + 1", "x + 1", ""},
        {Root::text, "\tname", "", "#3"},
        {Root::format, "[general]", "[general]", ""},
        {Root::pointer, "Arrow!\t1", "[Expecting STRING expression.]", ""},
        {Root::boolean, "Yes", "true", ""},
        {Root::boolean, "1", "true", ""},
        {Root::boolean, "no", "false", ""},
        {Root::boolean, "1\tx", "[Expecting TRUE/FALSE expression.]", ""},
        {Root::number, "5", "5", ""},
        {Root::number, "x * 2", "null", "multiply(#1, 2)"},
        {Root::number, "7\tx * 2", "7", "multiply(#1, 2)"},
        {Root::time, "10:20", "moment", ""},
        {Root::datetime, "2007-01-31", "moment", ""},
        {Root::datetime, "never", "null", ""},
    };
    for (const auto& [root, text, literal, tree] : cases) {
        const CompiledExpr compiled = report.compile(text, root, Written::value);
        // After an error there is no tree to compare; `literal` then holds the message in the
        // brackets that dump() adds.
        if (!compiled.value) {
            EXPECT_EQ(dump(compiled), literal) << text;
            continue;
        }
        EXPECT_EQ(compiled.value->root, root) << text;
        EXPECT_EQ(shown(compiled.value->literal), literal) << text;
        EXPECT_EQ(dump(compiled), tree) << text;
        // The source keeps the whole text, including the constant and the tab.
        EXPECT_EQ(toUtf8(compiled.value->source), text);
    }
}

// The display length is the number of characters that are needed to show the value.
TEST(Values, getTheirTypeAndDisplayLengthFromTheirExpression) {
    TestReport report;
    // Lengths add up: name has 20 characters, so name + ', ' + name needs 20 + 2 + 20 = 42. The
    // 50000 of fill() is cut to 32000, and left(name, 3) needs only 3.
    const struct {
        const char* text;
        Root root;
        ColumnType type;
        int length;
    } cases[] = {
        {"x", Root::number, ColumnType::number, 8},
        {"x = 1", Root::boolean, ColumnType::text, 6},
        {"name + ', ' + name", Root::text, ColumnType::text, 42},
        {"fill('ab', 50000)", Root::text, ColumnType::text, 32000},
        {"left(name, 3)", Root::text, ColumnType::text, 3},
        {"hired", Root::datetime, ColumnType::datetime, 12},
        {"start", Root::time, ColumnType::time, 12},
        {"bitmap(name)", Root::picture, ColumnType::text, 255},
    };
    for (const auto& [text, root, type, length] : cases) {
        // No root is asked for, so the record takes its root from the type of the expression.
        const CompiledExpr compiled = report.compile(text);
        ASSERT_TRUE(compiled.value) << text;
        EXPECT_EQ(compiled.value->root, root) << text;
        EXPECT_TRUE(isNull(compiled.value->literal)) << text;
        EXPECT_EQ(compiled.type, type) << text;
        EXPECT_EQ(compiled.displayLength, length) << text;
    }
    // If a root is asked for, the expression must fit it; a number is not converted to a boolean.
    EXPECT_EQ(dump(report.compile("x", Root::boolean)), "[Expecting TRUE/FALSE expression.]");
}

TEST(Values, itemsOfListsAreSeparatedByCommas) {
    TestReport report;
    const CompiledExpr list = report.compile(" name ,sum(x) , year(hired), ", Root::list);
    ASSERT_TRUE(list.value);
    // The blank after the last comma makes no item, and the blanks around the other items are not
    // part of their sources.
    ASSERT_EQ(list.value->items.size(), 3u);
    EXPECT_EQ(toUtf8(list.value->items[0]->source), "name");
    EXPECT_EQ(toUtf8(list.value->items[1]->source), "sum(x)");
    EXPECT_EQ(list.value->items[1]->root, Root::number);
    EXPECT_EQ(dump(report.compile("name x", Root::list)), "[Expression is not valid.]");
    // Pictures cannot be items of a list.
    EXPECT_EQ(dump(report.compile("bitmap('a')", Root::list)), "[Expecting BITMAP expression.]");
    // An empty list gives no value and also no message, hence the empty brackets.
    EXPECT_EQ(dump(report.compile("", Root::list)), "[]");
}

TEST(Values, expressionsWaitForMissingNames) {
    TestReport report;
    VX_GOB_COMPUTE& field = report.addField(u"net", "gross * 2");
    // A second reference to the same record, to show that completing the expression changes the
    // record itself and not only the field's reference to it.
    const Attr alsoHeld = field.expression;
    EXPECT_TRUE(field.expression->pending);
    // gross does not exist yet, so this attempt fails and the expression keeps waiting.
    EXPECT_FALSE(completeExpression(symbolsOf(report.instance), field.expression).value);
    report.addField(u"gross", "x + 1");
    // addField() does not complete other expressions; net waits until this call, which now finds
    // gross.
    EXPECT_EQ(completeExpression(symbolsOf(report.instance), field.expression).type, ColumnType::number);
    EXPECT_FALSE(alsoHeld->pending);
    EXPECT_EQ(alsoHeld->root, Root::number);
    EXPECT_EQ(dump(*alsoHeld->tree), "multiply(numberField gross, 2)");
}

TEST(Values, sortKeysAreReadWithTheirDirections) {
    TestReport report;
    const struct {
        const char* text;
        // Each key is its source, a colon and the number of its direction: 0 for A or asc, 1 for D
        // or desc, 2 for s and 3 for ds. A column number directly followed by a direction gives
        // the column's name, so "2D" is y:1. The report has 8 columns, so the 9 of "9A" stays a
        // number, and 000001 also keeps its digits.
        const char* keys;
    } cases[] = {
        {"2D, name A", "y:1 name:0 "},
        {"", ""},
        {"2 D", "2:1 "},  // not the second column, but the number 2
        {"name a,hired d", "name:0 hired:1 "},
        {"name desc", "name:1 "},
        {"upper(name) D, x * 12 asc", "upper(name):1 x * 12:0 "},
        {"x * 2 desc, name ds, hired s", "x * 2:1 name:3 hired:2 "},
        {"photo A", "refused"},
        {"name, x +", "name:0 "},  // the keys before the mistake are used
        {"000001A", "000001:0 "},
        {"9A", "9:0 "},
    };
    for (const auto& [text, expected] : cases) {
        VX_SORT_KEYS keys;
        // Stays "refused" only if the call returns false, which keeps a refusal apart from an
        // empty text that is accepted and gives no keys.
        std::string read = "refused";
        if (vxTableSetSortKeys(symbolsOf(report.instance), utf16(text), keys)) {
            read.clear();
            for (const SortKey& key : keys.keys)
                read += toUtf8(key.key->source) + ":" + std::to_string(static_cast<int>(key.order)) + " ";
        }
        EXPECT_EQ(read, expected) << text;
    }
}
