// Nodes of a document as browsers read them in a page.
#pragma once

#include <string>

struct _xmlNode;

void appendPageNode(std::string& to, const _xmlNode& node);  // UTF-8
