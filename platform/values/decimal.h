// Exact decimal numbers (VX_DECIMAL): 31 digits, up to 18 of them after the point.
//
// The scale is the number of decimal places. It depends on the column, so 2.50 and 2.5 are stored differently, but they
// are equal when compared. If a number has more places than the scale, it is rounded, with halves away from zero.
#pragma once

#include "orvex/values.h"
#include "platform/text/text.h"
#include "platform/values/number_text.h"

#include <cstdint>
#include <optional>
#include <string_view>

inline constexpr int maxDecimalScale = 18;
// For parseDecimal() and makeDecimal(): keeps all decimal places of the number, up to 18.
inline constexpr int keepScale = -1;

// Make a decimal with this scale from a text or another number. Return std::nullopt if the result would have too many
// digits, or if the text or the double is not a finite number.
std::optional<VX_DECIMAL> parseDecimal(std::u16string_view text, int scale, NumberForm form);
std::optional<VX_DECIMAL> parseDecimal(std::string_view neutral, int scale);
std::optional<VX_DECIMAL> makeDecimal(double value, int scale);
std::optional<VX_DECIMAL> makeDecimal(float value, int scale);
std::optional<VX_DECIMAL> makeDecimal(std::int64_t value, int scale);
std::optional<VX_DECIMAL> rescaled(const VX_DECIMAL& value, int scale);

int scaleOf(const VX_DECIMAL& value);
int compareDecimals(const VX_DECIMAL& a, const VX_DECIMAL& b);  // returns -1, 0 or 1

double toDouble(const VX_DECIMAL& value);

// Return or write a text with all decimal places, and a point as decimal character.
Text plainText(const VX_DECIMAL& value);
inline constexpr int longestDecimal = 40;               // enough characters for every decimal
char* writeDecimal(char* to, const VX_DECIMAL& value);  // returns the end of what was written
