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

bool hasFraction(std::string_view stored);
SQLSMALLINT sqlTypeFor(DatabaseType type, std::size_t bytes, bool hasFraction);
SQLSMALLINT placesFor(SQLSMALLINT sqlType);  // behind the point

// UTF-16 where a text is wanted, plain characters elsewhere, whatever the value is.
enum class TextForm : std::uint8_t { utf16, utf8 };  // of those for which a driver wants plain characters, too
std::string storedBytes(const DatabaseValue& value, DatabaseType type, TextForm form = TextForm::utf16);

// One array for each place, with the value of each row of a batch.
class PlaceValues {
public:
    struct Rules {
        bool isReading = false;
        bool bindsNumbers = false;  // as such: a column of bits would take those of the digits
        TextForm texts = TextForm::utf16;
    };
    PlaceValues(std::span<const std::vector<DatabaseParameter>> rows, std::size_t place, Rules rules);
    SQLRETURN bind(SQLHSTMT statement, SQLUSMALLINT place);

private:
    template <class Number>
    void becomeNumbers(std::vector<std::string>& texts);

    SQLSMALLINT valueType_, sqlType_;
    std::size_t stride_ = 0;
    std::vector<char> data_;
    std::vector<SQLLEN> lengths_;
};
