/*
 * Collects the settings of a report into the state of one export and loads its template as a
 * parsed document. The constructor looks up the chosen template and copies the settings;
 * loadTemplate() then parses that template or a default one. The settings are read from the design
 * of the report, but the default template is built from the instance itself.
 */
#include "engine/export/xml/context.h"

#include "engine/expr/attr_value.h"
#include "engine/model/embedded.h"
#include "engine/model/evaluation_row.h"
#include "engine/props/delegates.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

// Reads a text such as <options><schema><rootname>…</rootname><prefix>…</prefix><uri>…</uri></schema></options>.
void readSchemaOptions(const Text& options, VX_XML_RENDER_CONTEXT& context) {
    CvxXML document;
    if (!document.LoadText(options)) return;
    // The name of the root isn't checked. For a child not named schema, the inner loop starts with
    // an empty node and so ends at once.
    for (XmlNode schema = document.root().firstChild(); schema; schema = schema.next())
        for (XmlNode option = schema.name() == u"schema" ? schema.firstChild() : XmlNode(); option;
             option = option.next()) {
            // An empty rootname keeps the default, while an empty prefix or uri is stored and
            // makes qualified() return plain names.
            if (option.name() == u"rootname" && !option.text().empty()) context.schemaRoot = option.text();
            if (option.name() == u"prefix") context.namespacePrefix = option.text();
            if (option.name() == u"uri") context.namespaceUri = option.text();
        }
}

}  // namespace

VX_XML_RENDER_CONTEXT::VX_XML_RENDER_CONTEXT(VX_INSTANCE& ofInstance)
    : instance(ofInstance), used(vxXMLFindExportTemplate(ofInstance)) {
    VX_INSTANCE& design = designOf(instance);
    const EvaluationRow firstRow(design, 0);
    if (const auto* settings = design.exports ? design.exports->xml.get() : nullptr) {
        metadata = settings->metadataType;
        savesMetadata = settings->savesMetadata;
        headGroups = !settings->headGroups || numberOf(design, settings->headGroups) != 0;
        withWhitespace = numberOf(design, settings->includeWhitespace) != 0;
    }
    if (!used) return;
    name = used->name;
    if (metadata == MetadataType::schema) readSchemaOptions(used->options, *this);
}

Text VX_XML_RENDER_CONTEXT::qualified(const Text& element) const {
    // Both parts are needed: with a URI, the prefix p turns row into p:row, but without one it
    // stays row.
    const bool isQualified = metadata == MetadataType::schema && !namespaceUri.empty() && !namespacePrefix.empty();
    return isQualified ? vxXMLQualifiedName(namespacePrefix, element) : element;
}

std::unique_ptr<CvxXML> VX_XML_RENDER_CONTEXT::loadTemplate() {
    if (name.empty()) name = instance.entryName.empty() ? Text(u"data") : instance.entryName;
    auto document = std::make_unique<CvxXML>();
    // A chosen template whose text is empty is also replaced by the default one, which then gets
    // the name of that template.
    const bool isRead = document->LoadText(
        used && !used->xml.empty() ? std::u16string(used->xml) : buildDefaultTemplate(instance, xmlNameFor(name)));
    if (isRead) return document;
    instance.messageText = document->GetErrorText();
    return nullptr;
}

const CVX_ExportDataXMLTemplate* vxXMLFindExportTemplate(VX_INSTANCE& instance) {
    VX_INSTANCE& design = designOf(instance);
    const EvaluationRow firstRow(design, 0);
    const auto* settings = design.exports ? design.exports->xml.get() : nullptr;
    const Text wanted = settings ? vxEvalStringAttr(design, settings->useTemplate) : Text();
    if (wanted.empty()) return nullptr;
    const auto found = std::ranges::find(settings->templates, wanted, &CVX_ExportDataXMLTemplate::name);
    // The pointer leads into the settings, so it is valid only while their list of templates is
    // unchanged. An unknown name gives null, as an empty one does.
    return found == settings->templates.end() ? nullptr : &*found;
}

int findXmlColumn(const VX_TABLE& table, const Text& text) {
    const auto found =
        std::ranges::find(table.columns, trimmed(text), [](const auto& column) { return column.name.view(); });
    // Columns count from 1: a match at index 2 gives 3, which leaves 0 for no match.
    return found == table.columns.end() ? 0 : static_cast<int>(found - table.columns.begin()) + 1;
}

bool vxXMLIsBandMarker(const XmlAttribute& attribute) {
    return attribute.name == bandMarker && (attribute.value == groupBand || attribute.value == detailBand);
}

BandMark bandMarkOf(const XmlNode& element) {
    for (const XmlAttribute& attribute : element.attributes())
        if (vxXMLIsBandMarker(attribute)) return attribute.value == groupBand ? BandMark::group : BandMark::detail;
    return BandMark::none;
}

Text vxXMLQualifiedName(const Text& prefix, const Text& name) {
    if (prefix.empty() || name.empty()) return prefix.empty() ? name : prefix;
    return Text(std::u16string(prefix) + u':' + std::u16string(name));
}
