/*
 * Turns a report into a complete XHTML page, a template for designers or a page for nesting in
 * another. Each time, renderPage() drives a renderer on top of a writer, which makes the elements
 * and collects their styles in the shared parts. Only the complete page also uses a designer's
 * template and published files, which are written after rendering. Problems with these don't stop
 * the page; they leave a message in the report.
 */
#include "engine/web/xhtml/generate.h"

#include "engine/data/data.h"
#include "engine/expr/attr_value.h"
#include "engine/layout/labels.h"
#include "engine/messages/messages.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/export_settings.h"
#include "engine/props/delegates.h"
#include "engine/web/html/generate.h"

namespace {

using Purpose = CvxXHTMLGenArgs::Purpose;

// Replaces the previous message, so after several problems only the last one remains.
void tell(VX_INSTANCE& instance, const Text& reason) {
    instance.messageText =
        Text(std::u16string(vxFormatMessage(MessageName::pageError)) + u"\r\n" + std::u16string(reason));
}

// Returns the template that the report uses, or null if there is none or it can't be read.
std::unique_ptr<CVX_XHTMLTemplateParser> templateInUse(VX_INSTANCE& instance) {
    VX_INSTANCE& design = designOf(instance);
    const EvaluationRow firstRow(design, 0);
    const CVX_ExportDataXHTMLTemplateList* list = design.exports ? design.exports->xhtml.get() : nullptr;
    const Text name = list ? vxEvalStringAttr(design, list->useTemplate) : Text();
    if (name.empty()) return nullptr;
    for (const CVX_ExportDataXHTMLTemplate& each : list->templates) {
        // The first template with this name decides: if it can't be parsed, a later one of the
        // same name is not tried. A name that no template has gives null without a message.
        if (each.name != name) continue;
        auto parser = std::make_unique<CVX_XHTMLTemplateParser>();
        if (parser->Parse(each.xhtml)) return parser;
        tell(instance,
             parser->errorText().empty() ? vxFormatMessage(MessageName::unknownPageError) : parser->errorText());
        return nullptr;
    }
    return nullptr;
}

bool hasBands(const VX_INSTANCE& instance, bool withGraph) {
    return placesObjects(instance, withGraph) ||
           (instance.processing == Processing::composite && !instance.objectNames.empty());
}

std::u16string vxGenerateXHTML(VX_INSTANCE& instance, Purpose purpose) {
    bringRowsUpToDate(instance);
    CvxXHTMLGenArgs args(instance, purpose);
    if (instance.processing == Processing::composite) args.inputForm = false;
    // Leaves before a session is chosen, so a report with nothing to show publishes no files.
    if (!hasBands(instance, args.switches.renderGraph)) return {};
    args.generationId = startPage(instance);
    pageOf(instance).rowsShown = isLabelReport(instance) ? std::max(1, instance.rowsPerDetail) : 0;
    PublishedFiles files(args.publishOptions(instance));
    // The constructor of `files` has chosen these numbers. They must be in the settings before the
    // page is rendered.
    args.session = files.session();
    args.sessionPage = files.page();
    if (!files.missingPlace().empty())
        tell(instance, vxFormatMessage(MessageName::publishPlaceMissing, {Text(files.missingPlace())}));
    const std::unique_ptr<CVX_XHTMLTemplateParser> byTemplate = templateInUse(instance);
    SharedPage parts;
    CvxXHTML10 writer(instance, args, parts.styles, byTemplate.get());
    CvxXHTMLRenderer renderer(args, writer, parts, byTemplate.get(), &files);
    std::u16string page = renderPage(renderer, instance, args.pageSize);
    // Until now, put() has only kept the contents. If publishing fails, the page is still
    // returned, with the addresses it already contains.
    if (const auto refused = files.publish()) {
        const bool isStyle = *refused == PageFile::styleSheet || *refused == PageFile::secondStyleSheet;
        tell(instance,
             vxFormatMessage(isStyle ? MessageName::styleSheetNotPublished : MessageName::scriptNotPublished));
    }
    return page;
}

// Adds a row to a report without rows, so that its template shows what a new row would look like. Sends no events.
class TemporaryRow {
public:
    // Reads `rows_`, which must therefore stay declared before `isMade_`.
    explicit TemporaryRow(VX_INSTANCE& instance) : rows_(instance.rows.set), isMade_(rows_->count() == 0) {
        if (isMade_) vxMakeInitialRow(instance, 0);
    }
    ~TemporaryRow() {
        if (isMade_) rows_->discard(RowBuffer::primary, 0, 1);
    }
    TemporaryRow(const TemporaryRow&) = delete;
    TemporaryRow& operator=(const TemporaryRow&) = delete;

private:
    const std::shared_ptr<RowSet> rows_;
    const bool isMade_;
};

}  // namespace

std::u16string describeDataXHTML(VX_INSTANCE& instance) { return vxGenerateXHTML(instance, Purpose::page); }
std::u16string describeDataXMLWeb(VX_INSTANCE& instance) { return vxGenerateXHTML(instance, Purpose::xmlWeb); }

std::optional<XhtmlTemplate> makeTemplate(VX_INSTANCE& instance) {
    if (!instance.table || instance.processing == Processing::graph || !placesObjects(instance, false)) return {};
    bringRowsUpToDate(instance);
    const TemporaryRow row(instance);
    CvxXHTMLGenArgs args(instance, Purpose::buildTemplate);
    args.inputForm = true;
    // Limits the template to the last row: with 5 rows, `end` is 5 and `firstRow` is 4. The
    // temporary row must exist by now. Without it, an empty report would get -1 as `firstRow`,
    // which means no limit.
    args.end = instance.rows.set->count();
    args.firstRow = args.end - 1;
    SharedPage parts;
    CvxXHTML10 writer(instance, args, parts.styles, nullptr);
    CvxXHTMLRenderer renderer(args, writer, parts, nullptr, nullptr);
    // The returned text is not needed, because the writer keeps the document and `parts` the
    // styles.
    renderPage(renderer, instance, 0);
    return XhtmlTemplate{writer.document().savePage(), parts.styles.asDocument()};
}

// The styles go into the caller's `parts`, and no files are published here.
NestedPage vxGenerateNestedXHTML(VX_INSTANCE& child, CvxXHTMLGenArgs& args, SharedPage& parts) {
    if (!hasBands(child, args.switches.renderGraph)) return {};
    CvxXHTML10 writer(child, args, parts.styles, nullptr);
    CvxXHTMLRenderer renderer(args, writer, parts, nullptr, nullptr);
    renderPage(renderer, child, 0);
    return {writer.takeDocument(), renderer.height()};
}
