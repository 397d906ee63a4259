#include "engine/export/xml/leaves.h"

#include "engine/model/column_object.h"

#include <algorithm>

namespace {

XmlNode firstBandIn(const XmlNode& element) {
    for (XmlNode child = element.firstChild(); child; child = child.next()) {
        if (bandMarkOf(child) != BandMark::none) return child;
        if (const XmlNode band = firstBandIn(child)) return band;
    }
    return {};
}

}  // namespace

bool Content::isRepeatedFrom(std::size_t element) const {
    return std::ranges::find(repeatedFrom, element) != repeatedFrom.end();
}

Contents::Contents(const VX_XML_RENDER_CONTEXT& context, const XmlNode& root) : instance_(context.instance) {
    if (!context.headGroups || instance_.groups.empty()) return;
    root_ = root;
    firstBand_ = firstBandIn(root);
}

Content Contents::of(const XmlNode& element) const {
    Content content;
    if (firstBand_ && element == root_) content.repeatedFrom = {1};
    for (XmlNode child = element.firstChild(); child; child = child.next()) {
        content.isEmpty = false;
        if (child.kind() == XmlNode::Kind::text) {
            content.hasText = true;
            VX_GOB* const named = vxXMLFindControl(instance_, child.value());
            if (named && named->kind == ObjectKind::report) content.report = named;
        }
        if (child.kind() != XmlNode::Kind::element) continue;
        const bool isBand = bandMarkOf(child) != BandMark::none;
        if (isBand && !firstBand_) content.repeatedFrom.clear();  // only the last one counts
        if (isBand) content.repeatedFrom.push_back(content.elements.size() + 1);
        if (isBand && firstBand_ && child != firstBand_) {
            addBand(content, child);
            break;
        }
        content.elements.push_back(child);
    }
    return content;
}

void Contents::addBand(Content& content, const XmlNode& band) const {
    const Content within = of(band);
    for (const std::size_t from : within.repeatedFrom) content.repeatedFrom.push_back(content.elements.size() + from);
    content.elements.insert(content.elements.end(), within.elements.begin(), within.elements.end());
    content.hasText |= within.hasText;
    if (within.report) content.report = within.report;
}

std::vector<Text> attributeNames(const XmlNode& element) {
    std::vector<Text> names;
    for (const XmlAttribute& attribute : element.attributes())
        if (!vxXMLIsBandMarker(attribute)) names.push_back(attribute.name);
    return names;
}

void Leaves::collect(const VX_INSTANCE& instance, const XmlNode& element) {
    const Text name = element.name();
    if (std::ranges::find(all, name, &CvxXMLSchemaInfo::name) != all.end()) return;
    CvxXMLSchemaInfo leaf{nullptr, name, element.text(), attributeNames(element)};
    leaf.control = vxXMLFindControl(instance, leaf.text);
    // A field that only shows another object has its type.
    if (const auto* field = as<VX_GOB_COMPUTE>(leaf.control); field && field->expression)
        if (VX_GOB* shown = vxXMLFindControl(instance, field->expression->source)) leaf.control = shown;
    all.push_back(std::move(leaf));
}
