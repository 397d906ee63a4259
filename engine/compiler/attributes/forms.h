// The rules of each form, in every direction: how a definition has the value, how Modify takes it, what Describe
// returns, and how it is written back.
#pragma once

#include "engine/compiler/attributes/schema.h"
#include "engine/expr/compile.h"
#include "engine/model/attr.h"
#include "engine/model/object.h"

#include <optional>
#include <string>
#include <variant>

struct Unreadable {};  // there is another kind of value, which is still to be read
struct Unfit {};       // the value was read, but is not valid for the attribute
using FormValue = std::variant<Unreadable, Unfit, Attr, std::int32_t, Text, VX_HTML_LINK>;

// How a value that can be an expression is compiled. Null for the forms of plain values.
struct AttrForm {
    Root root;
    Written written;
    Units units = Units::none;
    bool takesBoolean = false;  // also takes a boolean expression
};
const AttrForm* attrFormOf(Form form);

std::int32_t numberAt(const AttributeEntry& entry, const void* place);  // a flag, code or number

inline bool isRead(const FormValue& value) { return value.index() > 1; }

// Reads a value for Modify. The caller has to check its range.
FormValue readChange(CompileContext& context, Form form, std::span<const Word> words = {});

void storeValue(Subject subject, const AttributeEntry& entry, FormValue value, Purpose purpose);

// What Describe returns. std::nullopt if there is no value.
std::optional<std::u16string> answerOf(const Attr& value);
std::optional<std::u16string> answerOf(const AttributeEntry& entry, const void* place);

// Appends the value as a definition has it after "name=", with its quotes. Returns false if there is none.
bool appendValue(std::u16string& out, Subject subject, const AttributeEntry& entry);

// Whether there is a value other than "no" and 0.
bool isGiven(Subject subject, const AttributeEntry& entry);

// Writes the attributes of a statement in the order of its table: all of them, or those for which `isWanted` returns
// true.
void writeAttributes(std::u16string& out, Subject subject, bool (*isWanted)(const AttributeEntry&) = nullptr);
