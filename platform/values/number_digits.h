// Numbers as digits, to be rounded and written as people do it.
#pragma once

#include "orvex/values.h"

// How many digits a type is good for. Of a large double the cents count too, though they lie behind the 15th.
inline constexpr int doubleDigits = 15, decimalDigits = 31, centPlaces = 2;

// 0.d1d2d3... * 10^point. Zero has no digits, and a number no zeros at its end, unless somebody is typing it.
struct NumberDigits {
    char digits[48];
    int count = 0;
    int point = 0;
    int missing = 0;  // how much the number lies below its digits, in its 17th place
    bool isNegative = false;

    char at(int place) const { return place >= 0 && place < count ? digits[place] : '0'; }
    void round(int kept);  // halves away from zero
    void dropZeros();

private:
    bool isBelowHalf(int kept) const;
};

// Of the shortest digits that tell a number from its neighbours those that a double is good for: so what people see is
// rounded from what they typed or reckoned, and 7.5 * 1.19 is 8.925. Whole numbers keep all.
NumberDigits digitsOf(double value);
NumberDigits digitsOf(const VX_DECIMAL& value);
