// Writes dates and times in a display format.
#pragma once

#include "orvex/values.h"
#include "platform/values/calendar_names.h"
#include "platform/values/text_output.h"

#include <string_view>

// Writes a value as the codes of the format say (DateCode). A missing time counts as midnight. If the date is missing,
// its parts are left out, and so is all fixed text before the first code for a time.
void writeDateTime(TextOutput& text, std::u16string_view codes, const CalendarNames& names, const VX_DATETIME& value);

// Writes the fixed text of the format, and nothing else.
void writeFixedText(TextOutput& text, std::u16string_view codes);
