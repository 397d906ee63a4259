// Pages of elements, and the same pages made by a browser from their data.
#include "engine/model/export_settings.h"
#include "engine/rows/rows.h"
#include "orvex/web.h"
#include "tests/web_xhtml/published.h"

#include <map>
#include <regex>

namespace {

// The declarations of a style sheet by their selectors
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

// Classes are told by what the style sheet says of them. Scripts and their form stand beside a page that a browser
// makes.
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
        // Only where the browser has the data, headings of a grid sort by it.
        static const std::regex sorts("XMLVX_OrderBy\\([^)]*\\); |cursor:[a-z]*;");
        return " " + toUtf8(attribute.name) + "=" +
               std::regex_replace(look == looks.end() ? value : look->second, sorts, "");
    });
}

// An example with its rows
class SamplePage : public testing::TestWithParam<const char*> {
protected:
    SamplePage() : files_(GetParam()), report_(CompiledFromText::contentOf(example())) {
        const std::string database = files_.folder() / "sample.db";
        EXPECT_EQ(std::system(("sqlite3 " + database + " < examples/sample.sql").c_str()), 0);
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

TEST_P(SamplePage, isTheSameFromItsData) {
    for (const char16_t* browser : {u"Mozilla/5.0 (X11; Linux)", u"Mozilla/4.0 (compatible; MSIE 6.0; Windows)"}) {
        change(handle(), u"orvex.xhtmlgen.browser='" + std::u16string(browser) + u'\'');
        expectSame(page(), madeByBrowser(), GetParam());
    }
}

TEST_P(SamplePage, isTheSameFromATemplateThatNobodyChanged) {
    const std::string before = page();
    const char16_t *built = nullptr, *styles = nullptr;
    if (vxBuildXHTMLTemplate(handle(), &built, &styles) != 0) return;  // it places no objects
    useTemplate(handle(), built);
    vxStgFree(handle(), built);
    vxStgFree(handle(), styles);
    expectSame(before, page(), GetParam());
}

// A page is a sheet of labels, whatever its size, and the next one goes on behind it.
TEST(LabelPages, followEachOther) {
    const Published files("labels");
    const CompiledFromText report(
        "release 10; orvex(units=1 htmlvx=yes processing=2 label.width=100 label.height=40 label.rows=1 "
        "label.columns=2)"
        "header(height=0) detail(height=40) summary(height=0) footer(height=0)"
        "table(column=(type=char(9) name=a dbname=\"a\")) data(\"one\", \"two\", \"three\", \"four\", \"five\", )"
        "column(name=a band=detail id=1 x=\"5\" y=\"4\" width=\"50\" height=\"18\") htmlgen(pagesize=\"2\")");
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

INSTANTIATE_TEST_SUITE_P(Examples, SamplePage,
                         testing::Values("customer", "orders", "quarters", "labels", "statements", "invoice",
                                         "product_list", "order_lines", "sales", "chart"),
                         [](const auto& example) { return std::string(example.param); });

}  // namespace
