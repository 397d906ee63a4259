// Masks of numbers: digits are inserted before the point and overwritten behind it, and the rest is made of them.
#include "platform/text/unicode.h"
#include "platform/values/decimal.h"
#include "platform/values/mask_rules.h"
#include "platform/values/number_text.h"
#include "platform/values/number_writer.h"

#include <algorithm>
#include <string>

namespace {

// Digits and the point are written with these, so that they can be told from fixed text.
constexpr NumberSigns markedSigns = {.zero = 0xFDD0, .decimal = 0xFDDA};

// What was typed is "-12.5" with the sign at the end, where the caret never goes.
class TypedNumber {
public:
    explicit TypedNumber(std::u16string_view typed) : digits(typed) {
        isNegative = !digits.empty() && digits.back() == u'-';
        if (isNegative) digits.pop_back();
    }
    std::u16string text() const { return isNegative ? digits + u'-' : digits; }

    int point() const { return static_cast<int>(std::min(digits.find(u'.'), digits.size())); }
    bool hasPoint() const { return point() < size(); }
    int size() const { return static_cast<int>(digits.size()); }
    int decimals() const { return hasPoint() ? size() - point() - 1 : 0; }
    int dropLeadingZeros();

    std::u16string digits;
    bool isNegative = false;
};

// One zero may stand alone. Answers how many went.
int TypedNumber::dropLeadingZeros() {
    const int first = static_cast<int>(std::min(digits.find_first_not_of(u'0'), digits.size()));
    const int dropped = std::min(first, std::max(point() - 1, 0));
    digits.erase(0, dropped);
    return dropped;
}

// A section that people can type into: without an exponent, and with the zero before the point. What has no places of
// its own takes any number, with the fixed text around [GENERAL].
FormatSection typingForm(FormatSection section) {
    constexpr int generalDecimals = 15;
    const std::size_t general = section.codes.find(generalNumber);
    const bool isFixed = section.wholePlaces + section.decimals > 0;
    if (section.hasExponent || !isFixed || general != std::u16string::npos) {
        std::u16string places = {wholePlace, pointPlace};
        places.append(generalDecimals, decimalPlace);
        const bool isGeneral = general != std::u16string::npos && general == section.codes.rfind(generalNumber);
        if (isGeneral && !isFixed)
            section.codes.replace(general, 1, places);
        else
            section.codes = places;
        section.wholePlaces = 1;
        section.decimals = generalDecimals;
        section.decimalZeros = section.percents = 0;
        section.hasExponent = false;
    }
    section.wholeZeros = std::max(section.wholeZeros, 1);
    // No more places than a value can hold.
    section.decimals = std::clamp(section.decimals, 0, std::max(maxDecimalScale - 2 * section.percents, 0));
    section.decimalZeros = std::min(section.decimalZeros, section.decimals);
    return section;
}

class NumberMask : public MaskRules {
public:
    explicit NumberMask(const PreparedFormat& format) : signs_(format.signs), section_(typingForm(format.value)) {
        if (format.belowZero) belowZero_ = typingForm(*format.belowZero);
        const bool isOpen = section_.wholePlaces == 1 || (section_.hasThousands && section_.wholePlaces % 3 == 1);
        mostWhole_ = isOpen ? decimalDigits : section_.wholePlaces;
    }

    MaskView show(const std::u16string& typed) const override;
    bool put(std::u16string_view value, std::u16string& typed) const override;
    std::optional<std::u16string> valueOf(const std::u16string& typed) const override;
    bool isNull(const std::u16string& typed) const override { return TypedNumber(typed).digits.empty(); }
    MaskAnswer type(std::u16string& typed, int& caret, char16_t character) const override;
    int erase(std::u16string& typed, int from, int to) const override;
    bool spin(std::u16string& typed, int caret, int steps, const MaskOptions& options) const override;

private:
    MaskAnswer typeDigit(TypedNumber& number, int& caret, char16_t digit) const;
    bool typePoint(TypedNumber& number, int& caret) const;
    bool isFull(const TypedNumber& number) const {
        return section_.decimals > 0 ? number.decimals() == section_.decimals : number.size() >= section_.wholePlaces;
    }

    NumberSigns signs_;
    FormatSection section_;
    std::optional<FormatSection> belowZero_;
    int mostWhole_;
};

// Zeros behind the point stay, because somebody is about to type another digit.
NumberDigits digitsOf(const TypedNumber& typed, int percents) {
    NumberDigits number;
    number.isNegative = typed.isNegative;
    const bool isZero = typed.digits[0] == u'0';
    number.point = typed.point() - isZero - 2 * percents;
    for (const char16_t c : typed.digits.substr(isZero))
        if (c != u'.' && number.count < int{sizeof number.digits}) number.digits[number.count++] = static_cast<char>(c);
    return number;
}

MaskView NumberMask::show(const std::u16string& typed) const {
    const TypedNumber number(typed);
    if (number.digits.empty()) return number.isNegative ? MaskView{u"-", {1}} : MaskView{u"", {0}};

    const bool hasOwn = number.isNegative && belowZero_;
    const FormatSection& section = hasOwn ? *belowZero_ : section_;
    MaskView view;
    NumberSigns signs = markedSigns;
    signs.thousands = signs_.thousands;
    {
        TextOutput output(view.text);
        writeNumber(output, section, signs, digitsOf(number, section.percents), decimalDigits, !hasOwn);
    }
    std::vector<int> whole, behind;
    int point = -1;
    for (std::size_t i = 0; i < view.text.size(); ++i) {
        char16_t& c = view.text[i];
        const int place = static_cast<int>(i);
        if (c == markedSigns.decimal) {
            point = place;
            c = signs_.decimal;
        } else if (c >= markedSigns.zero && c < markedSigns.decimal) {
            (point < 0 ? whole : behind).push_back(place);
            c = static_cast<char16_t>(c - markedSigns.zero + u'0');
        }
    }
    // The format shows a point only with digits behind it, but those may be about to come.
    if (number.hasPoint() && point < 0) {
        point = whole.back() + 1;
        view.text.insert(point, 1, signs_.decimal);
    }
    // More digits than the places can show lie where the last one does.
    const auto placeOf = [](const std::vector<int>& places, int i) {
        return places[std::clamp(i, 0, static_cast<int>(places.size()) - 1)];
    };
    const int missing = static_cast<int>(whole.size()) - number.point();
    for (int i = 0; i < number.point(); ++i) view.places.push_back(placeOf(whole, missing + i));
    if (number.hasPoint()) view.places.push_back(point);
    for (int i = 0; i < number.decimals(); ++i) view.places.push_back(behind.empty() ? point : placeOf(behind, i));
    view.places.push_back(view.places.back() + 1);
    return view;
}

bool NumberMask::put(std::u16string_view value, std::u16string& typed) const {
    typed.clear();
    NumberDigits digits;
    if (const auto decimal = parseDecimal(value, keepScale, NumberForm::regional))
        digits = ::digitsOf(*decimal);
    else if (const auto number = parseNumber(value, NumberForm::regional))
        digits = ::digitsOf(*number);
    else
        return false;

    digits.point += 2 * section_.percents;
    digits.round(digits.point + section_.decimals);
    TypedNumber number(u"");
    number.isNegative = digits.isNegative && digits.count > 0;
    for (int i = 0; i < digits.point; ++i) number.digits += static_cast<char16_t>(digits.at(i));
    if (number.digits.empty()) number.digits += u'0';
    if (digits.count > digits.point) number.digits += u'.';
    for (int i = digits.point; i < digits.count; ++i) number.digits += static_cast<char16_t>(digits.at(i));
    typed = number.text();
    return true;
}

std::optional<std::u16string> NumberMask::valueOf(const std::u16string& typed) const {
    const TypedNumber number(typed);
    std::u16string value = number.isNegative ? u"-" : u"";
    value += number.digits;
    if (value.back() == u'.') value.pop_back();
    if (section_.percents == 0) return value;
    const std::string shifted = std::string(value.begin(), value.end()) + "e-" + std::to_string(2 * section_.percents);
    const auto decimal = parseDecimal(shifted, keepScale);
    return decimal ? std::optional(std::u16string(plainText(*decimal).view())) : std::nullopt;
}

MaskAnswer NumberMask::type(std::u16string& typed, int& caret, char16_t character) const {
    TypedNumber number(typed);
    MaskAnswer answer = MaskAnswer::done;
    if (isDigit(character))
        answer = typeDigit(number, caret, character);
    else if (character == u'-')
        number.isNegative = !number.isNegative;
    else if (character == u'+')
        number.isNegative = false;
    else if (character == signs_.decimal || character == u'.')
        answer = typePoint(number, caret) ? answer : MaskAnswer::refused;
    else if (character != signs_.thousands || !section_.hasThousands)
        return MaskAnswer::refused;
    if (answer != MaskAnswer::refused) typed = number.text();
    return answer;
}

MaskAnswer NumberMask::typeDigit(TypedNumber& number, int& caret, char16_t digit) const {
    const int point = number.point();
    if (caret > point) {
        if (caret - point > section_.decimals) return MaskAnswer::refused;
        if (caret < number.size())
            number.digits[caret] = digit;
        else
            number.digits += digit;
    } else {
        const bool isZero = point == 1 && number.digits[0] == u'0';
        if (isZero) {
            number.digits.erase(0, 1);
            caret = 0;
        } else if (point >= mostWhole_) {
            return MaskAnswer::refused;
        }
        number.digits.insert(caret, 1, digit);
    }
    caret = std::max(caret + 1 - number.dropLeadingZeros(), 0);
    return caret == number.size() && isFull(number) ? MaskAnswer::full : MaskAnswer::done;
}

bool NumberMask::typePoint(TypedNumber& number, int& caret) const {
    if (section_.decimals == 0) return false;
    if (!number.hasPoint()) {
        number.digits.insert(caret, 1, u'.');
        const int tooMany = number.decimals() - section_.decimals;
        if (tooMany > 0) number.digits.resize(number.digits.size() - static_cast<std::size_t>(tooMany));
    }
    if (number.digits[0] == u'.') number.digits.insert(0, 1, u'0');
    caret = number.point() + 1;
    return true;
}

// The point stays as long as there are digits behind it.
int NumberMask::erase(std::u16string& typed, int from, int to) const {
    TypedNumber number(typed);
    const int point = number.point();
    const bool keepsPoint = from <= point && to > point && to < number.size();
    number.digits.erase(from, to - from);
    if (keepsPoint) number.digits.insert(from, 1, u'.');
    if (number.hasPoint() && number.point() == 0) number.digits.insert(0, 1, u'0');
    if (number.digits.empty()) number.isNegative = false;
    from -= number.dropLeadingZeros();
    typed = number.text();
    return std::clamp(from, 0, number.size());
}

bool NumberMask::spin(std::u16string& typed, int, int steps, const MaskOptions& options) const {
    const SpinRange range = spinRange(options);
    const auto least = parseNumber(range.least, NumberForm::neutral),
               most = parseNumber(range.most, NumberForm::neutral);
    const auto text = isNull(typed) ? std::nullopt : valueOf(typed);
    if (!isNull(typed) && !text) return false;  // more digits than a value can have
    const auto value = text ? parseNumber(*text, NumberForm::neutral) : std::nullopt;
    double next = value ? *value + steps * options.spinIncrement : least.value_or(0);
    if (most) next = std::min(next, *most);
    if (least) next = std::max(next, *least);
    const std::u16string before = typed;
    return put(regionalNumber(plainText(next)), typed) && typed != before;
}

}  // namespace

RulesPointer numberRules(std::u16string_view mask) {
    const auto prepared = parseMask(mask, FormatKind::number);
    return prepared ? std::make_shared<NumberMask>(*prepared) : nullptr;
}
