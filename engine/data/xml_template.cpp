/*
 * Builds a default XML template from the definition of a report, and converts between its names
 * and XML names. Each leaf has an element name made valid for XML, while its content is the
 * unchanged name of the column or report. Groups become nested elements, and a marker attribute
 * tells which element repeats for a group and which for a detail row.
 */
#include "engine/data/xml_template.h"

#include "engine/model/embedded.h"
#include "engine/model/names.h"
#include "platform/text/unicode.h"
#include "platform/xml/xml.h"

#include <algorithm>

namespace {

// The result fits element content but not attribute values, because quotes stay as they are.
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
    // A column named "unit price" gets the element unit_price, but its content still has the
    // space.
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

// With the root "r" and two groups, r_group1 is marked as a group and contains r_group2, which is
// marked as the detail. The keys of a group are written before its element opens, so those of the
// second group are inside r_group1.
void appendGroups(std::u16string& to, const VX_INSTANCE& instance, const std::u16string& root) {
    std::vector<Text> keys;
    std::u16string ends;
    for (std::size_t i = 0; i < instance.groups.size(); ++i) {
        for (const Attr& key : instance.groups[i]->keys) {
            const Text name = lowerCase(key->source);
            const VX_GOB* const shown = vxXMLFindControl(instance, name);
            // A key that no column object shows is not added to `keys` either, so appendColumns()
            // does not leave it out.
            if (!shown || shown->kind != ObjectKind::column) continue;
            appendLeaf(to, name, name);
            keys.push_back(name);
        }
        std::u16string name = root + u"_group";
        appendNumber(name, static_cast<std::int64_t>(i + 1));
        to += marked(name, i + 1 < instance.groups.size() ? groupBand : detailBand);
        // Each end tag goes in front of the earlier ones, so that the innermost element is closed
        // first.
        ends = u"</" + name + u'>' + ends;
    }
    appendColumns(to, *instance.table, keys);
    to += ends;
}

}  // namespace

// `rootName` is inserted without xmlNameFor(), so it must already be a valid XML name. A composite
// report lists only its nested reports, without a band.
std::u16string buildDefaultTemplate(const VX_INSTANCE& instance, const Text& rootName) {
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

// Each character is tested behind an underscore, because some, such as digits, are valid only
// after the first place. Colons are replaced since they would separate a namespace prefix. So
// "2nd:qty" becomes "2nd_qty" and then "_2nd_qty". Different texts can give the same name.
Text xmlNameFor(std::u16string_view text) {
    std::u16string name(text);
    for (char16_t& character : name)
        if (!isXmlName(std::u16string{u'_', character}) || character == u':') character = u'_';
    if (!isXmlName(name)) name.insert(0, 1, u'_');
    return Text(name);
}
