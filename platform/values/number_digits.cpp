#include "platform/values/number_digits.h"

#include "platform/values/decimal.h"

#include <algorithm>
#include <charconv>
#include <cmath>

void NumberDigits::dropZeros() {
    while (count > 0 && digits[count - 1] == '0') --count;
}

void NumberDigits::round(int kept) {
    if (kept >= count) return;
    const bool goesUp = kept >= 0 && digits[kept] >= '5';
    count = std::max(kept, 0);
    if (!goesUp) return dropZeros();
    while (count > 0 && digits[count - 1] == '9') --count;
    if (count > 0) {
        ++digits[count - 1];
    } else {
        digits[count++] = '1';
        ++point;
    }
}

NumberDigits digitsOf(double value) {
    NumberDigits number;
    number.isNegative = value < 0;
    char text[32];
    const char* end = std::to_chars(text, text + sizeof text, std::abs(value), std::chars_format::scientific).ptr;
    const char* exponent = end - 1;
    while (*exponent != 'e') --exponent;
    for (const char* c = text; c != exponent; ++c)
        if (*c != '.') number.digits[number.count++] = *c;
    std::from_chars(exponent + (exponent[1] == '+' ? 2 : 1), end, number.point);
    ++number.point;
    number.round(std::max(doubleDigits, number.point + centPlaces));
    number.dropZeros();
    return number;
}

NumberDigits digitsOf(const VX_DECIMAL& value) {
    NumberDigits number;
    char text[longestDecimal];
    const char* end = writeDecimal(text, value);
    const char* c = text;
    number.isNegative = *c == '-';
    c += number.isNegative;
    while (c != end && *c == '0') ++c;
    for (bool isWhole = true; c != end; ++c) {
        if (*c == '.') {
            isWhole = false;
            continue;
        }
        if (*c != '0' || number.count > 0)
            number.digits[number.count++] = *c;
        else
            --number.point;  // a zero between the point and the first digit
        number.point += isWhole;
    }
    number.dropZeros();
    return number;
}
