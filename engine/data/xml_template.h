// The template for the XML documents of a report that does not use a template of its own. It is made from the columns
// and groups of the report, or from the nested reports of a composite report.
//
// Imports use it, too, for documents that have groups. So a report with groups can import what it has exported, unless
// export.xml.headgroups is 0.
#pragma once

#include "engine/model/instance.h"

#include <string>
#include <string_view>

inline constexpr std::u16string_view defaultXmlEncoding = u"UTF-16LE";

// This attribute marks the parts of a template that are repeated for each group or row.
inline constexpr std::u16string_view bandMarker = u"__krband", groupBand = u"group", detailBand = u"detail";
// Expressions in attributes and CDATA sections begin with this marker.
inline constexpr std::u16string_view expressionMarker = u"~t";
// This text can stand for null between the tags of an element. It only looks like an attribute.
inline constexpr std::u16string_view nullXmlText = u"xsi:nil='true'";

std::u16string buildDefaultTemplate(const VX_INSTANCE& instance, const Text& rootName);

// Finds the object whose name is this text, which comes from a template. Returns null if there is none.
VX_GOB* vxXMLFindControl(const VX_INSTANCE& instance, const Text& text);
// Makes a valid name for an XML element. Characters that are not valid become "_". A name such as "2024" gets a "_" in
// front.
Text xmlNameFor(std::u16string_view text);
