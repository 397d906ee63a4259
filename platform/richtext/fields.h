// What the fields of a document show. A document knows only their names; whoever shows it knows their values.
#pragma once

#include "platform/richtext/document.h"
#include "platform/text/typing_rules.h"

struct PageNumber {
    int page = 1, count = 1;
    friend bool operator==(const PageNumber&, const PageNumber&) = default;
};

struct FieldLook {
    Text text;
    int width = 0;  // in twips; 0: as wide as its text, which then breaks into lines like the text around it
    Alignment alignment = Alignment::left;  // within its width
    bool visible = true;
    bool hasLines = false;     // line ends in its text count; with a width the text breaks into lines within it
    bool removesLine = false;  // a line whose fields are all empty is left out
    bool canBeTyped = false;   // a person may change its text
    bool isSecret = false;     // nobody reads or copies what is typed
    TypingRules typing;
    int tabOrder = 0;  // in which Tab reaches it; fields with the same one follow their places in the text
    friend bool operator==(const FieldLook&, const FieldLook&) = default;
};

class DocumentFields {
public:
    virtual ~DocumentFields() = default;
    // Asked while the document is laid out; a name that means nothing gives an empty look.
    virtual FieldLook lookOf(std::u16string_view name, PageNumber page) = 0;
};
