// Values as texts for people and for programs.
#pragma once

#include "engine/model/instance.h"
#include "platform/values/display_format.h"

// As it is typed and shown: in the format or mask given, else in the default one of its type. Null is an empty text.
Text vxValueToEditText(const Value& value, ColumnType type, const DisplayFormat* format = nullptr);

// As programs read it wherever they run: dates as 2003-01-31.
Text vxValueToPlainText(const Value& value, ColumnType type);
