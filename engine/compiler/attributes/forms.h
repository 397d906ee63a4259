// The rules of each form, in every direction.
#pragma once

#include "engine/compiler/attributes/schema.h"
#include "engine/expr/compile.h"
#include "engine/model/attr.h"

#include <string>

// For forms that are attributes with expressions.
struct AttrForm {
    Root root;
    Written written;
    Units units = Units::none;
};
const AttrForm* attrFormOf(Form form);  // null for plain values

// The value as the writer puts it behind "name=", with its quotes; nothing when there is none.
bool appendValue(std::u16string& out, Subject subject, const Entry& entry);

// Whether a value is given: there, yes, not 0.
bool isGiven(Subject subject, const Entry& entry);

// The attributes of a statement in the table's order.
void writeAttributes(std::u16string& out, Subject subject);
