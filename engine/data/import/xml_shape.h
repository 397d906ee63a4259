// The shape of documents that rows are read from: an export template, read the other way round.
//
// Where a template names a column, a document has its value. The innermost element that is marked as a band comes again
// with every row; what stands above it holds for all rows below it. A grouped export leaves out the tags of bands
// within bands, so a new row begins wherever an element comes for the second time.
#pragma once

#include "engine/data/import/xml_rows.h"
#include "engine/model/table.h"
#include "platform/xml/xml.h"

#include <string>
#include <utility>
#include <vector>

class XmlShape {
public:
    // Names columns from `firstTarget` on; each one takes the first element that names it. The trace tells of all.
    XmlShape(const VX_TABLE& table, const XmlNode& root, int firstTarget, std::u16string& trace);

    XmlShape(const XmlShape&) = delete;
    XmlShape& operator=(const XmlShape&) = delete;

    int mappedCount() const { return static_cast<int>(taken_.size()); }
    std::unique_ptr<XmlRows> rows() const;  // as long as this shape lives

private:
    struct Element {
        Text name;
        int column = 0;                                // that its text fills; 0 for none
        std::vector<std::pair<Text, int>> attributes;  // with their columns
        std::vector<Element> children;
        bool isBand = false;
        bool comesWithRow = false;      // again with every one
        const Element* twin = nullptr;  // the next one of the same name
    };
    class Reading;

    Element read(const XmlNode& node, const std::u16string& path);
    int columnFor(std::u16string_view name, const std::u16string& path);
    static bool markRows(Element& element, bool isInBand);
    static void linkTwins(Element& element);
    static const Element* childCalled(const Element& element, std::u16string_view name);

    const VX_TABLE& table_;
    const int firstTarget_;
    std::u16string& trace_;
    std::vector<int> taken_;
    Element root_;
};

bool canBeImported(const VX_COLUMN_DESC& column);
