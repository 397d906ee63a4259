// Writes nodes of a document in the form that browsers need in a page.
#pragma once

#include <string>

struct _xmlNode;

void appendPageNode(std::string& to, const _xmlNode& node);  // appends UTF-8
