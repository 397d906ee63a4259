// What the fields of a document show. The document contains their names, but not their values. The code that shows the
// document provides the values.
#pragma once

#include "platform/richtext/document.h"
#include "platform/text/typing_rules.h"

struct PageNumber {
    int page = 1, count = 1;
    friend bool operator==(const PageNumber&, const PageNumber&) = default;
};

struct FieldLook {
    Text text;
    // The width in twips. 0 means that the field has no width of its own: its text is shown as a part of the text
    // around it, and broken into lines with that text.
    int width = 0;
    Alignment alignment = Alignment::left;  // the alignment of the text within `width`
    bool visible = true;
    bool hasLines = false;     // keeps the line ends in the text; if the field has a width, long lines are broken
    bool removesLine = false;  // lets a line of the document be left out if all fields in it are empty
    bool canBeTyped = false;   // the user can change the text if the field is visible
    bool isSecret = false;     // a password: what the user types is neither shown nor copied
    TypingRules typing;
    // The order in which Tab reaches the fields of the same header, body or footer. Fields with equal numbers follow
    // the order of the text.
    int tabOrder = 0;
    friend bool operator==(const FieldLook&, const FieldLook&) = default;
};

class DocumentFields {
public:
    virtual ~DocumentFields() = default;
    // Returns what a field shows on a page. The name can be unknown, because it comes from the document. This function
    // is also called while the document is laid out.
    virtual FieldLook lookOf(std::u16string_view name, PageNumber page) = 0;
};
