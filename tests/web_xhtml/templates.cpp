// Templates in which the author of a report has changed elements of its pages. The changes are applied to the elements
// that the report makes.
#include "engine/web/xhtml/template_parser.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

namespace {

std::u16string form(std::u16string_view content) {
    return uR"(<!DOCTYPE html PUBLIC "-//W3C//DTD XHTML 1.0 Strict//EN" "http://nowhere/x.dtd">)"
           uR"(<form name="x_dataForm">)" +
           std::u16string(content) + u"</form>";
}

TEST(PageTemplates, changeTheElementsOfAPage) {
    constexpr struct {
        const char16_t *of, *made;
        const char* becomes;
    } cases[] = {
        // A template can add attributes. It can only remove or replace those that the report does not need.
        {uR"(<input name="x_a" type="text" value="v" title="&nbsp;new" size="" tabindex="9" class="x_a" )"
         uR"_(onclick="f({../@row+0})"/>)_",
         uR"(<input name="x_a_1" type="text" value="1" size="3" tabindex="1" class="x_a_1" )"
         uR"_(onclick="f(1)"/>)_",
         R"_(<input name="x_a_1" type="text" value="1" tabindex="1" class="x_a_1" onclick="f(1)" )_"
         "title=\"\u00A0new\" />"},
        {uR"(<input name="x_a" type="text" class="mine"/>)", uR"(<input name="x_a_1" type="text" class="x_a_1"/>)",
         R"(<input name="x_a_1" type="text" class="mine" />)"},
        // A list becomes a text field with the selected value.
        {uR"(<input name="x_a" type="text" size="7" value="v"/>)",
         uR"(<select name="x_a_1"><option value="1">One</option><option value="2" )"
         uR"(selected="selected">Two</option>)"
         u"</select>",
         R"(<input type="text" size="7" value="2" name="x_a_1" />)"},
        // A check box becomes radio buttons with their labels, and the reverse.
        {uR"(<div class="x_a"><input name="x_a" type="radio" value="Y"/>Yes<input name="x_a" type="radio" )"
         uR"(value="N"/>No</div>)",
         uR"(<input name="x_a_1" type="checkbox" value="Y" checked="checked"/>Box)",
         R"(<input name="x_a_1" type="radio" value="Y" checked="checked" />Yes)"
         R"(<input name="x_a_1" type="radio" value="N" />No)"},
        {uR"(<div class="x_a"><input name="x_a" type="checkbox" value="Y"/>Yes</div>)",
         uR"(<input name="x_a_1" type="radio" value="Y" checked="checked"/>Yes<input name="x_a_1" )"
         uR"(type="radio" )"
         uR"(value="N"/>No)",
         R"(<input name="x_a_1" type="checkbox" value="Y" checked="checked" />Yes)"},
        // The name of a link is that of its object, with "_a" at the end.
        {uR"(<a name="x_a_a" title="there" href="other"/>)", uR"(<a name="x_a_1_a" href="to">text</a>)",
         R"(<a name="x_a_1_a" href="other" title="there">text</a>)"},
        {uR"(<input name="x_b" title="another"/>)", uR"(<input name="x_a_1"/>)", R"(<input name="x_a_1" />)"},
    };
    for (const auto& [of, made, becomes] : cases) {
        CVX_XHTMLTemplateParser parser;
        ASSERT_TRUE(parser.Parse(form(of))) << toUtf8(parser.errorText());
        CvxXML page;
        ASSERT_TRUE(page.LoadText(uR"(<div class="x_a_1">)" + std::u16string(made) + u"</div>"));
        parser.SetContext(u"a");
        parser.ApplyTemplate(page.root());
        EXPECT_EQ(toUtf8(page.savePage()), R"(<div class="x_a_1">)" + std::string(becomes) + "</div>");
    }
}

TEST(PageTemplates, mustContainTheHtmlFormOfAReport) {
    CVX_XHTMLTemplateParser parser;
    ASSERT_TRUE(parser.Parse(form(u"")));
    EXPECT_EQ(parser.GetObjectName(), u"x");
    for (const char16_t* other :
         {u"", uR"(<form name="x_dataForm">)", uR"(<form name="x"/>)", uR"(<form name="_dataForm"/>)", u"<form/>"})
        EXPECT_FALSE(CVX_XHTMLTemplateParser().Parse(other)) << toUtf8(other);
}

TEST(PageTemplates, canContainStyles) {
    CVX_XHTMLTemplateParser parser;
    ASSERT_TRUE(
        parser.Parse(form(uR"(<div class="x_a" style="color:red; background:url('a;b') ; font-weight:;oops;x:1"/>)"
                          uR"(<div id="x_b"/>)")));
    parser.SetContext(u"a");
    Declarations look(parser.ParseStyle());
    look.add(u"color", u"black");
    look.add(u"font-weight", u"bold");
    look.add(u"width", u"1px");
    EXPECT_EQ(toUtf8(look.take()), "color:red;width:1px;background:url('a;b');");
    EXPECT_FALSE(parser.IsStyledInTemplate());
    parser.SetContext(u"b");
    EXPECT_TRUE(parser.IsStyledInTemplate());
}

}  // namespace
