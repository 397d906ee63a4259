// Reports that are generated for columns that a program describes. The program also passes a text that describes the
// style of the report.
#include "engine/messages/messages.h"
#include "engine/syntaxgen/presentation.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/syntax.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <iterator>
#include <string>

namespace {

// Builds report definitions from column descriptions, a select and a style text, compiles them,
// and checks parts of the definition or properties of the compiled report. The columns in `order`
// serve the tests of styles, mistakes and arguments. generated() hands back the definition and the
// error message together; two tests call the generator directly, because they read properties of
// the report before it is freed. The last test generates nothing and checks what the parser of the
// style text stores in a Presentation.
constexpr VX_DESC_COLUMN order[] = {
    {.name = u"id", .type = 12, .length = 6},
    {.name = u"customer_name", .type = 1, .length = 20, .heading = u"Customer"},
    {.name = u"amount", .type = 10, .decimals = 2},
    {.name = u"with_tax", .type = 2, .length = 10, .expression = uR"(amount * 1.2 + len("a"))"},
};

// Generates a definition for the columns and compiles it. Returns the error message, which is empty if all is well.
std::string generated(const char16_t* description, std::string& syntax, const VX_COLUMN_DESCRIPTION& columns,
                      const char16_t* source = u"select 1") {
    // Nothing is stored here before the call, so the returned message depends on the generator
    // writing an empty text on success. If it fails, vxCompile() is skipped and the generator's
    // message stays in place.
    char16_t error[256];
    const char16_t* text = vxSyntaxFromDesc(&columns, source, nullptr, description, error);
    syntax = text ? toUtf8(text) : "";
    const VX_HANDLE report = text ? vxCompile(text, error, nullptr, nullptr) : 0;
    // This also runs after a failure: freeing null must return 0, and freeing a real text 1.
    EXPECT_EQ(vxSyntaxFree(text), text != nullptr);
    vxFree(report);
    return toUtf8(error);
}

// vxSyntaxFromDesc() generates the definition of a report from a list of columns and a description of the style.
TEST(SyntaxFromColumns, followsTheDescriptionOfTheStyle) {
    const VX_COLUMN_DESCRIPTION columns = {.count = std::size(order), .columns = order};
    // Column numbers in a style count from 1, so group(2 newpage) groups by order[1], which is
    // customer_name. The column with_tax has an expression and therefore becomes a compute. A null
    // description must work too.
    const struct {
        const char16_t* description;
        const char* contains;
    } cases[] = {
        {nullptr, "compute(name=with_tax band=detail"},
        {u"style(type=tabular) orvex(rows_per_detail=2)", "row_in_detail=2"},
        {u"style(type=tabular headers=3)", "text(name=customer_name_t band=header[3]"},
        {u"style(type=group) group(2 newpage)", R"(by=("customer_name"  ) newpage=yes ))"},
        {u"style(type=form vertical_size=1)", "text=\"Customer:\""},
        {u"style(type=label)", "label.columns=1"},
        {u"style(type=nested)", "processing=5"},
        {u"style(type=graph)", "values=\"sum(amount for graph)\""},
        {u"orvex(units=2 print.margin.left=500 row.resize=1)", "print.margin.left=500"},
        {uR"(column(font.face="Arial" font.height=-12) text(alignment=0))",
         "font.face=\"Arial\" font.family=\"0\" font.height=\"-12\""},
    };
    for (const auto& [description, contains] : cases) {
        std::string syntax;
        const std::string shown = description ? toUtf8(description) : "none";
        EXPECT_EQ(generated(description, syntax, columns), "") << shown << "\n" << syntax;
        EXPECT_NE(syntax.find(contains), syntax.npos) << shown << "\n" << syntax;
    }
}

TEST(SyntaxFromColumns, reportsMistakesInTheStyleAndTheColumns) {
    std::string syntax;
    const VX_COLUMN_DESCRIPTION columns = {.count = std::size(order), .columns = order};
    // The message must quote the whole description, not only the part that is wrong.
    for (const char16_t* description :
         {u"style(type=table)", u"style(type=form", u"orvex(units=4)", u"colour(1)", u"style(type form)", u"title()"})
        EXPECT_EQ(generated(description, syntax, columns),
                  toUtf8(vxFormatMessage(MessageName::badStyle, {description})));

    // One vector serves both sides of the limit, because count decides how many columns are used.
    // 1000 columns still compile, although they all have the same name; one more is refused before
    // there is a definition.
    std::vector<VX_DESC_COLUMN> many(1001, {.name = u"a", .type = 2});
    EXPECT_EQ(generated(nullptr, syntax, {.count = 1000, .columns = many.data()}), "");
    EXPECT_EQ(generated(nullptr, syntax, {.count = 1001, .columns = many.data()}),
              "Cannot generate Orvex with more than 1000 columns.");
    const VX_DESC_COLUMN unknown = {.name = u"ink", .type = 8};
    EXPECT_NE(generated(nullptr, syntax, {.count = 1, .columns = &unknown}), "");
}

TEST(SyntaxFromColumns, declaresTheArgumentsOfTheSelect) {
    // The argument `nothing` has type 11 and is missing from the list expected below. The argument
    // `from` is declared even though the select does not mention it.
    constexpr VX_ARGUMENT arguments[] = {{u"least", 1}, {u"kinds", 4}, {u"nothing", 11}, {u"from", 7}};
    const VX_ARGUMENT_LIST list = {std::size(arguments), arguments};
    const VX_COLUMN_DESCRIPTION columns = {.count = 1, .columns = order};
    const char16_t* text =
        vxSyntaxFromDesc(&columns, u"select id from t where a > :least and k in (:kinds)", &list, nullptr, nullptr);
    const VX_HANDLE report = vxCompile(text, nullptr, nullptr, nullptr);
    ASSERT_TRUE(report) << toUtf8(text);
    const char16_t* known = vxDescribe(report, u"orvex.table.arguments");
    EXPECT_EQ(toUtf8(known), "least\tnumber\nkinds\tstringlist\nfrom\tdate");
    // vxStgFree() takes the report that returned the text, so it must run before vxFree().
    vxStgFree(report, known);
    vxSyntaxFree(text);
    vxFree(report);
}

// Names, headings and selects can contain any characters. They must not be read as parts of the definition.
TEST(SyntaxFromColumns, textNeverBecomesSyntax) {
    // The quotes and the parenthesis would end a string and its element if they were copied
    // unchanged, and a second text element would follow.
    const char16_t* const odd = u"a\" x=\"1\") text(band=detail ~\" \\ \t\r\n";
    const VX_DESC_COLUMN column = {.name = odd, .type = 2, .heading = odd};
    const VX_COLUMN_DESCRIPTION columns = {.count = 1, .columns = &column};
    char16_t error[256];
    // The title stands in single quotes. The odd text contains none, so it cannot end the title
    // early.
    const std::u16string title = u"style(type=group) group(1) title('" + std::u16string(odd) + u"')";
    const char16_t* text = vxSyntaxFromDesc(&columns, odd, nullptr, title.c_str(), error);
    const VX_HANDLE report = vxCompile(text, error, nullptr, nullptr);
    ASSERT_TRUE(report) << toUtf8(error) << toUtf8(text);
    const char16_t* source = vxDescribe(report, u"orvex.table.procedure");
    // Compiling is not enough as proof: the fragment must still be inside the select, not turned
    // into an element of its own.
    EXPECT_NE(std::u16string(source).find(u"text(band=detail"), std::u16string::npos);
    vxStgFree(report, source);
    vxSyntaxFree(text);
    vxFree(report);
}

TEST(Presentation, readsLengthsFontsAndGroups) {
    Presentation wanted;
    ASSERT_TRUE(vxGenParseDescription(
        wanted,
        u"STYLE(Type=grid horizontal_spread=(-7)) ORVEX(UNITS=2) text(font.pitch=1 font.family=3) "
        uR"(crosstab(numvalues=2 computations = "sum" "count") group(1 3 newpage))"));
    EXPECT_EQ(wanted.acrossSpread.units, -7);
    // The description sets neither margin, so this value and the next one are defaults.
    EXPECT_EQ(wanted.leftMargin.units, 31);  // three pixels
    EXPECT_EQ(wanted.print.marginLeft, 250);
    EXPECT_EQ(wanted.text.font.pitch, 1);
    EXPECT_EQ(wanted.text.font.family, 3);
    EXPECT_EQ(wanted.crosstab.computations, (std::vector<Text>{u"sum", u"count"}));
    // group() mixes column numbers with a word: 1 and 3 go into the list, and newpage sets the
    // flag below.
    EXPECT_EQ(wanted.groupColumns, (std::vector<int>{1, 3}));
    EXPECT_TRUE(wanted.newPage);
}

}  // namespace
