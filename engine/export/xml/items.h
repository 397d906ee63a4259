// The parts of a template, as items that can be written for any row.
//
// Emit() writes an item into an element. The values are those of one row, whose number `row` counts from 1. Most items
// write one node. A CvxXMLGroupDetailItem writes all rows up to the end of a group, and sets `row` to the last of them.
// Emit() returns true if the item is an empty text.
#pragma once

#include "engine/export/xml/context.h"
#include "engine/model/attr.h"

#include <memory>
#include <vector>

// What a text of the template means: a literal, an object or column, or an expression
struct XmlValue {
    Text source;
    VX_GOB* control = nullptr;
    Attr expression;
    int column = 0;  // the column that the text names, if `control` and `expression` are null

    bool isLiteral() const { return !control && !expression && column == 0; }
    // Returns the value for a row, counted from 1. A null in a column of texts becomes a text that is not given().
    // Other nulls become an empty text. If there is no such row, the values of columns are null.
    Text of(VX_XML_RENDER_CONTEXT& context, int row) const;
};

// Find out what a text of the template means: the name of an object or column, an expression, or otherwise a literal.
// In attributes and CDATA sections, expressions and names of columns begin with "~t", and the text before this marker
// is dropped. In attributes, the name of an object needs no marker.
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
    bool isNillable = false;  // gets xsi:nil if its only child is an empty value
    XmlNode lastNode;         // the last element that this item has written
};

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

    CvxXMLItems children;  // the content of the band's element; the element itself is not written

private:
    VX_INSTANCE& instance_;
    // Emit() ends before the next row that begins a group of this level, or of an outer level. 0 is the outermost
    // level.
    const int level_;
};
