// The structure of XML documents that rows are read from. It is an export template, used in the opposite direction.
//
// Where the template names a column, the document has its value. The innermost element that is marked as a band stands
// for one row. Elements above it belong to all rows below them. But a document that was exported from a grouped report
// can have the content of inner bands without their tags. So the tags cannot show where a row begins. Instead, a new
// row begins when an element appears that the present row already has.
#pragma once

#include "engine/data/import/xml_rows.h"
#include "engine/model/table.h"
#include "platform/xml/xml.h"

#include <string>
#include <utility>
#include <vector>

class XmlShape {
public:
    // Only columns from `firstTarget` on are filled. If several elements or attributes name the same column, only one
    // of them is used. `trace` gets a line for each element or attribute that has a text. The line says which column
    // the text names, or that there is no such column.
    XmlShape(const VX_TABLE& table, const XmlNode& root, int firstTarget, std::u16string& trace);

    XmlShape(const XmlShape&) = delete;
    XmlShape& operator=(const XmlShape&) = delete;

    int mappedCount() const { return static_cast<int>(taken_.size()); }
    std::unique_ptr<XmlRows> rows() const;  // must not outlive this shape

private:
    struct Element {
        Text name;
        int column = 0;                                // the column that its text fills; 0 if there is none
        std::vector<std::pair<Text, int>> attributes;  // names of attributes, with the columns that they fill
        std::vector<Element> children;
        bool isBand = false;
        bool comesWithRow = false;      // repeated with each row
        const Element* twin = nullptr;  // the next element with the same name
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
