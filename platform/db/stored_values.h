// Values as databases write them: dates and times as 2003-01-31 10:20:30.5, numbers with a point.
//
// A time has as many places behind the second as it needs, so that equal times are equal texts.
#pragma once

#include "platform/db/row_block.h"

#include <string>
#include <string_view>

std::u16string sqlText(std::string_view utf8);

// The parts that the value has and the type wants.
std::string dateTimeText(const VX_DATETIME& value, DatabaseType type);

// False for a text that is no such value, like 2023-02-30. What the type does not want is dropped.
bool readDateTime(std::string_view text, DatabaseType type, VX_DATETIME& value);

// False when nothing is left.
bool keepWantedParts(VX_DATETIME& value, DatabaseType type);

// The shortest text that reads back as the same number.
std::string numberText(double value);
std::string numberText(float value);
std::string exponentText(double value);  // 3.0e+9
bool readNumber(std::string_view text, double& value);

std::string decimalText(const VX_DECIMAL& value);
std::string shortDecimalText(const VX_DECIMAL& value);  // 5 for 5.00, as a column of whole numbers takes it
bool readDecimal(std::string_view text, int scale, VX_DECIMAL& value);  // with at least so many places
