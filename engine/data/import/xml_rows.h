// What becomes of the elements of a document: told of them in their order, it answers each row as soon as nothing that
// follows can change it.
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

    bool take(ImportedRow& row);  // false: there is none yet

protected:
    virtual bool areComplete() const = 0;
    std::deque<ImportedRow> rows_;
};

// A row for each element of the root, with its values in their order. Where elements with several values come again
// within it they are rows of a group, and what stands around them holds for all.
std::unique_ptr<XmlRows> rowsInOrder();

// The texts of an element: a value, or null when the element says so
class XmlContent {
public:
    explicit XmlContent(const XmlNode& element);
    void add(const Text& text) { text_ += text.view(); }
    Text value() const;

private:
    std::u16string text_;
    bool isNil_;
};

std::u16string_view withoutPrefix(std::u16string_view name);  // a schema may have given names one
