// How a column is edited, as texts of a definition that come from elsewhere.
#pragma once

#include "engine/model/value.h"

#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct WrittenStyle {
    std::vector<std::pair<std::u16string, std::u16string>> attributes;  // names and values, as they are written
    Text codes;                                                         // "values" of the column in the table

    std::u16string text() const;
    std::u16string_view valueOf(std::u16string_view name) const;  // empty when it is not there
};

// "ddlb.limit=0 edit.case=upper", with the name that the style has where it comes from. There is no style when one of
// them is no attribute of it: the definition could not be compiled.
WrittenStyle editStyleIn(const Text& name, std::u16string_view attributes, const Text& codes);

// The same where people type conditions: nothing is required there or too long, lists take what is typed, and other
// styles become lists of their codes, or else plain text.
WrittenStyle forCriteria(WrittenStyle style);

// A rule in which "@" and a name is what was typed into a column of this type.
std::u16string ruleAbout(std::u16string_view rule, ColumnType type);

bool isOfEditStyle(std::string_view attribute);
