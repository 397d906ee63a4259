// The parts of a template for XML or XHTML documents: their names in definitions, in the order in which they are
// written.
#pragma once

#include "engine/model/export_settings.h"

#include <string_view>

template <class Template>
struct TemplatePart {
    std::string_view name;
    Text Template::*text;
};

inline constexpr TemplatePart<CVX_ExportDataXMLTemplate> xmlTemplateParts[] = {
    {"comment", &CVX_ExportDataXMLTemplate::comment},
    {"encoding", &CVX_ExportDataXMLTemplate::encoding},
    {"internalsubset", &CVX_ExportDataXMLTemplate::internalSubset},
    {"name", &CVX_ExportDataXMLTemplate::name},
    {"publicid", &CVX_ExportDataXMLTemplate::publicId},
    {"systemid", &CVX_ExportDataXMLTemplate::systemId},
    {"xml", &CVX_ExportDataXMLTemplate::xml},
    {"options", &CVX_ExportDataXMLTemplate::options},
};
inline constexpr TemplatePart<CVX_ExportDataXHTMLTemplate> xhtmlTemplateParts[] = {
    {"comment", &CVX_ExportDataXHTMLTemplate::comment},
    {"name", &CVX_ExportDataXHTMLTemplate::name},
    {"xhtml", &CVX_ExportDataXHTMLTemplate::xhtml},
};
