// The grammar of expressions. Each case is an expression and the tree that it is compiled to.
#include "tests/expr/report.h"

#include <gtest/gtest.h>

namespace {

// Nothing is evaluated here. The tests hand pairs of this type to expectTrees, which compiles the
// text with a TestReport and compares the printed tree with the expected one. The report supplies
// the columns, arguments and functions that names can refer to, and a test that needs computed
// fields adds them to it before compiling. Two tests also look past the printed tree, at the
// symbol table and at the places of aggregates.
struct Case {
    const char* text;
    // The notation of dump: an operation is a name with its operands in parentheses, #3 is column
    // 3, and texts stand in single quotes. If the expression does not compile, this is the error
    // message in square brackets instead, so a case for a mistake has the same form as one for a
    // tree.
    const char* tree;
};

// The cases share the caller's report, so fields that were added before this call can be used in
// each of them.
void expectTrees(TestReport& report, std::initializer_list<Case> cases) {
    // EXPECT_EQ lets the loop go on after a mismatch, so one run shows each case that differs. The
    // expression is added to the message because this line is the same for all of them.
    for (const auto& [text, tree] : cases) EXPECT_EQ(dump(report.compile(text)), tree) << text;
}

}  // namespace

// Operators of the same rank group from the left: 2 ^ 3 ^ 2 is (2 ^ 3) ^ 2 = 64, not 2 ^ 9 = 512,
// and 1 - 2 - 3 is -4. AND and OR share one rank too, so a condition that mixes them needs
// parentheses to be read in another way.
TEST(Grammar, operatorsHavePrecedence) {
    TestReport report;
    // A subtraction ends a chain of additions: in 1 + 2 + 3 - 4 + 5 the first three numbers share
    // a node, and the 5 gets a new one around the difference. The place of NOT matters for null.
    // After the value it turns = into numberNotEqual, which is false for a null, while NOT before
    // the comparison becomes logicalNot, which makes the false result true.
    expectTrees(
        report,
        {
            {"1 + 2 * 3 ^ 2", "add(1, multiply(2, power(3, 2)))"},
            {"2 ^ 3 ^ 2", "power(power(2, 3), 2)"},
            {"1 - 2 - 3", "subtract(subtract(1, 2), 3)"},
            {"x -1", "subtract(#1, 1)"},
            {"(1 + 2) * 3", "multiply(add(1, 2), 3)"},
            // A chain of additions is one node
            {"1 + 2 + 3 - 4 + 5", "add(subtract(add(1, 2, 3), 4), 5)"},
            {"x = 1 or x = 2 or x = 3", "logicalOr(numberEqual(#1, 1), numberEqual(#1, 2), numberEqual(#1, 3))"},
            // A minus sign applies only to the next value, the word NOT to the whole rest of the condition
            {"-2 ^ 2", "power(negative(2), 2)"},
            {"2 ^ -1", "power(2, negative(1))"},
            {"x = 1 or y = 2 and year = 3",
             "logicalAnd(logicalOr(numberEqual(#1, 1), numberEqual(#2, 2)), numberEqual(#8, 3))"},
            {"not x = 1 and y = 2", "logicalNot(logicalAnd(numberEqual(#1, 1), numberEqual(#2, 2)))"},
            {"x = 1 and not y = 2 or year = 3",
             "logicalAnd(numberEqual(#1, 1), logicalNot(logicalOr(numberEqual(#2, 2), numberEqual(#8, 3))))"},
            // NOT can also be between a value and the operator that follows
            {"x not = 5", "numberNotEqual(#1, 5)"},
            {"x not < 5", "numberGreaterEqual(#1, 5)"},
            {"x not between 1 and 5", "logicalNot(betweenNumbers(#1, 1, 5))"},
            {"x not in (1) and y = 2", "logicalAnd(logicalNot(inNumbers(#1, 1)), numberEqual(#2, 2))"},
        });
}

// The type of the operands selects the node, so the evaluator needs no check of its own to choose
// between comparing numbers, texts, times or dates. Dates with and without a time share the date
// nodes.
TEST(Grammar, comparisonsDependOnTheTypeOfTheirOperands) {
    TestReport report;
    // Testing a text column for equality with a literal has a node of its own, columnIsText. The
    // column becomes its first operand even if the literal was written first. With upper('ann') in
    // place of the literal, the general textEqual is used.
    expectTrees(report, {
                            {"x <> 5", "numberNotEqual(#1, 5)"},
                            {"name < 'M'", "textLess(#3, 'M')"},
                            {"start >= 08:00:00", "timeGreaterEqual(#5, 08:00:00)"},
                            {"hired > 2007-01-31", "dateGreater(#4, 2007-01-31)"},
                            {"stamp = 2007-01-31 23:59:50", "dateEqual(#6, 2007-01-31 23:59:50)"},
                            {"'Ann' = name", "columnIsText(#3, 'Ann')"},
                            {"name = upper('ann')", "textEqual(#3, upper('ann'))"},
                        });
}

// A bound of BETWEEN is a single value, with a minus sign if needed, or an expression in
// parentheses. The AND after the lower bound belongs to the range, and the next AND continues the
// condition. Items of an IN list, in contrast, can be whole sums such as 2 + 3.
TEST(Grammar, readsListsRangesAndPatterns) {
    TestReport report;
    // LIKE takes the rest of the condition, so in name like 'A%' and x = 5 the AND gets the text
    // 'A%' as its left side and fails with the message about TRUE/FALSE. A condition with LIKE
    // must therefore put it last, as in the case before. An ESCAPE character becomes a third
    // operand.
    expectTrees(report,
                {
                    {"x + 1 in (1, 2 + 3)", "inNumbers(add(#1, 1), 1, add(2, 3))"},
                    {"name in ('a', 'b')", "inTexts(#3, 'a', 'b')"},
                    {"hired in (2007-01-31)", "inDates(#4, 2007-01-31)"},
                    {"start between 08:00:00 and 12:00:00", "betweenTimes(#5, 08:00:00, 12:00:00)"},
                    {"x between 1 and 5 and y = 2", "logicalAnd(betweenNumbers(#1, 1, 5), numberEqual(#2, 2))"},
                    {"x between (1 + 1) and -5", "betweenNumbers(#1, add(1, 1), negative(5))"},
                    {"x between 1 and 5 + 1", "[Expression is not valid.]"},
                    {"x in (1, 2) * 2", "[Expression is not valid.]"},
                    // The upper bound can have another type than the lower one
                    {"x between 1 and 'z'", "betweenNumbers(#1, 1, 'z')"},
                    // Everything after LIKE is the pattern
                    {"x = 5 and name like 'A%'", "logicalAnd(numberEqual(#1, 5), like(#3, 'A%'))"},
                    {"name like 'A%' and x = 5", "[Expecting TRUE/FALSE expression.]"},
                    {"name not like 'A' + '!%' escape '!'", "logicalNot(like(#3, concatenate('A', '!%'), '!'))"},
                });
}

// Plus is read from the left and becomes a concatenation once one side is a text. So 1 + 2 + '
// pieces' adds first and gives 3 pieces, but 'No. ' + 12 + x with x 5 gives No. 125.
TEST(Grammar, plusJoinsTextsWithOtherValues) {
    TestReport report;
    // A text in double quotes can contain a single quote. The dump prints it in single quotes
    // without marking the inner one, hence 'it's'.
    expectTrees(report, {
                            {"'No. ' + 12 + x", "concatenate('No. ', 12, #1)"},
                            {"1 + 2 + ' pieces'", "concatenate(add(1, 2), ' pieces')"},
                            {"'is ' + (x = 1)", "concatenate('is ', numberEqual(#1, 1))"},
                            {"\"it's\"", "'it's'"},
                        });
}

// A number in brackets refers to another row: x[1] is the value of x in the next row.
TEST(Grammar, refersToColumnsByNameOrNumber) {
    // Names ignore case and can have a prefix, as in emp.name. The word year is a column by itself
    // but a function when a parenthesis follows.
    TestReport report;
    // Column numbers start at 1 and end at 8 here, so #0 and #9 fail, and so does a number too
    // large for 32 bits. The brackets take a number, with a minus sign for earlier rows, but not
    // another column: x[y] is a mistake.
    expectTrees(report, {
                            {"NAME", "#3"},
                            {"emp.name", "#3"},
                            {"emp.Name.ORIGINAL", "#3.original"},
                            {"x.original[-1]", "#1.original[-1]"},
                            {"#2.original", "#2.original"},
                            {"abs(x[1])", "abs(#1[1])"},
                            {"year", "#8"},
                            {"year(hired)", "year(#4)"},
                            {"a.b.x", "[Expression is not valid.]"},
                            {"#0", "[Column number is not valid.]"},
                            {"#9", "[Column number is not valid.]"},
                            {"#99999999999", "[Column number is not valid.]"},
                            {"#1.old", "[Column number is not valid.]"},
                            {"photo", "[Column number is not valid.]"},
                            {"x[y]", "[Column number is not valid.]"},
                            {"x[1", "[Column number is not valid.]"},
                        });
}

// Columns are counted from 1, but retrieval arguments from 0, in the order region, since, ids,
// limit. Because ids is a list, it is compiled as a text, even if its items are numbers.
TEST(Grammar, namesCanMeanFieldsOrArguments) {
    TestReport report;
    // The type of a field follows from its expression: a product makes a numberField, upper a
    // textField and relativedate a dateField.
    report.addField(u"total", "x * y");
    report.addField(u"full_name", "upper(name)");
    report.addField(u"due", "relativedate(hired, 30)");
    // Adding a field whose expression does not compile is possible, but an expression that uses
    // the field is then rejected.
    report.addField(u"later", "not_yet_there + 1");
    // A suffix after the name of a field is ignored, so full_name.whatever is the same as
    // full_name.
    expectTrees(report, {
                            {"Total + 1", "add(numberField total, 1)"},
                            {"full_name.whatever", "textField full_name"},
                            {"due", "dateField due"},
                            {"later", "[Expression is not valid.]"},
                            {"region", "textArgument 0"},
                            {"SINCE", "dateArgument 1"},
                            {"ids", "textArgument 2"},
                            {"limit", "numberArgument 3"},
                        });
}

// If a field could refer to itself, computing its value would need that same value first and would
// never end.
TEST(Grammar, fieldCannotUseItself) {
    TestReport report;
    VX_GOB_COMPUTE& field = report.addField(u"total", "x * 2");
    VX_SYMBOL_TABLE& symbols = symbolsOf(report.instance);
    // The compiler recognizes the field by the address of its compiled expression, so the mark
    // must point to the object that the field holds, not to a copy. The field keeps the ownership.
    symbols.beingChanged = field.expression.get();
    EXPECT_EQ(dump(report.compile("total + 1")), "[Expression is not valid.]");
    // The same text compiles once the mark is gone, which proves that the mark caused the error
    // and not the name or the field.
    symbols.beingChanged = nullptr;
    EXPECT_EQ(dump(report.compile("total + 1")), "add(numberField total, 1)");
}

// One function name can stand for several nodes. The types of the arguments choose between them,
// as in string and isnull, or their number does, as in date with one or three arguments.
TEST(Grammar, readsFunctionCalls) {
    TestReport report;
    // For isnull, a time counts as a date and a condition as a number. The numbers given to
    // crosstab functions are stored in the node and are not operands, so they are printed without
    // parentheses. In CASE, each WHEN becomes a whenItems node followed by its result, and the
    // value of ELSE comes last without one. The evaluator has to rely on this order.
    expectTrees(report, {
                            {"UPPER('a')", "upper('a')"},
                            {"mid('abc', 2)", "mid('abc', 2)"},
                            {"mid('abc', 2, 1)", "mid('abc', 2, 1)"},
                            {"page() + getrow()", "add(page(), getRow())"},
                            {"isrownew()", "isRowNew()"},
                            {"isrownew(2)", "isRowNew(2)"},
                            {"isnull(name) and isnull(start) and isnull(x = 1)",
                             "logicalAnd(isNullText(#3), isNullDate(#5), isNullNumber(numberEqual(#1, 1)))"},
                            {"string(hired, 'yyyy')", "dateToText(#4, 'yyyy')"},
                            {"string(start)", "timeToText(#5)"},
                            {"string(name)", "textToText(#3)"},
                            {"if(x > 1, 'a', name)", "ifText(numberGreater(#1, 1), 'a', #3)"},
                            {"if(x > 1, bitmap('a'), bitmap('b'))",
                             "ifPicture(numberGreater(#1, 1), bitmap('a'), bitmap('b'))"},
                            {"hour(start) + hour(stamp)", "add(hour(#5), hour(#6))"},
                            {"date('2007-01-31')", "textToDate('2007-01-31')"},
                            {"date(stamp)", "datePart(#6)"},
                            {"date(2000, 1, 31)", "makeDate(2000, 1, 31)"},
                            {"date(start)", "[Invalid argument to function.]"},
                            {"datetime(hired, start)", "makeDatetime(#4, #5)"},
                            {"datetime(hired)", "makeDatetime(#4)"},
                            {"time(stamp)", "timePart(#6)"},
                            {"lookupdisplay(#3)", "lookupDisplay(#3)"},
                            {"crosstabsum(2)", "crosstabSum 2"},
                            {"crosstabmax(1, 2, '2007')", "crosstabMaxOfKey 1 2 '2007'"},
                            {"Discount(x)", "callNumber discount(#1)"},
                            {"case(x when 1, 2 then 'a' when 3 to 5 then 'b' when is > 5 then 'c' else 'd')",
                             "caseText(#1, whenItems(1, 2), 'a', whenItems(whenRange(3, 5)), 'b', "
                             "whenItems(whenGreater(5)), 'c', 'd')"},
                        });
}

// The range is stored as a number: group n as n - 1, so that group 1 is printed as 0, the page as
// -2 and the crosstab as -3. A range over all rows is not printed. The word GROUP can be left out.
TEST(Grammar, readsAggregatesWithTheirRanges) {
    TestReport report;
    // Percentages have no node of their own: percent(x for group 1) becomes x divided by the sum
    // of its group, and cumpct divides a running sum by the total. Expressions after DISTINCT
    // replace the argument as the key that is compared, so they are printed beside it.
    expectTrees(report, {
                            {"sum(x)", "sum(#1)"},
                            {"sum(x for all)", "sum(#1)"},
                            {"sum(x for group 1)", "sum(#1 for 0)"},
                            {"sum(x for 2)", "sum(#1 for 1)"},
                            {"avg(x for page)", "average(#1 for -2)"},
                            {"count(name for all distinct)", "countTexts(#3 distinct)"},
                            {"sum(x for crosstab distinct name, hired)", "sum(#1 distinct #3, #4 for -3)"},
                            {"max(start)", "maxTime(#5)"},
                            {"count(x = 1)", "countNumbers(numberEqual(#1, 1))"},
                            {"large(name, x, count(x))", "largeText(#3, #1, countNumbers(#1))"},
                            {"percent(x for group 1)", "divide(#1, sum(#1 for 0))"},
                            {"cumpct(x)", "divide(cumulativeSum(#1), sum(#1))"},
                        });
    // The dump does not show the places of aggregates, so they are read from the tree. The third
    // argument of LARGE can itself be an aggregate, unlike the second.
    const CompiledExpr compiled = report.compile("large(name, x, count(x)) + sum(x)");
    const VX_EXPR_NODE& tree = *compiled.value->tree;
    // Places are given from the inside out and then from left to right: count gets 0, the large
    // around it 1 and sum 2. Going through the places in order thus reaches the count before the
    // LARGE that needs it.
    EXPECT_EQ(tree.operand(0)->operand(2)->place, 0);
    EXPECT_EQ(tree.operand(0)->place, 1);
    EXPECT_EQ(tree.operand(1)->place, 2);
}

// The mistakes that the compiler can find. It reports only the first one.
TEST(Grammar, reportsTheFirstMistake) {
    // An empty expression gives no tree and an empty message, printed as []. Where a text has
    // several mistakes, the order of reading decides: ('a' - 1 also lacks its parenthesis, but the
    // wrong type is met first.
    TestReport report;
    // The text 2007-02-30 is read as a date that does not exist, not as a subtraction with the
    // result 1975. The group levels 0 and 9 lie outside the groups of this report, which has at
    // least two. Both a missing parenthesis, as in upper('a', and a surplus argument, as in
    // page(1), give the message about closing the function.
    expectTrees(report,
                {
                    {"", "[]"},
                    {"   ", "[]"},
                    {"()", "[Expression is not valid.]"},
                    {"1 +", "[Expression is not valid.]"},
                    {"1 2", "[Expression is not valid.]"},
                    {"x not 5", "[Expression is not valid.]"},
                    {"x in 5", "[Expression is not valid.]"},
                    {"x in ('a')", "[Expression is not valid.]"},
                    {"x in (1", "[Expression is not valid.]"},
                    {"(x = 1) in (x = 1)", "[Expression is not valid.]"},
                    {"x between 1 or 5", "[Expression is not valid.]"},
                    {"name like", "[Expression is not valid.]"},
                    {"'open", "[Expression is not valid.]"},
                    {"2007-02-30", "[Expression is not valid.]"},
                    {"left", "['(' expected after function name.]"},
                    {"if(x > 1, 'a', 2)", "[Second and third arguments of IF must be same type.]"},
                    {"upper('a'", "[')' expected to close expression after function.]"},
                    {"page(1)", "[')' expected to close expression after function.]"},
                    {"cumcount(x)", "[Invalid argument to function.]"},
                    {"isnull()", "[Invalid argument to function.]"},
                    {"(1", "[Missing closing parenthesis.]"},
                    {"mid('abc')", "[Comma missing.]"},
                    {"if(x > 1 'a', 'b')", "[Comma missing.]"},
                    {"x and 1", "[Expecting TRUE/FALSE expression.]"},
                    {"not x", "[Expecting TRUE/FALSE expression.]"},
                    {"year(start)", "[Expecting DATETIME expression.]"},
                    {"1 - 'a'", "[Expecting NUMBER expression.]"},
                    {"('a' - 1", "[Expecting NUMBER expression.]"},
                    {"(x = 1) = (x = 2)", "[Expecting NUMBER expression.]"},
                    {"isrownew('a')", "[Expecting NUMBER expression.]"},
                    {"hired + 1", "[Expecting NUMBER expression.]"},
                    {"-name", "[Expecting NUMBER expression.]"},
                    {"x like 'a'", "[Expecting STRING expression.]"},
                    {"upper()", "[Expecting STRING expression.]"},
                    {"hour(x)", "[Expecting TIME expression.]"},
                    {"x = 'a'", "[Expression types must match.]"},
                    {"unknown(1)", "[User function was not found.]"},
                    {"discount('a')", "[Invalid argument to function.]"},
                    {"picture()", "[Invalid argument to function.]"},
                    {"sum(x for group 0)", "[Group level specified is not valid.]"},
                    {"sum(x for group 9)", "[Group level specified is not valid.]"},
                    {"sum(x distinct)", "[Expression is not valid.]"},
                    {"sum(x for ever)", "[Expression is not valid.]"},
                    {"sum(x for all twice)", "[Invalid argument to function.]"},
                    {"sum(sum(x))", "[Aggregate functions cannot be nested with an aggregate function.]"},
                    {"sum(name)", "[Expecting NUMBER expression.]"},
                    {"large(name, sum(x), 1)", "[Aggregate functions cannot be nested with an aggregate function.]"},
                    {"large(name, x)", "[Comma missing.]"},
                    {"percent(x for crosstab)", "[Crosstab is not allowed with the percent function.]"},
                    {"case(x when 1 to 'z' then 1)", "[Expression is not valid.]"},
                    {"case(x when 1, 'z' then 1)", "[Expression is not valid.]"},
                    {"case(x when is + 1 then 1)", "[Expression is not valid.]"},
                    {"case(x when 'a' then 1)", "[Invalid argument to function.]"},
                    {"case(x when 1 then 1 else 'a')", "[Invalid argument to function.]"},
                    {"case(x when 1 then x = 1)", "[Invalid argument to function.]"},
                    {"case(x)", "[Invalid argument to function.]"},
                });
}
