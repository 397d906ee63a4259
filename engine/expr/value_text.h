// Converts values to text, for users and for programs.
#pragma once

#include "engine/model/instance.h"
#include "platform/values/display_format.h"

// Converts a value to a text for users, in the given format or mask, or otherwise in the default format of its type. In
// the default format, a midnight after a date is left out. The text is empty for null.
Text vxValueToEditText(const Value& value, ColumnType type, const DisplayFormat* format = nullptr);

// Converts a value to a text for programs. Dates are written as 2003-01-31, whatever the regional settings are. But
// numbers have the decimal separator of the region.
Text vxValueToPlainText(const Value& value, ColumnType type);
