// Values as databases write them: dates and times as 2003-01-31 10:20:30.5, numbers with a point.
//
// A time has only as many decimal places as it needs, so that equal times are equal texts.
#pragma once

#include "platform/db/row_block.h"

#include <string>
#include <string_view>

std::u16string sqlText(std::string_view utf8);

// Writes a date or time. Parts that the value lacks, or that do not belong to the type, are left out.
std::string dateTimeText(const VX_DATETIME& value, DatabaseType type);

// Reads a date or time. Returns false if the text is neither, or if there is no such day, as with 2023-02-30. Parts
// that do not belong to the type are dropped.
bool readDateTime(std::string_view text, DatabaseType type, VX_DATETIME& value);

// Drops the parts that do not belong to the type. Returns false if nothing is left.
bool keepWantedParts(VX_DATETIME& value, DatabaseType type);

// Return the shortest text that is read as the same number.
std::string numberText(double value);
std::string numberText(float value);
std::string exponentText(double value);  // returns a text such as 3.0e+9
bool readNumber(std::string_view text, double& value);

std::string decimalText(const VX_DECIMAL& value);
std::string shortDecimalText(const VX_DECIMAL& value);  // returns 5 for 5.00, as a column of whole numbers takes it
// Reads a decimal, which gets at least `scale` decimal places. Returns false if the text is not a decimal.
bool readDecimal(std::string_view text, int scale, VX_DECIMAL& value);
