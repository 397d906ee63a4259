#include "engine/export/xml/parser.h"

#include "engine/data/groups.h"
#include "engine/export/xml/items.h"
#include "engine/export/xml/metadata.h"
#include "engine/rows/rows.h"
#include "platform/text/encoding.h"
#include "platform/text/unicode.h"

namespace {

using As = CvxXMLValueItem::As;

// Goes through the template. Everything around the rows is written immediately, with the values of the first row.
// Everything that is repeated for the rows is first turned into items, which then write the rows.
//
// If the rows are grouped, children of the root are repeated for every outermost group (see Contents in leaves.h). For
// the first group, they are written immediately. For all others, items (items.h) write them.
class CvxXMLVXTemplateParser {
public:
    CvxXMLVXTemplateParser(VX_XML_RENDER_CONTEXT& context, CvxXML* output)
        : context_(context),
          instance_(context.instance),
          output_(output),
          isGrouped_(context.headGroups && !context.instance.groups.empty()) {}

    bool Parse(const CvxXML& document) {
        if (!takeProlog(document)) return false;
        const XmlNode root = document.root();
        root_ = makeRoot(root.name());
        for (XmlNode node = document.beforeRoot().firstChild(); node; node = node.next()) copyBeforeRoot(node);
        for (const XmlAttribute& attribute : root.attributes()) writeOnce(*attributeItem(attribute), root_);
        ParseHeader(root, root_, skeleton_);
        EmitGroups();  // for rows that are directly in the root
        return true;
    }

private:
    // The document

    bool takeProlog(const CvxXML& document) {
        if (!output_) return true;
        output_->version = document.version;
        output_->standalone = document.standalone;
        output_->documentType.name = document.documentType.name;
        if (!document.version.empty()) output_->encoding = context_.used ? context_.used->encoding : document.encoding;
        if (context_.used) {
            if (!document.documentType.name.empty()) {
                output_->documentType.publicId = context_.used->publicId;
                output_->documentType.systemId = context_.used->systemId;
            }
            output_->documentType.internalSubset = context_.used->internalSubset;
        }
        return output_->encoding.empty() || encodeXmlText(u"", toUtf8(output_->encoding));
    }

    XmlNode makeRoot(const Text& name) {
        if (!output_) return context_.parentNode;
        CvxXML::DocumentType& type = output_->documentType;
        const bool hasType =
            !type.name.empty() || !type.publicId.empty() || !type.systemId.empty() || !type.internalSubset.empty();
        const bool hasDtd = context_.metadata == MetadataType::dtd;
        if ((hasType || hasDtd) && type.name.empty()) type.name = name;
        if (hasDtd && type.systemId.empty()) type.systemId = context_.metadataLocation;
        if (hasDtd && !context_.savesMetadata) output_->standalone = u"yes";
        if (context_.metadata != MetadataType::schema) return output_->makeRoot(name);
        const XmlNode root = context_.savesMetadata ? rootWithSchemaLocation(name) : rootBesideSchema(name);
        const bool isOther = !context_.savesMetadata || context_.qualified(name) != name;
        if (!type.name.empty() && isOther) type.name = output_->root().name();
        return root;
    }

    XmlNode rootWithSchemaLocation(const Text& name) {
        const XmlNode root = output_->makeRoot(context_.qualified(name));
        setSchemaLocation(context_, root);
        return root;
    }
    XmlNode rootBesideSchema(const Text& name) {
        const XmlNode root = output_->makeRoot(context_.schemaRoot).addElement(context_.qualified(name));
        root.setAttribute(u"xmlns:xsi", schemaInstanceNamespace);
        if (!context_.namespaceUri.empty())
            root.setAttribute(vxXMLQualifiedName(u"xmlns", context_.namespacePrefix), context_.namespaceUri);
        return root;
    }

    void copyBeforeRoot(const XmlNode& node) {
        const bool isComment = node.kind() == XmlNode::Kind::comment;
        if (!isComment && node.kind() != XmlNode::Kind::instruction) return;
        if (!output_)
            isComment ? root_.addComment(node.value()) : root_.addInstruction(node.name(), node.value());
        else
            isComment ? output_->addCommentBeforeRoot(node.value())
                      : output_->addInstructionBeforeRoot(node.name(), node.value());
    }

    // Items

    std::unique_ptr<CvxXMLItem> attributeItem(const XmlAttribute& attribute) {
        return std::make_unique<CvxXMLValueItem>(context_, As::attribute, valueOfAttribute(instance_, attribute.value),
                                                 attribute.name);
    }

    // Makes an item from a node that is not an element. Returns null if the node is left out.
    std::unique_ptr<CvxXMLItem> itemOf(const XmlNode& node) {
        const auto item = [&](As as, XmlValue value) {
            return std::make_unique<CvxXMLValueItem>(context_, as, std::move(value), node.name());
        };
        switch (node.kind()) {
            case XmlNode::Kind::text:
                return item(As::text, valueOfText(instance_, node.value()));
            case XmlNode::Kind::cdata:
                return item(As::cdata, valueOfCData(instance_, node.value()));
            case XmlNode::Kind::comment:
                return item(As::comment, {node.value(), nullptr, {}});
            case XmlNode::Kind::instruction:
                return item(As::instruction, {node.value(), nullptr, {}});
            default:
                return nullptr;
        }
    }

    bool isNillable(const XmlNode& node) const {
        return node.kind() == XmlNode::Kind::text && isNullable(context_, node.value());
    }

    static bool writeOnce(CvxXMLItem& item, XmlNode parent) {  // with the values of the first row
        int row = 1;
        return item.Emit(parent, row);
    }

    // Around the rows

    bool beginsRows(const XmlNode& element) const {
        const BandMark mark = bandMarkOf(element);
        return isGrouped_ ? mark != BandMark::none : mark == BandMark::detail;
    }

    void ParseHeader(const XmlNode& element, XmlNode output, CvxXMLElementItem& skeleton) {
        for (XmlNode node = element.firstChild(); node; node = node.next()) {
            if (node.kind() != XmlNode::Kind::element) {
                std::unique_ptr<CvxXMLItem> item = itemOf(node);
                if (!item) continue;
                const bool isEmpty = writeOnce(*item, output);
                const bool isAlone = node == element.firstChild() && !node.next();
                if (isAlone && isEmpty && isNillable(node)) output.setAttribute(u"xsi:nil", u"true");
                skeleton.isNillable |= isNillable(node);
                skeleton.children.push_back(std::move(item));
            } else if (beginsRows(node)) {
                bands_ = 0;
                RowList& list = lists_.emplace_back(&skeleton, output);
                BuildRowTemplate(element, list.items, node);
                if (isGrouped_) return;
                EmitRows(list, 1, rowCount() + 1);
                lists_.clear();
                return;
            } else {
                auto added = std::make_unique<CvxXMLElementItem>(context_.qualified(node.name()));
                const XmlNode written = output.addElement(added->name);
                for (const XmlAttribute& attribute : node.attributes()) {
                    if (vxXMLIsBandMarker(attribute)) continue;
                    added->attributes.push_back(attributeItem(attribute));
                    writeOnce(*added->attributes.back(), written);
                }
                CvxXMLElementItem& child = *added;
                skeleton.children.push_back(std::move(added));
                ParseHeader(node, written, child);
                if (output == root_) EmitGroups();
            }
        }
    }

    // Makes the items that write the rows, from the children of an element. Begins with the child `first` if there is
    // one.
    void BuildRowTemplate(const XmlNode& element, CvxXMLItems& items, XmlNode first = {}) {
        for (XmlNode node = first ? first : element.firstChild(); node; node = node.next()) {
            if (node.kind() != XmlNode::Kind::element) {
                if (auto item = itemOf(node)) items.push_back(std::move(item));
                continue;
            }
            const bool isFirst = first && node == first;
            if (isGrouped_ && !isFirst && bandMarkOf(node) != BandMark::none) {
                auto band = std::make_unique<CvxXMLGroupDetailItem>(instance_, ++bands_);
                BuildRowTemplate(node, band->children);
                items.push_back(std::move(band));
                return;  // everything after the band in the same element is left out
            }
            items.push_back(elementItem(node));
        }
    }

    std::unique_ptr<CvxXMLItem> elementItem(const XmlNode& node) {
        auto item = std::make_unique<CvxXMLElementItem>(context_.qualified(node.name()));
        BuildRowTemplate(node, item->children);
        for (XmlNode child = node.firstChild(); child; child = child.next()) item->isNillable |= isNillable(child);
        for (const XmlAttribute& attribute : node.attributes())
            if (!vxXMLIsBandMarker(attribute)) item->attributes.push_back(attributeItem(attribute));
        return item;
    }

    // Rows

    int rowCount() const {  // the only row of a composite report has no values
        return instance_.processing == Processing::composite ? 0 : instance_.rows.set->count();
    }

    // An element into which rows are written (`parent`), and the items that write them.
    struct RowList {
        RowList(const CvxXMLElementItem* ofContainer, XmlNode ofParent) : container(ofContainer), parent(ofParent) {}
        // The item that writes the element `parent` again for each group after the first. For the root, which is
        // written only once, this is `skeleton_`.
        const CvxXMLElementItem* container;
        XmlNode parent;
        CvxXMLItems items;
    };

    void EmitRows(const RowList& list, int first, int end) {
        XmlNode before = list.parent.lastChild();
        int waiting = 0;  // rows since the last call of finish()
        for (int row = first; row < end; ++row) {
            int last = row;
            for (const auto& item : list.items) item->Emit(list.parent, last);
            waiting += last - row + 1;
            row = last;
            if (waiting < rowsTogether) continue;
            finish(list.parent, before);
            waiting = 0;
        }
    }

    // Writes the rows of all groups. The elements around the first group have already been written.
    void EmitGroups() {
        if (lists_.empty()) return;
        XmlNode before = root_.lastChild();
        int waiting = 0;
        for (int first = 1, next = 1; first <= rowCount(); first = next) {
            while (++next <= rowCount() && groupStartingAt(instance_, next - 1) != 0) continue;
            if (first > 1) writeSkeleton(first);
            for (const RowList& list : lists_) EmitRows(list, first, next);
            waiting += next - first;
            if (waiting < rowsTogether) continue;
            finish(root_, before);
            waiting = 0;
        }
        lists_.clear();
        // The root can contain further rows, in a later child. The items in `skeleton_` write the children of the root
        // again for each group. The groups of the further rows only need the children that come after this point, so
        // remove the items of all earlier children.
        skeleton_.children.clear();
    }

    // Nodes that are complete are turned into text, in portions, because millions of nodes would take gigabytes. Only a
    // document that is to be indented needs them until the end.
    static constexpr int rowsTogether = 50;
    void finish(XmlNode parent, XmlNode& before) {
        if (context_.withWhitespace) return;
        parent.finishChildren(before);
        before = parent.lastChild();
    }

    void writeSkeleton(int row) {
        for (const auto& item : skeleton_.children) item->Emit(root_, row);
        for (RowList& list : lists_) list.parent = list.container == &skeleton_ ? root_ : list.container->lastNode;
    }

    VX_XML_RENDER_CONTEXT& context_;
    VX_INSTANCE& instance_;
    CvxXML* const output_;  // null for a nested report
    const bool isGrouped_;
    XmlNode root_;
    CvxXMLElementItem skeleton_{u""};  // writes the children of the root again for further groups
    // The positions in the document at which rows still have to be written, and what to write there.
    std::vector<RowList> lists_;
    int bands_ = 0;
};

}  // namespace

bool renderXml(VX_XML_RENDER_CONTEXT& context, CvxXML* document) {
    const std::unique_ptr<CvxXML> shape = context.loadTemplate();
    return shape && CvxXMLVXTemplateParser(context, document).Parse(*shape);
}
