// What a schema and a DTD find in a template.
#pragma once

#include "engine/export/xml/context.h"

#include <vector>

// What documents hold in an element
struct Content {
    std::vector<XmlNode> elements;
    struct Part {  // its first and last one, from 1
        std::size_t from, to;
        friend bool operator==(const Part&, const Part&) = default;
    };
    std::vector<Part> repeated;  // the parts that come again; those around others first
    bool hasText = false, isEmpty = true;
    VX_GOB* report = nullptr;  // a nested report that a text names
};

// With groups, the root is filled anew for each of them, up to the child that holds their rows. A band within another
// one stands for its content, which comes again for every row and takes the rest of the element around it.
class Contents {
public:
    Contents(const VX_XML_RENDER_CONTEXT& context, const XmlNode& root);
    Content of(const XmlNode& element) const;

private:
    bool beginsRows(const XmlNode& band) const;
    void addBand(Content& content, const XmlNode& band) const;

    const VX_INSTANCE& instance_;
    XmlNode root_;
    std::vector<XmlNode> bands_;  // with which rows begin; none without groups
};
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
