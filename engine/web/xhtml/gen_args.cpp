#include "engine/web/xhtml/gen_args.h"

#include "engine/compiler/walk.h"
#include "engine/expr/attr_value.h"
#include "engine/model/column_object.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/shapes.h"
#include "engine/rows/rows.h"
#include "engine/web/script/script_text.h"
#include "platform/text/unicode.h"
#include "platform/values/display_format.h"

#include <algorithm>

namespace {

constexpr std::u16string_view usualName = u"webVX";

// Returns the last word of a title such as "Preview - orders". The window in which a designer sees the report has such
// a title, and this word is the name of the report.
Text nameInTitle(const VX_INSTANCE& instance) {
    const std::u16string_view title = instance.title;
    const std::size_t blank = title.rfind(u' ');
    return title == u"Preview - (untitled)" || blank == title.npos ? Text() : Text(title.substr(blank + 1));
}

// Makes a name that is also valid in scripts.
Text asPlainName(std::u16string name) {
    std::ranges::replace_if(
        name, [](char16_t unit) { return !isInScriptName(unit); }, u'_');
    if (!name.empty() && isDigit(name.front())) name.insert(0, 1, u'_');
    return Text(name);
}

// Whether pages with other rows may need other style sheets, judging by the definition. The texts of the rows don't
// matter, because they are not in the style sheets. But their colours are, and a display format can choose another
// colour for some values.
bool dependsOnRows(VX_INSTANCE& instance) {
    bool depends = !instance.groups.empty() || instance.detail.heightAutosize;
    forEachBand(instance, [&](const VX_BAND& band) { depends |= band.color && band.color->tree; });
    forEachObject(instance, [&](VX_GOB& object) {
        const auto* column = as<VX_GOB_COLUMN>(&object);
        const auto* field = as<VX_GOB_COMPUTE>(&object);
        const auto* text = as<VX_GOB_TEXT>(&object);
        depends |= object.kind == ObjectKind::report || (column && column->showAsPicture);
        forEachValue(instance, object, [&](Attr& value) {
            const bool isSaid = (field && &value == &field->expression) || (text && &value == &text->text);
            depends |= value->tree && (!isSaid || value->root == Root::picture);
            const Text* literal = std::get_if<Text>(&value->literal);
            depends |= literal && hasColours(*literal);
        });
    });
    return depends;
}

// Whether a column on the page contains a text with line breaks. Such a text needs a field with several lines.
bool hasLineBreaks(VX_INSTANCE& instance, int first, std::int64_t end) {
    const RowSet& rows = *instance.rows.set;
    bool found = false;
    forEachObject(instance, [&](const VX_GOB& object) {
        const auto* column = as<VX_GOB_COLUMN>(&object);
        if (!column || !instance.table->hasColumn(column->column)) return;
        if (rows.type(column->column) != ColumnType::text) return;
        for (int row = first; !found && row < std::min<std::int64_t>(end, rows.count()); ++row)
            found =
                textIn(rows.value(rows.rows()[row], column->column)).view().find(u'\n') != std::u16string_view::npos;
    });
    return found;
}

PublishPlace placeOf(VX_INSTANCE& instance, const PublishSettings* settings) {
    if (!settings) return {};
    return {vxEvalStringAttr(instance, settings->resourceBase), vxEvalStringAttr(instance, settings->publishPath)};
}

}  // namespace

CvxXHTMLGenArgs::CvxXHTMLGenArgs(VX_INSTANCE& instance, Purpose purpose) : CvxWebGenArgs(webGenArgsOf(instance)) {
    webOrvex = isXhtml = html40 = javaScript40 = true;
    isTemplate = purpose == Purpose::buildTemplate;
    xmlWeb = purpose != Purpose::page;
    if (!generateJavaScript) inputForm = false;
    if (!hasObjectName) {
        const Text ofTitle = isTemplate ? nameInTitle(instance) : Text();
        const Text& name = !instance.entryName.empty() ? instance.entryName : ofTitle;
        objectName = name.empty() ? Text(usualName) : asPlainName(std::u16string(name));
    }
    const EvaluationRow firstRow(instance, 0);
    const PublishSettings* data = instance.web->xmlGen.get();
    inlineXml = data && numberOf(instance, data->isInline) != 0;
    detectBrowser(instance);
    setPrefix();
}

CvxXHTMLGenArgs::CvxXHTMLGenArgs(VX_INSTANCE& child, const CvxXHTMLGenArgs& parent, std::u16string_view object,
                                 int number)
    : CvxWebGenArgs(webGenArgsOf(child)), nestedNumber(number) {
    webOrvex = isXhtml = html40 = javaScript40 = isNested = true;
    isTemplate = parent.isTemplate;
    inputForm = false;
    generateJavaScript &= parent.generateJavaScript;
    switches = parent.switches;
    browser = parent.browser;
    objectName = asPlainName(std::u16string(parent.objectName.view()) + u'_' + std::u16string(object));
    setPrefix();
}

void CvxXHTMLGenArgs::setPrefix() {
    constexpr std::u16string_view longName = u"objWebOrvexControl";
    const std::u16string_view name = objectName;
    idPrefix = name.starts_with(longName) ? u"vx" + std::u16string(name.substr(longName.size())) : std::u16string(name);
    namePrefix = idPrefix + u'_';
}

void CvxXHTMLGenArgs::detectBrowser(VX_INSTANCE& instance) {
    const XhtmlGenSettings* own = instance.web->xhtmlGen.get();
    browser = browserOf(vxEvalStringAttr(instance, own && own->browser ? own->browser : htmlGenOf(instance).browser));
    constexpr int oldest = 4, withStandard = 6;
    if (browser.isIE() && browser.version >= oldest && browser.version < withStandard) {
        legacyXsl = true;
        transform = ClientTransform::msxml25;
    }
    if (browser.isNetscape() && browser.version >= withStandard) transform = ClientTransform::mozilla;
}

PublishOptions CvxXHTMLGenArgs::publishOptions(VX_INSTANCE& instance) const {
    const EvaluationRow firstRow(instance, 0);
    const PublishSettings* styles = instance.web->cssGen.get();
    const std::u16string_view entry = instance.entryName;
    const std::u16string_view file = entry.substr(entry.find_last_of(u"/\\") + 1);
    const WebPage& page = pageOf(instance);
    const int rows = instance.rows.set->count(), perDetail = std::max(1, instance.rowsPerDetail);
    // Whether the XSLT style sheet contains elements that are not right for other pages. Without scripts, buttons are
    // links that contain the state of the page. And a text with line breaks needs a field with several lines, although
    // the same field has one line on other pages.
    const auto hasOwnElements = [&] {
        const std::int64_t end = pageFirstRow + std::int64_t{pageSize} * perDetail;
        return xmlWeb && (!generateJavaScript || (inputForm && hasLineBreaks(instance, pageFirstRow, end)));
    };
    return {.prefix = std::u16string(file.empty() ? usualName : file),
            .styleSheets = placeOf(instance, styles),
            .data = placeOf(instance, instance.web->xmlGen.get()),
            .transforms = placeOf(instance, instance.web->xsltGen.get()),
            .scripts = placeOf(instance, instance.web->jsGen.get()),
            .posted = {page.session, page.sessionPage, page.postedGeneration},
            .generation = generationId,
            .hasOwnSheets =
                hasOwnSheets({.rows = rows,
                              .rowsPerDetail = perDetail,
                              .pageSize = pageSize,
                              .firstRow = pageFirstRow,
                              .hasSummary = !instance.summary.objects.empty(),
                              .dependsOnRows = switches.displayOnly || dependsOnRows(instance) || hasOwnElements()}),
            .sessionSpecific = styles && numberOf(instance, styles->sessionSpecific) != 0,
            .legacyXsl = legacyXsl,
            .hasScripts = generateJavaScript,
            .hasTransform = xmlWeb,
            .hasData = xmlWeb && !inlineXml};
}
