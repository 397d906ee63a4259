#include "engine/web/html/gen_args.h"

#include "engine/expr/attr_value.h"
#include "engine/layout/viewport.h"
#include "engine/model/web_settings.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

WebState& webOf(VX_INSTANCE& instance) { return instance.web ? *instance.web : instance.web.make(); }

HtmlGenSettings& settingsOf(VX_INSTANCE& instance) {
    WebState& web = webOf(instance);
    return web.htmlGen ? *web.htmlGen.get() : web.htmlGen.make();
}

std::uint32_t nextGeneration() {
    static std::uint32_t last = 0;
    return ++last;
}

// What a version of a browser is given, up to the one that follows
struct Abilities {
    Browser::Family family;
    int from, to;
    bool javaScript40, html40, generateCss, generateJavaScript;
};
constexpr Abilities abilities[] = {
    {Browser::internetExplorer, 0, 2, false, false, false, false},
    {Browser::internetExplorer, 3, 3, false, false, true, true},
    {Browser::internetExplorer, 4, 9, true, true, true, true},
    {Browser::netscape, 1, 3, false, false, false, true},
    {Browser::netscape, 4, 4, true, false, true, true},  // places only in layers
    {Browser::netscape, 5, 9, true, true, true, true},
    {Browser::opera, 0, 1'000'000, false, false, false, true},
};

}  // namespace

WebPage& pageOf(VX_INSTANCE& instance) {
    HtmlGenSettings& settings = settingsOf(instance);
    WebPage& page = settings.page;
    if (page.size == WebPage::notKnown) page.size = std::max(0, numberOf(instance, settings.pageSize));
    page.firstRow = std::max(0, page.firstRow);
    return page;
}

CvxWebGenArgs::CvxWebGenArgs(VX_INSTANCE& ofInstance)
    : instance(ofInstance), page(pageOf(ofInstance)), generationId(nextGeneration()) {
    const HtmlGenSettings& settings = settingsOf(instance);
    const auto text = [&](const Attr& value) { return vxEvalStringAttr(instance, value); };
    const auto isOn = [&](const Attr& value, bool otherwise) {
        return value ? numberOf(instance, value) != 0 : otherwise;
    };
    page.generation = generationId;
    switches = settings.switches;
    resourceBase = text(settings.resourceBase);
    commonJSFile = text(settings.commonJsFile);
    dateJSFile = text(settings.dateJsFile);
    numberJSFile = text(settings.numberJsFile);
    stringJSFile = text(settings.stringJsFile);
    userJSFile = text(settings.userJsFile);
    objectName = settings.objectName ? text(settings.objectName) : Text();
    if (!objectName.given()) objectName = u"htmlvx";
    selfLink = settings.selfLink.get();
    encodeSelfLinkArgs = isOn(settings.encodeSelfLinkArgs, true);

    gridLayout = instance.isTabular();
    inputForm = !instance.print.preview && tabOrder(instance).stops > 0 && !switches.displayOnly;
    generateJavaScript = isOn(settings.generateJavaScript, true);
    clientEvents = isOn(settings.clientEvents, true);
    clientValidation = isOn(settings.clientValidation, true);
    clientScriptable = isOn(settings.clientScriptable, false);
    clientFormatting = isOn(settings.clientFormatting, true);
    clientComputedFields = isOn(settings.clientComputedFields, true);
    firstOnPage = isOn(settings.firstOnPage, true);
    tabIndexBase = numberOf(instance, settings.tabIndexBase);

    pageSize = page.size;
    pageFirstRow = page.firstRow;
}

std::optional<std::u16string> CvxWebGenArgs::JoinUrl(std::u16string_view file) const {
    if (file.empty()) return {};
    if (resourceBase.empty() || file.find(u"//") != file.npos) return std::u16string(file);
    std::u16string joined(resourceBase);
    if (!joined.ends_with(u'/') && !file.starts_with(u'/')) joined += u'/';
    return joined += file;
}

CvxHTMLGenArgs::CvxHTMLGenArgs(VX_INSTANCE& ofInstance) : CvxWebGenArgs(ofInstance), webOrvex(instance.htmlRendering) {
    readTableSettings();
    adaptToBrowser();
    if (webOrvex && !generateJavaScript) inputForm = false;
    browser_.gridLayout = gridLayout;
    if (html40)
        tagWriter = std::make_unique<CvxHTML40>(instance, browser_, objectName);
    else if (generateCss)
        tagWriter = std::make_unique<CvxHTML32WithStyleSheet>(browser_, objectName);
    else
        tagWriter = std::make_unique<CvxHTML32>(browser_);
}

void CvxHTMLGenArgs::readTableSettings() {
    const HtmlTableSettings* settings = webOf(instance).htmlTable.get();
    if (!settings) return;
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

void CvxHTMLGenArgs::adaptToBrowser() {
    const HtmlGenSettings& settings = settingsOf(instance);
    netscapeLayers = numberOf(instance, settings.netscapeLayers) != 0;
    const Browser browser = browserOf(vxEvalStringAttr(instance, settings.browser));
    browser_.isIE = browser.family == Browser::internetExplorer;
    browser_.isNetscape = browser.family == Browser::netscape;
    browser_.browserVersion = browser.version;
    for (const Abilities& row : abilities) {
        if (row.family != browser.family || browser.version < row.from || browser.version > row.to) continue;
        javaScript40 = row.javaScript40;
        html40 = row.html40 || (browser == Browser{Browser::netscape, 4} && netscapeLayers);
        generateCss = row.generateCss;
        generateJavaScript = row.generateJavaScript;
    }
    const bool wantsHtml40 = vxEvalStringAttr(instance, settings.htmlVersion) == u"4.0";
    if (browser.family == Browser::unknown && wantsHtml40)
        javaScript40 = generateJavaScript = html40 = generateCss = true;
}

bool CvxHTMLGenArgs::isModern() const { return browser_.isNetscape ? browser_.browserVersion >= 5 : javaScript40; }

bool CvxHTMLGenArgs::writeScriptFile(const Text& file, bool insideScript) {
    const std::optional<std::u16string> url = JoinUrl(file);
    if (!url) return false;
    if (!includedFiles_.insert(*url).second) return true;
    if (insideScript) tagWriter->WriteScriptEnd();
    tagWriter->WriteScriptStart(*url);
    tagWriter->WriteScriptEnd();
    if (insideScript) tagWriter->WriteScriptStart();
    return true;
}
