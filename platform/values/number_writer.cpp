/*
 * Turns the decimal digits of a number into text by walking through the codes of one format
 * section. write() first applies the percent signs and rounds a copy of the number, which fixes
 * the digits before and after the point and the exponent. The codes then take single digits from
 * this copy, or pass the unrounded number to writeGeneral(). Other characters are copied as they
 * are.
 */
#include "platform/values/number_writer.h"

#include <algorithm>
#include <cmath>

namespace {

class NumberWriter {
public:
    NumberWriter(const FormatSection& section, const NumberSigns& signs, TextOutput& text)
        : section_(section), signs_(signs), text_(text) {}

    void write(NumberDigits number, int goodDigits, bool withSign);

private:
    void round(const NumberDigits& number);
    bool showsMore(const NumberDigits& number) const;
    void writeWhole(int left, int right);
    void writeExponent();
    void writeGeneral(NumberDigits number, int goodDigits);

    void addDigit(char digit) { text_ += static_cast<char16_t>(signs_.zero + (digit - '0')); }

    const FormatSection& section_;
    const NumberSigns& signs_;
    TextOutput& text_;
    NumberDigits shown_;  // the number, rounded to the places of the section
    int wholeDigits_ = 0, decimals_ = 0, exponent_ = 0;
};

void NumberWriter::round(const NumberDigits& number) {
    shown_ = number;
    if (section_.hasExponent) {
        shown_.round(section_.wholePlaces + section_.decimals);
        // Calculated after rounding, which can move the point. With one whole place and two
        // decimals, 12345 becomes 123 with the exponent 5 - 1 = 4.
        exponent_ = shown_.count == 0 ? 0 : shown_.point - section_.wholePlaces;
        shown_.point = section_.wholePlaces;
    } else {
        shown_.round(shown_.point + section_.decimals);
        // A number that was rounded away can still have a point of -2, say. Then decimals_ would
        // become 2, and optional decimals would appear as zeros.
        if (shown_.count == 0) shown_.point = 0;
    }
    wholeDigits_ = std::max(shown_.point, section_.wholeZeros);
    decimals_ = std::max(section_.decimalZeros, shown_.count - shown_.point);
}

bool NumberWriter::showsMore(const NumberDigits& number) const {
    // With two decimals, -0.004 has no digits left, so it gets no minus.
    if (section_.wholePlaces + section_.decimals > 0) return shown_.count > 0;
    return number.count > 0 && section_.codes.find(generalNumber) != std::u16string::npos;
}

void NumberWriter::write(NumberDigits number, int goodDigits, bool withSign) {
    // Each percent sign multiplies by 100: 0.125 becomes 12.5.
    number.point += 2 * section_.percents;
    round(number);
    if (withSign && number.isNegative && showsMore(number)) text_ += u'-';
    // `place` counts the whole places still to come. With three of them, 12345 is written as 123,
    // 4 and 5.
    int place = section_.wholePlaces, decimal = 0;
    for (const char16_t code : section_.codes) {
        switch (code) {
            case wholePlace:
                // The first place also shows all digits that have no place of their own.
                writeWhole(place == section_.wholePlaces ? wholeDigits_ : place, place - 1);
                --place;
                break;
            case pointPlace:
                // Without a place before the point, 12.5 must still show its 12, while 0.5 begins
                // with the point.
                if (section_.wholePlaces == 0) writeWhole(wholeDigits_, 0);
                if (decimals_ > 0) text_ += signs_.decimal;
                break;
            case decimalPlace:
                if (decimal < decimals_) addDigit(shown_.at(shown_.point + decimal));
                ++decimal;
                break;
            case exponentPlace:
                writeExponent();
                break;
            case generalNumber:
                writeGeneral(number, goodDigits);
                break;
            default:
                text_ += code;
        }
    }
}

// Writes the digits before the point from position `left` - 1 down to position `right`. The last digit before the point
// has the position 0.
void NumberWriter::writeWhole(int left, int right) {
    for (int place = std::min(left, wholeDigits_) - 1; place >= right; --place) {
        // The index is below 0 for leading zeros: 12 with three required digits starts at 2 - 1 -
        // 2 = -1, where at() has to return '0'.
        addDigit(shown_.at(shown_.point - 1 - place));
        // In 1234567, separators follow the positions 6 and 3. Position 0 is excluded, because no
        // digit comes after it.
        if (section_.hasThousands && place > 0 && place % 3 == 0) text_ += signs_.thousands;
    }
}

void NumberWriter::writeExponent() {
    if (exponent_ < 0)
        text_ += u'-';
    else if (section_.showsPlus)
        text_ += u'+';
    text_.addNumber(static_cast<unsigned>(std::abs(exponent_)), section_.exponentZeros);
}

// Writes all reliable digits. There is an exponent only if the number is very large or very close to 0.
void NumberWriter::writeGeneral(NumberDigits number, int goodDigits) {
    constexpr int longestWhole = 16;
    const bool isWhole = number.count <= number.point && number.point <= longestWhole;
    if (!isWhole) number.round(goodDigits);
    // Checked after rounding, which can move the point. 0.0001 has the point -3 and stays plain;
    // 0.00001 has -4 and becomes 1e-5.
    const bool isPlain = goodDigits == decimalDigits || (number.point > -4 && number.point <= longestWhole);

    const int wholeDigits = number.count == 0 || !isPlain ? 1 : std::max(number.point, 1);
    // For 0.05, the point is -1 and `next` starts at -2, which gives the 0 before the point. Then
    // -1 and 0 give 05.
    int next = isPlain && number.count > 0 ? number.point - wholeDigits : 0;
    for (int i = 0; i < wholeDigits; ++i) addDigit(number.at(next++));
    if (next < number.count) text_ += signs_.decimal;
    while (next < number.count) addDigit(number.at(next++));
    if (isPlain || number.count == 0) return;
    text_ += u'e';
    text_ += number.point > 0 ? u'+' : u'-';
    text_.addNumber(static_cast<unsigned>(std::abs(number.point - 1)), 1);
}

}  // namespace

void writeNumber(TextOutput& text, const FormatSection& section, const NumberSigns& signs, const NumberDigits& number,
                 int goodDigits, bool withSign) {
    NumberWriter(section, signs, text).write(number, goodDigits, withSign);
}
