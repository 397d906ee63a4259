// From a template to the document.
#pragma once

#include "engine/export/xml/context.h"

// Writes the rows of the report. A nested one writes into its parent's document, so it is given none. False when the
// template is wrong; the instance then has a message.
bool renderXml(VX_XML_RENDER_CONTEXT& context, CvxXML* document);
