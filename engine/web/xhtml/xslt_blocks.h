// Building blocks for the templates of an XSLT style sheet.
#pragma once

#include "platform/xml/xml.h"

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

// The name of an element in a row consists of the name of its object and the number of the row on the page:
// "webVX_fruit_3".
struct NameParts {
    std::u16string_view base, suffix;
    int number = 0;
};
// Splits the name of an element, such as "webVX_fruit_3", into "webVX_fruit" and "3". Returns std::nullopt if the name
// does not end with "_" and a number.
std::optional<NameParts> vxSplitNameSuffix(std::u16string_view name);

// The name of an element, in a form from which the style sheet makes the name for each row: "webVX_fruit_{$pagerow}".
struct RowName {
    std::u16string whole, base;
    std::u16string ofRow;  // the name with the expression; empty if the template contains `whole` as it is
    // The class of the element if its style moves with the row when the user sorts the rows. This class contains the
    // original position of the row: "webVX_fruit_{../@row - ../../@first}".
    std::u16string ofLook;
    // Whether the element is written by the template of its band, and not by a template of its own. Its event handlers
    // then have to refer to the row as {@row+0}, not as {../@row+0}.
    bool isInBand = false;

    bool isNumbered() const { return !ofRow.empty(); }
};

// Returns a valid name for an XML element.
std::u16string elementName(std::u16string_view name);
// Returns an XPath expression that has this text as its value.
std::u16string xpathText(std::u16string_view text);

// Elements of XSLT
struct XslAttribute {
    std::u16string_view name, value;
};
XmlNode addXsl(XmlNode parent, std::u16string_view element, std::initializer_list<XslAttribute> attributes = {});
XmlNode addAttribute(XmlNode parent, std::u16string_view name);
void addAttributeFrom(XmlNode parent, std::u16string_view name, std::u16string_view select);
// Adds an attribute such as checked="checked", which an element gets only if the test is true.
void addMarkWhen(XmlNode parent, std::u16string_view test, std::u16string_view attribute);

// Copy elements into a template. The marks of the page (see xslt_builder.h) and the attributes in `leftOut` are not
// copied.
using Names = std::initializer_list<std::u16string_view>;
XmlNode copyElement(XmlNode element, XmlNode parent, const RowName& name, Names leftOut = {});
void copyWhole(XmlNode node, XmlNode parent, const RowName& name);

// Append a text that describes an element. Rows with equal texts can share a template.
void appendTag(std::string& to, XmlNode element, const RowName& name, Names leftOut = {});
void appendLook(std::string& to, XmlNode node, const RowName& name);

// The address of a picture or link in a row. The template of the band writes the element, but its address is part of
// the data.
struct RowAddress {
    std::u16string_view attribute;  // src or href; empty for elements without an address in the data
    std::u16string data;            // in the data, the name of the element that contains the address
};
RowAddress rowAddressOf(XmlNode element, const RowName& name);
