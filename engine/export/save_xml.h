// The rows of a report as an XML document, with a schema or a DTD of it in the same file or beside it.
#pragma once

#include "engine/export/save_as.h"

SaveReport vxSaveAsXML;  // answers 1

// The document and its schema as texts; empty when the template is wrong.
std::u16string vxDescribeDataXML(VX_INSTANCE& instance);
std::u16string vxDescribeDataXMLSchema(VX_INSTANCE& instance);
std::u16string vxDescribeDataXMLDTD(VX_INSTANCE& instance);
