// Values on their way into a statement.
//
// Numbers, dates and times are bound as texts with the type that the value has: no driver loses a digit of them.
#pragma once

#include "platform/db/db.h"

#include <sql.h>
#include <sqlext.h>

#include <span>
#include <string>
#include <vector>

SQLSMALLINT sqlTypeFor(DatabaseType type, std::size_t bytes);
SQLSMALLINT placesFor(SQLSMALLINT sqlType);  // behind the point

// UTF-16 where a text is wanted, plain characters elsewhere, whatever the value is.
std::string storedBytes(const DatabaseValue& value, DatabaseType type);

// One array for each place, with the value of each row of a batch.
class PlaceValues {
public:
    PlaceValues(std::span<const std::vector<DatabaseParameter>> rows, std::size_t place, bool isReading);
    SQLRETURN bind(SQLHSTMT statement, SQLUSMALLINT place);

private:
    bool isWide_;
    SQLSMALLINT sqlType_;
    std::size_t stride_ = 0;
    std::vector<char> data_;
    std::vector<SQLLEN> lengths_;
};
