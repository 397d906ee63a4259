// XSLT style sheets, with which a browser makes a page from its data. The tests begin with a page, make the data and
// the style sheet from it, and check that they give the same page again.
#include "engine/web/xhtml/xslt_builder.h"
#include "tests/web_xhtml/same_page.h"

namespace {

// Returns a page as a text that can be compared. Leaves out the attributes that are only used to make the style sheet,
// and the numbers of rows in events.
std::string plain(XmlNode page) {
    constexpr const char16_t* marks[] = {u"row", u"__krband", u"valueishtml", u"unlisted", u"__address"};
    return canonical(page, [&](const XmlAttribute& attribute) {
        if (std::ranges::find(marks, attribute.name) != std::end(marks)) return std::string();
        std::string value = toUtf8(attribute.value);
        if (const std::size_t at = value.find("go("); at != value.npos)
            value.replace(at + 3, value.find(')', at) - at - 3, "row");
        return " " + toUtf8(attribute.name) + "=" + value;
    });
}

class StyleSheets : public testing::Test {
protected:
    // Makes the data and the style sheet of a page, makes a page from them again, and compares both pages.
    void expectPageAgain(std::u16string_view page, XsltPage how = {}) {
        how.objectName = u"x$";
        CvxXML rendered, again;
        ASSERT_TRUE(rendered.LoadText(page)) << toUtf8(rendered.GetErrorText());
        const std::string wanted = plain(rendered.root());
        CvxXSLTBuilder builder(how);
        builder.ConvertNode(rendered.root());
        builder.linkStyleSheet(u"page.xsl?a=1&b=\"2\"");
        const std::string folder = testing::TempDir();
        ASSERT_TRUE(builder.SaveStyleSheet(folder + "page.xsl"));
        ASSERT_TRUE(builder.SaveData(folder + "page.xml"));
        data_ = toUtf8(builder.DataAsText());
        styleSheet_ = toUtf8(builder.styleSheetAsText());
        const std::string result = transformed(folder + "page.xsl", folder + "page.xml");
        ASSERT_TRUE(again.LoadText(fromUtf8(result))) << result << styleSheet_ << data_;
        expectSame(wanted, plain(again.root()), data_ + styleSheet_);
    }

    std::string data_, styleSheet_;
};

std::u16string detail(int row, std::u16string_view content) {
    std::u16string number, whole;
    appendNumber(number, row);
    for (const char16_t unit : content) unit == u'~' ? whole += number : whole += unit;
    return u"<div class=\"p_detail_" + number + u"\" id=\"x_detail_" + number + u"\" row=\"" + number +
           u"\" __krband=\"detail\" onclick=\"go({@row+0})\">" + whole + u"</div>";
}

std::u16string page(std::u16string_view bands) {
    return uR"(<div id="x_orvex"><link rel="Stylesheet" type="text/css"/><form name="x_dataForm" )"
           uR"_(onsubmit="{return false;}"><div class="p_band_0" id="x_header" row="0" onclick="go({@row+0})">)_"
           uR"_(<div class="p_title" onclick="go({../@row+0})">Title</div></div>)_" +
           std::u16string(bands) + u"</form></div>";
}

TEST_F(StyleSheets, makeThePageFromItsData) {
    // The values contain characters that have a meaning in markup or XSLT, such as quotes and braces. They must stay as
    // they are.
    const std::u16string_view row =
        uR"(<hr class="p_hr1_~"/><input type="text" class="p_a_~" name="p_a_~" value="{1}'&quot;&lt;" )"
        uR"_(tabindex="3~" title="{document('x')}" onclick="go({../@row+0})"/>)_"
        uR"_(<div class="p_b$_~" onclick="go({../@row+0})">&lt;b&gt; {2}&#10;</div>)_"
        uR"(<div class="p_c_~" valueishtml="1"><b>x<i>~</i></b></div>)"
        uR"(<div class="p_d_~"><a href="to?id=~" name="p_d_~_a">link ~</a></div>)"
        uR"(<textarea class="p_e_~" name="p_e_~" tabindex="4~">lines</textarea>)"
        uR"(<a name="p_f_~_a" href="p~"><img class="p_f_~" src="~.png" alt="same"/></a>)";
    expectPageAgain(
        page(detail(0, row) + detail(1, row) + detail(2, row) + uR"(<div class="p_band_1" id="x_footer" row="2"/>)"));
    EXPECT_NE(data_.find(R"(<detail row="1"><p_a>{1}'"&lt;</p_a><p_b_x0024_>)"), data_.npos) << data_;
    EXPECT_EQ(styleSheet_.find("variant"), styleSheet_.npos) << "rows share their templates";
}

// With an XSLT style sheet, the browser makes a page from data. In the lists of this page, the same entries must be
// selected as in the page that the server makes.
TEST_F(StyleSheets, selectTheSameListEntriesAsTheServer) {
    const auto row = [](std::u16string_view chosen) {
        const auto mark = [&](std::u16string_view value, const char16_t* attribute) {
            return chosen == value ? std::u16string(attribute) : std::u16string();
        };
        std::u16string all = u"<select name=\"p_a_~\" class=\"p_a_~\" tabindex=\"~\"><option value=\"it's\"" +
                             mark(u"A", u" selected=\"selected\"") + u">A</option><option value=\"B\"" +
                             mark(u"B", u" selected=\"selected\"") + u"> </option>";
        if (chosen != u"A" && chosen != u"B")
            all += u"<option value=\"" + std::u16string(chosen) + u"\" selected=\"selected\" unlisted=\"1\">" +
                   std::u16string(chosen) + u"</option>";
        all += u"</select><div class=\"p_b_~\"><input type=\"checkbox\" name=\"p_b_~\" tabindex=\"~\" value=\"Y\"" +
               mark(u"A", u" checked=\"checked\"") +
               uR"(/>Box</div><div class="p_c_~">First<input type="radio" )"
               u"name=\"p_c_~\" tabindex=\"~\" value=\"1\"" +
               mark(u"A", u" checked=\"checked\"") +
               u"/><br/>Second<input type=\"radio\" name=\"p_c_~\" tabindex=\"~\" value=\"2&quot;'\"" +
               mark(u"B", u" checked=\"checked\"") + u"/></div>";
        return all;
    };
    expectPageAgain(page(detail(0, row(u"A")) + detail(1, row(u"B")) + detail(2, row(u"")) + detail(3, row(u"it's"))));

    std::u16string manyRows;
    for (int number = 0; number < 250; ++number) manyRows += detail(number, row(u"B"));
    expectPageAgain(page(manyRows));
}

// With an XSLT style sheet, the browser makes the page from its data. Each row must get its own objects, even if other
// rows have different ones.
TEST_F(StyleSheets, makeRowsWithDifferentObjects) {
    const std::u16string_view first = uR"(<img class="p_a_~" src="a.png"/><input type="text" name="p_b_~" value="1"/>)";
    const std::u16string_view second = uR"(<input type="text" name="p_b_~" value="2" readonly="readonly"/>)";
    const std::u16string_view third = uR"(<div class="p_c_~">only here</div>)";
    expectPageAgain(page(detail(0, first) + detail(1, second) + detail(2, third) + detail(3, second)));
    // The bands of groups are between the rows, and have numbers of their own.
    const std::u16string group =
        uR"(<div class="p_band_~" id="x_groupheader1_~" row="~"><div class="p_g">group ~</div>)"
        uR"(<input type="text" name="p_h_1" value="v" size="~"/></div>)";
    const auto of = [&](char16_t number) {
        std::u16string text = group;
        std::ranges::replace(text, u'~', number);
        return text;
    };
    expectPageAgain(page(of(u'1') + detail(0, first) + of(u'2') + detail(1, first)));
    // If the user can sort the rows, the rows and the totals of a group stay together.
    expectPageAgain(page(detail(0, first) + of(u'1') + detail(1, first) + of(u'2')), {.isSortable = true});
    EXPECT_NE(data_.find(R"(<detail row="1" group="1">)"), data_.npos) << data_;
}

TEST_F(StyleSheets, supportRowsSideBySide) {
    const auto line = [&](int number) {
        std::u16string text = detail(number,
                                     uR"_(<div class="p_a_L" onclick="go({../@row+0})">left</div><div )_"
                                     uR"_(class="p_b_R" onclick="go({../@row+1})">right</div>)_");
        std::ranges::replace(text, u'L', static_cast<char16_t>(u'0' + 2 * number));
        std::ranges::replace(text, u'R', static_cast<char16_t>(u'1' + 2 * number));
        return text;
    };
    expectPageAgain(page(line(0) + line(1) + line(2)), {.rowsPerDetail = 2});
    EXPECT_NE(styleSheet_.find("p_b_{$pagerow*2+1}"), styleSheet_.npos) << styleSheet_;
    expectPageAgain(page(detail(0, uR"(<div class="p_a_0">one</div><div class="p_a_1">two</div>)")),
                    {.rowsPerDetail = 2, .isLabels = true});
}

}  // namespace
