// Numbers as texts, whatever the process locale.
//
// The neutral form is for files, databases and definitions: -1234.5, with an exponent if need be. The regional form is
// for people: it has the decimal and thousands characters of the regional settings, and a point always serves as
// decimal character too, unless it can only be a thousands character: with a decimal comma 1.5 is one and a half, and
// 1.234.567 a million. What a person typed or pasted has the same form, but there points that stand where thousands are
// separated are no decimal characters: 1.500 is fifteen hundred, while 12.50 and 0.125 stay fractions.
//
// Files that programs and people exchange hold either, so there 1.500 is read as in the regional form, and no whole
// number.
#pragma once

#include "platform/text/text.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

enum class NumberForm : std::uint8_t { neutral, regional, typed, exchanged };

// Fonts and keyboards differ in their narrow blanks and apostrophes.
bool isThousandsSign(char16_t c, char16_t regional);

// Whether somebody who corrected a number left a point where no thousands are separated any more. It would begin a
// fraction then: 12.345 less one digit is 12.45.
bool leavesPoint(std::u16string_view before, std::u16string_view corrected);

// Blanks around a number don't count. An empty text is no number, and neither is one that no double can hold.
bool isNumber(std::u16string_view text, NumberForm form);
std::optional<double> parseNumber(std::u16string_view text, NumberForm form);
double leadingNumber(std::u16string_view text, NumberForm form);  // the one the text begins with, or 0
std::int32_t leadingLong(std::u16string_view neutral);            // the nearest whole number to it

// Whole numbers: a fraction is dropped. Nothing when the number is out of range; for ulong that is any below zero.
std::optional<std::int32_t> parseLong(std::u16string_view text, NumberForm form);
std::optional<std::uint32_t> parseULong(std::u16string_view text, NumberForm form);

// From form to form, digit by digit. A text that is no number stays as it is.
std::u16string neutralNumber(std::u16string_view regional);
std::u16string regionalNumber(std::u16string_view neutral);
std::string asciiNumber(std::u16string_view text, NumberForm form);  // neutral; empty for what is no number

// The shortest neutral text that reads back as the same number.
Text plainText(double value);
Text plainText(float value);
std::u16string decimalText(std::int64_t number);
double asWritten(float number);  // what people mean: 0.1 and not 0.100000001490116

// A number as a whole one, its fraction dropped. Beyond the range the low 32 bits stay, so that colours with flags
// survive, or the nearest number does. What is no number is 0.
std::int32_t lowInt32(double value);
std::int32_t nearestInt32(double value);
