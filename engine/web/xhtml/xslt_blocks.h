// What the templates of a style sheet are made of.
#pragma once

#include "platform/xml/xml.h"

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

// Elements of rows are called by their object and the row on the page: "webVX_fruit_3".
struct NameParts {
    std::u16string_view base, suffix;
    int number = 0;
};
std::optional<NameParts> vxSplitNameSuffix(std::u16string_view name);  // nothing without a number at its end

// What an element is called where rows are found by their place on the page: "webVX_fruit_{$pagerow}".
struct RowName {
    std::u16string whole, base;
    std::u16string ofRow;   // empty: it has the same name in all rows
    std::u16string ofLook;  // where people sort rows, which keep their looks: "webVX_fruit_{../@row - ../../@first}"
    bool isInBand = false;  // its events are computed where the band is, not from the data of an element

    bool isNumbered() const { return !ofRow.empty(); }
};

std::u16string elementName(std::u16string_view name);  // as which it can stand in a document
std::u16string xpathText(std::u16string_view text);    // a literal

// Elements of the language
struct XslAttribute {
    std::u16string_view name, value;
};
XmlNode addXsl(XmlNode parent, std::u16string_view element, std::initializer_list<XslAttribute> attributes = {});
XmlNode addAttribute(XmlNode parent, std::u16string_view name);
void addAttributeFrom(XmlNode parent, std::u16string_view name, std::u16string_view select);
void addMarkWhen(XmlNode parent, std::u16string_view test, std::u16string_view attribute);  // checked="checked"

// Copies for a template. Marks of the page stay behind, and so do the attributes that are left out.
using Names = std::initializer_list<std::u16string_view>;
XmlNode copyElement(XmlNode element, XmlNode parent, const RowName& name, Names leftOut = {});
void copyWhole(XmlNode node, XmlNode parent, const RowName& name);

// How an element looks, to tell whether rows can share a template.
void appendTag(std::string& to, XmlNode element, const RowName& name, Names leftOut = {});
void appendLook(std::string& to, XmlNode node, const RowName& name);

// Pictures and their links stand still in the band of a row, but their addresses come from the data.
struct RowAddress {
    std::u16string_view attribute;  // src or href; empty for other elements
    std::u16string data;            // the element there
};
RowAddress rowAddressOf(XmlNode element, const RowName& name);
