#include "engine/export/xml/items.h"

#include "engine/data/groups.h"
#include "engine/data/nest.h"
#include "engine/export/xml/parser.h"
#include "engine/model/embedded.h"

namespace {

// Writes the rows of a nested report into the document, at the position where the template has the name of the report.
// Returns false if the report does not exist for this row, or if its template can't be used.
bool writeNested(const VX_XML_RENDER_CONTEXT& context, const VX_GOB& report, XmlNode parent, int row) {
    vxNestCreateChild(context.instance, *as<VX_GOB_REPORT>(&report), row - 1);
    checkPinned();
    const EnteredChild child(context.instance, report, row - 1);
    if (!child) return false;
    VX_XML_RENDER_CONTEXT nested(*child);
    nested.parentNode = parent;
    nested.metadata = context.metadata;
    return renderXml(nested, nullptr);
}

}  // namespace

bool CvxXMLElementItem::Emit(XmlNode parent, int& row) {
    lastNode = parent.addElement(name);
    int first = row;
    bool isEmpty = false;
    for (const auto& child : children) isEmpty = child->Emit(lastNode, row);
    for (const auto& attribute : attributes) attribute->Emit(lastNode, first);
    if (isNillable && children.size() == 1 && isEmpty) lastNode.setAttribute(u"xsi:nil", u"true");
    return false;
}

bool CvxXMLValueItem::Emit(XmlNode parent, int& row) {
    const bool isReport = as_ == As::text && value_.control && value_.control->kind == ObjectKind::report;
    if (isReport && writeNested(context_, *value_.control, parent, row)) return false;
    const Text text = value_.of(context_, row);
    switch (as_) {
        case As::text:
            parent.addText(text.given() ? text.view() : nullXmlText);
            return text.given() && text.empty();
        case As::cdata:
            parent.addCData(text);
            return false;
        case As::attribute:
            parent.setAttribute(name_, text);
            return false;
        case As::comment:
            parent.addComment(text);
            return false;
        case As::instruction:
            parent.addInstruction(name_, text);
    }
    return false;
}

bool CvxXMLGroupDetailItem::Emit(XmlNode parent, int& row) {
    const int count = instance_.rows.set->count();
    for (; row <= count; ++row) {
        for (const auto& child : children) child->Emit(parent, row);
        // The outermost level in which a group begins with the next row.
        const int starting = row < count ? groupStartingAt(instance_, row) : 0;
        if (starting >= 0 && starting <= level_) break;
    }
    return false;
}
