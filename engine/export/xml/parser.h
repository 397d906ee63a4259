// Fills a template with the rows of a report.
#pragma once

#include "engine/export/xml/context.h"

// Writes the rows of the report into a document. For a nested report the document is null, because its rows go into
// that of the parent. Returns false if the template is not valid XML (the instance then has an error message), or if it
// names an unknown encoding.
bool renderXml(VX_XML_RENDER_CONTEXT& context, CvxXML* document);
