// A date or time through the codes of a date format.
#pragma once

#include "orvex/values.h"
#include "platform/values/calendar_names.h"
#include "platform/values/text_output.h"

#include <string_view>

// Without a time it is midnight. A time of day alone shows from the first code on that it can fill.
void writeDateTime(TextOutput& text, std::u16string_view codes, const CalendarNames& names, const VX_DATETIME& value);

void writeFixedText(TextOutput& text, std::u16string_view codes);  // and nothing else
