// Checks that values with special characters are unchanged in a page, its data and its scripts, and after the user has
// typed them.
#include "engine/web/script/script_text.h"
#include "orvex/items.h"
#include "orvex/rows.h"
#include "orvex/web.h"
#include "tests/web_script/browser.h"
#include "tests/web_xhtml/published.h"

#include <gmock/gmock.h>

namespace {

// Columns 2 and 3 hold the same value in each row. `typed` has tabsequence=10, so a page shows it
// as a field to type in. `shown` has tabsequence=0 and is plain text. One report thus covers both
// ways in which a value gets into a page.
constexpr const char* definition =
    "release 10; orvex(units=1 htmlvx=yes) header(height=0) detail(height=30) summary(height=0) footer(height=0)"
    R"(table(column=(type=long key=yes name=number dbname="number") column=(type=char(90) name=typed dbname="typed"))"
    R"( column=(type=char(90) name=shown dbname="shown")))"
    R"(column(name=typed band=detail id=2 x="0" y="0" width="90" height="18" tabsequence=10))"
    R"(column(name=shown band=detail id=3 x="100" y="0" width="90" height="18" tabsequence=0 ddlb.limit=0))";

// The index of a value is also its row in the page, so expectValues() finds values[3] in the field
// webVX_typed_3. Adding a value here adds a row to the report of each test, and the pages of two
// rows in thatTheUserTypesArriveUnchanged count on at least four rows.
const std::u16string values[] = {
    u"<b>\"'&amp;&nbsp;</b>", u"{document('x')} }{ {../@row+0}",
    u"]]></script><!-- */",   u"a\nb\\ c",
    u"\U0001F34E \u2028 ~r",  uR"(concat('"', "'"))",
};

// The fields come grouped by kind, first the inputs, then the textareas, then the selects, not in
// the order of the page. Callers must go by the name of a field, not by its position.
std::vector<XmlNode> fieldsOf(const CvxXML& document) {
    std::vector<XmlNode> fields;
    for (const char16_t* kind : {u"input", u"textarea", u"select"})
        for (const XmlNode field : document.root().elements(kind)) fields.push_back(field);
    return fields;
}

// The order of the two members matters: the folder exists before the report is compiled, and the
// report is freed first.
class Values : public testing::Test {
protected:
    Values() : files_("values"), report_(definition) {
        files_.steer(handle());
        change(handle(), u"orvex.xhtmlgen.browser='Mozilla/5.0 (X11; Linux)' orvex.htmlgen.selflink='/'");
        double number = 0;
        for (const std::u16string& value : values) {
            const int row = vxOpInsertRow(handle(), 0, 0);
            vxSetItemDouble(handle(), row, 1, &++number);
            for (const int column : {2, 3}) vxSetItemString(handle(), row, column, value.c_str());
            vxSetItemStatus(handle(), row, 0, 0, 0);
        }
    }
    VX_HANDLE handle() const { return report_.instance().handle; }

    // Expects that the fields and the texts of a page contain the values of all rows.
    void expectValues(const std::string& page) const {
        CvxXML document;
        ASSERT_TRUE(document.LoadText(fromUtf8(page))) << page;
        // `typed` has its full size at once, because a field is put where the number in its name
        // says. A missing field leaves an empty text, which matches no value. `shown` grows in the
        // order of the page instead, so it also checks the order of the rows.
        std::vector<std::u16string> typed(std::size(values)), shown;
        for (const XmlNode field : fieldsOf(document)) {
            const std::string name = toUtf8(field.attribute(u"name")), start = "webVX_typed_";
            const bool isArea = field.name() == u"textarea";
            if (name.starts_with(start))
                typed.at(std::stoul(name.substr(start.size()))) = isArea ? field.text() : field.attribute(u"value");
        }
        for (const XmlNode text : document.root().elements(u"div"))
            if (toUtf8(text.attribute(u"class")).starts_with("webVX_shown_")) shown.emplace_back(text.text());
        EXPECT_THAT(typed, testing::ElementsAreArray(values));
        EXPECT_THAT(shown, testing::ElementsAreArray(values));
    }
    std::string scripts() const { return files_.content("_control.js") + files_.content(".js", "_rows"); }

    const Published files_;
    const CompiledFromText report_;
};

// Returns a script with a simulated browser: the controls of a page with their events, and a function that prints what
// is sent.
std::u16string browserWith(const std::string& page) {
    CvxXML document;
    document.LoadText(fromUtf8(page));
    // submit() prints the context instead of sending it, so the output of the script is what the
    // server would receive. type() runs the handlers in the order of a browser, and sets the new
    // value just before onchange. The handlers are texts of attributes, so each is evaluated as
    // the body of a function, with the control as `this`.
    std::u16string script =
        uR"js(var controls = {}, window = globalThis, document = {
    webVX_dataForm: { elements: controls },
    webVX_submitForm: { webVX_action: {}, webVX_context: {}, submit: function () { console.log(this.webVX_context.value); } }
};
function type(name, text) {
    for (var event of ["onfocus", "onchange", "onblur"]) {
        if (event == "onchange") controls[name].value = text;
        eval("(function () {" + controls[name][event] + "})").call(controls[name]);
    }
}
)js";
    for (const XmlNode input : fieldsOf(document)) {
        script +=
            u"controls[\"" + std::u16string(input.attribute(u"name")) + u"\"] = { style: {}, focus: function () {}";
        // The style attribute is left out, because as a later member of the same name it would
        // replace the empty `style` object with a text.
        for (const XmlAttribute& attribute : input.attributes())
            if (attribute.name != u"style")
                script += u", \"" + std::u16string(attribute.name) + u"\": \"" + scriptText(attribute.value) + u'"';
        script += u" };\n";
    }
    // This text must precede the calls of list() that are added below.
    script += selects;
    for (const XmlNode select : document.root().elements(u"select")) {
        script += u"list(\"" + std::u16string(select.attribute(u"name")) + u"\", `";
        for (const XmlNode option : select.elements(u"option"))
            script += u"<OPTION VALUE=\"" + std::u16string(option.attribute(u"value")) + u'"' +
                      (option.attribute(u"selected").given() ? u" SELECTED>" : u">") + std::u16string(option.text()) +
                      u'\n';
        script += u"`);\n";
    }
    return script;
}

TEST_F(Values, withSpecialCharactersAreUnchangedInPages) {
    const std::string page = describe(handle(), u"orvex.data.xhtml");
    expectValues(page);
    std::string known;
    for (const std::u16string& value : values) {
        // Comparing numbers avoids any question of how the output of the script is encoded. The
        // character U+1F34E, for example, must arrive as its two UTF-16 units, 55356 and 57166.
        for (const char16_t unit : value) known += std::to_string(unit) + ' ';
        known += '\n';
    }
    EXPECT_EQ(runScript(browserWith(page) + std::u16string(fromUtf8(scripts())) +
                        uR"(for (var row of webVX.rows) console.log(Array.from({ length: row[2].length }, (_, i) =>
    row[2].charCodeAt(i) + " ").join("")))"),
              known);

    // The folder is emptied before each new page, so that the files found afterwards belong to
    // that page.
    files_.clear();
    describe(handle(), u"orvex.data.xmlweb");
    expectValues(transformed(files_.file(".xsl"), files_.file(".xml")));
    change(handle(), u"orvex.xmlgen.inline='1'");
    files_.clear();
    const std::string tags = describe(handle(), u"orvex.data.xmlweb");
    EXPECT_EQ(files_.file(".xml"), "") << "the data lie in the page";
    // The third value contains this text. Unescaped in a page with inline data, it would end the
    // script element too early.
    EXPECT_EQ(tags.find("</script><!--"), tags.npos) << tags;
}

TEST_F(Values, thatTheUserTypesArriveUnchanged) {
    // With two rows per page, PageNext leads to rows 3 and 4. The field webVX_typed_1 is the
    // second one on that page, and so belongs to row 4.
    change(handle(), u"orvex.htmlgen.pagesize='2'");
    vxSetHTMLAction(handle(), u"PageNext", nullptr);
    // The text is put between backquotes in the script below, so it must not contain a backquote,
    // a backslash or "${". With its end mark it must also fit into the 90 units of `text`.
    const std::u16string hostile = u"\"~'); drop table a; -- (1 0 'x') </script>]]>&amp; %27 \U0001F34E ?";
    int last = 0;
    for (const char16_t* kind : {u"orvex.data.xhtml", u"orvex.data.xmlweb"}) {
        files_.clear();
        std::string page = describe(handle(), kind);
        if (kind == std::u16string_view(u"orvex.data.xmlweb"))
            page = transformed(files_.file(".xsl"), files_.file(".xml"));
        const std::string sent =
            runScript(browserWith(page) + std::u16string(fromUtf8(scripts())) + u"type('webVX_typed_1', `" + hostile +
                      u"`); webVX.performAction('PageNext');");
        // Only the name of the file is searched for a number, because the path of the folder may
        // contain digits too.
        const std::string rows = std::filesystem::path(files_.file(".js", "_rows")).filename();
        const int number = std::stoi(rows.substr(rows.find_first_of("0123456789")));
        EXPECT_TRUE(last == 0 || number == last + 1) << "the browser's pages follow each other";
        last = number;
        // The action is null although the script asked for PageNext. The typed text is taken over,
        // but the report stays on its second page, and the next kind of page can use the same
        // field.
        EXPECT_EQ(vxSetHTMLAction(handle(), nullptr, fromUtf8(sent).c_str()), 0) << sent;
        char16_t text[90] = {};
        vxGetItemString(handle(), 4, 2, text, 90, 0, 0);
        EXPECT_EQ(toUtf8(text), toUtf8(hostile)) << "the second row of the second page";
        // Without this, the second round would find the right text even if nothing arrived.
        vxSetItemString(handle(), 4, 2, u"before");
    }
}

// A field shows an entry of its list. The user clears the field by choosing the empty entry. This must work for a short
// list, which the page repeats in each field, and for a long one, which the page contains only once.
TEST(Choices, canBeCleared) {
    for (const int length : {2, 3000}) {
        const Published files("choices"), lists("lists");
        std::string members;
        for (int id = 1; id <= length; ++id)
            members += (id > 1 ? ", " : "") + std::to_string(id) + ", \"Member " + std::to_string(id) + '"';
        std::ofstream(lists.folder() / "members.orvex")
            << R"(release 10; detail(height=20) table(column=(type=long name=id dbname="id"))"
               R"( column=(type=char(20) name=name dbname="name")) data()"
            << members << ')';
        const CompiledFromText report(
            "release 10; orvex(units=1 htmlvx=yes) header(height=0) detail(height=20) summary(height=0)"
            R"(table(column=(type=long key=yes name=plot dbname="plot"))"
            R"( column=(type=long update=yes name=member dbname="member") update="plots") data(1, 2, 2, null))"
            R"(column(name=member band=detail id=2 x="0" y="0" width="90" height="18" tabsequence=10 ddvx.name=members)"
            " ddvx.displaycolumn=name ddvx.datacolumn=id ddvx.allowedit=yes ddvx.nilisnull=yes)");
        const VX_HANDLE handle = report.instance().handle;
        report.findIn(lists.folder());
        files.steer(handle);
        const auto chosenOn = [](const std::string& page) {
            CvxXML document;
            document.LoadText(fromUtf8(page));
            std::string texts;
            for (const XmlNode option : document.root().elements(u"option"))
                if (option.attribute(u"selected").given()) texts += '[' + toUtf8(option.text()) + ']';
            return texts;
        };
        const std::string page = describe(handle, u"orvex.data.xhtml");
        // The data are plot 1 with member 2, and plot 2 with no member. The second field therefore
        // has its empty entry selected, which gives the empty brackets.
        EXPECT_EQ(chosenOn(page), "[Member 2][]");
        const std::string scripts = files.content("_control.js") + files.content(".js", "_rows");
        // fullContext() returns the changes without submitting the form, so the script has to
        // print them itself.
        const std::string sent = runScript(browserWith(page) + std::u16string(fromUtf8(scripts)) +
                                           u"type('webVX_member_0', ''); console.log(webVX.fullContext(''));");
        EXPECT_EQ(vxSetHTMLAction(handle, nullptr, fromUtf8(sent).c_str()), 0) << sent;
        // The item in row 1 must really be empty now, and plot 1 must still be there.
        EXPECT_EQ(describe(handle, u"orvex.data"), "1\t\r\n2\t");
        EXPECT_EQ(chosenOn(describe(handle, u"orvex.data.xhtml")), "[][]");
    }
}

}  // namespace
