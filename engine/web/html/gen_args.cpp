/*
 * Combines the settings of a report with the abilities of the browser and picks the tag writer
 * that suits both. The table settings are read first, then a matching row of browser abilities
 * overrides what they say about style sheets. The writer is chosen last, because it depends on the
 * flags that both steps leave behind.
 */
#include "engine/web/html/gen_args.h"

#include "engine/expr/attr_value.h"
#include "engine/model/evaluation_row.h"

namespace {

// What a range of browser versions supports
struct Abilities {
    Browser::Family family;
    // Both ends belong to the range.
    int from, to;
    bool javaScript40, html40, generateCss, generateJavaScript;
};
constexpr Abilities abilities[] = {
    {Browser::internetExplorer, 0, 2, false, false, false, false},
    {Browser::internetExplorer, 3, 3, false, false, true, true},
    {Browser::internetExplorer, 4, 9, true, true, true, true},
    {Browser::netscape, 1, 3, false, false, false, true},
    {Browser::netscape, 4, 4, true, false, true, true},  // can position elements only in layers
    {Browser::netscape, 5, 9, true, true, true, true},
    {Browser::opera, 0, 1'000'000, false, false, false, true},
};

}  // namespace

CvxHTMLGenArgs::CvxHTMLGenArgs(VX_INSTANCE& instance) : CvxWebGenArgs(webGenArgsOf(instance)) {
    // Stays in scope for the whole constructor, so that settings given as expressions are
    // evaluated for the first row.
    const EvaluationRow firstRow(instance, 0);
    readTableSettings(instance);
    adaptToBrowser(instance);
    if (webOrvex && !generateJavaScript) inputForm = false;
    if (html40)
        tagWriter = std::make_unique<CvxHTML40>(instance, *this);
    else if (generateCss)
        tagWriter = std::make_unique<CvxHTML32WithStyleSheet>(*this);
    else
        tagWriter = std::make_unique<CvxHTML32>(*this);
}

void CvxHTMLGenArgs::readTableSettings(VX_INSTANCE& instance) {
    const HtmlTableSettings* settings = instance.web->htmlTable.get();
    if (!settings) return;
    // A setting that is not given leaves the default in place.
    const auto read = [&](const Attr& value, int& setting) {
        if (value) setting = numberOf(instance, value);
    };
    if (!webOrvex || gridLayout) read(settings->border, htmlTableBorder);
    read(settings->cellSpacing, htmlTableCellSpacing);
    read(settings->cellPadding, htmlTableCellPadding);
    read(settings->width, htmlTableWidth);
    htmlTableNoWrap = numberOf(instance, settings->noWrap) != 0;
    generateCss = numberOf(instance, settings->generateCss) != 0;
}

void CvxHTMLGenArgs::adaptToBrowser(VX_INSTANCE& instance) {
    const HtmlGenSettings& settings = htmlGenOf(instance);
    netscapeLayers = numberOf(instance, settings.netscapeLayers) != 0;
    browser = browserOf(vxEvalStringAttr(instance, settings.browser));
    for (const Abilities& row : abilities) {
        if (row.family != browser.family || browser.version < row.from || browser.version > row.to) continue;
        javaScript40 = row.javaScript40;
        // Netscape 4 counts as capable of HTML 4.0 only if the report allows layers.
        html40 = row.html40 || (browser == Browser{Browser::netscape, 4} && netscapeLayers);
        generateCss = row.generateCss;
        generateJavaScript = row.generateJavaScript;
    }
    // For an unknown browser the report itself can vouch: asking for version 4.0 switches on
    // everything at once.
    const bool wantsHtml40 = vxEvalStringAttr(instance, settings.htmlVersion) == u"4.0";
    if (browser.family == Browser::unknown && wantsHtml40)
        javaScript40 = generateJavaScript = html40 = generateCss = true;
}
