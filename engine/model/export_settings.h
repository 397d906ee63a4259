// How a report becomes an XML, XHTML or PDF document, and how its rows come from XML. A part that no statement gave
// does not exist.
#pragma once

#include "engine/model/object.h"

#include <vector>

// A document that shows the shape of the output: the contents of its elements name columns and objects, or are
// expressions. What was not given() is missing.
struct CVX_ExportDataXMLTemplate {
    Text name, comment, xml, encoding, publicId, systemId, internalSubset, options;
};
struct CVX_ExportDataXHTMLTemplate {
    Text name, comment, xhtml;
};

enum class MetadataType : std::uint8_t { none, schema, dtd };

struct CVX_ExportDataXMLTemplateList {
    Attr useTemplate;  // the name of the one to use; without one the report makes its own
    Attr headGroups;   // whether groups become elements; they do unless told otherwise
    Attr includeWhitespace;
    MetadataType metadataType = MetadataType::none;
    bool savesMetadata = false;  // in a file of its own
    std::vector<CVX_ExportDataXMLTemplate> templates;
};

struct CVX_ExportDataPDF {
    enum class Method : std::uint8_t { distill, formatter };
    Method method = Method::distill;
    Attr customPostscript;  // what the report's own printer prints
    Attr print;             // the formatter also prints the document
};

struct CVX_ExportDataXHTMLTemplateList {
    Attr useTemplate;
    std::vector<CVX_ExportDataXHTMLTemplate> templates;
};

struct CVX_ImportDataXMLTemplateList {  // its templates are those of the export
    Attr useTemplate;
    bool trace = false;
    Text traceFile;
};

struct ExportState {
    Block<CVX_ExportDataXMLTemplateList> xml;
    Block<CVX_ImportDataXMLTemplateList> xmlImport;
    Block<CVX_ExportDataPDF> pdf;
    Block<CVX_ExportDataXHTMLTemplateList> xhtml;
};
