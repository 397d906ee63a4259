// How a column is edited, from texts that stand in a catalog.
#pragma once

#include "engine/syntaxgen/columns.h"

#include <string>
#include <string_view>

// "ddlb.limit=0 edit.case=upper", with the name that the style has where it comes from, for a column with these codes.
// Nothing when something in it is no attribute of a style, or is missing: the definition could not be compiled.
std::optional<GeneratedEdit> editStyleIn(const Text& name, std::u16string_view attributes, const Text& codes);

// For where people type conditions: nothing is required there or too long, lists take what is typed, and other styles
// become lists of their codes, or else plain text.
void makeForCriteria(GeneratedEdit& edit, Text& codes);

// A rule in which "@" and a name is what was typed into a column of this type.
std::u16string ruleAbout(std::u16string_view rule, ColumnType type);
