// The display formats for values that have no format of their own, and the formats in which users edit dates and times.
#pragma once

#include "engine/model/instance.h"
#include "platform/values/display_format.h"

struct DefaultFormats {
    DisplayFormat number, datetime, date, time;
    DisplayFormat editDatetime, editDate, editTime;
};

// The default formats for the current regional settings.
const DefaultFormats& defaultFormats();

FormatKind formatKindOf(ColumnType type);

// Prepares a display format for values of a column type. If the text is not a valid format, returns the default format
// of the type (for dates and times, the one in which users edit them), or std::nullopt for a text column.
std::optional<DisplayFormat> vxPrepareDisplayFormat(std::u16string_view format, ColumnType type);

// Appends a date, a time or both in the default format. Only the parts that the value has are written, so a date
// without a time does not end with a midnight.
void appendDefault(const VX_DATETIME& value, std::u16string& text);
// Does the same as appendDefault(), and appends the fraction of the second, if there is one.
void appendWithFraction(const VX_DATETIME& value, std::u16string& text);
// Appends a date in the format in which users edit it, with all digits of the year. Then appends the time and the
// fraction of the second, unless the time is midnight.
void appendWithWholeYear(const VX_DATETIME& value, std::u16string& text);
