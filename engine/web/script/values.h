// Writes the values of rows in two notations: as literals of JavaScript, and for the state that a page sends back to
// the server.
//
//     value            in JavaScript                     in the state
//
//     O'Neil           "O'Neil"                          (3 0 'O~'Neil')
//     a date and time  new VX_DatetimeClass(107,0,31,…)  (3 0 '2007-01-31 23:59:50:000000')
//     null             null                              (3 1 )
//     a password       null                              (3 2 'gM8x…')
//
// In the state, 3 is the number of the column. The number after it is 1 for null, 2 for an encrypted text, and 0 for
// all other values.
#pragma once

#include "engine/model/value.h"

#include <optional>
#include <string>

// Appends a value as a literal of JavaScript. The type is that of the column. Values that a page can't contain, such as
// pictures, are written as null.
void WriteValueLiteral(std::u16string& out, ColumnType type, const Value& value);
// Returns the text that stands for a value in the state of a page. Returns std::nullopt for null, and for values that a
// page can't contain.
std::optional<std::u16string> stateText(ColumnType type, const Value& value);
// Appends a value to the state that a page sends back to the server. If there is a key, the value is encrypted with it.
void WriteStateValue(std::u16string& out, int column, ColumnType type, const Value& value,
                     std::u16string_view key = {});

// Returns the text by which browsers sort a value: dates begin with the year, and numbers are not formatted. A text
// stays as it is; null becomes an empty text.
std::u16string sortText(const Value& value);

void WriteTildeEscaped(std::u16string& out, std::u16string_view text);
