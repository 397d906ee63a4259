/*
 * Turns texts and binary numbers into VX_DECIMAL values and back, and compares and rescales them.
 * A decimal is unpacked into Parts, where the digits are one integer of 128 bits beside the scale
 * and the sign, and pack() turns Parts back into the stored words or refuses more than 31 digits.
 * Texts go through readDigits(), and a double takes the same path after it has been written as a
 * text with an exponent.
 */
#include "platform/values/decimal.h"

#include "platform/values/number_digits.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <string>

namespace {

using Digits = unsigned __int128;

// 10^31 is less than 2^104, so 31 digits fit into the 104 bits that pack() has for them: six words
// and the low byte of the seventh.
constexpr int maxDigits = 31;

constexpr std::array<Digits, maxDigits + 1> powersOfTen = [] {
    std::array<Digits, maxDigits + 1> powers{1};
    for (int i = 1; i <= maxDigits; ++i) powers[i] = powers[i - 1] * 10;
    return powers;
}();

// A number with the value digits * 10^-scale.
struct Parts {
    Digits digits = 0;
    int scale = 0;
    bool isNegative = false;
};

// Word 0 holds the lowest 16 bits, so the loop starts at word 6. That word also has the sign in
// its top bit and the scale in the seven bits below, which 0xFF keeps out of the digits.
Parts unpack(const VX_DECIMAL& value) {
    Parts parts;
    for (int i = 6; i >= 0; --i) parts.digits = parts.digits << 16 | (i == 6 ? value.word[i] & 0xFF : value.word[i]);
    parts.scale = scaleOf(value);
    parts.isNegative = value.word[6] & 0x8000;
    return parts;
}

std::optional<VX_DECIMAL> pack(const Parts& parts) {
    if (parts.digits >= powersOfTen[maxDigits]) return std::nullopt;
    VX_DECIMAL value = {};
    for (int i = 0; i < 7; ++i) value.word[i] = static_cast<std::uint16_t>(parts.digits >> (16 * i));
    value.word[6] |= static_cast<std::uint16_t>(parts.scale << 8);
    // A number below zero that was rounded to zero loses its sign: -0.001 with scale 2 is stored
    // as 0.00.
    if (parts.isNegative && parts.digits != 0) value.word[6] |= 0x8000;
    return value;
}

std::optional<Parts> rescale(Parts parts, int scale) {
    // keepScale has no special meaning here. The clamp turns -1 into 0, so decimal places would be
    // rounded away.
    const int more = std::clamp(scale, 0, maxDecimalScale) - parts.scale;
    if (more >= 0) {
        // Checked before multiplying: with 18 more places, the digits must be below 10^13, or the
        // product would have more than 31.
        if (parts.digits >= powersOfTen[maxDigits - more]) return std::nullopt;
        parts.digits *= powersOfTen[more];
    } else {
        // Half a unit is added before the division: from scale 3 to 2, 2345 becomes (2345 + 5) /
        // 10 = 235. The sign is kept apart, so halves move away from zero on both sides.
        parts.digits = (parts.digits + powersOfTen[-more] / 2) / powersOfTen[-more];
    }
    parts.scale += more;
    return parts;
}

// Reads digits, perhaps with a point and an exponent. The text can be of any length, so digits are added one by one, up
// to the one that decides about rounding.
std::optional<Parts> readDigits(std::string_view text, int scale) {
    Parts parts;
    if (text.starts_with('-') || text.starts_with('+')) {
        parts.isNegative = text[0] == '-';
        text.remove_prefix(1);
    }
    int exponent = 0;
    if (const std::size_t at = text.find_first_of("eE"); at != text.npos) {
        std::string_view digits = text.substr(at + 1);
        if (digits.starts_with('+')) digits.remove_prefix(1);
        const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), exponent);
        if (digits.empty() || end != digits.data() + digits.size()) return std::nullopt;
        // from_chars() leaves `exponent` unchanged if the number does not fit into an int, which
        // would read the text as if it had no exponent.
        if (error != std::errc()) exponent = digits[0] == '-' ? -(1 << 20) : 1 << 20;
        text = text.substr(0, at);
    }
    const std::size_t point = std::min(text.find('.'), text.size());
    // The decimal places that remain after the exponent is applied: 1.25e1 has 2 - 1 = 1, so
    // keepScale gives 12.5.
    std::int64_t places = static_cast<std::int64_t>(text.size() - std::min(point + 1, text.size())) - exponent;
    if (scale == keepScale) scale = static_cast<int>(std::clamp<std::int64_t>(places, 0, maxDecimalScale));
    scale = std::clamp(scale, 0, maxDecimalScale);

    std::int64_t place =
        static_cast<std::int64_t>(point) + exponent;  // position of the next digit: 1 is just before the point
    bool hasDigits = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (i == point) continue;
        const unsigned digit = static_cast<unsigned char>(text[i]) - unsigned{'0'};
        if (digit > 9) return std::nullopt;
        hasDigits = true;
        // In 12.345 with scale 2, the digits have the places 2, 1, 0, -1 and -2. The first four
        // give 1234, and the 5 at place -2 makes it 1235. Later digits do not change the number,
        // but they must still be digits.
        if (place > -scale) {
            parts.digits = parts.digits * 10 + digit;
            if (parts.digits >= powersOfTen[maxDigits]) return std::nullopt;
        } else if (place == -scale && digit >= 5) {
            ++parts.digits;
        }
        --place;
    }
    if (!hasDigits) return std::nullopt;
    parts.scale = scale;
    // Adds the places that the text lacks: 12 with scale 2 becomes 1200. Zero is left out, because
    // 0e1000000 would otherwise take a million rounds.
    for (; place > -scale && parts.digits != 0; --place) {
        parts.digits *= 10;
        if (parts.digits >= powersOfTen[maxDigits]) return std::nullopt;
    }
    return parts;
}

double nearest(const VX_DECIMAL& value) {
    char text[longestDecimal];
    double number = 0;
    std::from_chars(text, writeDecimal(text, value), number);
    return number;
}

}  // namespace

std::optional<VX_DECIMAL> parseDecimal(std::string_view neutral, int scale) {
    const auto parts = readDigits(neutral, scale);
    return parts ? pack(*parts) : std::nullopt;
}

std::optional<VX_DECIMAL> parseDecimal(std::u16string_view text, int scale, NumberForm form) {
    return parseDecimal(asciiNumber(text, form), scale);
}

std::optional<VX_DECIMAL> makeDecimal(double value, int scale) {
    if (!std::isfinite(value)) return std::nullopt;
    NumberDigits number = digitsOf(value);
    if (scale != keepScale) number.round(number.point + scale);
    // 12.5 becomes 0.125e2. The 0 in front gives readDigits() a digit even if the number has none,
    // and a number that is not negative starts one character later, behind the minus.
    char text[sizeof number.digits + 16] = "-0.";
    char* end = std::copy_n(number.digits, number.count, text + 3);
    *end++ = 'e';
    end = std::to_chars(end, text + sizeof text, number.point).ptr;
    return parseDecimal(std::string_view(text + !number.isNegative, end), scale);
}

std::optional<VX_DECIMAL> makeDecimal(float value, int scale) { return makeDecimal(asWritten(value), scale); }

std::optional<VX_DECIMAL> makeDecimal(std::int64_t value, int scale) {
    const bool isNegative = value < 0;
    // The cast works modulo 2^128, so the negation is also right for the lowest std::int64_t,
    // which has no positive counterpart in 64 bits.
    const Digits digits = static_cast<Digits>(value);
    const auto parts = rescale({isNegative ? -digits : digits, 0, isNegative}, scale);
    return parts ? pack(*parts) : std::nullopt;
}

std::optional<VX_DECIMAL> rescaled(const VX_DECIMAL& value, int scale) {
    const auto parts = rescale(unpack(value), scale);
    return parts ? pack(*parts) : std::nullopt;
}

// The limit keeps the scale within powersOfTen and within the digits that writeDecimal() prepares.
int scaleOf(const VX_DECIMAL& value) { return std::min(value.word[6] >> 8 & 0x7F, maxDecimalScale); }

int compareDecimals(const VX_DECIMAL& a, const VX_DECIMAL& b) {
    const Parts left = unpack(a), right = unpack(b);
    if (left.digits == 0 && right.digits == 0) return 0;
    if (left.isNegative != right.isNegative) return left.isNegative ? -1 : 1;
    Digits x = left.digits, y = right.digits;
    if (left.scale != right.scale) {
        // Compare the digits before the point first, then the decimal places. With a common scale, the numbers could
        // have too many digits.
        const Digits leftUnit = powersOfTen[left.scale], rightUnit = powersOfTen[right.scale];
        // For 2.50 and 2.5, both quotients are 2, and the remainders become 50 * 10^16 and 5 *
        // 10^17, which are equal.
        x = left.digits / leftUnit;
        y = right.digits / rightUnit;
        if (x == y) {
            x = left.digits % leftUnit * powersOfTen[maxDecimalScale - left.scale];
            y = right.digits % rightUnit * powersOfTen[maxDecimalScale - right.scale];
        }
    }
    const int order = (x > y) - (x < y);
    return left.isNegative ? -order : order;
}

double toDouble(const VX_DECIMAL& value) {
    const Parts parts = unpack(value);
    // From 2^53 on, the digits may not be exact as a double, and the division would then round a
    // second time.
    if (parts.digits >= Digits{1} << 53) return nearest(value);
    // Both operands are exact, so the quotient is the nearest double.
    const double number = static_cast<double>(parts.digits) / static_cast<double>(powersOfTen[parts.scale]);
    return parts.isNegative ? -number : number;
}

char* writeDecimal(char* to, const VX_DECIMAL& value) {
    const Parts parts = unpack(value);
    if (parts.isNegative) *to++ = '-';
    // Divide the digits into two numbers of 64 bits, because dividing 128 bits for each digit takes much longer.
    constexpr int halfDigits = 18;
    const auto high = static_cast<std::uint64_t>(parts.digits / powersOfTen[halfDigits]);
    auto low = static_cast<std::uint64_t>(parts.digits % powersOfTen[halfDigits]);
    char digits[2 * halfDigits + 2];
    // `high` gives at least one digit and `low` exactly 18, with leading zeros, which is enough
    // for 18 places and one digit before the point. For 0.05, the loop below stops at 005, written
    // as 0.05.
    char* end = std::to_chars(digits, digits + sizeof digits, high).ptr + halfDigits;
    for (char* at = end; at != end - halfDigits; low /= 10) *--at = static_cast<char>('0' + low % 10);
    const char* from = digits;
    while (from < end - parts.scale - 1 && *from == '0') ++from;
    to = std::copy(from, static_cast<const char*>(end - parts.scale), to);
    if (parts.scale == 0) return to;
    *to++ = '.';
    return std::copy(static_cast<const char*>(end - parts.scale), static_cast<const char*>(end), to);
}

Text plainText(const VX_DECIMAL& value) {
    char text[longestDecimal];
    return Text(std::u16string(text, writeDecimal(text, value)));
}
