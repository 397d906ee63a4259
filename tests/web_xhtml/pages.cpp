// Pages of elements, and the same pages made by a browser from their data.
#include "orvex/properties.h"
#include "orvex/web.h"
#include "tests/paint/report.h"
#include "tests/web_xhtml/same_page.h"

#include <map>
#include <regex>

namespace {

namespace fs = std::filesystem;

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

class Published {
public:
    explicit Published(const std::string& name) : folder_(fs::path(testing::TempDir()) / ("pages_" + name)) {
        fs::remove_all(folder_);
        fs::create_directories(folder_);
    }
    ~Published() { fs::remove_all(folder_); }
    const fs::path& folder() const { return folder_; }

    void steer(VX_HANDLE report) const {
        std::u16string change;
        for (const char16_t* part : {u"cssgen", u"xmlgen", u"xsltgen", u"jsgen"})
            change += std::u16string(u"orvex.") + part + u".publishpath='" + folder_.u16string() + u"' orvex." + part +
                      u".resourcebase='/files' ";
        const char16_t* mistake = vxModify(report, change.c_str());
        ASSERT_EQ(toUtf8(mistake ? mistake : u""), "");
        vxStgFree(report, mistake);
    }
    std::string file(const std::string& ending) const {
        for (const auto& each : fs::directory_iterator(folder_))
            if (each.path().string().ends_with(ending)) return each.path();
        return {};
    }
    std::string content(const std::string& ending) const { return CompiledFromText::contentOf(file(ending)); }
    void clear() const {
        for (const auto& each : fs::directory_iterator(folder_)) fs::remove(each.path());
    }

private:
    const fs::path folder_;
};

std::string describe(VX_HANDLE report, const char16_t* request) {
    const char16_t* const answer = vxDescribe(report, request);
    const std::string text = toUtf8(answer ? answer : u"gone");
    vxStgFree(report, answer);
    return text;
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

class SamplePage : public testing::TestWithParam<const char*> {};

TEST_P(SamplePage, isTheSameFromItsData) {
    const std::string name = GetParam();
    const Published files(name);
    const std::string database = files.folder().string() + ".db";
    fs::remove(database);
    ASSERT_EQ(std::system(("sqlite3 " + database + " < examples/sample.sql").c_str()), 0);
    CompiledFromText report(CompiledFromText::contentOf("examples/" + name + ".orvex"));
    report.retrieve(database, 17);
    const VX_HANDLE handle = report.instance().handle;
    files.steer(handle);
    for (const char16_t* browser : {u"Mozilla/5.0 (X11; Linux)", u"Mozilla/4.0 (compatible; MSIE 6.0; Windows)"}) {
        vxStgFree(handle, vxModify(handle, (u"orvex.xhtmlgen.browser='" + std::u16string(browser) + u'\'').c_str()));
        const std::string elements = describe(handle, u"orvex.data.xhtml");
        const std::string page = told(elements, files.content(".css"));
        files.clear();
        const std::string tags = describe(handle, u"orvex.data.xmlweb");
        EXPECT_NE(tags.find("XMLVX_Begin("), tags.npos) << tags;
        const std::string made = transformed(files.file(".xsl"), files.file(".xml"));
        expectSame(page, told(made, files.content(".css")), name);
        EXPECT_GT(page.size(), 1000u);
        files.clear();
    }
    fs::remove(database);
}

INSTANTIATE_TEST_SUITE_P(Examples, SamplePage,
                         testing::Values("customer", "orders", "quarters", "labels", "statements", "invoice",
                                         "product_list", "order_lines", "sales", "chart"),
                         [](const auto& example) { return std::string(example.param); });

}  // namespace
