#include "engine/data/import/xml_shape.h"

#include "engine/data/xml_template.h"
#include "engine/messages/messages.h"
#include "engine/model/column_types.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <map>
#include <set>

namespace {

// Of schema instances, whatever a document calls it. Parts of documents may use the usual prefix undeclared.
bool isSchemaInstance(XmlNode element, std::u16string_view prefix) {
    const std::u16string declaration = u"xmlns:" + std::u16string(prefix);
    for (; element; element = element.parent())
        for (const XmlAttribute& attribute : element.attributes())
            if (attribute.name == declaration) return attribute.value == schemaInstanceNamespace;
    return prefix == u"xsi";
}

bool isNil(const XmlNode& element) {
    constexpr std::u16string_view nil = u":nil";
    return std::ranges::any_of(element.attributes(), [&](const XmlAttribute& attribute) {
        const std::u16string_view name = attribute.name;
        return name.ends_with(nil) && (attribute.value == u"true" || attribute.value == u"1") &&
               isSchemaInstance(element, name.substr(0, name.size() - nil.size()));
    });
}

// What a CDATA section or an attribute names: an export writes only the expression in it.
std::u16string_view expressionIn(std::u16string_view text) {
    const std::size_t mark = text.find(expressionMarker);
    return mark == text.npos ? text : text.substr(mark + expressionMarker.size());
}

std::u16string namedIn(const XmlNode& element) {
    std::u16string name;
    for (XmlNode child = element.firstChild(); child; child = child.next()) {
        if (child.kind() == XmlNode::Kind::text) name += child.value().view();
        if (child.kind() == XmlNode::Kind::cdata) name += expressionIn(child.value());
    }
    return std::u16string(trimmed(name));
}

}  // namespace

std::u16string_view withoutPrefix(std::u16string_view name) { return name.substr(name.rfind(u':') + 1); }

bool canBeImported(const VX_COLUMN_DESC& column) {
    return !column.compute && !column.isDestroyed && !isLargeObject(column.type);
}

Text contentOf(const XmlNode& element) {
    std::u16string text;
    for (XmlNode child = element.firstChild(); child; child = child.next())
        if (child.kind() == XmlNode::Kind::text || child.kind() == XmlNode::Kind::cdata) text += child.value().view();
    return sameName(trimmed(text), nullXmlText) || isNil(element) ? Text() : Text(text);
}

XmlShape::XmlShape(const VX_TABLE& table, const XmlNode& root, int firstTarget, std::u16string& trace)
    : table_(table), firstTarget_(firstTarget), trace_(trace), root_(read(root, {})) {
    if (!markRows(root_, false))
        for (Element& child : root_.children) child.comesWithRow = true;
}

int XmlShape::columnFor(std::u16string_view name, const std::u16string& path) {
    if (name.empty()) return 0;
    const auto tell = [&](MessageName message, int column) {
        trace_ += path + u": " + std::u16string(vxFormatMessage(message, {column, name})) + u"\r\n";
    };
    for (int column = std::max(1, firstTarget_); column <= table_.columnCount(); ++column) {
        if (!canBeImported(table_.column(column)) || table_.column(column).name != name) continue;
        const bool isFree = std::ranges::find(taken_, column) == taken_.end();
        tell(isFree ? MessageName::fillsColumn : MessageName::columnIsTaken, column);
        if (!isFree) return 0;
        taken_.push_back(column);
        return column;
    }
    trace_ += path + u": " + std::u16string(vxFormatMessage(MessageName::noSuchColumn, {name})) + u"\r\n";
    return 0;
}

XmlShape::Element XmlShape::read(const XmlNode& node, const std::u16string& above) {
    Element element{.name = node.name()};
    const std::u16string path = above + u'/' + std::u16string(element.name);
    for (const XmlAttribute& attribute : node.attributes()) {
        if (attribute.name == bandMarker)
            element.isBand = true;
        else if (const int column =
                     columnFor(trimmed(expressionIn(attribute.value)), path + u"/@" + std::u16string(attribute.name)))
            element.attributes.emplace_back(attribute.name, column);
    }
    for (XmlNode child = node.firstChild(); child; child = child.next())
        if (child.kind() == XmlNode::Kind::element) element.children.push_back(read(child, path));
    element.column = columnFor(namedIn(node), path);
    return element;
}

// What follows a band in its element comes again with it. Its content may stand there without its tags: a band within
// another one that has none leaves no trace of its rows.
bool XmlShape::markRows(Element& element, bool isInBand) {
    for (auto child = element.children.begin(); child != element.children.end(); ++child) {
        if (markRows(*child, isInBand || child->isBand)) return true;
        if (!child->isBand || (isInBand && child->children.empty() && child->column == 0)) continue;
        for (Element& part : child->children) part.comesWithRow = true;
        for (auto part = child; part != element.children.end(); ++part) part->comesWithRow = true;
        return true;
    }
    return false;
}

const XmlShape::Element* XmlShape::childCalled(const Element& element, std::u16string_view name) {
    for (const Element& child : element.children)
        if (withoutPrefix(child.name) == name) return &child;
    for (const Element& child : element.children)
        if (const Element* found = child.isBand ? childCalled(child, name) : nullptr) return found;
    return nullptr;
}

// One walk over a document
class XmlShape::Reading {
public:
    std::vector<ImportedRow> rows;

    void read(const Element& shape, const XmlNode& node, bool isInRow) {
        std::map<int, Text>& values = isInRow ? ofRow_ : above_;
        for (const XmlAttribute& attribute : node.attributes())
            for (const auto& [name, column] : shape.attributes)
                if (attribute.name == name) values[column] = attribute.value;
        if (shape.column) values[shape.column] = contentOf(node);
        for (XmlNode child = node.firstChild(); child; child = child.next()) {
            if (child.kind() != XmlNode::Kind::element) continue;
            const Element* const known = childCalled(shape, withoutPrefix(child.name()));
            if (!known) continue;
            if (!isInRow) begin(*known);
            read(*known, child, isInRow || known->comesWithRow);
        }
    }

    void endRow() {
        if (seen_.empty()) return;
        ImportedRow& row = rows.emplace_back();
        for (const auto* values : {&above_, &ofRow_})
            for (const auto& [column, text] : *values) row.push_back({text, column});
        ofRow_.clear();
        seen_.clear();
    }

private:
    void begin(const Element& element) {
        if (!element.comesWithRow) {
            endRow();
            forget(element);
        } else {
            if (seen_.contains(&element)) endRow();
            seen_.insert(&element);
        }
    }

    void forget(const Element& element) {
        above_.erase(element.column);
        for (const auto& [name, column] : element.attributes) above_.erase(column);
        for (const Element& child : element.children) forget(child);
    }

    std::map<int, Text> above_, ofRow_;  // by column
    std::set<const Element*> seen_;      // of this row
};

std::vector<ImportedRow> XmlShape::rowsOf(const XmlNode& root) const {
    Reading reading;
    reading.read(root_, root, false);
    reading.endRow();
    return std::move(reading.rows);
}
