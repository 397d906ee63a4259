#include "platform/values/number_digits.h"

#include "platform/values/decimal.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

constexpr int maxDoubleDigits = 17;  // always enough to identify a double

}  // namespace

void NumberDigits::dropZeros() {
    while (count > 0 && digits[count - 1] == '0') --count;
}

// Whether the only digit after the kept ones is a 5 that was itself rounded up, for example from 49. The number is then
// below the half, so the 5 must not be rounded up again. Returns false if the difference from the half is only a
// rounding error (amounts.h).
bool NumberDigits::isBelowHalf(int kept) const {
    if (missing == 0 || kept != count - 1 || digits[kept] != '5') return false;
    double units = 0;
    for (int place = 0; place < kept; ++place) units = units * 10 + (digits[place] - '0');
    units += 0.5;
    const double leftOver = std::min(units * 0x1p-50, std::max(0.005, units * 0x1p-53));
    return missing * std::pow(10, kept - maxDoubleDigits) >= leftOver;
}

void NumberDigits::round(int kept) {
    if (kept >= count) return;
    const bool goesUp = kept >= 0 && digits[kept] >= '5' && !isBelowHalf(kept);
    missing = 0;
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
    const int good = std::max(doubleDigits, number.point + centPlaces);
    int behind = 0, all = 1;
    for (int place = good; place < maxDoubleDigits; ++place, all *= 10) behind = behind * 10 + (number.at(place) - '0');
    number.round(good);
    if (2 * behind >= all) number.missing = all - behind;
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
            --number.point;  // a zero between the point and the first digit that is not 0
        number.point += isWhole;
    }
    number.dropZeros();
    return number;
}
