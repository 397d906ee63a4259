/*
 * Compiles short definitions and checks either the model that results or the message that says
 * where the text is wrong. Most definitions start with the same two table columns, to which a test
 * adds its own statements. The later tests look at links inside the model: which object shows a
 * column, which column an expression uses, and how these links follow when names come late or the
 * table is replaced. An ASSERT on the instance comes before the model is used, because a failed
 * compilation leaves it null.
 */
#include "engine/compiler/compile.h"

#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/walk.h"
#include "engine/expr/node.h"
#include "engine/model/embedded.h"
#include "engine/model/shapes.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

namespace {

std::u16string table(std::u16string_view more) {
    return uR"(release 10; table(column=(type=char(10) name=fruit dbname="fruit") )"
           uR"(column=(type=number key=yes update=yes name=price dbname="price")) )" +
           std::u16string(more);
}

// An empty result means that the text compiled.
std::string errorOf(const std::u16string& text) { return toUtf8(compileText(text).error); }

}  // namespace

// Faults are names that a table declares twice, and names in its order of attributes that do not exist.
TEST(Schema, attributeTablesHaveNoFaults) {
    for (const ObjectKind kind : allKinds<ObjectKind>) {
        const Schema& schema = schemaOf(kind);
        EXPECT_EQ(schema.faults(), std::vector<std::string>()) << schema.table().statement;
    }
    // These tables are listed by hand because the loop above reaches tables through an object
    // kind. Comparing with an empty list prints the faults when there are some.
    for (const AttributeTable* table : {&orvexTable, &htmlTableTable, &htmlGenTable, &xhtmlGenTable, &cssGenTable,
                                        &xmlGenTable, &xsltGenTable, &jsGenTable})
        EXPECT_EQ(schemaOf(*table).faults(), std::vector<std::string>()) << table->statement;
}

TEST(Compile, readsAttributesOfObjects) {
    const CompiledReport report = compileText(
        table(uR"(text(name=Hello band=detail text="Hello" x="1" y="2" width="30" height="4" font.face="Arial") )"
              uR"(text(band=header text="x" x="1" y="2" width="30" height="4" slideup=allabove) )"
              uR"(COLUMN(band=detail id=2 x="5" y="2" width="30" height="4" ddlb.limit=7 edit.limit=50000))"));
    ASSERT_TRUE(report.instance) << toUtf8(report.error);
    const VX_INSTANCE& instance = *report.instance;
    ASSERT_EQ(instance.detail.objects.size(), 2u);
    const auto* text = as<VX_GOB_TEXT>(instance.detail.objects[0].get());
    // Names are stored in lower case, although the definition says Hello.
    EXPECT_EQ(text->name, u"hello");
    EXPECT_EQ(std::get<Text>(text->font.face->literal), u"Arial");
    EXPECT_EQ(text->x, instance.header.objects[0]->x);  // equal values are stored once
    EXPECT_EQ(instance.header.objects[0]->slideUp, SlideUp::allAbove);
    const auto* column = as<VX_GOB_COLUMN>(instance.detail.objects[1].get());
    // The definition gives this column no name, so it takes the one of table column 2.
    EXPECT_EQ(column->name, u"price");
    // Limits for two edit styles are given, and the drop-down list with its 7 wins. std::get would
    // throw if another style were stored.
    EXPECT_EQ(std::get<DropDownList>(column->edit).limit, 7);
    EXPECT_EQ(instance.table->column(2).shownBy, column);
    // The column ends at 5 + 30 = 35, further right than the texts, which end at 1 + 30 = 31.
    EXPECT_EQ(instance.rightmostEdge, 35);
}

TEST(Compile, reportsWhereADefinitionIsWrong) {
    // The column in a message is where reading stopped. In button(x="1") the bracket that closes
    // the statement is character 13, and text(band=nowhere has 17 characters, so column 18 lies
    // just behind its end. An expected text that ends in "..." fixes only the beginning of the
    // message.
    const struct {
        std::u16string text;
        const char* error;
    } cases[] = {
        {u"", "Orvex syntax has incorrect release number."},
        {u"release 11; table()", "Orvex syntax has incorrect release number."},
        {u"$KRExport x", "Orvex syntax has incorrect release number."},
        {u"release 10; orvex(units=1)", "Line 1  Column 27: incorrect syntax."},  // the table statement is missing
        {u"release 10;\norvex(units=4)", "Line 2  Column 14: incorrect syntax."},
        {table(u"\nbutton(x=\"1\")"), "Line 2  Column 13: incorrect syntax."},  // sizes are missing
        {table(u"\ntext(band=nowhere"), "Line 2  Column 18: incorrect syntax."},
        {table(u"detail[2](height=1)"), "Line 1  Column ..."},
        {table(uR"(column(band=detail id=3 x="5" y="2" width="30" height="4"))"), "Line 1  Column ..."},
        {u"release 10; table(column=(type=number name=a))", "Line 1  Column 45: incorrect syntax."},
        {table(u"header[0](height=1)"), "Line 1  Column ..."},
        {table(u"export.csv()"), "Line 1  Column ..."},
        {uR"(release 10; orvex(processing=7) table(column=(type=number name=a dbname="a")) column(width="1"))",
         "Line 1  Column 95: incorrect syntax."},  // the id of the column is missing
        {uR"(release 10; table(column=(type=blob compute="'a'" name=b)) inkpic(band=detail id=1 )",
         "Line 1  Column 83: incorrect syntax."},  // a computed column can't contain large objects
        {uR"(release 10; table(retrieve="SELECT :a"))", "Line 1  Column 39: incorrect syntax."},
    };
    for (const auto& [text, expected] : cases) {
        const std::string error = errorOf(text);
        const std::string_view start(expected);
        if (start.ends_with("..."))
            EXPECT_TRUE(error.starts_with(start.substr(0, start.size() - 3))) << toUtf8(text);
        else
            EXPECT_EQ(error, expected) << toUtf8(text);
    }
    // Near misses that must compile. A header for a level without a group is allowed, though a
    // second detail is not. In the query, the colons in quotes, in comments and in the cast
    // id::text are not arguments, unlike :a in the last case above.
    EXPECT_EQ(errorOf(table(u"combine() header[2](height=5)")), "");
    EXPECT_EQ(errorOf(u"$KRExport x\nRELEASE 5 ; table(retrieve=\"SELECT ':a' /* :b */, id::text, ~\":c~\" -- :d\n\")"),
              "");
}

TEST(Compile, resolvesNamesThatAreDefinedLater) {
    const std::string place = R"( x="1" y="2" width="30" height="4" )";
    const auto compute = [&](const char* name, const char* expression) {
        return std::string("compute(band=detail name=") + name + place + "expression=\"" + expression + "\") ";
    };
    // The fields form a chain in which first needs second, then third, last and at the end price,
    // and each is defined after its user. The color, the sort order and the groups also use names
    // that come later or are computed.
    const CompiledReport report = compileText(
        fromUtf8(R"_(release 10; detail(height=1 color="0~tif(last > 1, 1, 2)") )_"
                 R"(table(column=(type=number name=price dbname="price") column=(compute="price * 2" name=twice) )"
                 R"(column=(type=char(9) name=fruit dbname="fruit") sort="fruit A, last D") )"
                 R"(group(level=3 by=("fruit")) group(level=1 by=("twice")) )" +
                 compute("first", "second + 1") + compute("second", "third + 1") + compute("third", "last + 1") +
                 compute("last", "price") + compute("here", "there") + compute("there", "here") +
                 "column(band=trailer.3 id=2" + place + ") column(band=detail id=3" + place +
                 ") text(band=detail text=\"fruit\"" + place + ") " + compute("named", "fruit")));
    ASSERT_TRUE(report.instance) << toUtf8(report.error);
    VX_INSTANCE& instance = *report.instance;
    // Collects the source of each unresolved expression, not the name of its field. The field here
    // has the source "there", so that word comes first.
    std::string pending;
    forEachValue(instance, [&](Attr& value) { pending += value->pending ? toUtf8(value->source) + " " : ""; });
    EXPECT_EQ(pending, "there here ");  // each of these two fields uses the other
    EXPECT_EQ(instance.table->sort.keys.size(), 2u);

    // A computed column becomes a computed field, and the columns after it move up.
    ASSERT_EQ(instance.table->columnCount(), 2);
    EXPECT_EQ(as<VX_GOB_COMPUTE>(instance.groups[1]->trailer.objects.at(0).get())->expression->source, u"price * 2");
    const auto* fruit = as<VX_GOB_COLUMN>(instance.objectNames.at(u"fruit"));
    EXPECT_EQ(fruit->column, 2);
    EXPECT_EQ(instance.table->column(2).shownBy, fruit);

    // The text "fruit" and the expression fruit are different values.
    const auto& objects = instance.detail.objects;
    // The text stands second to last and the field named is last, so the order of the definition
    // matters here. Equal values are shared, but these two must not be: one is a literal, the
    // other has a tree.
    EXPECT_FALSE(as<VX_GOB_TEXT>(objects[objects.size() - 2].get())->text->tree);
    EXPECT_TRUE(as<VX_GOB_COMPUTE>(objects.back().get())->expression->tree);
}

// The new table has price as column 1 and day as column 2. The column object is bound by its id
// and now shows day, while the field and the graph are bound by name and follow price to column 1.
TEST(Compile, letsASecondTableStatementReplaceTheFirst) {
    const std::u16string object =
        uR"(column(band=detail id=2 x="5" y="2" width="30" height="4") )"
        uR"(compute(band=detail expression="price" x="5" y="2" width="3" height="4") )"
        uR"(graph(band=detail category="price" x="5" y="2" width="3" height="4") )";
    const CompiledReport report = compileText(table(object + uR"(table(column=(type=number name=price dbname="p") )"
                                                             uR"(column=(type=date name=day dbname="d")))"));
    ASSERT_TRUE(report.instance) << toUtf8(report.error);
    const VX_INSTANCE& instance = *report.instance;
    EXPECT_EQ(instance.table->column(2).shownBy, instance.detail.objects[0].get());
    EXPECT_EQ(as<VX_GOB_COMPUTE>(instance.detail.objects[1].get())->expression->tree->column, 1);
    EXPECT_EQ(as<VX_GOB_GRAPH>(instance.detail.objects[2].get())->category.data->items.at(0)->tree->column, 1);
    // The new table has one column, so id 2 of the column object no longer exists.
    EXPECT_NE(errorOf(table(object + uR"(table(column=(type=number name=price dbname="p")))")), "");
    // The picture was accepted with a blob as column 1, and the check must be made again when that
    // column turns into a date.
    EXPECT_NE(
        errorOf(uR"(release 10; table(column=(type=blob dbname="b")) inkpic(band=detail id=1 table="t" keyclause="k" )"
                uR"(backimage="" x="1" y="1" width="9" height="9") table(column=(type=date dbname="d")))"),
        "");
}
