// Compares two pages by their elements, attributes and texts.
//
// Bands and the objects in them have fixed positions, so their order does not matter. Attributes that are only used to
// make the style sheet are not compared.
#pragma once

#include "platform/text/unicode.h"
#include "platform/xml/xml.h"
#include "tests/command.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

// A function that returns an attribute as a text for the comparison of two pages, or an empty text if the attribute is
// ignored.
using TellAttribute = std::function<std::string(const XmlAttribute&)>;

inline std::string canonical(XmlNode node, const TellAttribute& tell, const std::string& indent = "\n") {
    if (node.kind() == XmlNode::Kind::text)
        return node.value().empty() ? "" : indent + "'" + toUtf8(node.value()) + "'";
    if (node.kind() != XmlNode::Kind::element) return "";
    std::vector<std::string> attributes, children;
    for (const XmlAttribute& attribute : node.attributes()) attributes.push_back(tell(attribute));
    std::ranges::sort(attributes);
    std::string text = indent + toUtf8(node.name());
    for (const std::string& attribute : attributes) text += attribute;
    bool hasPlaces = false;
    for (XmlNode child = node.firstChild(); child; child = child.next()) {
        hasPlaces |= child.name() == u"div";
        children.push_back(canonical(child, tell, indent + "  "));
    }
    const bool isBand = toUtf8(node.attribute(u"class")).find("_band_") != std::string::npos ||
                        toUtf8(node.attribute(u"class")).find("_detail_") != std::string::npos;
    if (hasPlaces || isBand) std::ranges::sort(children);
    for (const std::string& child : children) text += child;
    return text;
}

inline void expectSame(const std::string& page, const std::string& other, const std::string& name) {
    if (page == other) return;
    const auto [end, otherEnd] = std::ranges::mismatch(page, other);
    const auto from = static_cast<std::size_t>(end - page.begin());
    const std::size_t line = from == 0 ? 0 : page.rfind('\n', from - 1);
    const auto part = [&](const std::string& text) { return text.substr(line == page.npos ? 0 : line, 400); };
    ADD_FAILURE() << name << ": the pages differ first in" << part(page) << "\n--- which the style sheet makes"
                  << part(other);
}

// Returns the page that a browser would make from the data and the style sheet.
inline std::string transformed(const std::string& styleSheet, const std::string& data) {
    return everythingFrom("xsltproc --nonet '" + styleSheet + "' '" + data + "'");
}
