#include "engine/export/xml/leaves.h"

#include "engine/model/column_object.h"

#include <algorithm>

Content contentOf(const VX_INSTANCE& instance, const XmlNode& element) {
    Content content;
    for (XmlNode child = element.firstChild(); child; child = child.next()) {
        content.isEmpty = false;
        if (child.kind() == XmlNode::Kind::element) {
            content.elements.push_back(child);
            if (bandMarkOf(child) != BandMark::none) content.repeatedFrom = content.elements.size();
        } else if (child.kind() == XmlNode::Kind::text) {
            content.hasText = true;
            VX_GOB* const named = vxXMLFindControl(instance, child.value());
            if (named && named->kind == ObjectKind::report) content.report = named;
        }
    }
    return content;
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
