// Values as databases write them: dates and times as 2003-01-31 10:20:30.5, numbers with a point.
//
// A time has only as many decimal places as it needs, so that equal times are equal texts.
#pragma once

#include "platform/db/row_block.h"

#include <string>
#include <string_view>

std::u16string sqlText(std::string_view utf8);

// Writes a date or time. Leaves out the date or the time if the value has none, or if it does not belong to the type.
std::string dateTimeText(const VX_DATETIME& value, DatabaseType type);

// Reads a date or time. Returns false if the text is neither, if none of its parts belongs to the type, if it has an
// offset from UTC, such as +02:00, or if there is no such day, as with 2023-02-30.
bool readDateTime(std::string_view text, DatabaseType type, VX_DATETIME& value);

// Drops the date or the time if it does not belong to the type. Returns false if nothing is left.
bool keepWantedParts(VX_DATETIME& value, DatabaseType type);

// Return a text that gives the same number if it is read as the same type.
std::string numberText(double value);
std::string numberText(float value);
std::string exponentText(double value);  // returns a text such as 3.0e+9
bool readNumber(std::string_view text, double& value);

std::string decimalText(const VX_DECIMAL& value);
// Returns 5 for 5.00, so that columns of whole numbers accept it.
std::string shortDecimalText(const VX_DECIMAL& value);
// Reads a decimal, rounds it to 18 decimal places if it has more, and gives it at least `scale` places. Returns false
// if the text is not a decimal, or if the result has too many digits.
bool readDecimal(std::string_view text, int scale, VX_DECIMAL& value);
