// Makes edit styles of columns from the texts that the optional catalog tables of a database contain (catalog.h).
#pragma once

#include "engine/syntaxgen/columns.h"

#include <string>
#include <string_view>

// Reads the attributes of an edit style, such as "edit.limit=0 edit.case=upper". `name` is its name in the catalog, and
// `codes` is the code table of the column. Returns std::nullopt if there are neither attributes nor codes, or if the
// attributes are not a valid edit style.
std::optional<GeneratedEdit> editStyleIn(const Text& name, std::u16string_view attributes, const Text& codes);

// Adapts an edit style to columns into which the user types conditions. The user can type texts of any length, and can
// leave the field empty. Drop-down lists stay lists, but also take typed texts. Radio buttons, check boxes and fields
// with codes become such lists. All other styles become plain text fields.
void makeForCriteria(GeneratedEdit& edit, Text& codes);

// Replaces "@name" in a validation rule by an expression that returns the typed text as a value of this type, such as
// `date(gettext())`.
std::u16string ruleAbout(std::u16string_view rule, ColumnType type);
