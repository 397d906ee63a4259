// The JavaScript to which expressions are translated, and expressions that can't be translated.
#include "engine/expr/functions.h"
#include "engine/expr/node.h"
#include "engine/web/script/forms.h"
#include "engine/web/script/script_text.h"
#include "engine/web/script/template.h"
#include "engine/web/script/translator.h"
#include "tests/expr/report.h"

#include <gtest/gtest.h>

#include <set>

namespace {

std::string translated(const char* text, ScriptResult result, bool javaScript40 = true) {
    TestReport report;
    VX_SECTION_LIST sections;
    const auto body =
        CvxJSExprTranslator(javaScript40).Translate(result, report.compile(text).value, u"result", sections);
    if (!body) return "none";
    std::string lines;
    for (const char c : toUtf8(*body))
        if (c != '\r') lines += c;
    for (const auto& section : sections) lines += "needs " + toUtf8(section) + "\n";
    return lines;
}

}  // namespace

TEST(TranslatedStatements, readColumnsFirstAndCheckForNull) {
    EXPECT_EQ(translated("5", ScriptResult::number), R"(    /* 5 */
    result = 5;
)");
    EXPECT_EQ(translated("x * 0.1", ScriptResult::number), R"(    /* x * 0.1 */
    var temp0 = exprCtx.vx.rows[exprCtx.row][1];
    if (temp0 == null)
        result = null;
    else
        result = (temp0 * 0.10000000000000000555);
)");
    EXPECT_EQ(translated("x > 0 and year > 0", ScriptResult::boolean), R"(    /* x > 0 and year > 0 */
    var temp0 = exprCtx.vx.rows[exprCtx.row][1];
    var bool_temp1;
    if (temp0 == null)
        bool_temp1 = false;
    else
        bool_temp1 = (VX_CompareAmounts(temp0,0,0) > 0);
    var temp2 = exprCtx.vx.rows[exprCtx.row][8];
    var bool_temp3;
    if (temp2 == null)
        bool_temp3 = false;
    else
        bool_temp3 = (VX_CompareAmounts(temp2,0,0) > 0);
    result = (bool_temp1 && bool_temp3);
)");
    EXPECT_EQ(translated("if(x = 1, hired, 2007-01-31)", ScriptResult::moment),
              R"(    /* if(x = 1, hired, 2007-01-31) */
    var temp1 = exprCtx.vx.rows[exprCtx.row][1];
    var bool_temp2;
    if (temp1 == null)
        bool_temp2 = false;
    else
        bool_temp2 = (VX_CompareAmounts(temp1,1) == 0);
    var cond_temp0;
    if (bool_temp2)
        {
        var temp3 = exprCtx.vx.rows[exprCtx.row][4];
        cond_temp0 = temp3;
        }
    else
        {
        cond_temp0 = (new VX_DateClass(107, 0, 31));
        }
    if (cond_temp0 == null)
        result = null;
    else
        result = cond_temp0;
needs DatetimeManagement
)");
    const std::string many = translated("x+x+x+x+x+x+x+x+x+x+x+x+x+x+x+x+x", ScriptResult::number);
    for (const char* name : {"var temp9 ", "var tempA ", "var tempF ", "var temp10 "})
        EXPECT_NE(many.find(name), std::string::npos) << name;
}

// Web pages calculate expressions of the report in the browser, so the expressions are translated into JavaScript. This
// is not done if only the server can calculate the value.
TEST(TranslatedStatements, doNotExistIfOnlyTheServerKnowsTheValue) {
    for (const char* text :
         {"sum(x)", "x + sum(x)", "first(name)", "describe('x.type')", "lookupdisplay(name)", "limit", "region + 'a'",
          "since", "discount(x)", "case(x when 1 then 2 else 3)", "crosstabsum(1)"}) {
        TestReport report;
        const bool isText = vxExprResultType(report.compile(text).value->tree.get()) == ResultType::text;
        EXPECT_EQ(translated(text, isText ? ScriptResult::text : ScriptResult::number), "none") << text;
    }
    for (const char* text : {"match(name, 'a')", "name like 'a'", "asc(name) = 1"}) {
        EXPECT_NE(translated(text, ScriptResult::boolean), "none") << text;
        EXPECT_EQ(translated(text, ScriptResult::boolean, false), "none") << text;
    }
}

// Expressions are translated into JavaScript for web pages. Each function that this JavaScript calls must be in the
// script library of the page.
TEST(TranslatedStatements, callOnlyFunctionsOfTheLibrary) {
    for (const ExprKindFacts& kind : exprKinds) {
        const ScriptForm* form = scriptFormOf(kind.kind);
        for (const std::u16string_view section : form ? form->sections : decltype(form->sections)()) {
            std::u16string text;
            clientTemplate().ExpandSection(section, text);
            const bool isThere =
                section.empty() || text.find(section) != text.npos || text.find(u"function") != text.npos;
            EXPECT_TRUE(isThere) << toUtf8(section);
        }
    }
}

// Each function of the expression language must have a translation into JavaScript, or be in one of the lists of
// functions that need none. Otherwise a text or condition that uses the function would be null in the web page, without
// an error.
TEST(TranslatedStatements, coverEachFunction) {
    using K = ExprKind;
    std::set<ExprKind> others = {K::pageAbs};  // only the server knows this number
    for (const K kind : {K::getRow, K::fact, K::profileInt, K::profileString, K::isNullNumber, K::isNullText,
                         K::isNullDate, K::numberToText, K::textToText, K::dateToText, K::timeToText, K::ifNumber,
                         K::ifText, K::ifDate, K::ifTime, K::ifPicture})
        others.insert(kind);  // written as statements
    for (const ExprFunction& function : exprFunctions())
        for (const K kind : function.kinds.all())
            EXPECT_TRUE(scriptFormOf(kind) || isKnownToEngineOnly(kind) || formOf(kind) == ExprForm::crosstab ||
                        others.contains(kind))
                << factsOf(kind)->name << " has no row in engine/web/script/forms.cpp";
}

// An expression is translated into a script for the browser, which also contains the expression itself as a comment.
// Neither this comment nor a text may end the script element.
TEST(TranslatedStatements, containNoMarkup) {
    EXPECT_EQ(translated("'*/ </script><!--'", ScriptResult::text), R"(    /* '* / < /script>< !--' */
    result = "*/ <\/script><\!--";
)");
    EXPECT_EQ(toUtf8(scriptMember(u"price")), ".price");
    EXPECT_EQ(toUtf8(scriptMember(u"unit.price")), R"(["unit.price"])");
}

TEST(ScriptTemplate, fillsInArgumentsAndEvaluatesConditions) {
    const ScriptTemplate sections(
        u"For the reader $N\n#s One $N.rows[$R] #es One\n"
        u"#s Many\n$$1 $#2 $X$0$5#if4GLWEB{4}#eif#if NOT4GLWEB no#eif\n"
        u"#ifdef INPUTFORM\nform #ifXMLWEB xml #eif#ifdef CLIENTEVENTS\nevents\n#endif\n#endif\n"
        u"end\n#es\n");
    CvxWebGenArgs options = {.objectName = u"vx", .inputForm = true};
    CvxHTMLTemplateArgs arguments(options);
    const auto expanded = [&](std::u16string_view name) {
        std::u16string out;
        sections.ExpandSectionWithArgs(name, out, arguments);
        return toUtf8(out);
    };
    arguments.Reset({.row = 3});
    arguments.flags[0] = true;
    EXPECT_EQ(expanded(u"One"), "vx.rows[3] ");
    EXPECT_EQ(expanded(u"Many"), "$1 #2 -1true no\nform events\nend\n");
    options.switches.fourGlWeb = true;
    options.inputForm = false;
    EXPECT_EQ(expanded(u"Many"), "$1 #2 -1true{4}\nend\n");
    EXPECT_EQ(expanded(u"None"), "");
    EXPECT_TRUE(arguments.IsFlagSet(u"NotXmlWeb and more"));
    EXPECT_FALSE(arguments.IsFlagSet(u"XMLEVENTS"));
    EXPECT_FALSE(arguments.IsFlagSet(u""));
    EXPECT_EQ(toUtf8(arguments.GetArgument(u'G')), "no_name");
}
