// Results of Describe that are long texts: the rows, and lists of names and arguments.
#pragma once

#include "engine/model/instance.h"

#include <string>

// The rows as text, with a TAB between values and a line for each row. Numbers and dates are written as the user would
// type them.
std::u16string rowsAsText(VX_INSTANCE& instance);
// The rows as the "data(" statement of a definition.
std::u16string rowsAsSyntax(VX_INSTANCE& instance);

// A single value as in a "data(" statement. It must not be null.
std::u16string valueAsSyntax(const Value& value, ColumnType type);

// Names with TABs between them. Objects and columns without a name get one, and keep it.
enum class Named : std::uint8_t { all, objects };
std::u16string objectNames(VX_INSTANCE& instance, Named which);
std::u16string columnNames(VX_INSTANCE& instance);

std::u16string argumentLines(const VX_TABLE& table);  // a line for each argument: "name TAB type"
