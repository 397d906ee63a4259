// The parts of a template that are written again for every row.
//
// An item is given the element to write in and the row, counted from 1. Most write one node. An item for a band within
// another one writes all rows of its region and moves the row on to the last of them. The answer is whether it wrote a
// value without characters.
#pragma once

#include "engine/export/xml/context.h"
#include "engine/model/attr.h"

#include <memory>
#include <vector>

// What a text of the template stands for: itself, a column or object, or an expression.
struct XmlValue {
    Text source;
    VX_GOB* control = nullptr;
    Attr expression;
    int column = 0;  // that no object shows, and no expression can name

    bool isLiteral() const { return !control && !expression && column == 0; }
    // Not given() for a text that is null. Behind the last row stands the last one.
    Text of(VX_XML_RENDER_CONTEXT& context, int row) const;
};

// A text names a control or is an expression, else it is itself. In an attribute or a CDATA section "~t" begins an
// expression; what stands before it is dropped.
XmlValue valueOfText(VX_INSTANCE& instance, const Text& text);
XmlValue valueOfAttribute(VX_INSTANCE& instance, const Text& text);
XmlValue valueOfCData(VX_INSTANCE& instance, const Text& text);

class CvxXMLItem {
public:
    virtual ~CvxXMLItem() = default;
    virtual bool Emit(XmlNode parent, int& row) = 0;
};
using CvxXMLItems = std::vector<std::unique_ptr<CvxXMLItem>>;

class CvxXMLElementItem final : public CvxXMLItem {
public:
    explicit CvxXMLElementItem(Text ofName) : name(std::move(ofName)) {}
    bool Emit(XmlNode parent, int& row) override;

    const Text name;
    CvxXMLItems attributes, children;
    bool isNillable = false;  // xsi:nil when its only child is an empty value
    XmlNode lastNode;         // that it wrote
};

// A text, a CDATA section, an attribute, a comment or an instruction
class CvxXMLValueItem final : public CvxXMLItem {
public:
    enum class As : std::uint8_t { text, cdata, attribute, comment, instruction };
    CvxXMLValueItem(VX_XML_RENDER_CONTEXT& context, As as, XmlValue value, Text name = {})
        : context_(context), as_(as), value_(std::move(value)), name_(std::move(name)) {}
    bool Emit(XmlNode parent, int& row) override;

private:
    VX_XML_RENDER_CONTEXT& context_;
    const As as_;
    const XmlValue value_;
    const Text name_;
};

class CvxXMLGroupDetailItem final : public CvxXMLItem {
public:
    CvxXMLGroupDetailItem(VX_INSTANCE& instance, int level) : instance_(instance), level_(level) {}
    bool Emit(XmlNode parent, int& row) override;

    CvxXMLItems children;  // of the band's element, which is not written itself

private:
    VX_INSTANCE& instance_;
    const int level_;  // from 1; the region ends where a group of this or an outer level begins
};
