// Reports as web pages: plain forms, tables, and objects at fixed positions.
#include "engine/layout/layout.h"
#include "engine/model/life.h"
#include "engine/web/html/gen_args.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/save.h"
#include "orvex/web.h"
#include "platform/settings/settings.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <set>
#include <string>

namespace {

constexpr const char16_t* stock =
    u"release 10; orvex(units=1) header(height=20) detail(height=60) summary(height=0) footer(height=30)"
    uR"(table(column=(type=char(40) name=fruit dbname="fruit") column=(type=decimal(2) name=price dbname="price"))"
    u" column=(type=char(1) name=kind dbname=\"kind\" values=\"Sweet\tS/Sour\tA/\")"
    uR"( column=(type=char(1) name=fresh dbname="fresh") column=(type=char(20) name=secret dbname="secret")))"
    uR"(data("Apple", 1.25, "S", "Y", "pw", "<b>~"&", null, "X", "N", "", "Plum", 3, "A", "Y", )"
    u"\"\", )"
    uR"(text(band=header text="&Fruit && more" x="0" y="2" width="90" height="16"))"
    uR"(column(name=fruit band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10 edit.limit=40))"
    uR"(column(name=price band=detail id=2 x="100" y="0" width="60" height="18" format="0.00" alignment="1"))"
    uR"(column(name=kind band=detail id=3 x="170" y="0" width="60" height="18" tabsequence=20 ddlb.limit=0))"
    uR"(column(name=fresh band=detail id=4 x="0" y="20" width="60" height="18" tabsequence=30 )"
    u"checkbox.text=\"Fre&sh\""
    uR"( checkbox.on="Y" checkbox.off="N"))"
    uR"(column(name=secret band=detail id=5 x="100" y="20" width="60" height="18" tabsequence=40 )"
    u"edit.password=yes)"
    uR"(button(name=send band=footer text="Send" action="0" x="0" y="0" width="60" height="20"))"
    uR"(button(name=away band=footer text="Clear" action="3" x="70" y="0" width="60" height="20"))";

struct Limits {
    int firstRow = 0, lastRow = 0, firstColumn = 0, lastColumn = 0;
};

class WebPages : public testing::Test {
protected:
    void open(const char16_t* text) {
        char16_t mistake[256] = {};
        report_ = vxCompile(text, mistake, nullptr, nullptr);
        ASSERT_EQ(vxInstanceInit(report_), 1) << toUtf8(mistake);
    }
    void SetUp() override { open(stock); }
    void TearDown() override { vxFree(report_); }

    void modify(const char16_t* text) {
        const char16_t* mistake = vxModify(report_, text);
        EXPECT_EQ(toUtf8(mistake ? mistake : u""), "");
        vxStgFree(report_, mistake);
    }
    std::string describe(const char16_t* request) {
        const char16_t* answer = vxDescribe(report_, request);
        const std::string text = toUtf8(answer ? answer : u"gone");
        vxStgFree(report_, answer);
        return text;
    }
    std::string form(Limits limits = {}, const char16_t* url = u"/save?a=1&b=\"2") {
        const char16_t *markup = nullptr, *extra = nullptr;
        EXPECT_EQ(vxGenerateHTMLForm(report_, &markup, &extra, url, limits.firstRow, limits.lastRow, limits.firstColumn,
                                     limits.lastColumn, 0),
                  0);
        EXPECT_EQ(std::u16string_view(extra ? extra : u""), u"  ");
        const std::string page = toUtf8(markup ? markup : u"");
        vxStgFree(report_, markup);
        vxStgFree(report_, extra);
        return page;
    }

    VX_HANDLE report_ = 0;
};

void expectParts(const std::string& page, std::initializer_list<std::string_view> parts) {
    std::size_t place = 0;
    for (const std::string_view part : parts) {
        const std::size_t found = page.find(part, place);
        EXPECT_NE(found, page.npos) << part << "\n  is missing or at another place in\n" << page.substr(place);
        if (found != page.npos) place = found + part.size();
    }
}
std::size_t countOf(std::string_view part, const std::string& page) {
    std::size_t count = 0;
    for (std::size_t at = page.find(part); at != page.npos; at = page.find(part, at + part.size())) ++count;
    return count;
}

TEST_F(WebPages, plainFormsHaveControlsForTheirFields) {
    const std::string page = form();
    expectParts(page, {R"(<FORM  NAME="" METHOD="POST" ACTION="/save?a=1&amp;b=&quot;2">)", "<TABLE", "<TH ALIGN=left",
                       "Fruit&nbsp;&amp;&nbsp;more</TH>", "<INPUT TYPE=\"text\" NAME=\"fruit_0\"",
                       R"( MAXLENGTH=40 VALUE="Apple">)", " ALIGN=right", ">1.25</TD>", R"(<SELECT NAME="kind_0">)",
                       R"(<OPTION VALUE="S" SELECTED>Sweet)", "</SELECT>",
                       "<INPUT TYPE=\"checkbox\" NAME=\"fresh_0\" CHECKED VALUE=\"Y\"", ">Fresh",
                       "<INPUT TYPE=\"password\" NAME=\"secret_0\"", R"( VALUE="">)",
                       // Values are escaped, so they can't contain tags. A value that is not in the list is kept
                       "NAME=\"fruit_1\"", R"( VALUE="&lt;b&gt;&quot;&amp;">)", R"(<OPTION VALUE="X" SELECTED>X)",
                       R"(<INPUT TYPE="submit" NAME="send" VALUE="Send">)", "</TABLE>", "</FORM>"});
    EXPECT_EQ(page.find("Clear"), page.npos) << "an action that pages do not have";
    modify(u"fruit.font.height='-10' fruit.width='140'");
    expectParts(form(), {R"(NAME="fruit_0" SIZE=20 )"});
    EXPECT_EQ(countOf("<FORM", form({}, nullptr)), 0u);
}

TEST_F(WebPages, formsShowTheRequestedRowsAndColumns) {
    const struct {
        Limits limits;
        std::string_view rows;  // the rows whose fields are on the page
        bool hasPrice;
    } cases[] = {{{}, "012", true},   {{0, 1}, "012", true},      {{2, 3}, "12", true},
                 {{3, 0}, "2", true}, {{2, 99}, "12", true},      {{3, 2}, "", false},
                 {{9, 9}, "", false}, {{1, 1, 1, 1}, "0", false}, {{1, 1, 2, 3}, "", true}};
    for (const auto& [limits, rows, hasPrice] : cases) {
        const std::string page = form(limits);
        std::string found;
        for (const char row : {'0', '1', '2'})
            if (page.find(std::string("NAME=\"fruit_") + row) != page.npos) found += row;
        const std::string name = std::to_string(limits.firstRow) + " to " + std::to_string(limits.lastRow);
        EXPECT_EQ(found, rows) << name;
        EXPECT_EQ(page.find("</TD>\r\n    <TD ALIGN=right") != page.npos || page.find(">1.25<") != page.npos ||
                      page.find(">3.00<") != page.npos,
                  hasPrice)
            << name;
    }
}

TEST_F(WebPages, doNotChangeTheDefinition) {
    const std::string before = describe(u"orvex.syntax");
    EXPECT_NE(describe(u"orvex.data.html") + form(), "");
    EXPECT_EQ(describe(u"orvex.syntax"), before);
}

// A column that no object shows is only used in computations, so the page has no space for it.
TEST_F(WebPages, haveNoSpaceForHiddenColumns) {
    const auto table = [&](const char16_t* column) {
        vxFree(report_);
        open((u"release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=0) footer(height=0)"
              uR"(table(column=(type=long name=a dbname="a"))" +
              std::u16string(column) +
              uR"() data(1, 2) column(name=a band=detail id=1 x="5" y="1" width="50" height="18"))")
                 .c_str());
        return describe(u"orvex.data.htmltable");
    };
    EXPECT_EQ(table(uR"( column=(compute="a + 1" name=c))"), table(u""));
}

// A page contains all texts of a row, even if one of them is far to the right in the report.
TEST_F(WebPages, containTextsThatAreFarToTheRight) {
    vxFree(report_);
    open(
        u"release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=0) footer(height=0)"
        uR"(table(column=(type=long name=a dbname="a")) data(1))"
        uR"(text(name=first band=detail text="first" x="5" y="1" width="50" height="18"))"
        uR"(text(name=second band=detail text="second" x="12000" y="1" width="50" height="18"))"
        uR"(text(name=third band=detail text="third" x="24000" y="1" width="50" height="18"))");
    const std::string page = describe(u"orvex.data.htmltable");
    for (const char* text : {"first", "second", "third"}) EXPECT_NE(page.find(text), page.npos) << text;
}

// In a saved file, the user can't turn pages, so the file contains all rows.
TEST_F(WebPages, areSavedWithAllRows) {
    modify(u"orvex.htmlvx=yes orvex.htmlgen.pagesize='1'");
    const std::filesystem::path path = std::filesystem::path(testing::TempDir()) / "all_rows.html";
    EXPECT_EQ(vxOpSaveAs(report_, path.u16string().c_str(), 16, 4), 3);
    std::ifstream file(path);
    const std::string page(std::istreambuf_iterator<char>(file), {});
    std::filesystem::remove(path);
    for (const char* field : {"fruit_0", "fruit_1", "fruit_2"}) EXPECT_NE(page.find(field), page.npos) << field;
}

TEST_F(WebPages, tabOrderBeginsInTheFirstField) {
    vxFree(report_);
    open(
        uR"(release 10; orvex(units=1 htmlvx=yes) detail(height=20) table(column=(type=long name=a dbname="a")))"
        uR"( data(1, 2) column(name=a band=detail id=1 x="0" y="0" width="60" height="18" tabsequence=1))"
        uR"_( htmlgen(browser="Mozilla/5.0 (X11; Linux)"))_");
    expectParts(describe(u"orvex.data.html"), {"NAME=\"a_0\"", "TABINDEX=1 ", "NAME=\"a_1\"", "TABINDEX=2 "});
}

TEST_F(WebPages, formsNeedAReportWithObjects) {
    const char16_t *markup = u"old", *extra = u"old";
    EXPECT_EQ(vxGenerateHTMLForm(0, &markup, &extra, u"", 0, 0, 0, 0, 0), -5);
    EXPECT_EQ(markup, nullptr);
    EXPECT_EQ(extra, nullptr);

    vxFree(report_);
    open(
        u"release 10; orvex() header(height=0) detail(height=0) summary(height=0) footer(height=0)"
        uR"(table(column=(type=char(9) name=a dbname="t.a") column=(type=long dbname="t.second")) data("<x>", 7, )"
        u")");
    EXPECT_EQ(vxGenerateHTMLForm(report_, &markup, &extra, u"", 0, 0, 0, 0, 0), -5);
    EXPECT_EQ(describe(u"orvex.data.html"),
              "<TABLE BORDER>\r\n<TR><TH>a</TH><TH>second</TH></TR><TR><TD>&lt;x&gt;</TD><TD>7</TD></TR></TABLE>\r\n");
}

// The page of a chart is a table of its data.
TEST_F(WebPages, hidePasswordsInTheDataOfAChart) {
    vxFree(report_);
    open(
        u"release 10; orvex(processing=3) detail(height=20)"
        uR"(table(column=(type=char(9) name=name dbname="name") column=(type=char(9) name=word dbname="word")))"
        uR"( data("Ann", "secret") column(name=name band=detail id=1 x="0" y="0" width="90" height="18"))"
        uR"(column(name=word band=detail id=2 x="90" y="0" width="90" height="18" edit.password=yes))");
    EXPECT_EQ(describe(u"orvex.data.htmltable"),
              "<TABLE BORDER>\r\n<TR><TH>name</TH><TH>word</TH></TR><TR><TD>Ann</TD><TD>●●●●●●</TD></TR></TABLE>\r\n");
}

TEST_F(WebPages, positionObjectsIfTheBrowserSupportsThis) {
    modify(u"orvex.htmlgen.browser='Mozilla/4.0 (compatible; MSIE 6.0; Windows)'");
    modify(u"fruit.font.face='Arial\"}</style>' fruit.font.height='-10' fruit.font.family='2' fruit.border='2'");
    const std::string page = describe(u"orvex.data.htmltable");
    expectParts(page, {"<SPAN STYLE=\"position:relative; height:230px; width:230px", R"(<STYLE TYPE="text/css">)",
                       R"(;FONT:10pt "Arialstyle", sans-serif;)", "BORDER-STYLE:solid", "</STYLE>",
                       R"(STYLE="position:absolute; top:0; width:100%; height:20px">)",
                       R"(STYLE="position:absolute; left:0; top:2px; width:90px">Fruit&nbsp;&amp;&nbsp;more</SPAN>)",
                       R"(STYLE="position:absolute; top:20px; width:100%; height:60px">)", ">Apple</SPAN>",
                       R"(STYLE="position:absolute; top:80px; width:100%; height:60px">)", "</SPAN>"});
    EXPECT_EQ(countOf("BORDER-STYLE:solid", page), 1u) << "equal looks share a class";
    EXPECT_EQ(countOf("</STYLE>", page), 1u);

    vxFree(report_);
    open(
        u"release 10; orvex(units=2) header(height=0) detail(height=250) summary(height=0) footer(height=0)"
        uR"(table(column=(type=char(9) name=a dbname="a")) data("x", ) htmlgen(htmlversion="4.0"))"
        uR"(column(name=a band=detail id=1 x="100" y="5" width="1250" height="200"))");
    expectParts(describe(u"orvex.data.html"),
                {"height:0.250in; width:1.350in", "top:0.000in; width:100%; height:0.250in",
                 "left:0.100in; top:0.005in; width:1.250in"});

    // An object in a band without height must be hidden, even if the object itself has a height.
    vxFree(report_);
    open(
        u"release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=0) footer(height=0)"
        uR"(table(column=(type=long name=a dbname="a")) data(1) htmlgen(htmlversion="4.0"))"
        uR"_(compute(name=b band=summary expression="sum(a)" x="0" y="0" width="50" height="18"))_");
    expectParts(describe(u"orvex.data.html"), {"OVERFLOW:hidden", "top:20px; width:100%; height:0\">"});
}

TEST_F(WebPages, showTheBackgroundAndTheForeground) {
    vxFree(report_);
    open(
        u"release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=0) footer(height=0)"
        uR"(table(column=(type=long name=a dbname="a")) data(1) htmlgen(htmlversion="4.0"))"
        uR"(text(name=draft band=background text="Draft" x="0" y="9" width="50" height="18"))"
        uR"(text(name=copy band=foreground text="Copy" x="0" y="9" width="50" height="18"))"
        uR"(column(name=a band=detail id=1 x="0" y="0" width="50" height="18"))");
    modify(u"orvex.htmlgen.renderbackground=yes orvex.htmlgen.renderforeground=yes");
    vxLayoutBandsForClient(*findInstance(report_), 300, 200);
    const std::string page = describe(u"orvex.data.html");
    expectParts(page, {"height:200px\">", ">Draft<", ">1<", "top:0; width:100%; height:0\">", ">Copy<"});
    EXPECT_EQ(page.find("OVERFLOW:hidden"), page.npos) << page;
}

// Each field has one frame, even if it is empty.
TEST_F(WebPages, frameEachFieldOnce) {
    modify(u"fruit.border='5' orvex.htmltable.generatecss=yes");
    std::string page = form();
    const std::size_t look = page.rfind('{', page.find("BORDER-STYLE:inset")), name = page.rfind('.', look) + 1;
    EXPECT_EQ(countOf("CLASS=" + page.substr(name, look - name) + " ", page) +
                  countOf("CLASS=" + page.substr(name, look - name) + ">", page),
              3u)
        << "fields, and not their cells";

    modify(u"orvex.htmlgen.browser='Mozilla/5.0 (X11)' orvex.htmlgen.displayonly=yes");
    expectParts(describe(u"orvex.data.html"), {"width:90px; min-height:18px\">Apple</SPAN>"});
    // With this setting, the user cannot change any values. So each field is read-only or disabled.
    modify(u"orvex.htmlgen.displayonly=no orvex.htmlgen.controldisable=yes");
    page = form();
    EXPECT_EQ(countOf(" READONLY", page), 9u);
    EXPECT_EQ(countOf(" DISABLED", page), 3u);
}

TEST_F(WebPages, showAllRowsThatAreSideBySide) {
    constexpr const char16_t* twoUp =
        u"release 10; orvex(units=1 rows_per_detail=2) header(height=0) detail(height=20) summary(height=0)"
        uR"(footer(height=0) table(column=(type=char(9) name=a dbname="a")) data("one", "two", "three", ))"
        uR"(htmlgen(htmlversion="4.0"))"
        uR"(column(name=left band=detail id=1 x="0" y="0" width="50" height="18" row_in_detail=1 tabsequence=10))"
        uR"(column(name=right band=detail id=1 x="60" y="0" width="50" height="18" row_in_detail=2 )"
        u"tabsequence=20)";
    vxFree(report_);
    open(twoUp);
    std::string page = form();
    expectParts(page, {"NAME=\"left_0\"", "VALUE=\"one\"", "NAME=\"right_1\"", "VALUE=\"two\"", "NAME=\"left_2\"",
                       "VALUE=\"three\""});
    EXPECT_EQ(countOf("NAME=\"right_", page), 1u);
    modify(u"orvex.htmlgen.htmlversion='3.2'");
    EXPECT_EQ(countOf("<INPUT", form()), 3u);

    // In a web page, as in a window, the footer shows values of the last row.
    vxFree(report_);
    open(
        u"release 10; orvex(units=1 rows_per_detail=2) header(height=0) detail(height=20) summary(height=0)"
        uR"(footer(height=20) table(column=(type=char(9) name=a dbname="a")) data("one", "two", ))"
        uR"(column(name=left band=detail id=1 x="0" y="0" width="50" height="18"))"
        uR"(compute(name=end band=footer expression="'up to ' + a" x="0" y="0" width="90" height="18" )"
        uR"_(visible="1~tif(a = 'two', 1, 0)"))_");
    expectParts(describe(u"orvex.data.html"), {">up to two<"});

    vxFree(report_);
    open(
        u"release 10; orvex(units=1 processing=2 label.width=100 label.height=40 label.rows=2 label.columns=2)"
        u"header(height=0) detail(height=40) summary(height=0) footer(height=0)"
        uR"(table(column=(type=char(9) name=a dbname="a")) data("one", "two", "three", "four", "five", ))"
        uR"(column(name=a band=detail id=1 x="5" y="4" width="50" height="18"))");
    for (const char16_t* version : {u"orvex.htmlgen.htmlversion='3.2'", u"orvex.htmlgen.htmlversion='4.0'"}) {
        modify(version);
        page = describe(u"orvex.data.html");
        expectParts(page, {">one</", ">two</", ">three</", ">four</", ">five</"});
    }
    expectParts(page, {"left:5px; top:4px;", "left:105px; top:4px;", "left:5px; top:44px;"});
}

TEST_F(WebPages, canShowEachCellOfAGridAsATable) {
    vxFree(report_);
    open(
        u"release 10; orvex(units=1 processing=1) header(height=20) detail(height=20) summary(height=0)"
        uR"(footer(height=20) table(column=(type=char(9) name=a dbname="a") column=(type=long name=b dbname="b")))"
        uR"(data("x", 1, "y", 2, ) htmlgen(htmlversion="4.0"))"
        uR"(text(name=a_t band=header text="A" x="0" y="0" width="50" height="18"))"
        uR"(column(name=a band=detail id=1 x="0" y="0" width="50" height="18"))"
        uR"(column(name=b band=detail id=2 x="60" y="0" width="50" height="18"))"
        uR"_(compute(name=sum band=footer expression="sum(b for all)" x="0" y="0" width="110" height="18"))_");
    EXPECT_EQ(countOf("<TABLE", describe(u"orvex.data.html")), 1u);
    EXPECT_EQ(countOf("BORDER-STYLE:none", describe(u"orvex.data.html")), 0u) << "a box around some cells only";
    useSettings(u"[VureDirud Behavior]\nHTMLEnhancedGrid=yes");
    const std::string page = describe(u"orvex.data.html");
    EXPECT_EQ(countOf("<TABLE HEIGHT=100%", page), 6u) << "two columns in three lines";
    expectParts(page, {">A</TH>", ">x</TD>", ">1</TD>", ">2</TD>", "</TABLE>\r\n<TABLE", ">3</TD>", "</TABLE>"});

    // Positions in the table are rounded, so the heading "B" can overlap the next column. The page must still contain
    // this column only once.
    vxFree(report_);
    open(
        u"release 10; orvex(units=1 processing=1) header(height=20) detail(height=20) summary(height=0)"
        uR"(footer(height=0) table(column=(type=long name=a dbname="a") column=(type=long name=b dbname="b"))"
        uR"( column=(type=long name=c dbname="c")) data(1, 2, 3, ) htmlgen(htmlversion="4.0"))"
        uR"(text(name=b_t band=header text="B" x="44" y="0" width="150" height="18"))"
        uR"(column(name=a band=detail id=1 x="2" y="0" width="40" height="18"))"
        uR"(column(name=b band=detail id=2 x="44" y="0" width="150" height="18"))"
        uR"(column(name=c band=detail id=3 x="196" y="0" width="50" height="18"))");
    EXPECT_EQ(countOf(">3</TD>", describe(u"orvex.data.html")), 1u);
    useSettingsFiles();
}

TEST_F(WebPages, linkToOtherPages) {
    vxFree(report_);
    open(
        u"release 10; orvex(units=1 htmlvx=yes) header(height=0) detail(height=60) summary(height=0) footer(height=20)"
        uR"(table(column=(type=char(20) name=a dbname="a") column=(type=long name=b dbname="b")))"
        uR"(data("x&y <z>", 1, "q", null, ))"
        uR"(htmlgen(generatejavascript="0" selflink="/list?all=1" selflinkargs="user=~"'me'~""))"
        u"column(name=a band=detail id=1 x=\"0\" y=\"0\" width=\"50\" height=\"18\" html.link=\"/item\""
        uR"( html.linkargs="name='a'|number='b'" html.linktarget="new"))"
        u"text(name=more band=detail text=\"<b>more</b>\" x=\"0\" y=\"20\" width=\"50\" height=\"18\""
        uR"( html.link="/more?~"><script>" html.valueishtml="1"))"
        uR"(button(name=next band=footer text="&Next" action="4" x="0" y="0" width="60" height="20" )"
        u"enabled=yes)");
    expectParts(describe(u"orvex.data.html"),
                {R"(<A HREF="/item?name=x%26y%20%3Cz%3E&amp;number=1" NAME="a_0" TARGET= "new">x&amp;y &lt;z&gt;</A>)",
                 R"(<A HREF="/more?&quot;&gt;&lt;script&gt;" NAME="more_0" ><b>more</b></A>)",
                 "<A HREF=\"/item?name=q&amp;number=NULL\"",
                 "<A HREF=\"/list?all=1&amp;user=me&amp;htmlvx_action=PageNext&amp;htmlvx_context=",
                 "\" NAME=\"next\" >Next</A>"});

    modify(u"orvex.htmlgen.generatejavascript=yes orvex.htmlgen.selflinkargs=\"user=~\"'a&amp;b'~\"\"");
    expectParts(describe(u"orvex.data.html"), {R"(ACTION="/list?all=1">)", R"(NAME="user" VALUE="a&amp;amp;b">)"});
    modify(u"orvex.htmlgen.encodeselflinkargs=no");
    expectParts(describe(u"orvex.data.html"), {R"(NAME="user" VALUE="a&amp;b">)"});
}

// Most computed fields are controls, which the browser updates. But a control can't contain a link or HTML, so computed
// fields with a link or HTML are written as texts.
TEST_F(WebPages, makeLinksOfComputedFields) {
    vxFree(report_);
    open(
        u"release 10; orvex(units=1 htmlvx=yes) detail(height=60)"
        uR"(table(column=(type=char(20) update=yes name=a dbname="a") update="t") data("x"))"
        uR"(column(name=a band=detail id=1 x="0" y="0" width="50" height="18" tabsequence=10))"
        uR"(compute(name=plain band=detail expression="a + 'y'" x="60" y="0" width="50" height="18"))"
        u"compute(name=link band=detail expression=\"a + 'z'\" x=\"0\" y=\"20\" width=\"50\" height=\"18\""
        uR"( html.link="/item" html.linkargs="name='a'"))"
        u"compute(name=bold band=detail expression=\"'<b>' + a + '</b>'\" x=\"0\" y=\"40\" width=\"50\" height=\"18\""
        uR"( html.valueishtml="1"))");
    expectParts(describe(u"orvex.data.html"),
                {"NAME=\"plain_0\"", "VALUE=\"xy\"", "<A HREF=\"/item?name=x\"", ">xz</A>", "<b>x</b>"});
}

// Objects have the same positions as in a window. If a text grows into empty space, its row does not become higher. If
// an object is empty, the object below it can slide up.
TEST_F(WebPages, positionObjectsByTheirContent) {
    vxFree(report_);
    open(
        u"release 10; orvex(units=1) header(height=0) detail(height=90 height.autosize=yes) summary(height=0)"
        uR"(footer(height=0) table(column=(type=char(90) name=a dbname="a") column=(type=char(90) name=b dbname="b")))"
        uR"(data(null, "first", "a text of some words", "second", null, "third") htmlgen(htmlversion="4.0"))"
        uR"(column(name=a band=detail id=1 x="0" y="0" width="60" height="18" height.autosize=yes))"
        uR"(column(name=b band=detail id=2 x="0" y="70" width="60" height="18"))"
        uR"(column(name=b2 band=detail id=2 x="90" y="20" width="60" height="18" slideup=allabove))");
    expectParts(describe(u"orvex.data.html"),
                {"top:0; width:100%", "left:0; top:70px", ">first<", "left:90px; top:0", ">first<",
                 "top:90px; width:100%", ">second<", "top:180px; width:100%", "left:90px; top:0", ">third<"});
}

TEST_F(WebPages, giveFieldsEnoughLines) {
    vxFree(report_);
    open(
        u"release 10; orvex(units=1) header(height=0) detail(height=20 height.autosize=yes) summary(height=0)"
        uR"(footer(height=0) table(column=(type=char(90) name=a dbname="a") column=(type=char(90) name=b dbname="b")))"
        uR"(data("one", "x~r~ny", "a text of some words", "z", ))"
        uR"(column(name=a band=detail id=1 x="0" y="0" width="60" height="18" tabsequence=10 height.autosize=yes)"
        uR"( font.height="-10") column(name=b band=detail id=2 x="70" y="0" width="60" height="18" )"
        u"tabsequence=20)");
    expectParts(form(), {"<INPUT TYPE=\"text\" NAME=\"a_0\"", "<TEXTAREA NAME=\"b_0\" ROWS=1 WRAP>x\r\ny</TEXTAREA>",
                         R"(<TEXTAREA NAME="a_1" ROWS=3 WRAP>)", "<INPUT TYPE=\"text\" NAME=\"b_1\""});
}

TEST_F(WebPages, showPicturesAndLines) {
    vxFree(report_);
    open(
        u"release 10; orvex(units=1 htmlvx=yes) header(height=0) detail(height=60) summary(height=0) footer(height=30)"
        uR"(table(column=(type=char(20) name=a dbname="a")) data("x.png", null, ))"
        uR"_(htmlgen(browser="Mozilla/5.0 (X11)" resourcebase="img"))_"
        uR"(column(name=a band=detail id=1 x="0" y="0" width="20" height="20" bitmapname=yes))"
        uR"(line(band=detail x1="0" y1="30" x2="50" y2="30" pen.style="2" pen.width="3" pen.color="255"))"
        uR"(line(band=detail x1="0" y1="40" x2="50" y2="40" pen.style="0" pen.width="0" pen.color="255"))"
        uR"(line(band=detail x1="0" y1="50" x2="50" y2="50" pen.style="5" pen.width="3" pen.color="255"))"
        uR"(button(name=next band=footer text="Next" action="4" x="70" y="5" width="60" height="20" )"
        u"enabled=yes defaultpicture=yes)");
    const std::string page = describe(u"orvex.data.html");
    EXPECT_EQ(countOf("<IMG SRC=\"x.png\"", page), 1u);
    EXPECT_EQ(countOf("<IMG SRC=\"\"", page), 0u);
    EXPECT_EQ(countOf("width:50px; height:3px", page), 2u) << "also what is not solid";
    EXPECT_EQ(countOf("width:50px; height:1px", page), 2u) << "the thinnest line";
    EXPECT_EQ(countOf("<hr", page), 4u);
    expectParts(page, {"left:70px; top:5px", "<IMG NAME=\"next\" SRC=\"img/PageNext.gif\"", "</DIV></SPAN>"});
}

TEST_F(WebPages, showTheChartsThatTheProgramPublishes) {
    vxFree(report_);
    open(
        u"release 10; orvex(units=1) header(height=0) detail(height=0) summary(height=100) footer(height=0)"
        uR"(table(column=(type=char(9) name=a dbname="a") column=(type=long name=b dbname="b")) data("x", 1, ))"
        uR"(htmlgen(htmlversion="4.0"))"
        uR"(graph(band=summary name=sales x="10" y="0" width="80" height="60" graphtype="7" range=0)"
        uR"( series="" category="a" values="b"))");
    vxSetWebRenderCallback(report_, [](VX_HANDLE, const std::uint32_t* pixels, int width, int height,
                                       const char16_t* object, int, char16_t* address, int size) {
        const std::set<std::uint32_t> colors(pixels, pixels + width * height);
        const std::u16string place =
            u"/" + std::u16string(object) + (colors.size() > 2 ? u"_drawn.png" : u"_empty.png");
        place.copy(address, static_cast<std::size_t>(size));
        return int{width == 80 && height == 60};
    });
    EXPECT_EQ(countOf("<IMG", describe(u"orvex.data.html")), 0u);
    modify(u"orvex.htmlgen.rendergraph=yes");
    expectParts(describe(u"orvex.data.html"),
                {"<IMG SRC=\"/sales_drawn.png\"", "left:10px; top:0; width:80px; height:60px"});
    vxSetWebRenderCallback(report_, nullptr);
    expectParts(describe(u"orvex.data.html"), {"<IMG SRC=\"\""});
}

TEST(WebPage, recognizesBrowsers) {
    using enum Browser::Family;
    const struct {
        std::u16string_view agent;
        Browser browser;
    } cases[] = {
        {u"Mozilla/4.0 (compatible; MSIE 6.0; Windows NT 5.1)", {internetExplorer, 6}},
        {u"Mozilla/4.0 (compatible; MSIE 5.0; Linux) Opera 7.0", {opera, 7}},
        {u"Mozilla/5.0 (Windows; U) Gecko/2003 Netscape/7.1", {netscape, 7}},
        {u"Mozilla/5.0 (X11; Linux x86_64) Gecko/2010 Firefox/115.0", {netscape, 6}},
        {u"Mozilla/4.7 [en] (X11; U)", {netscape, 4}},
        {u"Mozilla/4.7", {}},
        {u"Mozilla/4.0 (compatible; ", {}},
        {u"Mozilla/4.0 (compatible; MSIE", {internetExplorer, 0}},
        {u"curl/8.0 (x)", {}},
        {u"", {}},
    };
    for (const auto& [agent, browser] : cases) {
        EXPECT_EQ(browserOf(agent).family, browser.family) << toUtf8(agent);
        EXPECT_EQ(browserOf(agent).version, browser.version) << toUtf8(agent);
    }
}

TEST(WebPage, escapesTextsForMarkupAndAddresses) {
    std::u16string text, url;
    appendEscaped(text, u"a & b &amp; &nbsp;\u00A0<\"x\">\r\ny\nz");
    EXPECT_EQ(toUtf8(text), "a &amp; b &amp; &nbsp;&nbsp;&lt;&quot;x&quot;&gt;<BR>y<BR>z");
    appendUrlEncoded(url, u"a b/ü?&1+1\n");
    EXPECT_EQ(toUtf8(url), "a%20b%2Fü%3F%261%2B1%0A");
}

}  // namespace
