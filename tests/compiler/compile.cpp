#include "engine/compiler/compile.h"

#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/walk.h"
#include "engine/compiler/write.h"
#include "engine/model/column_object.h"
#include "engine/model/shapes.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>

namespace {

std::u16string table(std::u16string_view more) {
    return u"release 10; table(column=(type=char(10) name=fruit dbname=\"fruit\") "
           u"column=(type=number key=yes update=yes name=price dbname=\"price\")) " +
           std::u16string(more);
}

std::string errorOf(const std::u16string& text) { return toUtf8(vxCompileText(text).error); }

}  // namespace

TEST(Schema, tablesHoldTogether) {
    for (int kind = 0; kind <= static_cast<int>(ObjectKind::inkPicture); ++kind) {
        const Schema& schema = schemaOf(static_cast<ObjectKind>(kind));
        EXPECT_EQ(schema.faults(), std::vector<std::string>()) << schema.table().statement;
    }
    for (const Table* table : {&orvexTable, &htmlTableTable, &htmlGenTable, &xhtmlGenTable, &cssGenTable, &xmlGenTable,
                               &xsltGenTable, &jsGenTable})
        EXPECT_EQ(schemaOf(*table).faults(), std::vector<std::string>()) << table->statement;
}

TEST(Compile, readsWhatIsWritten) {
    const CompiledReport report = vxCompileText(table(
        u"text(name=Hello band=detail text=\"Hello\" x=\"1\" y=\"2\" width=\"30\" height=\"4\" font.face=\"Arial\") "
        u"text(band=header text=\"x\" x=\"1\" y=\"2\" width=\"30\" height=\"4\" slideup=allabove) "
        u"COLUMN(band=detail id=2 x=\"5\" y=\"2\" width=\"30\" height=\"4\" ddlb.limit=7 edit.limit=50000)"));
    ASSERT_TRUE(report.instance) << toUtf8(report.error);
    const VX_INSTANCE& instance = *report.instance;
    ASSERT_EQ(instance.detail.objects.size(), 2u);
    const auto* text = as<VX_GOB_TEXT>(instance.detail.objects[0].get());
    EXPECT_EQ(text->name, u"hello");
    EXPECT_EQ(std::get<Text>(text->font.face->literal), u"Arial");
    EXPECT_EQ(text->x, instance.header.objects[0]->x);  // equal values are one record
    EXPECT_EQ(instance.header.objects[0]->slideUp, SlideUp::allAbove);
    const auto* column = as<VX_GOB_COLUMN>(instance.detail.objects[1].get());
    EXPECT_EQ(column->name, u"price");
    EXPECT_EQ(std::get<DropDownList>(column->edit).limit, 7);
    EXPECT_EQ(instance.table->column(2).shownBy, column);
    EXPECT_EQ(instance.rightmostEdge, 35);
}

TEST(Compile, tellsWhereATextIsWrong) {
    const struct {
        std::u16string text;
        const char* error;
    } cases[] = {
        {u"", "Orvex syntax has incorrect release number."},
        {u"release 11; table()", "Orvex syntax has incorrect release number."},
        {u"$KRExport x", "Orvex syntax has incorrect release number."},
        {u"release 10; orvex(units=1)", "Line 1  Column 27: incorrect syntax."},  // no table
        {u"release 10;\norvex(units=4)", "Line 2  Column 14: incorrect syntax."},
        {table(u"\nbutton(x=\"1\")"), "Line 2  Column 13: incorrect syntax."},  // sizes are missing
        {table(u"\ntext(band=nowhere"), "Line 2  Column 18: incorrect syntax."},
        {table(u"detail[2](height=1)"), "Line 1  Column ..."},
        {table(u"column(band=detail id=3 x=\"5\" y=\"2\" width=\"30\" height=\"4\")"), "Line 1  Column ..."},
        {u"release 10; table(column=(type=number name=a))", "Line 1  Column 45: incorrect syntax."},
        {u"release 10; table(retrieve=\"SELECT :a\")", "Line 1  Column 39: incorrect syntax."},
    };
    for (const auto& [text, expected] : cases) {
        const std::string error = errorOf(text);
        const std::string_view start(expected);
        if (start.ends_with("..."))
            EXPECT_TRUE(error.starts_with(start.substr(0, start.size() - 3))) << toUtf8(text);
        else
            EXPECT_EQ(error, expected) << toUtf8(text);
    }
    EXPECT_EQ(errorOf(table(u"combine() header[2](height=5)")), "");
    EXPECT_EQ(errorOf(u"$KRExport x\nRELEASE 5 ; table(retrieve=\"SELECT ':a' /* :b */\")"), "");
}

TEST(Compile, examplesSurviveWriting) {
    int count = 0;
    for (const auto& file : std::filesystem::directory_iterator("examples")) {
        if (file.path().extension() != ".orvex") continue;
        ++count;
        std::stringstream text;
        text << std::ifstream(file.path()).rdbuf();
        const CompiledReport first = vxCompileText(fromUtf8(text.str()));
        ASSERT_TRUE(first.instance) << file.path() << toUtf8(first.error);
        forEachValue(*first.instance, [&](Attr& value) {
            if (value->root == Root::list) return;  // a crosstab's lists name columns of the rows that it is made from
            EXPECT_FALSE(value->pending) << file.path() << toUtf8(value->source);
        });
        const std::u16string written = vxWriteSyntax(*first.instance);
        const CompiledReport second = vxCompileText(written);
        ASSERT_TRUE(second.instance) << toUtf8(second.error) << "\n" << toUtf8(written);
        EXPECT_EQ(toUtf8(vxWriteSyntax(*second.instance)), toUtf8(written));
    }
    EXPECT_GT(count, 0);
}
