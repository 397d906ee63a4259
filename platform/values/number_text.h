// Converts numbers to texts and back, whatever the locale of the process.
//
// - The neutral form is for files, databases and definitions: -1234.5, with an exponent if necessary.
// - The regional form is for people. It has the decimal and thousands characters of the regional settings. A point is a
// decimal character in every region, unless it can only separate thousands: where 1.234,5 is usual, 1.5 is one and a
// half, and 1.234.567 is more than a million.
// - The typed form is for texts that the user has typed or pasted. It is the regional form, but if the region separates
// thousands with points, 1.500 is fifteen hundred. 12.50 and 0.125 are still fractions.
// - The exchanged form is for files that people and programs exchange. In such a file, 1.500 can be one and a half or
// fifteen hundred. The functions below read 1.500 as in the regional form. But code that needs a whole number refuses
// such a text.
#pragma once

#include "platform/text/text.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

enum class NumberForm : std::uint8_t { neutral, regional, typed, exchanged };

// Whether the character separates thousands in a region whose thousands separator is `regional`. The usual kinds of
// spaces count as equal, and so do the usual apostrophes, because fonts and keyboards differ.
bool isThousandsSign(char16_t c, char16_t regional);

// Whether the user's correction would turn a thousands separator into a decimal point: 12.345 without the 3 would be
// 12.45. Returns false if the digits on both sides of the point have changed.
bool leavesPoint(std::u16string_view before, std::u16string_view corrected);

// Read a number, with or without spaces around it. An empty text is not a number, and neither is one that is too large
// for a double.
bool isNumber(std::u16string_view text, NumberForm form);
std::optional<double> parseNumber(std::u16string_view text, NumberForm form);
double leadingNumber(std::u16string_view text, NumberForm form);  // returns the number at the start of the text, or 0
// Returns the number at the beginning of the text as an integer, or 0; see nearestInt32().
std::int32_t leadingLong(std::u16string_view neutral);

// Read numbers as integers, and drop a fraction. Return std::nullopt if the text is not a number, or if the number is
// out of range. For parseULong(), that includes all numbers below zero.
std::optional<std::int32_t> parseLong(std::u16string_view text, NumberForm form);
std::optional<std::uint32_t> parseULong(std::u16string_view text, NumberForm form);

// Convert a number to another form without changing its digits. A text that is not a number is returned unchanged.
std::u16string neutralNumber(std::u16string_view regional);
std::u16string regionalNumber(std::u16string_view neutral);
// Returns the number in neutral form, or an empty text if it is not a number.
std::string asciiNumber(std::u16string_view text, NumberForm form);

// Return the number in neutral form (see above). A fraction has the fewest digits that identify it.
Text plainText(double value);
Text plainText(float value);
std::u16string decimalText(std::int64_t number);
double asWritten(float number);  // returns the double with the same decimal digits: 0.1, not 0.100000001490116

// Convert a number to an integer, and drop its fraction. If it is out of range, nearestInt32() returns the nearest
// integer. lowInt32() keeps the low 32 bits, so that colours with flags survive, or returns 0 if the number without its
// sign is 9.2e18 or more. NaN becomes 0.
std::int32_t lowInt32(double value);
std::int32_t nearestInt32(double value);
