// What XML documents of a report look like when nobody says it: a template made of its columns and groups.
//
// Exports write by it and imports read by it, so what was saved comes back.
#pragma once

#include "engine/model/instance.h"

#include <string>
#include <string_view>

inline constexpr std::u16string_view defaultXmlEncoding = u"UTF-16LE";

// The attribute of the elements that come again for each group and row, and what it says
inline constexpr std::u16string_view bandMarker = u"__krband", groupBand = u"group", detailBand = u"detail";
inline constexpr std::u16string_view expressionMarker = u"~t";         // in attributes and CDATA sections
inline constexpr std::u16string_view nullXmlText = u"xsi:nil='true'";  // the content of a text that is null

std::u16string buildDefaultTemplate(const VX_INSTANCE& instance, const Text& rootName);

VX_GOB* vxXMLFindControl(const VX_INSTANCE& instance, const Text& text);  // that a text of a template names, or null
Text xmlNameFor(std::u16string_view text);                                // with "_" for what no name may hold
