// Values on their way between the rows and a database.
#pragma once

#include "engine/model/value.h"
#include "platform/db/db.h"

DatabaseValue databaseValue(const Value& value);
DatabaseParameter databaseValue(ColumnType type, const Value& value);
Value columnValue(const DatabaseValue& value);
