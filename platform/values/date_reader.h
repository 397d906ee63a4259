// Reads a date or time as its format writes it, the counterpart of date_writer.h.
#pragma once

#include "orvex/values.h"
#include "platform/values/calendar_names.h"

#include <optional>
#include <string_view>

// Blanks and marks of direction don't count, nor do zeros before a number. Takes what it read from the front of the
// text. What the format does not say of a date is as before, or else the first day of a month or of this year. Nothing
// for another text, no such day, or a format without an hour or any part of a date.
std::optional<VX_DATETIME> readDateTime(std::u16string_view& text, std::u16string_view codes,
                                        const CalendarNames& names, const VX_DATETIME* before = nullptr);

bool isUsualYear(int year);  // of these two centuries, or 9999, which says that there is no end

bool isDirectionMark(char16_t c);  // which way texts run; nobody sees or types them
