#include "engine/export/xml/context.h"

#include "engine/expr/attr_value.h"
#include "engine/model/embedded.h"
#include "engine/model/names.h"
#include "engine/props/questions.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

// <options><schema><rootname>…</rootname><prefix>…</prefix><uri>…</uri></schema></options>
void readSchemaOptions(const Text& options, VX_XML_RENDER_CONTEXT& context) {
    CvxXML document;
    if (!document.LoadText(options)) return;
    for (XmlNode schema = document.root().firstChild(); schema; schema = schema.next())
        for (XmlNode option = schema.name() == u"schema" ? schema.firstChild() : XmlNode(); option;
             option = option.next()) {
            if (option.name() == u"rootname" && !option.text().empty()) context.schemaRoot = option.text();
            if (option.name() == u"prefix") context.namespacePrefix = option.text();
            if (option.name() == u"uri") context.namespaceUri = option.text();
        }
}

// The default template

void appendEscaped(std::u16string& to, std::u16string_view text) {
    for (const char16_t character : text) {
        if (character == u'<')
            to += u"&lt;";
        else if (character == u'&')
            to += u"&amp;";
        else
            to += character;
    }
}

void appendLeaf(std::u16string& to, const Text& name, const Text& content) {
    const Text element = xmlNameFor(name);
    ((to += u'<') += element.view()) += u'>';
    appendEscaped(to, content);
    ((to += u"</") += element.view()) += u'>';
}

void appendColumns(std::u16string& to, const VX_TABLE& table, const std::vector<Text>& without) {
    for (const VX_COLUMN_DESC& column : table.columns) {
        const bool isLeftOut = column.isDestroyed || column.compute || column.type == ColumnType::blob;
        if (!isLeftOut && std::ranges::find(without, column.name) == without.end())
            appendLeaf(to, column.name, column.name);
    }
}

std::u16string marked(const std::u16string& name, std::u16string_view band) {
    return u'<' + name + u' ' + std::u16string(bandMarker) + u"=\"" + std::u16string(band) + u"\">";
}

void appendGroups(std::u16string& to, const VX_INSTANCE& instance, const std::u16string& root) {
    std::vector<Text> keys;
    std::u16string ends;
    for (std::size_t i = 0; i < instance.groups.size(); ++i) {
        for (const Attr& key : instance.groups[i]->keys) {
            const Text name = lowerCase(key->source);
            const VX_GOB* const shown = vxXMLFindControl(instance, name);
            if (!shown || shown->kind != ObjectKind::column) continue;
            appendLeaf(to, name, name);
            keys.push_back(name);
        }
        std::u16string name = root + u"_group";
        appendNumber(name, static_cast<std::int64_t>(i + 1));
        to += marked(name, i + 1 < instance.groups.size() ? groupBand : detailBand);
        ends = u"</" + name + u'>' + ends;
    }
    appendColumns(to, *instance.table, keys);
    to += ends;
}

}  // namespace

VX_XML_RENDER_CONTEXT::VX_XML_RENDER_CONTEXT(VX_INSTANCE& ofInstance)
    : instance(ofInstance), used(vxXMLFindExportTemplate(ofInstance)) {
    VX_INSTANCE& design = designOf(instance);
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
    const bool isQualified = metadata == MetadataType::schema && !namespaceUri.empty() && !namespacePrefix.empty();
    return isQualified ? vxXMLQualifiedName(namespacePrefix, element) : element;
}

std::unique_ptr<CvxXML> VX_XML_RENDER_CONTEXT::loadTemplate() {
    if (name.empty()) name = instance.entryName.empty() ? Text(u"data") : instance.entryName;
    auto document = std::make_unique<CvxXML>();
    const bool isRead = document->LoadText(
        used && !used->xml.empty() ? std::u16string(used->xml) : buildDefaultTemplate(instance, xmlNameFor(name)));
    if (isRead) return document;
    instance.messageText = document->GetErrorText();
    return nullptr;
}

const CVX_ExportDataXMLTemplate* vxXMLFindExportTemplate(VX_INSTANCE& instance) {
    VX_INSTANCE& design = designOf(instance);
    const auto* settings = design.exports ? design.exports->xml.get() : nullptr;
    const Text wanted = settings ? vxEvalStringAttr(design, settings->useTemplate) : Text();
    if (wanted.empty()) return nullptr;
    const auto found = std::ranges::find(settings->templates, wanted, &CVX_ExportDataXMLTemplate::name);
    return found == settings->templates.end() ? nullptr : &*found;
}

std::u16string buildDefaultTemplate(VX_INSTANCE& instance, const Text& rootName) {
    const std::u16string root(rootName);
    std::u16string text = u"<?xml version=\"1.0\" encoding=\"" + std::u16string(defaultXmlEncoding) +
                          u"\" standalone=\"no\"?><" + root + u'>';
    if (instance.processing == Processing::composite) {
        for (const auto& object : instance.detail.objects)
            if (const auto* report = as<VX_GOB_REPORT>(object.get()))
                appendLeaf(text, report->dataObject, report->name);
    } else if (instance.groups.empty()) {
        text += marked(root + u"_row", detailBand);
        appendColumns(text, *instance.table, {});
        text += u"</" + root + u"_row>";
    } else {
        text += u'<' + root + u"_row>";
        appendGroups(text, instance, root);
        text += u"</" + root + u"_row>";
    }
    return text + u"</" + root + u'>';
}

VX_GOB* vxXMLFindControl(const VX_INSTANCE& instance, const Text& text) {
    return objectNamed(instance, lowerCase(Text(trimmed(text))));
}

int vxXMLFindColumn(const VX_TABLE& table, const Text& text) {
    const auto found =
        std::ranges::find(table.columns, trimmed(text), [](const auto& column) { return column.name.view(); });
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

Text xmlNameFor(std::u16string_view text) {
    std::u16string name(text);
    for (char16_t& character : name)
        if (!isXmlName(std::u16string{u'_', character}) || character == u':') character = u'_';
    if (!isXmlName(name)) name.insert(0, 1, u'_');
    return Text(name);
}
