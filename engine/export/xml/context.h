// Makes XML documents from a report, and schemas or DTDs that describe them.
//
// A template determines the structure of the document. Its elements contain names of columns and objects, or
// expressions. The part that is marked as detail is repeated for every row. If there is no template, the report makes
// one from its columns and groups, or from its nested reports.
//
//     template text ── parser.h ──> items (items.h) ──> once for each row ──> the document
//                └──── metadata.h ──> an XML schema or a DTD
#pragma once

#include "engine/data/xml_template.h"
#include "engine/model/export_settings.h"
#include "engine/model/instance.h"
#include "platform/db/db.h"
#include "platform/xml/xml.h"

#include <map>
#include <memory>
#include <vector>

// The state of one export, made from the settings of the report
struct VX_XML_RENDER_CONTEXT {
    explicit VX_XML_RENDER_CONTEXT(VX_INSTANCE& ofInstance);

    VX_INSTANCE& instance;
    const CVX_ExportDataXMLTemplate* used = nullptr;  // the template that the settings choose, or null
    Text name;                                        // of the template; without a template, that of the document
    MetadataType metadata = MetadataType::none;
    bool savesMetadata = false, headGroups = true, withWhitespace = false;
    Text metadataLocation;  // of a schema or DTD in a file of its own
    Text schemaRoot = u"table", namespaceUri, namespacePrefix;

    // The element into which a nested report writes. It belongs to the document of the parent.
    XmlNode parentNode;
    Text nestedRoot;  // the element of the parent that contains the nested report

    std::map<int, ResultColumn> source;  // the columns as the database describes them; only for a schema

    Text qualified(const Text& name) const;  // adds the prefix of the schema's namespace, if it has one
    // Reads the template that the settings choose, or makes one if they choose none. Returns null if the template is
    // not valid XML. The instance then has the error message (`messageText`).
    std::unique_ptr<CvxXML> loadTemplate();
};

// Returns the template that the settings choose, or null.
const CVX_ExportDataXMLTemplate* vxXMLFindExportTemplate(VX_INSTANCE& instance);

// Returns the column with this name, or 0.
int findXmlColumn(const VX_TABLE& table, const Text& text);
enum class BandMark : std::uint8_t { none, group, detail };
BandMark bandMarkOf(const XmlNode& element);
bool vxXMLIsBandMarker(const XmlAttribute& attribute);

Text vxXMLQualifiedName(const Text& prefix, const Text& name);
