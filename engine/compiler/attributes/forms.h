// How values of attributes are read in definitions and by Modify, returned by Describe, and written back. That depends
// on the `Form` of the attribute.
#pragma once

#include "engine/compiler/attributes/schema.h"
#include "engine/expr/compile.h"
#include "engine/model/attr.h"
#include "engine/model/object.h"

#include <optional>
#include <string>
#include <variant>

struct Unreadable {};  // the text does not continue with a value of the expected `Form`
struct Unfit {};       // the value was read, but is not valid for the attribute
using FormValue = std::variant<Unreadable, Unfit, Attr, std::int32_t, Text, VX_HTML_LINK>;

// Settings for the compilation of values that can be expressions. Each `Form` for such values has its own.
struct AttrForm {
    Root root;
    Written written;
    Units units = Units::none;
    bool takesBoolean = false;
};
// Returns null for the forms of plain values.
const AttrForm* attrFormOf(Form form);

std::int32_t numberAt(const AttributeEntry& entry, const void* place);  // reads a flag, code or number

inline bool isRead(const FormValue& value) { return value.index() > 1; }

// Reads a value for Modify. The caller has to check its range.
FormValue readChange(CompileContext& context, Form form, std::span<const Word> words = {});

void storeValue(Subject subject, const AttributeEntry& entry, FormValue value, Purpose purpose);

// Returns a value as Describe returns it, or std::nullopt if there is none, or if the type of an expression is not
// known yet.
std::optional<std::u16string> answerOf(const Attr& value);
std::optional<std::u16string> answerOf(const AttributeEntry& entry, const void* place);

// Appends the value as a definition has it after "name=", with its quotes. Returns false if there is nothing to append.
bool appendValue(std::u16string& out, Subject subject, const AttributeEntry& entry);

// Whether an attribute has a value. Plain numbers and flags have one if they are not 0 or "no".
bool isGiven(Subject subject, const AttributeEntry& entry);

// Writes the attributes of `subject` into a definition, in the order of AttributeTable::order. Attributes that have no
// value are usually left out, and `isWanted` can exclude others.
void writeAttributes(std::u16string& out, Subject subject, bool (*isWanted)(const AttributeEntry&) = nullptr);
