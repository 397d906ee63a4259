// How a column is edited, as texts of a definition that come from elsewhere.
#pragma once

#include "engine/model/value.h"

#include <string>
#include <string_view>

// "ddlb.limit=0 edit.case=upper", read and written again. Nothing when one of them is no attribute of an edit style:
// the definition could not be compiled.
std::u16string editStyleIn(std::u16string_view attributes);

// Where people type conditions, a list lets them choose from the codes and type others.
std::u16string styleForCriteria(std::u16string_view codes);

// A rule in which "@" and a name is what was typed into a column of this type.
std::u16string ruleAbout(std::u16string_view rule, ColumnType type);

bool isOfEditStyle(std::string_view attribute);
