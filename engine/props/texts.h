// Answers that are whole texts: the rows, and lists of names and arguments.
#pragma once

#include "engine/model/instance.h"

#include <string>

// The rows as people see them: TAB between values, a line for each row.
std::u16string rowsAsText(VX_INSTANCE& instance);
// The rows as "data(" of a definition reads them.
std::u16string rowsAsSyntax(VX_INSTANCE& instance);

// One value of those, which is not null
std::u16string valueAsSyntax(const Value& value, ColumnType type);

// Names with TAB between. What has none is given one, which it keeps.
enum class Named : std::uint8_t { all, objects };
std::u16string objectNames(VX_INSTANCE& instance, Named which);
std::u16string columnNames(VX_INSTANCE& instance);

std::u16string argumentLines(const VX_TABLE& table);  // of a retrieval: "name TAB type"
