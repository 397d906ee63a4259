#include "engine/export/xml/leaves.h"

#include "engine/model/column_object.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace {

// Finds the outermost bands in an element. Everything after a band in the same element is left out.
void collectBands(const XmlNode& element, std::vector<XmlNode>& bands) {
    for (XmlNode child = element.firstChild(); child; child = child.next()) {
        if (bandMarkOf(child) != BandMark::none) return bands.push_back(child);
        collectBands(child, bands);
    }
}

constexpr std::size_t theLast = std::numeric_limits<std::size_t>::max();

}  // namespace

Contents::Contents(const VX_XML_RENDER_CONTEXT& context, const XmlNode& root)
    : instance_(context.instance), root_(root) {
    if (context.headGroups && !context.instance.groups.empty()) collectBands(root, bands_);
}

bool Contents::beginsRows(const XmlNode& band) const { return std::ranges::find(bands_, band) != bands_.end(); }

Content Contents::of(const XmlNode& element) const {
    Content content;
    // If the rows are grouped, sequences of elements in the root are repeated for each group. This is the number of the
    // element that begins the next of these sequences, counted from 1.
    std::size_t ofGroup = 1;
    for (XmlNode child = element.firstChild(); child; child = child.next()) {
        content.isEmpty = false;
        content.hasText |= child.kind() == XmlNode::Kind::text || child.kind() == XmlNode::Kind::cdata;
        if (child.kind() == XmlNode::Kind::text) {
            VX_GOB* const named = vxXMLFindControl(instance_, child.value());
            if (named && named->kind == ObjectKind::report) content.report = named;
        }
        if (child.kind() != XmlNode::Kind::element) continue;
        const std::size_t place = content.elements.size() + 1;
        const bool isBand = bandMarkOf(child) != BandMark::none;
        if (std::vector<XmlNode> within; !bands_.empty() && element == root_) {
            if (!isBand) collectBands(child, within);
            if (isBand || !within.empty())
                content.repeated.push_back({std::exchange(ofGroup, place + 1), isBand ? theLast : place});
        }
        // If the rows are not grouped, a band for a group is written only once. So only the last band is declared as
        // repeated.
        if (isBand && bands_.empty()) content.repeated.clear();
        if (isBand) content.repeated.push_back({place, theLast});
        if (isBand && !bands_.empty() && !beginsRows(child)) {
            addBand(content, child);
            break;
        }
        content.elements.push_back(child);
    }
    for (Content::Part& part : content.repeated) part.to = std::min(part.to, content.elements.size());
    content.repeated.erase(std::ranges::unique(content.repeated).begin(), content.repeated.end());
    return content;
}

void Contents::addBand(Content& content, const XmlNode& band) const {
    const Content within = of(band);
    const std::size_t before = content.elements.size();
    for (const Content::Part& part : within.repeated)
        content.repeated.push_back({before + part.from, before + part.to});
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
    // A field that only shows another object has the type of this object.
    if (const auto* field = as<VX_GOB_COMPUTE>(leaf.control); field && field->expression)
        if (VX_GOB* shown = vxXMLFindControl(instance, field->expression->source)) leaf.control = shown;
    all.push_back(std::move(leaf));
}
