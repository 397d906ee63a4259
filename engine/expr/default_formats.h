// How values look where nobody gave them a format, and the forms in which people type dates.
#pragma once

#include "engine/model/instance.h"
#include "platform/values/display_format.h"

struct DefaultFormats {
    DisplayFormat number, datetime, date, time;
    DisplayFormat editDatetime, editDate, editTime;
};

// Those in force for the regional settings of now.
const DefaultFormats& defaultFormats();

FormatKind formatKindOf(ColumnType type);

// A format for values of a column type; a text that is no format gives the default one, and nothing for texts.
std::optional<DisplayFormat> vxPrepareDisplayFormat(std::u16string_view format, ColumnType type);

// Dates by the parts they have: a date without a time shows no midnight.
void appendDefault(const VX_DATETIME& value, std::u16string& text);
void appendWithFraction(const VX_DATETIME& value, std::u16string& text);   // of a second, when there is one
void appendWithWholeYear(const VX_DATETIME& value, std::u16string& text);  // the same with all of its digits
