// The decimal digits of numbers, to round and write them as people expect.
#pragma once

#include "orvex/values.h"

// How many digits of each type are reliable. In a large double, cents count as reliable even after the 15th digit.
inline constexpr int doubleDigits = 15, decimalDigits = 31, centPlaces = 2;

// A number as 0.d1d2d3... * 10^point. Zero has no digits, and other numbers have no zeros at their end, except in edit
// masks.
struct NumberDigits {
    char digits[48];
    int count = 0;
    int point = 0;
    // By how much digitsOf() has rounded the number up, in units of its 17th digit. Only for the next round().
    int missing = 0;
    bool isNegative = false;

    char at(int place) const { return place >= 0 && place < count ? digits[place] : '0'; }
    void round(int kept);  // keeps `kept` digits, and rounds halves away from zero
    void dropZeros();

private:
    bool isBelowHalf(int kept) const;
};

// Returns the reliable digits of a number. A double is first written with the fewest digits that identify it. Then it
// is rounded to 15 digits, or to two decimal places if it has more than 13 digits before the point. So 7.5 * 1.19 is
// 8.925, as people expect.
NumberDigits digitsOf(double value);
NumberDigits digitsOf(const VX_DECIMAL& value);
