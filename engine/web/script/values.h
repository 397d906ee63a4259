// Values of rows in two notations: as literals of JavaScript, and as the state that a page sends back to the server.
//
//     text        "O'Neil"                          'O~'Neil'
//     datetime    new VX_DatetimeClass(107,0,31,…)  '2007-01-31 23:59:50:000000'
//     null        null                              a mark beside the column's number: (3 1 )
//     a secret                                      unreadable without the key: (3 2 'gM8x…')
#pragma once

#include "engine/model/value.h"

#include <optional>
#include <string>

// The type is that of the column. What a page cannot hold, such as a picture, is null there.
void WriteValueLiteral(std::u16string& out, ColumnType type, const Value& value);
std::optional<std::u16string> stateText(ColumnType type, const Value& value);  // nothing for null
void WriteStateValue(std::u16string& out, int column, ColumnType type, const Value& value,
                     std::u16string_view key = {});

// As which browsers sort values: moments from the year on, numbers without marks of any format. Texts stay, null is
// empty.
std::u16string sortText(const Value& value);

void WriteTildeEscaped(std::u16string& out, std::u16string_view text);
