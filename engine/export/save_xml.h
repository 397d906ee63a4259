// Saves the rows of a report as an XML document. A schema or a DTD can be in the same file or in another one.
#pragma once

#include "engine/export/save_as.h"

SaveReport vxSaveAsXML;  // returns 1, not the number of rows

// Return the document, its schema or its DTD as text. The text is empty if the template can't be used.
std::u16string vxDescribeDataXML(VX_INSTANCE& instance);
std::u16string vxDescribeDataXMLSchema(VX_INSTANCE& instance);
std::u16string vxDescribeDataXMLDTD(VX_INSTANCE& instance);
