// Binds values to the "?" of a statement.
//
// Numbers, dates and times are usually bound as texts, but with the SQL type of the value. So no driver loses a digit.
#pragma once

#include "platform/db/db.h"

#include <sql.h>
#include <sqlext.h>

#include <span>
#include <string>
#include <vector>

bool hasFraction(std::string_view stored);
SQLSMALLINT sqlTypeFor(DatabaseType type, std::size_t bytes, bool hasFraction);
SQLSMALLINT placesFor(SQLSMALLINT sqlType);  // returns the number of decimal places for SQLBindParameter()

enum class TextForm : std::uint8_t { utf16, utf8 };  // how texts are sent to the driver; some drivers need UTF-8
// Writes a value as a text, and returns its bytes. Values of a text type have the given form. All other values, such as
// numbers and dates, are written in UTF-8.
std::string storedBytes(const DatabaseValue& value, DatabaseType type, TextForm form = TextForm::utf16);

// The values for one "?" in a statement: an array with the value of each row in the batch.
class PlaceValues {
public:
    struct Rules {
        bool isReading = false;
        // Binds whole numbers as numbers, not as texts. In a column of type bit, a text would store the character codes
        // of its digits. In selects, doubles with a fraction are bound as numbers, too.
        bool bindsNumbers = false;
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
