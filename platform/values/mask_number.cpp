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

// What was typed is "-12.5" with the sign at the end, where the caret never goes. What else is known of it follows,
// too.
class TypedNumber {
public:
    explicit TypedNumber(std::u16string_view typed) : digits(typed) {
        hasThousands = takeMark(thousandsMark);
        pointMayGroup = takeMark(groupMark);
        isNegative = takeMark(u'-');
    }
    std::u16string text() const {
        std::u16string text = digits;
        if (isNegative) text += u'-';
        if (pointMayGroup) text += groupMark;
        if (hasThousands) text += thousandsMark;
        return text;
    }

    int point() const { return static_cast<int>(std::min(digits.find(u'.'), digits.size())); }
    bool hasPoint() const { return point() < size(); }
    int size() const { return static_cast<int>(digits.size()); }
    int decimals() const { return hasPoint() ? size() - point() - 1 : 0; }
    int dropLeadingZeros();

    std::u16string digits;
    bool isNegative = false;

    // Where points separate thousands: what follows tells whether 1. becomes 1.50 or 1.500
    bool pointMayGroup = false;
    bool hasThousands = false;  // some were separated before

private:
    static constexpr char16_t groupMark = u'g', thousandsMark = u't';
    bool takeMark(char16_t mark) {
        if (digits.empty() || digits.back() != mark) return false;
        digits.pop_back();
        return true;
    }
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
    bool put(std::u16string_view value, std::u16string& typed) const override {
        return put(value, NumberForm::regional, typed);
    }
    bool paste(std::u16string_view value, std::u16string& typed) const override {
        return put(value, NumberForm::typed, typed);
    }
    std::optional<std::u16string> valueOf(const std::u16string& typed) const override;
    bool isNull(const std::u16string& typed) const override { return TypedNumber(typed).digits.empty(); }
    MaskAnswer type(std::u16string& typed, int& caret, char16_t character) const override;
    int erase(std::u16string& typed, int from, int to) const override;
    bool spin(std::u16string& typed, int caret, int steps, const MaskOptions& options) const override;

private:
    bool put(std::u16string_view value, NumberForm form, std::u16string& typed) const;
    MaskAnswer typeDigit(TypedNumber& number, int& caret, char16_t digit) const;
    void typeThousandsSign(TypedNumber& number, int& caret, char16_t sign) const;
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

bool NumberMask::put(std::u16string_view value, NumberForm form, std::u16string& typed) const {
    typed.clear();
    NumberDigits digits;
    if (const auto decimal = parseDecimal(value, keepScale, form))
        digits = ::digitsOf(*decimal);
    else if (const auto number = parseNumber(value, form))
        digits = ::digitsOf(*number);
    else
        return false;

    digits.point += 2 * section_.percents;
    // Without places nobody gets behind the point, so 12.50 is 12 there, whether it is typed or pasted.
    if (form == NumberForm::typed && section_.decimals == 0) digits.count = std::clamp(digits.point, 0, digits.count);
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
    else if (section_.hasThousands && isThousandsSign(character, signs_.thousands))
        typeThousandsSign(number, caret, character);
    else if (character == signs_.decimal || character == u'.')
        answer = typePoint(number, caret) ? answer : MaskAnswer::refused;
    else
        return MaskAnswer::refused;
    if (answer != MaskAnswer::refused) typed = number.text();
    return answer;
}

// It is passed over. A point may mean a fraction all the same: 12.50 is typed everywhere.
void NumberMask::typeThousandsSign(TypedNumber& number, int& caret, char16_t sign) const {
    const bool isAtEnd = caret == number.size() && !number.hasPoint();
    if (sign != u'.' || !isAtEnd || section_.decimals < 2 || !typePoint(number, caret)) return;
    const bool canBegin = number.hasThousands || (number.point() <= 3 && number.digits[0] != u'0');
    number.pointMayGroup = canBegin && number.point() + 3 <= mostWhole_;
}

MaskAnswer NumberMask::typeDigit(TypedNumber& number, int& caret, char16_t digit) const {
    if (number.pointMayGroup && caret == number.size() && number.decimals() == 2) {
        number.digits.erase(static_cast<std::size_t>(number.point()), 1);
        number.digits += digit;
        number.pointMayGroup = false;
        number.hasThousands = true;
        caret = number.size();
        return MaskAnswer::done;
    }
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
    const bool isLast = caret == number.size() && isFull(number) && !number.pointMayGroup;
    return isLast ? MaskAnswer::full : MaskAnswer::done;
}

bool NumberMask::typePoint(TypedNumber& number, int& caret) const {
    if (section_.decimals == 0) return false;
    number.pointMayGroup = false;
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
    number.pointMayGroup = number.hasThousands = false;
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
