// Deeply nested expressions give an error message or null. They never crash.
#include "engine/expr/eval_rows.h"
#include "engine/rows/rows.h"
#include "tests/expr/report.h"

#include <gtest/gtest.h>

namespace {

// Pushes nesting to its limits at two stages. The compiler must refuse text that nests too deeply,
// and evaluation must give null when fields, each acceptable alone, add up to too much depth or
// use each other in a circle. The tests build long expressions by repetition, compile them through
// TestReport and evaluate them for a single row or for several at once.
std::string repeated(std::string_view text, int times) {
    std::string all;
    for (int i = 0; i < times; ++i) all += text;
    return all;
}

}  // namespace

TEST(Depth, deeplyNestedExpressionsAreRefused) {
    TestReport report;
    const auto compiles = [&](const std::string& text) { return report.compile(text.c_str()).error.empty(); };
    EXPECT_TRUE(compiles(repeated("(", 200) + "1" + repeated(")", 200)));
    EXPECT_FALSE(compiles(repeated("(", 100000) + "1"));
    EXPECT_FALSE(compiles(repeated("not ", 100000)));
    // A filter made by a program can have very many conditions.
    EXPECT_TRUE(compiles("x = 0" + repeated(" or x = 1", 100000)));
    // Sums are refused at this length, though as many conditions joined by "or" are accepted.
    EXPECT_FALSE(compiles("1" + repeated(" - 1 + 1", 100000)));
}

TEST(Depth, deepExpressionsWorkForManyRowsAtOnce) {
    TestReport report;
    const auto rows = std::make_shared<RowSet>(*report.instance.table);
    for (const double x : {0.0, 1.0, 2.0}) rows->store(rows->append(), 1, x);
    report.instance.rows.set = rows;
    // Each repetition takes away 1 and adds it again, so 996 operators leave x as it was.
    const CompiledExpr steep = report.compile(("x" + repeated(" - 1 + 1", 498)).c_str());
    VX_EVAL_CONTEXT context(report.instance);
    std::vector<double> values(3);
    evalRows(steep.value, context, 0, std::span(values));
    EXPECT_EQ(values, (std::vector<double>{0, 1, 2}));
}

// Each field is a deeply nested expression that uses the field before it.
TEST(Depth, fieldsThatUseTooManyOtherFieldsAreNull) {
    const struct {
        std::string before, after;
        const char* first;
    } cases[] = {{"", repeated(" - 1 + 1", 490), "0"}, {repeated("upper('a' + ", 120), repeated(")", 120), "'b'"}};
    for (const auto& [before, after, first] : cases) {
        TestReport report;
        std::string inner = first;
        for (char16_t number = u'a'; number <= u'z'; ++number) {
            const std::u16string name = u"field_" + std::u16string(1, number);
            report.addField(name.c_str(), (before + inner + after).c_str());
            // The next field uses this one, so the depth adds up: in the first case 980 operators
            // per field, 1960 for field_b and 25480 for field_z.
            inner = toUtf8(name);
        }
        VX_EVAL_CONTEXT context(report.instance);
        EXPECT_FALSE(isNull(evalValue(report.compile("field_b").value, context)));
        context.moveTo(0);
        EXPECT_TRUE(isNull(evalValue(report.compile("field_z").value, context)));
    }
}

TEST(Depth, fieldsThatUseEachOtherAreNull) {
    TestReport report;
    VX_GOB_COMPUTE& first = report.addField(u"first", "x");
    report.addField(u"second", "first + 1");
    // The circle is closed only now: first begins as plain x, because second does not exist yet at
    // that point.
    first.expression = report.compile("second + 1").value;
    VX_EVAL_CONTEXT context(report.instance);
    EXPECT_EQ(vxEvalNumber(report.compile("first").value, context), nullNumber);
}
