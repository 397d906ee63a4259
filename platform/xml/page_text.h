// Writes nodes of a document as HTML that browsers understand.
#pragma once

#include <string>

struct _xmlNode;

void appendPageNode(std::string& to, const _xmlNode& node);  // appends UTF-8
