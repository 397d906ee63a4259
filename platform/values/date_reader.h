// Reads dates and times that are written in a display format. The counterpart of date_writer.h.
#pragma once

#include "orvex/values.h"
#include "platform/values/calendar_names.h"

#include <optional>
#include <string_view>

// Reads a value from the front of the text, as the codes of the format say (DateCode), and removes what it has read.
// Spaces, invisible direction marks, and the zero of numbers such as 05 are ignored. If the format contains only some
// parts of a date, the others are taken from `before`, but the day is at most the last one of the month. Without
// `before`, they are the present year, January, and the first day of the month.
//
// Returns std::nullopt if the text does not match the format, if there is no such day or time, or if the format
// contains neither an hour nor a day, month or year.
std::optional<VX_DATETIME> readDateTime(std::u16string_view& text, std::u16string_view codes,
                                        const CalendarNames& names, const VX_DATETIME* before = nullptr);

bool isUsualYear(int year);  // 1900 to 2099, or 9999, which means "no end"

bool isDirectionMark(char16_t c);  // an invisible character that sets the direction of a text
