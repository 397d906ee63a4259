// Pages in XHTML. The page that the program sends must equal the page that a browser makes from data and a style sheet.
#include "engine/model/export_settings.h"
#include "engine/rows/rows.h"
#include "orvex/web.h"
#include "tests/sample_database.h"
#include "tests/web_xhtml/published.h"

#include <map>
#include <regex>

namespace {

// Returns the declarations of a style sheet by their selectors.
std::map<std::string, std::string> looksIn(const std::string& css) {
    std::map<std::string, std::string> looks;
    std::istringstream lines(css);
    for (std::string line; std::getline(lines, line);) {
        const std::size_t open = line.find('{');
        if (open == line.npos) continue;
        std::istringstream selectors(line.substr(0, open));
        for (std::string selector; std::getline(selectors, selector, ',');)
            looks[selector] += line.substr(open + 1, line.find('}') - open - 1);
    }
    return looks;
}

void useTemplate(VX_HANDLE report, const char16_t* page) {
    auto& list = findInstance(report)->exports.make().xhtml.make();
    list.templates = {{.name = u"own", .xhtml = Text(page)}};
    change(report, u"orvex.export.xhtml.usetemplate='own'");
}

// Returns a page as a text that can be compared. Classes are replaced by their declarations in the style sheet. Scripts
// and the form for requests are left out, because a page that the browser makes does not contain them.
std::string told(const std::string& page, const std::string& css) {
    const std::map<std::string, std::string> looks = looksIn(css);
    CvxXML document;
    if (!document.LoadText(fromUtf8(page))) return "no page: " + toUtf8(document.GetErrorText()) + page;
    for (const char16_t* beside : {u"script", u"link", u"form"})
        for (const XmlNode element : document.root().elements(beside))
            if (element.name() != u"form" || toUtf8(element.attribute(u"name")).ends_with("_submitForm"))
                element.remove();
    return canonical(document.root(), [&](const XmlAttribute& attribute) {
        const std::string value = toUtf8(attribute.value);
        const auto look = attribute.name == u"class" ? looks.find("." + value) : looks.end();
        // Two kinds of pages are compared. Only one of them contains the data of its rows, so that the user can sort a
        // grid by clicking its headings. The comparison leaves out the events for this.
        static const std::regex sorts("XMLVX_OrderBy\\([^)]*\\); |cursor:[a-z]*;");
        return " " + toUtf8(attribute.name) + "=" +
               std::regex_replace(look == looks.end() ? value : look->second, sorts, "");
    });
}

// A page of an example, with the rows of the sample database.
class SamplePage : public testing::TestWithParam<const char*> {
protected:
    SamplePage() : files_(GetParam()), report_(CompiledFromText::contentOf(example())) {
        const std::string database = files_.folder() / "sample.db";
        EXPECT_TRUE(makeSampleDatabase(database));
        report_.retrieve(database, 17);
        files_.clear();
        files_.steer(handle());
    }
    static std::string example() { return "examples/" + std::string(GetParam()) + ".orvex"; }
    VX_HANDLE handle() const { return report_.instance().handle; }

    std::string page() const {
        files_.clear();
        const std::string elements = describe(handle(), u"orvex.data.xhtml");
        return told(elements, files_.content(".css"));
    }
    std::string madeByBrowser() const {
        files_.clear();
        const std::string tags = describe(handle(), u"orvex.data.xmlweb");
        EXPECT_NE(tags.find("XMLVX_Begin("), tags.npos) << tags;
        return told(transformed(files_.file(".xsl"), files_.file(".xml")), files_.content(".css"));
    }

    const Published files_;
    CompiledFromText report_;
};

TEST_P(SamplePage, isTheSameIfABrowserMakesItFromData) {
    for (const char16_t* browser : {u"Mozilla/5.0 (X11; Linux)", u"Mozilla/4.0 (compatible; MSIE 6.0; Windows)"}) {
        change(handle(), u"orvex.xhtmlgen.browser='" + std::u16string(browser) + u'\'');
        expectSame(page(), madeByBrowser(), GetParam());
    }
}

TEST_P(SamplePage, isTheSameWithAnUnchangedTemplate) {
    const std::string before = page();
    const char16_t *built = nullptr, *styles = nullptr;
    if (vxBuildXHTMLTemplate(handle(), &built, &styles) != 0) return;  // the report has no objects
    useTemplate(handle(), built);
    vxStgFree(handle(), built);
    vxStgFree(handle(), styles);
    expectSame(before, page(), GetParam());
    expectSame(before, madeByBrowser(), GetParam());
}

// vxBuildXHTMLTemplate() makes a template for the page from a single row. With this template, the page must still show
// the differences between rows.
TEST(PagesOfTemplates, keepTheDifferencesBetweenRows) {
    constexpr const char* objects[] = {
        R"(column(name=a band=detail id=1 $ tabsequence=10 html.link="/x" html.linkargs="n='n'"))",
        R"(column(name=a band=detail id=1 $ html.link="x~t'/' + a" html.linktarget="x~t'w' + a"))",
        R"_(column(name=n band=detail id=2 $ tabsequence=10 protect="0~tif(n > 1, 1, 0)"))_",
        R"_(column(name=n band=detail id=2 $ tabsequence=10 protect="0~tif(n > 1, 0, 1)"))_",
        R"_(column(name=a band=detail id=1 $ tabsequence=10 html.appendedhtml="x~t'title=' + char(34) + a + char(34)"))_",
        R"_(column(name=a band=detail id=1 $ tabsequence=10 visible="1~tif(n > 1, 0, 1)"))_",
        R"(column(name=a band=detail id=1 $ tabsequence=10 html.valueishtml="1"))",
        R"_(column(name=a band=detail id=1 $ tabsequence=10 color="0~tif(n > 1, 255, 0)"))_",
        "column(name=a band=detail id=1 $ tabsequence=10 ddlb.limit=0)",
        "column(name=a band=detail id=1 $ tabsequence=10 radiobuttons.columns=1)",
        R"(column(name=a band=detail id=1 $ tabsequence=10 checkbox.text="B" checkbox.on="b" checkbox.off="c"))",
        R"(column(name=a band=detail id=1 $ tabsequence=10 editmask.mask="!!"))",
        R"(compute(name=c band=detail expression="a + '!'" $ html.link="/x" html.linkargs="n='n'"))",
        R"_(compute(name=c band=detail expression="bitmap(a)" $ html.link="/x" html.linkargs="n='n'"))_",
        R"(bitmap(name=p band=detail filename="x~ta + '.gif'" $))",
        R"(button(name=k band=detail text="Go" action="4" enabled=yes $))",
        R"(text(name=t band=detail text="x~ta + n" $))",
        R"(column(name=a band=detail id=1 $) column(name=a band=detail id=1 x="60" y="0" width="50" height="18"))",
    };
    for (std::string object : objects) {
        object.replace(object.find('$'), 1, "x=\"0\" y=\"0\" width=\"50\" height=\"18\"");
        const Published files("restyled");
        const CompiledFromText report(
            "release 10; orvex(units=1 htmlvx=yes) detail(height=20)"
            R"(table(column=(type=char(9) update=yes name=a dbname="a" values="One~tb/Two~tc/"))"
            R"( column=(type=long name=n dbname="n") update="x") data("b", 1, "c", 2))" +
            object);
        const VX_HANDLE handle = report.instance().handle;
        files.steer(handle);
        const std::string before = told(describe(handle, u"orvex.data.xhtml"), files.content(".css"));
        const char16_t *built = nullptr, *styles = nullptr;
        ASSERT_EQ(vxBuildXHTMLTemplate(handle, &built, &styles), 0);
        useTemplate(handle, built);
        const std::string page = toUtf8(built);
        vxStgFree(handle, built);
        vxStgFree(handle, styles);
        files.clear();
        expectSame(before, told(describe(handle, u"orvex.data.xhtml"), files.content(".css")), object + page);
    }
}

// A template contains each object once, and its styles apply to that object in all rows and groups. Lines and bands
// have no names in a template, so they are numbered.
TEST(PagesOfTemplates, templateStylesApplyToAllRows) {
    const Published files("rows");
    const CompiledFromText report(
        "release 10; orvex(units=1 htmlvx=yes) detail(height=20) footer(height=20)"
        R"(table(column=(type=long name=n dbname="n")) data(1, 2, 3))"
        R"(group(level=1 header.height=20 trailer.height=0 by=("n")))"
        R"(text(name=g band=header.1 text="a" x="0" y="0" width="9" height="9"))"
        R"(text(name=t band=detail text="a" x="0" y="0" width="9" height="9"))"
        R"(line(band=detail x1="0" y1="9" x2="50" y2="9" pen.style="0" pen.width="1" pen.color="0"))"
        R"(line(band=footer x1="0" y1="9" x2="50" y2="9" pen.style="0" pen.width="1" pen.color="0"))");
    files.steer(report.instance().handle);
    const std::pair<std::u16string_view, std::vector<const char*>> shown[] = {
        {u"hr1", {".webVX_hr1_0", ".webVX_hr1_1", ".webVX_hr1_2"}},
        {u"hr2", {".webVX_hr2"}},
        {u"band_0", {".other_band_0", ".other_band_1", ".other_band_2"}},
        {u"band_1", {".other_band_3"}},
        {u"detail_0", {".other_detail_0", ".other_detail_1", ".other_detail_2"}},
        {u"t", {".webVX_t_0", ".webVX_t_1", ".webVX_t_2"}},
    };
    std::u16string page = uR"(<form name="other_dataForm">)";
    for (const auto& [name, elements] : shown)
        page += u"<div class=\"other_" + std::u16string(name) + u"\" style=\"quotes:" + std::u16string(name) + u"\"/>";
    useTemplate(report.instance().handle, (page + u"</form>").c_str());
    describe(report.instance().handle, u"orvex.data.xhtml");
    const auto looks = looksIn(files.content(".css"));
    for (const auto& [name, elements] : shown)
        for (const char* element : elements)
            EXPECT_NE(looks.at(element).find("quotes:" + toUtf8(name) + ';'), std::string::npos) << element;
}

// The server sends only the data of a page, and the browser makes the page from them. The result must equal the page
// that the server itself makes, even if the last page is shorter.
TEST(PagesOfData, madeByABrowserEqualThoseOfTheServer) {
    constexpr const char* objects[] = {
        "line(band=detail x1=\"0\" y1=\"9\" x2=\"50\" y2=\"9\" pen.style=\"0\" pen.width=\"1\""
        R"_( pen.color="0~tif(n > 1, 255, 0)"))_",
        R"(group(level=1 header.height=20 trailer.height=0 by=("n")) line(band=header.1 x1="0" y1="9" x2="50" )"
        "y2=\"9\" pen.style=\"0\" pen.width=\"1\""
        R"_( pen.color="0~tif(n > 1, 255, 0)"))_",
        "button(name=k band=detail text=\"{@row+1}\" action=\"10\" enabled=yes x=\"60\" y=\"0\" width=\"50\""
        R"( height="18"))",
        R"(column(name=c band=detail id=2 x="60" y="0" width="50" height="18" tabsequence=20))",
        R"(column(name=n band=detail id=1 x="60" y="0" width="50" height="18"))",  // the row shows this column twice
        R"(compute(name=s band=detail expression="c + '~r~n' + n" x="60" y="0" width="50" height="36"))",
        "text(name=t band=detail text=\"one\" visible=\"0~tif(n > 1, 1, 0)\" x=\"60\" y=\"0\" width=\"50\""
        R"( height="18"))",
    };
    for (const std::string object : objects) {
        const Published files("of_data");
        const CompiledFromText report(
            "release 10; orvex(units=1 htmlvx=yes) header(height=0) detail(height=20) summary(height=0)"
            R"(footer(height=20) table(column=(type=long key=yes update=yes name=n dbname="n"))"
            R"( column=(type=char(20) update=yes name=c dbname="c") update="x"))"
            R"(data(1, "~none", 2, "two~v", 3, "", 4, "~n~n", 5, ""))" +
            object +
            R"( column(name=n band=detail id=1 x="0" y="0" width="50" height="18" tabsequence=10)"
            " visible=\"1~tif(n = 3, 0, 1)\") text(name=end band=footer text=\"end\" x=\"0\" y=\"0\""
            R"( width="50" height="18") htmlgen(pagesize="2"))");
        const VX_HANDLE handle = report.instance().handle;
        files.steer(handle);
        for (int page = 1; page <= 3; ++page) {
            files.clear();
            const std::string elements = describe(handle, u"orvex.data.xhtml"), css = files.content(".css");
            files.clear();
            describe(handle, u"orvex.data.xmlweb");
            const std::string made = transformed(files.file(".xsl"), files.file(".xml"));
            expectSame(told(elements, css), told(made, files.content(".css")),
                       object + " page " + std::to_string(page));
            vxSetHTMLAction(handle, u"PageNext", nullptr);
        }
    }
}

// If the fields of a page offer a very long list of choices, the page contains this list only once, and a script moves
// it to the field that the user enters. A shorter list is in each field. A form that is a part of the program's own
// page has the list in each field, however long it is.
TEST(LongLists, areInThePageOnlyOnce) {
    for (const auto& [length, inPage] : {std::pair(2000, 1U), std::pair(1200, 4U)}) {
        std::string values;
        for (int entry = 1; entry <= length; ++entry) {
            const std::string number = std::to_string(entry);
            values.append("To ").append(number).append("\t").append(number).append("/");
        }
        const Published files("lists");
        const CompiledFromText report(
            "release 10; orvex(units=1 htmlvx=yes) header(height=0) detail(height=20) summary(height=0)"
            R"(table(column=(type=char(9) update=yes name=a dbname="a" values=")" +
            values +
            R"(") update="x") data("7", null, "other", "8"))"
            R"( column(name=a band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10 ddlb.limit=0))");
        const VX_HANDLE handle = report.instance().handle;
        files.steer(handle);
        const auto entries = [](const std::string& text) {
            std::size_t count = 0;
            for (std::size_t at = 0; (at = text.find("To 1199", at)) != text.npos; ++at) ++count;
            return count;
        };
        const std::string elements = describe(handle, u"orvex.data.xhtml"), css = files.content(".css");
        EXPECT_EQ(entries(elements) + entries(files.content(".js", "rows")), inPage);
        files.clear();
        describe(handle, u"orvex.data.xmlweb");
        const std::string made = transformed(files.file(".xsl"), files.file(".xml"));
        expectSame(told(elements, css), told(made, files.content(".css")), "lists");

        const char16_t *form = nullptr, *extra = nullptr;
        vxGenerateHTMLForm(handle, &form, &extra, u"/save", 0, 0, 0, 0, 0);
        EXPECT_EQ(entries(toUtf8(form)), 4U);
        vxStgFree(handle, form);
        vxStgFree(handle, extra);
    }
}

// If a nested report grows with its rows, the objects below it move down, and the outer row must become high enough for
// them.
TEST(RowsOfPages, growWithObjectsThatMoveDown) {
    const Published files("growing"), library("library");
    std::ofstream(library.folder() / "inner.orvex")
        << "release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=0) footer(height=0)"
           R"(table(column=(type=long name=m dbname="m")) data(1, 2, 3))"
           R"(column(name=m band=detail id=1 x="0" y="0" width="50" height="18"))";
    const CompiledFromText report(
        "release 10; orvex(units=1 htmlvx=yes) header(height=0) detail(height=60 height.autosize=yes) summary(height=0)"
        R"(footer(height=0) table(column=(type=long name=n dbname="n")) data(1, 2))"
        R"(report(band=detail name=r dataobject="inner" x="0" y="0" width="90" height="20" height.autosize=yes))"
        R"(text(name=t band=detail text="below" x="0" y="30" width="50" height="18"))");
    report.findIn(library.folder());
    files.steer(report.instance().handle);
    describe(report.instance().handle, u"orvex.data.xhtml");
    const auto looks = looksIn(files.content(".css"));
    EXPECT_NE(looks.at(".webVX_t_0").find("top:70px"), std::string::npos) << looks.at(".webVX_t_0");
    EXPECT_NE(looks.at(".webVX_detail_0").find("height:100px"), std::string::npos) << looks.at(".webVX_detail_0");
    EXPECT_NE(looks.at(".webVX_detail_1").find("top:100px"), std::string::npos) << looks.at(".webVX_detail_1");
}

// A template can show a check box as radio buttons, and the reverse. The value of the row must be selected. The new
// elements must have the event that stores what the user selects.
TEST(PagesOfTemplates, templateShowsACheckBoxAsRadioButtonsAndTheReverse) {
    constexpr struct {
        const char *style, *codes, *events;
        const char16_t* shown;
        const char* chosen[2];  // the selected values in the rows with Y and N
    } cases[] = {
        {"checkbox.text=\"\" checkbox.on=\"Y\" checkbox.off=\"N\"",
         "",
         "itemChoose(this, 1, 'a', this.value)",
         u"<input type=\"radio\" name=\"webVX_a\" value=\"Y\"/>Yes<input type=\"radio\" name=\"webVX_a\" value=\"N\""
         uR"( onclick="webVX.itemChoose(this, {../@row+0}, 'a', this.value);"/>No)",
         {"Y", "N"}},
        {"radiobuttons.columns=2",
         " values=\"Yes\tY/No\tN/\"",
         "itemCheck(this, 1, 'a', 'Y', 'N')",
         uR"(<input type="checkbox" name="webVX_a" value="Y"/>Yes)",
         {"Y", ""}},
    };
    for (const auto& [style, codes, events, shown, chosen] : cases) {
        const Published files("exchanged");
        const CompiledFromText report(
            "release 10; orvex(units=1 htmlvx=yes) header(height=0) detail(height=20) summary(height=0)"
            "footer(height=0) table(column=(type=char(1) update=yes name=a dbname=\"a\"" +
            std::string(codes) +
            ")"
            " update=\"x\") data(\"Y\", \"N\") column(name=a band=detail id=1 x=\"0\" y=\"0\" width=\"90\""
            R"( height="18" tabsequence=10 )" +
            std::string(style) + ')');
        const VX_HANDLE handle = report.instance().handle;
        files.steer(handle);
        useTemplate(handle, (uR"(<form name="webVX_dataForm"><div class="webVX_detail_0"><div class="webVX_a">)" +
                             std::u16string(shown) + u"</div></div></form>")
                                .c_str());
        const std::string page = describe(handle, u"orvex.data.xhtml");
        static const std::regex checked(R"_(<input[^>]*name="webVX_a_([01])"[^>]*checked[^>]*>)_");
        static const std::regex value("value=\"([^\"]*)\"");
        std::string found[2];
        for (std::sregex_iterator each(page.begin(), page.end(), checked), end; each != end; ++each) {
            const std::string input = each->str();
            std::smatch held;
            std::regex_search(input, held, value);
            found[(*each)[1] == "1"] += held[1];
        }
        EXPECT_EQ(found[0] + '|' + found[1], std::string(chosen[0]) + '|' + chosen[1]) << page;
        EXPECT_NE(page.find(events), page.npos) << page;
        EXPECT_EQ(page.find("@row"), page.npos) << page;
    }
}

// Each web page shows the labels of one sheet of paper, even if the setting `pagesize` allows more rows. The next page
// continues with the next label.
TEST(LabelPages, continueOnTheNextPage) {
    const Published files("labels");
    const CompiledFromText report(
        "release 10; orvex(units=1 htmlvx=yes processing=2 label.width=100 label.height=40 label.rows=1 "
        "label.columns=2)"
        "header(height=0) detail(height=40) summary(height=0) footer(height=0)"
        R"(table(column=(type=char(9) name=a dbname="a")) data("one", "two", "three", "four", "five", ))"
        R"(column(name=a band=detail id=1 x="5" y="4" width="50" height="18") htmlgen(pagesize="2"))");
    const VX_HANDLE handle = report.instance().handle;
    files.steer(handle);
    for (const char* shown : {">one<>two<", ">three<>four<", ">five<"}) {
        const std::string page = describe(handle, u"orvex.data.xhtml");
        std::string words;
        static const std::regex word(">(one|two|three|four|five)<");
        for (std::sregex_iterator found(page.begin(), page.end(), word), end; found != end; ++found)
            words += found->str();
        EXPECT_EQ(words, shown);
        vxSetHTMLAction(handle, u"PageNext", nullptr);
    }
}

// Other applications show copies of the objects on a label, and may write definitions in which the objects themselves
// are all hidden. Here, the labels would then be empty. So when such a report is opened, its objects are made visible.
// The program can hide them again later.
TEST(LabelPages, showObjectsEvenIfTheDefinitionHidesAllOfThem) {
    const struct {
        const char *first, *second, *words;
    } cases[] = {{"1~tif(stock = 0, 1, 0)", "1", "ORDER|label|label|"},
                 {"0", "1", "label|label|"},
                 {"0", "0", "ORDER|label|ORDER|label|"}};
    for (const auto& [first, second, shown] : cases) {
        const Published files("hidden");
        const CompiledFromText report(
            "release 10; orvex(units=1 htmlvx=yes processing=2 label.width=300 label.height=40 label.rows=2 "
            "label.columns=1) header(height=0) detail(height=40) summary(height=0) footer(height=0)"
            R"(table(column=(type=long name=stock dbname="stock") column=(compute="stock * 700" name=bought)))"
            "data(0, 9) text(name=a band=detail text=\"ORDER\" x=\"5\" y=\"4\" width=\"50\" height=\"18\" visible=\"" +
            std::string(first) +
            "\") text(name=b band=detail text=\"label\" x=\"60\" y=\"4\" width=\"90\" height=\"18\" visible=\"" +
            second + "\")");
        const VX_HANDLE handle = report.instance().handle;
        files.steer(handle);
        const auto words = [&] {
            const std::string page = describe(handle, u"orvex.data.xhtml");
            static const std::regex word(">([A-Za-z0-9 ]+)<");
            std::string all;
            for (std::sregex_iterator found(page.begin(), page.end(), word), end; found != end; ++found)
                all += (*found)[1].str() + '|';
            return all;
        };
        EXPECT_EQ(words(), shown);
        change(handle, u"a.visible='0' b.visible='0'");
        EXPECT_EQ(words(), "");
    }
}

// The user sorts the rows of a grid by clicking its headings. The browser then makes the page again from its data, with
// an XSLT style sheet that sorts the rows.
TEST(SortedPages, areSortedByValueAndKeepTheirStyles) {
    const Published files("sorted");
    const CompiledFromText report(
        "release 10; orvex(units=1 htmlvx=yes processing=1) header(height=20) detail(height=20)"
        R"(table(column=(type=decimal(2) name=price dbname="price") column=(type=date name=day dbname="day")))"
        "data(1000.50, 2025-03-01, -2, 2024-12-31, 30, 2025-01-15)"
        R"(text(name=a band=header text="Price" x="0" y="0" width="50" height="18"))"
        R"(text(name=b band=header text="Day" x="60" y="0" width="50" height="18"))"
        R"_(column(name=price band=detail id=1 x="0" y="0" width="50" height="18" format="#,##0.00;[red](0.00)"))_"
        R"(column(name=day band=detail id=2 x="60" y="0" width="50" height="18" format="d.m.yyyy"))");
    files.steer(report.instance().handle);
    describe(report.instance().handle, u"orvex.data.xmlweb");
    const auto sorted = [&](const std::string& element, const std::string& type) {
        std::string sheet = files.content(".xsl");
        const std::string before = "select=\"@row\" data-type=\"number\"";
        const std::size_t at = sheet.find(before);
        if (at == sheet.npos) return sheet;
        sheet.replace(at, before.size(),
                      "select=\"(" + element + "/@sortedby|" + element + "/text())[1]\" data-type=\"" + type + "\"");
        std::ofstream(files.folder() / "sorted.xslt") << sheet;
        const std::string page = transformed(files.folder() / "sorted.xslt", files.file(".xml"));
        std::string rows;
        static const std::regex price(R"_(class="webVX_price_([0-9])"[^>]*>([^<]*)<)_");
        for (std::sregex_iterator found(page.begin(), page.end(), price), end; found != end; ++found)
            rows += (*found)[1].str() + ':' + (*found)[2].str() + ' ';
        return rows;
    };
    EXPECT_EQ(sorted("webVX_price", "number"), "1:(2.00) 2:30.00 0:1,000.50 ");
    EXPECT_EQ(sorted("webVX_day", "text"), "1:(2.00) 2:30.00 0:1,000.50 ");
}

// A page needs its own style sheets if those of the first page would show its rows wrongly.
TEST(SharedSheets, areUsedIfRowsHaveTheSameStyle) {
    const struct {
        const char *data, *column, *detail;
        bool isShared;
    } cases[] = {
        {"\"a\", 1, \"b\", 2", "", "", true},
        {"\"a\", 1, \"b\", 2", "format=\"0;[red]-0\"", "", false},
        {"\"a\", 1, \"b\", 2", "format=\"[general]\"", "", true},
        {"\"a\", 1, \"b\", 2", "", "color=\"0~tif(n > 1, 255, 0)\"", false},
        {"\"a~nb\", 1, \"b\", 2", "", "", false},
        {"\"a\", 1, \"b~nb\", 2", "", "", true},  // each page has one row, and only the second one has a line break
    };
    for (const auto& [data, column, detail, isShared] : cases) {
        const Published files("shared");
        const CompiledFromText report(
            "release 10; orvex(units=1 htmlvx=yes) detail(height=20 " + std::string(detail) +
            R"() table(column=(type=char(9) update=yes name=t dbname="t") column=(type=long name=n dbname="n"))"
            R"( update="x") data()" +
            data +
            R"() htmlgen(pagesize="1"))"
            R"(column(name=t band=detail id=1 x="0" y="0" width="50" height="18" tabsequence=10))"
            R"(column(name=n band=detail id=2 x="60" y="0" width="50" height="18" )" +
            column + ')');
        files.steer(report.instance().handle);
        describe(report.instance().handle, u"orvex.data.xmlweb");
        EXPECT_EQ(std::filesystem::exists(files.folder() / "webVX.xsl"), isShared) << data << column << detail;
    }
}

// Without scripts, pages have links instead of buttons. Each link contains the position of the page that is shown, so
// that the server can find the next one.
TEST(PagesWithoutScripts, canBeTurnedWithLinks) {
    const Published files("plain");
    const CompiledFromText report(
        "release 10; orvex(units=1 htmlvx=yes) detail(height=20) footer(height=30)"
        R"(table(column=(type=long name=n dbname="n")) data(1, 2, 3))"
        R"(htmlgen(pagesize="1" generatejavascript="0" selflink="/here"))"
        R"(column(name=n band=detail id=1 x="0" y="0" width="50" height="18"))"
        R"(button(name=next band=footer text="Next" action="4" enabled=yes x="7" y="0" width="50" )"
        R"(height="18"))");
    const VX_HANDLE handle = report.instance().handle;
    files.steer(handle);
    for (const char* from : {"(webVX%200)", "(webVX%201)"}) {
        const std::string tags = describe(handle, u"orvex.data.xmlweb");
        EXPECT_LT(tags.find("function XMLVX_Begin("), tags.find("XMLVX_Begin(\"webVX\"")) << tags;
        const std::string page = transformed(files.file(".xsl"), files.file(".xml"));
        EXPECT_NE(page.find(from), page.npos) << page;
        EXPECT_NE(files.content(".css").find(".webVX_next{position:absolute;left:7px;"), std::string::npos);
        vxSetHTMLAction(handle, u"PageNext", nullptr);
        files.clear();
    }
}

// A definition can add attributes to the elements of its pages. Their values can have single quotes, double quotes or
// none.
TEST(AddedAttributes, canHaveSingleOrDoubleQuotesOrNone) {
    const struct {
        const char *written, *onPage;
    } cases[] = {
        {R"(title=~"it's~" lang=~"en~")", R"(title="it's")"},
        {R"(title='a ~"b~" &amp; c' lang='en')", R"(title="a &quot;b&quot; &amp; c")"},
        {"title=a lang=en", R"(title="a")"},
    };
    for (const auto& [written, onPage] : cases) {
        const Published files("attributes");
        const CompiledFromText report(
            R"(release 10; orvex(units=1 htmlvx=yes) detail(height=20) table(column=(type=long name=n dbname="n")) )"
            "data(1)"
            "column(name=n band=detail id=1 x=\"0\" y=\"0\" width=\"50\" height=\"18\" html.appendedhtml=\"" +
            std::string(written) + "\")");
        files.steer(report.instance().handle);
        const std::string page = describe(report.instance().handle, u"orvex.data.xhtml");
        for (const char* each : {onPage, "lang=\"en\""}) EXPECT_NE(page.find(each), page.npos) << written << page;
    }
}

INSTANTIATE_TEST_SUITE_P(Examples, SamplePage,
                         testing::Values("customer", "orders", "quarters", "labels", "statements", "invoice",
                                         "product_list", "order_lines", "sales", "chart"),
                         [](const auto& example) { return std::string(example.param); });

}  // namespace
