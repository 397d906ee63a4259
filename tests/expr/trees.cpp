// Comparing, searching, changing and copying expression trees, and registering the aggregates in them.
#include "engine/expr/aggregates.h"
#include "engine/expr/tree.h"
#include "tests/expr/report.h"

#include <gtest/gtest.h>

TEST(Trees, areUnequalIfAnyPartDiffers) {
    TestReport report;
    // Compiles anew each time, so two trees for the same text are separate objects and can be
    // equal only by their contents. The tree is returned by value and outlives the compiled
    // record.
    const auto tree = [&](const char* text) { return report.compile(text).value->tree; };
    const char* texts[] = {"x + 1",
                           "x[1] + 1",
                           "x.original + 1",
                           "y + 1",
                           "x + 2",
                           "upper('a')",
                           "upper('A')",
                           "sum(x)",
                           "2007-01-31",
                           "10:00:00",
                           "crosstabsum(1)",
                           "crosstabsum(2)",
                           "null_name",
                           "sum(x for 1)",
                           "sum(x for all distinct)",
                           "sum(x for all distinct y)"};
    // The field must exist before the loop compiles the text "null_name".
    report.addField(u"null_name", "x");
    for (const char* a : texts) {
        // `a == b` compares pointers, which is enough because both come from the same array and no
        // text occurs in it twice.
        for (const char* b : texts) EXPECT_EQ(vxExprEqual(tree(a), tree(b)), a == b) << a << " and " << b;
        // Equal trees must have equal hashes. Nothing is required of different trees, since their
        // hashes may coincide.
        EXPECT_EQ(hashOf(*tree(a)), hashOf(*tree(a))) << a;
    }
    // The position of an aggregate in its expression makes no difference
    EXPECT_TRUE(vxExprEqual(tree("sum(x) + sum(y)")->operands[1], tree("sum(y)")));
}

TEST(Trees, listTheirColumnsFieldsAndFunctions) {
    TestReport report;
    report.addField(u"total", "x * 2");
    const Attr list =
        report.compile("x + total, sum(y for all distinct name), discount(crosstabsum(1))", Root::list).value;
    // The columns are x, y and name; the key of "distinct" counts as well.
    EXPECT_EQ(vxExprCollectColumnRefs(list).size(), 3u);
    EXPECT_EQ(vxExprCollectComputeRefs(list).size(), 1u);
    EXPECT_EQ(vxExprCollectCrosstabFunctions(list).size(), 1u);
    EXPECT_EQ(vxExprCollectGlobalFunctions(list), std::vector<Text>{u"discount.fun"});
    EXPECT_TRUE(vxExprHasAggregate(report.compile("if(x > 0, sum(x), 0)").value->tree.get()));
    // A crosstab function is not an aggregate.
    EXPECT_FALSE(vxExprHasAggregate(report.compile("x + crosstabsum(1)").value->tree.get()));
}

TEST(Trees, changesMakeANewTree) {
    TestReport report;
    const ExprTree tree = report.compile("x + getrow() + upper(name)").value->tree;
    const std::string before = dump(*tree);
    const ExprTree moved = vxExprSetRowOffset(tree, 2);
    EXPECT_EQ(dump(*moved), "concatenate(add(#1[2], getRow()), upper(#3[2]))");
    // dump() writes no offset for getRow(), so it is checked here separately.
    EXPECT_EQ(moved->operand(0)->operand(1)->rowOffset, 2);
    // Compares pointers: if nothing would change, the same tree is returned instead of a copy.
    EXPECT_EQ(vxExprSetRowOffset(moved, 2), moved);
    // The index is the old column number and the entry is the new one. Columns count from 1, so
    // entry 0 is only a filler. Here #1 becomes #5 and #3 becomes #1.
    EXPECT_EQ(dump(*withColumns(tree, std::vector{0, 5, 2, 1})), "concatenate(add(#5, getRow()), upper(#1))");
    EXPECT_EQ(withColumns(tree, std::vector{0, 1, 2, 3}), tree);
    EXPECT_EQ(withColumns(tree, std::vector{0, 1, 2}), nullptr);  // column 3, which `name` uses, was removed
    // Trees are shared between records, so a change must leave the tree it started from as it was.
    EXPECT_EQ(dump(*tree), before);
}

// An expression can be copied for a key, such as Sales. In the copy, the key replaces each name that begins with "@".
TEST(Trees, containTheKeyForWhichTheyWereCopied) {
    TestReport report;
    const Text key = u"Sales";
    // A name ends before the space, so "@dept total" becomes "Sales total". An "@" within a word
    // also begins a name: "a@b" becomes "aSales". The constant before the tab is changed in the
    // same way as the expression.
    const Attr value = report.compile("@dept total\t'@dept total' + name + 'a@b'", Root::text, Written::value).value;
    vxExprRegisterAggregates(report.instance, value);
    const Attr copy = vxExprCopy(value, &key);
    EXPECT_EQ(dump(*copy->tree), "concatenate('Sales total', #3, 'aSales')");
    EXPECT_EQ(toUtf8(std::get<Text>(copy->literal)), "Sales total");
    EXPECT_EQ(dump(*value->tree), "concatenate('@dept total', #3, 'a@b')");
    // Without a key there is nothing to replace, and the copy shares the tree.
    EXPECT_EQ(vxExprCopy(value)->tree, value->tree);
}

// The number of bytes that each kind of node takes in a stored definition.
TEST(Trees, nodesHaveFixedSizesInStoredDefinitions) {
    const struct {
        int size;
        std::vector<int> kinds;  // a negative number ends a range: 97, -99 means 97 to 99
    } cases[] = {
        {4, {130, 134, 147, 168, 169, 190, 208, 243, 244, 270, 276}},
        {6, {148, 239, -242}},
        {8, {30,  46,  47,  91,  92,   93,  97,  -99, 104,  -114, 116,  117,  119, -122, 124,
             125, 127, 128, 131, -133, 136, 138, 142, 149,  -156, 160,  -166, 170, 176,  178,
             181, 188, 189, 191, -201, 245, 246, 263, -268, 273,  -275, 277,  297, 298}},
        {10, {24, -28, 167}},
        {12, {0,   -23, 29,   44,  45,  48,  -51, 94,  -96,  103, 115, 118,  123, 126, 129, 135,
              137, 139, -141, 146, 159, 179, 180, 204, -207, 249, 251, -253, 262, 271, 278, -280}},
        {16, {31,  -33, 42,  53,  -59, 71,  -78,  83,  -90, 100, 101,  143, -145, 171, -174,
              177, 202, 203, 217, 218, 228, -238, 247, 248, 254, -257, 269, 272,  281, 282}},
        {20, {34, 102, 157, 158, 283}},
        {24, {37, 209, -216}},
        {28, {36, 38, 43}},
        {36, {35}},
        {40, {39, -41, 175, 9999}},
    };
    // A negative entry starts again at the entry before it, so 239, -242 checks 239 twice and then
    // 240 to 242. The first entry of a list must therefore not be negative.
    for (const auto& [size, kinds] : cases)
        for (std::size_t i = 0; i < kinds.size(); ++i)
            for (int kind = kinds[i] < 0 ? kinds[i - 1] : kinds[i]; kind <= std::abs(kinds[i]); ++kind)
                EXPECT_EQ(vxExprNodeSize(kind), size) << "kind " << kind << " has another size here; 9999 is no kind";
    // These four kinds are not in the table above; they are checked with a second argument.
    EXPECT_EQ(vxExprNodeSize(185, 3), 24);
    EXPECT_EQ(vxExprNodeSize(182, 3), 24);
    EXPECT_EQ(vxExprNodeSize(250, 3), 20);
    EXPECT_EQ(vxExprNodeSize(258, 3), 40);
}

namespace {

struct Registration : testing::Test {
    TestReport report;

    // The caller has to keep the result, because the aggregates are removed when the last
    // expression that uses them is gone.
    Attr registered(const char* text) {
        const Attr value = report.compile(text).value;
        vxExprRegisterAggregates(report.instance, value);
        return value;
    }
    // The aggregates of a range, in the order of their slots.
    std::string entries(int range) {
        std::string all;
        // A slot whose aggregate was removed stays in the list as a null pointer until another
        // aggregate takes it.
        for (const AggregateEntry* entry : aggregatesOf(report.instance, range))
            all += (entry ? dump(*entry->aggregate) : "free") + " ";
        return all;
    }
};

}  // namespace

TEST_F(Registration, equalAggregatesAreRegisteredOnce) {
    const Attr value = registered("sum(x) + sum(y) / sum(x)");
    EXPECT_EQ(entries(allRows), "sum(#1) sum(#2) ");
    // The list of an expression has an item for each occurrence, in order, so items 0 and 2 both
    // lead to the one entry for sum(x).
    EXPECT_EQ(value->aggregates[0], value->aggregates[2]);
    const Attr other = registered("sum(x) + sum(x for group 1)");
    EXPECT_EQ(entries(allRows), "sum(#1) sum(#2) ");
    // The same aggregate over other rows is a separate entry in the list of its own range.
    EXPECT_EQ(entries(0), "sum(#1 for 0) ");
    EXPECT_EQ(other->aggregates[0], value->aggregates[0]);
}

// Aggregates for a chart or a page, and large(), are registered again each time that an expression uses them. If an
// expression determines a mouse pointer, its aggregates are not registered at all.
TEST_F(Registration, someEqualAggregatesAreRegisteredSeparately) {
    const Attr objects = registered("sum(x for graph) + sum(x for graph)");
    EXPECT_EQ(aggregatesOf(report.instance, objectRows).size(), 2u);
    const Attr ordered = registered("large(x, y, 1) + large(x, y, 1)");
    // The ranges have separate lists, so the two sums for the graph are not counted here.
    EXPECT_EQ(aggregatesOf(report.instance, allRows).size(), 2u);
    const Attr running = registered("cumulativesum(x for page) + sum(x for page) + sum(x for page)");
    EXPECT_EQ(aggregatesOf(report.instance, pageRows).size(), 3u);
    const Attr pointer = report.compile("Arrow!\tstring(sum(x for 1))", Root::pointer, Written::value).value;
    vxExprRegisterAggregates(report.instance, pointer);
    EXPECT_TRUE(pointer->aggregates.empty());
}

TEST_F(Registration, aggregatesAreRemovedWithTheirLastExpression) {
    Attr first = registered("sum(x) + sum(y)");
    Attr second = registered("sum(y) + avg(x)");
    const std::uint64_t newest = second->aggregates[1]->number;
    // Frees slot 0, which held sum(x). sum(y) stays, because `second` uses it too.
    first = {};
    EXPECT_EQ(entries(allRows), "free sum(#2) average(#1) ");
    const Attr third = registered("min(x)");
    // The new aggregate takes the free slot, and the others keep theirs.
    EXPECT_EQ(entries(allRows), "minNumber(#1) sum(#2) average(#1) ");
    // Slots are used again but numbers are not, so the number tells a new aggregate from an
    // earlier one in the same slot.
    EXPECT_GT(third->aggregates[0]->number, newest);
    EXPECT_EQ(third->aggregates[0]->slot, 0);
}

TEST_F(Registration, aggregatesReferToAggregatesInTheirArguments) {
    const Attr value = registered("sum(y) + large(name, x, count(x))");
    // An aggregate within an argument comes before the one that contains it: sum(y) is 0, count(x)
    // is 1 and large() is 2.
    const AggregateEntry& large = *value->aggregates[2];
    // ASSERT ends the test here if the size is wrong, since the next lines read both elements.
    ASSERT_EQ(large.inner.size(), 2u);
    EXPECT_EQ(large.inner[0], nullptr);
    EXPECT_EQ(large.inner[1], value->aggregates[1]);
}

TEST_F(Registration, expressionsMayOutliveTheReport) {
    // Created on the heap so that it can be destroyed before `value`, which still holds its
    // aggregate afterwards.
    auto other = std::make_unique<TestReport>();
    const Attr value = other->compile("sum(x)").value;
    vxExprRegisterAggregates(other->instance, value);
    other.reset();
    EXPECT_EQ(dump(*value->aggregates[0]->aggregate), "sum(#1)");
}
