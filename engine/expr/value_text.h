// Converts values to text, for users and for programs.
#pragma once

#include "engine/model/instance.h"
#include "platform/values/display_format.h"

// The text that a user edits. It has the given format or mask, otherwise the default format of the type. It is empty
// for null.
Text vxValueToEditText(const Value& value, ColumnType type, const DisplayFormat* format = nullptr);

// The text for programs. Dates are written as 2003-01-31, whatever the regional settings are.
Text vxValueToPlainText(const Value& value, ColumnType type);
