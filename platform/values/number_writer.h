// Numbers as digits, and digits in the places of a format section.
#pragma once

#include "orvex/values.h"
#include "platform/values/prepared_format.h"
#include "platform/values/text_output.h"

// 0.d1d2d3... * 10^point. Zero has no digits, and a number no zeros at its end, unless somebody is typing it.
struct NumberDigits {
    char digits[48];
    int count = 0;
    int point = 0;
    bool isNegative = false;

    char at(int place) const { return place >= 0 && place < count ? digits[place] : '0'; }
    void round(int kept);  // halves away from zero
    void dropZeros();
};

// The shortest digits that tell a number from its neighbours: so what people see is rounded from what they typed.
NumberDigits digitsOf(double value);
NumberDigits digitsOf(const VX_DECIMAL& value);

// How many digits a type is good for.
inline constexpr int doubleDigits = 15, decimalDigits = 31;

// A number below zero gets its "-" when the section is not one for such numbers, and when anything but zeros shows.
void writeNumber(TextOutput& text, const FormatSection& section, const NumberSigns& signs, const NumberDigits& number,
                 int goodDigits, bool withSign);
