// Settings for exports as XML, XHTML and PDF, and for imports from XML. Each group of settings is null until it is
// needed.
#pragma once

#include "engine/model/object.h"

#include <vector>

// A sample document that shows the structure of the output. Its elements contain names of columns or objects,
// expressions, or plain text. A member that is not given() was not in the definition.
struct CVX_ExportDataXMLTemplate {
    Text name, comment, xml, encoding, publicId, systemId, internalSubset, options;
};
struct CVX_ExportDataXHTMLTemplate {
    Text name, comment, xhtml;
};

enum class MetadataType : std::uint8_t { none, schema, dtd };

struct CVX_ExportDataXMLTemplateList {
    Attr useTemplate;  // the name of the template to use; if there is no such template, the report makes its own
    Attr headGroups;   // whether the elements above the rows are repeated for each outermost group; empty means yes
    Attr includeWhitespace;
    MetadataType metadataType = MetadataType::none;
    bool savesMetadata = false;  // whether schemas and DTDs are saved in a separate file
    std::vector<CVX_ExportDataXMLTemplate> templates;
};

struct CVX_ExportDataPDF {
    enum class Method : std::uint8_t { distill, formatter };
    Method method = Method::distill;
    Attr customPostscript;  // stored, but not used
    Attr print;             // for `formatter`: whether saving as PDF also prints the report
};

struct CVX_ExportDataXHTMLTemplateList {
    Attr useTemplate;
    std::vector<CVX_ExportDataXHTMLTemplate> templates;
};

// `useTemplate` names a template of the XML export, because imports use the same ones.
struct CVX_ImportDataXMLTemplateList {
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
