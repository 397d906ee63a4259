// XML documents made from a report, and what describes them.
//
// A template shows the shape of the document: its elements name columns and objects of the report, or hold expressions.
// The element that is marked as detail comes again with every row. Without a template the report makes one of its
// columns and groups.
//
//     template text ── parser.h ──> items (items.h) ──> once for each row ──> the document
//                └──── metadata.h ──> an XML schema or a DTD of it
#pragma once

#include "engine/data/xml_template.h"
#include "engine/model/export_settings.h"
#include "engine/model/instance.h"
#include "platform/db/db.h"
#include "platform/xml/xml.h"

#include <map>
#include <memory>
#include <vector>

// What one export works with, made from the settings of the report.
struct VX_XML_RENDER_CONTEXT {
    explicit VX_XML_RENDER_CONTEXT(VX_INSTANCE& ofInstance);

    VX_INSTANCE& instance;
    const CVX_ExportDataXMLTemplate* used = nullptr;  // none: the report makes its own
    Text name;                                        // of the template
    MetadataType metadata = MetadataType::none;
    bool savesMetadata = false, headGroups = true, withWhitespace = false;
    Text metadataLocation;  // of a schema or DTD in a file of its own
    Text schemaRoot = u"table", namespaceUri, namespacePrefix;

    // A nested report writes into the document of its parent.
    XmlNode parentNode;
    Text nestedRoot;  // the element of the parent that holds it

    std::map<int, ResultColumn> source;  // what the database tells of each column; asked only for a schema

    Text qualified(const Text& name) const;  // with the prefix of the schema's namespace
    std::unique_ptr<CvxXML> loadTemplate();  // null when it is no XML; the instance then has the message
};

// The template that the settings choose, or null.
const CVX_ExportDataXMLTemplate* vxXMLFindExportTemplate(VX_INSTANCE& instance);

int findXmlColumn(const VX_TABLE& table, const Text& text);  // that a text names, or 0
enum class BandMark : std::uint8_t { none, group, detail };
BandMark bandMarkOf(const XmlNode& element);
bool vxXMLIsBandMarker(const XmlAttribute& attribute);

Text vxXMLQualifiedName(const Text& prefix, const Text& name);
