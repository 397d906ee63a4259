#include "engine/data/import/xml_shape.h"

#include "engine/data/xml_template.h"
#include "engine/messages/messages.h"
#include "engine/model/column_types.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <map>
#include <set>

namespace {

// Returns the part of a text that can name a column. The text is from an attribute or a CDATA section of the template.
// If it contains an expression, an export writes only the value of this expression, and not the text before it. So only
// the expression can name a column.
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

bool canBeImported(const VX_COLUMN_DESC& column) {
    return !column.compute && !column.isDestroyed && !isLargeObject(column.type);
}

XmlShape::XmlShape(const VX_TABLE& table, const XmlNode& root, int firstTarget, std::u16string& trace)
    : table_(table), firstTarget_(firstTarget), trace_(trace), root_(read(root, {})) {
    if (!markRows(root_, false))
        for (Element& child : root_.children) child.comesWithRow = true;
    linkTwins(root_);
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

// Marks the elements that are repeated with each row: the innermost band, the elements directly in this band, and all
// elements that follow the band within its parent. An empty band within another one is ignored, because exports can
// leave out its tags.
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

// Links each element to the next one with the same name: a sibling or, if there is none, an element in a band that
// follows. In a document, the tags of this band can be missing, so that the elements of the band are beside the others.
// Their name then does not show which of the two elements is meant.
void XmlShape::linkTwins(Element& element) {
    for (auto child = element.children.begin(); child != element.children.end(); ++child) {
        linkTwins(*child);
        const std::u16string_view name = withoutPrefix(child->name);
        for (auto other = child + 1; other != element.children.end() && !child->twin; ++other)
            if (withoutPrefix(other->name) == name) child->twin = &*other;
        for (auto other = child + 1; other != element.children.end() && !child->twin; ++other)
            if (other->isBand) child->twin = childCalled(*other, name);
    }
}

// Reads one document.
class XmlShape::Reading final : public XmlRows {
public:
    explicit Reading(const XmlShape& shape) : shape_(shape) {}

    void elementBegins(const XmlNode& node) override {
        Open begun{.shape = open_.empty() ? &shape_.root_ : shapeOf(node), .content = XmlContent(node)};
        if (begun.shape) {
            const bool isWithin = !open_.empty();
            begun.isInRow = isWithin && (open_.back().isInRow || begun.shape->comesWithRow);
            if (isWithin && !open_.back().isInRow) begin(*begun.shape);
            std::map<int, Text>& values = begun.isInRow ? ofRow_ : above_;
            for (const XmlAttribute& attribute : node.attributes())
                for (const auto& [name, column] : begun.shape->attributes)
                    if (attribute.name == name) values[column] = attribute.value;
            if (begun.shape->column) values[begun.shape->column] = Text();
            begun.firstRow = rows_.size();
            awaited_ += begun.isAwaited();
        }
        open_.push_back(std::move(begun));
    }

    void textComes(const XmlNode& text) override {
        if (open_.back().hasColumn()) open_.back().content.add(text.value());
    }

    // An element can have more text after the rows in it, so these rows have to wait for its end.
    void elementEnds() override {
        const Open ended = std::move(open_.back());
        open_.pop_back();
        if (ended.hasColumn()) {
            const int column = ended.shape->column;
            const Text value = ended.content.value();
            (ended.isInRow ? ofRow_ : above_)[column] = value;
            for (std::size_t row = ended.firstRow; row < rows_.size(); ++row)
                std::ranges::find(rows_[row], column, &ImportedValue::column)->text = value;
            awaited_ -= ended.isAwaited();
        }
        if (open_.empty()) endRow();
    }

private:
    struct Open {
        const Element* shape;  // null if the template does not have the element
        XmlContent content;
        bool isInRow = false;
        std::size_t firstRow = 0;  // the first row that ended within this element
        // Several elements of the template can have the same name, and are used in turn. The key is the first element
        // with a name, and the value is the element with this name that was used last.
        std::map<const Element*, const Element*> turns = {};

        bool hasColumn() const { return shape && shape->column; }
        bool isAwaited() const { return hasColumn() && !isInRow; }
    };

    bool areComplete() const override { return awaited_ == 0; }

    const Element* shapeOf(const XmlNode& node) {
        const Element* const around = open_.back().shape;
        return around ? turnOf(childCalled(*around, withoutPrefix(node.name()))) : nullptr;
    }

    // Several elements of the template can have the same name, and are used in turn. Returns the one to use now.
    // `first` is the first element with this name. If the elements are repeated with each row, each new row begins with
    // the first one again.
    const Element* turnOf(const Element* first) {
        if (!first || !first->twin) return first;
        Open& around = open_.back();
        const Element* ofRow = nullptr;
        if (!around.isInRow && (first->comesWithRow || !seen_.empty()))
            for (const Element* twin = first; twin; twin = twin->twin) {
                if (!twin->comesWithRow) continue;
                if (!seen_.contains(twin)) return twin;
                if (!ofRow) ofRow = twin;
            }
        if (ofRow) return ofRow;
        const Element*& last = around.turns[first];
        return last = last && last->twin ? last->twin : first;
    }

    void endRow() {
        if (seen_.empty()) return;
        ImportedRow& row = rows_.emplace_back();
        for (const auto* values : {&above_, &ofRow_})
            for (const auto& [column, text] : *values) row.push_back({text, column});
        ofRow_.clear();
        seen_.clear();
    }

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

    const XmlShape& shape_;
    std::vector<Open> open_;
    // How many open elements have a text that is also a value of each row within the element. Such a text is complete
    // only at the end of its element, so the rows have to wait for it.
    int awaited_ = 0;
    std::map<int, Text> above_, ofRow_;  // values by column
    std::set<const Element*> seen_;      // elements that have appeared in this row
};

std::unique_ptr<XmlRows> XmlShape::rows() const { return std::make_unique<Reading>(*this); }
