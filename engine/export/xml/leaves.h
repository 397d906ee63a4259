// What a schema and a DTD find in a template.
#pragma once

#include "engine/export/xml/context.h"

#include <vector>

// The children of an element
struct Content {
    std::vector<XmlNode> elements;
    std::size_t repeatedFrom = 0;  // the last one that is marked as a band, from 1; 0 for none
    bool hasText = false, isEmpty = true;
    VX_GOB* report = nullptr;  // a nested report that a text names
};
Content contentOf(const VX_INSTANCE& instance, const XmlNode& element);
std::vector<Text> attributeNames(const XmlNode& element);  // without the mark of a band

// An element that holds nothing but a text. Each name is declared once.
struct CvxXMLSchemaInfo {
    VX_GOB* control = nullptr;  // that the text names
    Text name, text;
    std::vector<Text> attributes;
};
class Leaves {
public:
    void collect(const VX_INSTANCE& instance, const XmlNode& element);
    std::vector<CvxXMLSchemaInfo> all;
};
