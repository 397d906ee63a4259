// What the elements of a template contain, for its schema or DTD
#pragma once

#include "engine/export/xml/context.h"

#include <vector>

// The content that an element of the template has in the documents that are made from the template
struct Content {
    std::vector<XmlNode> elements;
    struct Part {  // the first and the last of some elements that are repeated together, counted from 1
        std::size_t from, to;
        friend bool operator==(const Part&, const Part&) = default;
    };
    std::vector<Part> repeated;  // outer parts come first
    bool hasText = false, isEmpty = true;
    VX_GOB* report = nullptr;  // the nested report whose name is in a text of the element
};

// Finds the content of elements. If the rows are grouped, there are two special cases:
// - The children of the root form parts that are repeated for every outermost group. Each part ends with the next child
// that contains a band. If a band is itself a child of the root, its part includes all further children. Children after
// the last part are written once.
// - A band within another band, or after one in the same element, is not written as an element. Its children are
// written in its place, and are repeated. Everything after such a band in the same element is left out.
class Contents {
public:
    Contents(const VX_XML_RENDER_CONTEXT& context, const XmlNode& root);
    Content of(const XmlNode& element) const;

private:
    bool beginsRows(const XmlNode& band) const;
    void addBand(Content& content, const XmlNode& band) const;

    const VX_INSTANCE& instance_;
    XmlNode root_;
    // The bands that have elements in the documents, if the rows are grouped; otherwise empty.
    std::vector<XmlNode> bands_;
};
std::vector<Text> attributeNames(const XmlNode& element);  // without the attribute that marks a band

// An element that contains no other elements. Several elements with the same name are declared as one.
struct CvxXMLSchemaInfo {
    // The object that the text names. If this is a computed field that only shows another object, the other object.
    VX_GOB* control = nullptr;
    Text name, text;
    std::vector<Text> attributes;
};
class Leaves {
public:
    void collect(const VX_INSTANCE& instance, const XmlNode& element);
    std::vector<CvxXMLSchemaInfo> all;
};
