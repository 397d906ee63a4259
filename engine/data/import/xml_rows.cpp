#include "engine/data/import/xml_rows.h"

#include "engine/data/xml_template.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

namespace {

// Whether the prefix means the namespace of schema instances. A document can declare any prefix for this namespace.
// Parts of documents may use "xsi" without declaring it.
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

class RowsInOrder final : public XmlRows {
public:
    void elementBegins(const XmlNode& element) override {
        Open begun{.content = XmlContent(element)};
        if (!open_.empty()) {
            open_.back().hasElements = true;
            begun.firstRow = open_.size() == 1 ? newRow({}) : rowsOf(element.name());
        }
        open_.push_back(std::move(begun));
    }

    void textComes(const XmlNode& text) override {
        if (!open_.back().hasElements) open_.back().content.add(text.value());
    }

    void elementEnds() override {
        const Open ended = std::move(open_.back());
        open_.pop_back();
        if (open_.empty()) return;
        if (!ended.hasElements)
            for (std::size_t row = ended.firstRow; row < rows_.size(); ++row)
                rows_[row].push_back({ended.content.value()});
        Open& around = open_.back();
        around.mayComeAgain = around.mayComeAgain || (ended.hasElements && around.isOneRow);
    }

private:
    struct Open {
        XmlContent content;
        std::size_t firstRow = 0;  // the first row that gets values of this element
        bool hasElements = false;

        // The last element within this one: its name, and how many values the row had before it. If mayComeAgain is
        // set, and the next element has the same name, that element begins a new row.
        Text last = {};
        std::size_t valuesBefore = 0;
        bool isOneRow = false, mayComeAgain = false;
    };

    bool areComplete() const override { return open_.size() < 2; }

    std::size_t newRow(ImportedRow values) {
        rows_.push_back(std::move(values));
        return rows_.size() - 1;
    }

    // Returns the index of the first row that gets values of a new element. `name` is the name of this element, which
    // is a child of open_.back(). If the element begins a new row, adds this row.
    std::size_t rowsOf(const Text& name) {
        Open& around = open_.back();
        const ImportedRow& first = rows_[around.firstRow];
        if (around.mayComeAgain && around.last == name)
            return newRow({first.begin(), first.begin() + static_cast<std::ptrdiff_t>(around.valuesBefore)});
        around.last = name;
        around.valuesBefore = first.size();
        around.isOneRow = around.firstRow + 1 == rows_.size();
        around.mayComeAgain = false;
        return around.firstRow;
    }

    std::vector<Open> open_;
};

}  // namespace

bool XmlRows::take(ImportedRow& row) {
    if (rows_.empty() || !areComplete()) return false;
    row = std::move(rows_.front());
    rows_.pop_front();
    return true;
}

std::unique_ptr<XmlRows> rowsInOrder() { return std::make_unique<RowsInOrder>(); }

XmlContent::XmlContent(const XmlNode& element) : isNil_(isNil(element)) {}

Text XmlContent::value() const { return isNil_ || sameName(trimmed(text_), nullXmlText) ? Text() : Text(text_); }

std::u16string_view withoutPrefix(std::u16string_view name) { return name.substr(name.rfind(u':') + 1); }
