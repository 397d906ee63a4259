// Makes rows from the elements of an XML document. An XmlRows is notified of the elements in their order, and provides
// each row as soon as nothing later in the document can change it.
#pragma once

#include "engine/data/import/import.h"
#include "platform/xml/xml.h"

#include <cstddef>
#include <deque>
#include <memory>
#include <string>
#include <string_view>

class XmlRows {
public:
    virtual ~XmlRows() = default;
    virtual void elementBegins(const XmlNode& element) = 0;
    virtual void textComes(const XmlNode& text) = 0;
    virtual void elementEnds() = 0;

    bool take(ImportedRow& row);  // false if no row is complete yet

protected:
    virtual bool areComplete() const = 0;
    std::deque<ImportedRow> rows_;
};

// Makes a row from each element directly within the root, with its values in their order. But the element can contain a
// series, such as the items of an order: elements that have the same name and contain elements, too. Then each element
// of the first series makes a row of its own, and the values before and after the series belong to all these rows. An
// element of a series can contain a series itself, and then makes several rows.
std::unique_ptr<XmlRows> rowsInOrder();

// The text of an element, or null if the element is marked as nil.
class XmlContent {
public:
    explicit XmlContent(const XmlNode& element);
    void add(const Text& text) { text_ += text.view(); }
    Text value() const;

private:
    std::u16string text_;
    bool isNil_;
};

std::u16string_view withoutPrefix(std::u16string_view name);  // removes the prefix that a schema can add to names
