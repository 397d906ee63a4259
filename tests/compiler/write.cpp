// Writing definitions. Programs and tools compare them as texts, so even the spaces must not change.
#include "engine/compiler/write.h"

#include "engine/compiler/compile.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

// Compiles a definition whose parts are in an unusual order and partly left out, and compares the
// complete written text. Then it checks the rows of `data`, which the text doesn't contain, and
// finally that the expected text is written unchanged when it is compiled itself.
TEST(Write, putsDefinitionsIntoAFixedFormat) {
    // The delimiter `~` is needed because the definition itself contains a bracket followed by a
    // quote, which would end a plain raw string.
    const CompiledReport report = compileText(fromUtf8(R"~($KRExport somewhere.orvex
release 9;
orvex(units=1 timer_interval=500 color=255 processing=0 pointer="hand!" print.documentname="A ~"b~"" print.columns=2 print.columns.width=40 print.prompt=yes row.resize=1 rows_per_detail=2)
header(height=10 color="1" pointer="hand!") header[2](height=4) detail(height=20 height.autosize=yes color="0~tif(price > 1, 1, 0)")
table(column=(type=char(10) key=yes update=yes name=Fruit dbname="t.fruit" validation="len(fruit) > 0" validationmsg="'a ~"b~"'" initial="x" values="One~t1/Two~t2/")
 column=(type=decimal(20) updatewhereclause=no identity=yes name=price dbname="t.price" criteria.dialog=yes)
 procedure="exec p :least, ':no'" language="l" insert.method="i" insert.method.type=SP
 insert.method.arguments=(("a", column=("fruit", orig, inout)), ("b", compute=("c")) ("d", expression=("1 + 1")) ("e", unused))
 delete.method="d" update="t" updatewhere=2 updatekeyinplace=yes retrieve.asneeded=yes data.storage=disk
 arguments=(("least", number) ("names", stringlist)) sort="price D, fruit" filter="price > 1")
group(level=2 header.height=1 trailer.height=2 by=(2) newpage=yes trailer.color="3" sort="price A")
group(level=1 header.height=3 trailer.height=4 by=("fruit", "price") resetpagecount=yes)
sparse(names="fruit") data("a", 1.5 null -2)
text(band=trailer.2 name=T text="a~000b" x="1" y="2" width="3" height="4" slideup=directlyabove moveable=1)
htmltable(border="1") xhtmlgen(browser="b") cssgen(publishpath="p")
)~"));
    // Must stop the test here, because `instance` is dereferenced below.
    ASSERT_TRUE(report.instance) << toUtf8(report.error);
    std::string expected;
    // The expected text shows what the writer normalizes. `header` becomes `header[1]`,
    // `decimal(20)` becomes `decimal(18)`, `by=(2)` becomes the name of the second column, and the
    // groups are sorted by level. Bands that weren't given appear with height 0. Some lines
    // contain real tabs or end in a space. An editor that replaces or trims these breaks the test.
    // Each line feed is turned into the `\r\n` that the writer uses.
    for (const char character : std::string_view(R"~(release 10;
orvex ( units=1 timer_interval=500 color=255 processing=0 pointer="hand!"  print.documentname="A ~"b~""  print.orientation=0 print.margin.left=0 print.margin.right=0 print.margin.top=0 print.margin.bottom=0 print.paper.size=0 print.paper.source=0 print.prompt=yes print.columns=2 print.columns.width=40 selected.mouse=no row.resize=1 rows_per_detail=2)
header[1](height=10 color="1" pointer="hand!" )
header[2](height=4 )
summary(height=0 )
footer(height=0 )
detail(height=20 color="0	if(price > 1, 1, 0)"  height.autosize=yes)
table(column=(type=char(10) key=yes update=yes updatewhereclause=yes validation="len(fruit) > 0" validationmsg="'a ~"b~"'" initial="x" name=fruit dbname="t.fruit" 
 values="One	1/Two	2/"  )
column=(type=decimal(18) identity=yes updatewhereclause=no criteria.dialog=yes name=price dbname="t.price"  )
 procedure="exec p :least, ':no'"
  language="l"
  insert.method.type = SP insert.method = "i" insert.method.arguments = ( ( "a", COLUMN=("fruit", ORIG, INOUT)), ( "b", COMPUTE=("c")), ( "d", EXPRESSION=("1 + 1")), ( "e", UNUSED) )
 delete.method.type = SQL delete.method = "d"
 update="t" updatewhere=2 updatekeyinplace=yes
  retrieve.asneeded=yes
  data.storage=disk
  arguments=(("least", number), ("names", stringlist))
 sort="price D, fruit A"
 filter="price > 1"
 )
group(level=1 header.height=3 trailer.height=4 by=("fruit" "price"  ) resetpagecount=yes )
group(level=2 header.height=1 trailer.height=2 by=("price"  ) trailer.color="3"  sort=" price A "newpage=yes )
text(name=t moveable=1 slideup=directlyabove band=trailer.2 x="1" y="2" height="4" width="3" text="a~000b" )
sparse(names="fruit")
htmltable(border="1" )
xhtmlgen(browser="b" ) cssgen(publishPath="p" )
)~"))
        expected += character == '\n' ? "\r\n" : std::string(1, character);
    EXPECT_EQ(toUtf8(vxWriteSyntax(*report.instance)), expected);

    // The four values of `data` fill the two columns row by row: `"a"` and 1.5, then null and -2.
    // So the null is in the first column of the second row.
    const auto& rows = report.instance->table->storedRows;
    // The size must be right before the rows are indexed.
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_EQ(std::get<Text>(rows[0][0]), u"a");
    EXPECT_TRUE(isNull(rows[1][0]));
    // The written text must be a fixed point: compiling it must neither lose nor reorder anything.
    EXPECT_EQ(toUtf8(vxWriteSyntax(*compileText(fromUtf8(expected)).instance)), expected);
}

// Writes the definition of a compiled report, compiles this text, and writes it again. Both texts must be the same.
TEST(Write, givesTheSameTextIfItsResultIsCompiledAgain) {
    // Put before each case, so the cases contain only the statements that they are about. The
    // column gives `id=1` something to refer to.
    const std::u16string start = uR"(release 10; table(column=(type=blob name=a dbname="a")) )";
    constexpr struct {
        // `text` is the rest of the definition. `kept` is a piece that the written text must
        // contain.
        const char16_t *text, *kept;
    } cases[] = {
        // labels show one row each, so row_in_detail is left out
        {u"orvex(processing=2 rows_per_detail=2) "
         uR"(column(band=detail id=1 x="1" y="1" width="1" height="1" row_in_detail=2))",
         u"id=1 x="},
        // A tab can separate a constant from its expression. Here, the tab is within the expression, and must stay
        // there.
        {uR"(tableblob(band=detail id=1 x="1" y="1" width="1" height="1" table="t" keyclause="k" )"
         u"template=\"x\" clientname=\"'a' +\t'b'\")",
         u"clientname=\"'a' +\t'b'\""},
    };
    for (const auto& [text, kept] : cases) {
        const CompiledReport report = compileText(start + text);
        ASSERT_TRUE(report.instance) << toUtf8(report.error);
        const std::u16string written = vxWriteSyntax(*report.instance);
        // Comparing the two written texts isn't enough, because both could lack the same thing. In
        // the first case, `id=1 x=` is only found if nothing stands between the two attributes.
        EXPECT_NE(written.find(kept), written.npos) << toUtf8(written);
        // If the tab of the second case were taken for a separator, the second compilation would
        // split the expression and the texts would differ.
        EXPECT_EQ(toUtf8(vxWriteSyntax(*compileText(written).instance)), toUtf8(written));
    }
}
