// The rules of each form, in every direction: how a definition gives the value, how a statement that changes a live
// report gives it, what Describe answers, and what is written back.
#pragma once

#include "engine/compiler/attributes/schema.h"
#include "engine/expr/compile.h"
#include "engine/model/attr.h"
#include "engine/model/object.h"

#include <optional>
#include <string>
#include <variant>

struct Unreadable {};  // another kind of value stands there; it is still the next one to be read
struct Unfit {};       // it was read, but the attribute does not take it
using FormValue = std::variant<Unreadable, Unfit, Attr, std::int32_t, Text, VX_HTML_LINK>;

// What a value that may be an expression is compiled for; null for the forms of plain values.
struct AttrForm {
    Root root;
    Written written;
    Units units = Units::none;
    bool takesBoolean = false;  // in place of its own root
};
const AttrForm* attrFormOf(Form form);

std::int32_t numberAt(const AttributeEntry& entry, const void* place);  // a flag, code or number

inline bool isRead(const FormValue& value) { return value.index() > 1; }

// As a statement that changes a live report gives it. Ranges are the caller's business.
FormValue readChange(CompileContext& context, Form form, std::span<const Word> words = {});

void storeValue(Subject subject, const AttributeEntry& entry, FormValue value, Purpose purpose);

// What Describe answers; nothing when there is no value.
std::optional<std::u16string> answerOf(const Attr& value);
std::optional<std::u16string> answerOf(const AttributeEntry& entry, const void* place);

// The value as the writer puts it behind "name=", with its quotes; false when there is none.
bool appendValue(std::u16string& out, Subject subject, const AttributeEntry& entry);

// Whether a value is given: there, yes, not 0.
bool isGiven(Subject subject, const AttributeEntry& entry);

// The attributes of a statement in the table's order: all of them, or those that are wanted.
void writeAttributes(std::u16string& out, Subject subject, bool (*isWanted)(const AttributeEntry&) = nullptr);
