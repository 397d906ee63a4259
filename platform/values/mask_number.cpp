// Edit masks of numbers. Before the decimal point, a typed digit is inserted, or replaces a 0 that is alone there.
// After the point, it replaces the digit at the caret, which may be a 0 that the mask has added. The mask adds
// separators and fixed text by itself.
#include "platform/text/unicode.h"
#include "platform/values/decimal.h"
#include "platform/values/mask_rules.h"
#include "platform/values/number_text.h"
#include "platform/values/number_writer.h"
#include "platform/values/written_number.h"

#include <algorithm>
#include <string>

namespace {

// look() first writes the digits and the point with these characters, so that it can find them among the fixed text.
constexpr NumberSigns markedSigns = {.zero = 0xFDD0, .decimal = 0xFDDA};

struct TypedNumber {
    std::u16string digits;  // the typed digits and the point, such as "12.5"
    bool isNegative = false;
    // The stored value if it has more digits than the mask shows; used unless the user has changed the number.
    std::u16string exact;

    // The members below decide what the next key means, and how plain() writes the number.
    bool isSignBehind = false;  // The minus was typed after the digits: 5- is below zero, but 5-3 is not a number.
    // The last typed point. If the region separates thousands with points, it may still become such a separator: with
    // another 0 after 1.50, the number is 1500.
    std::u16string typedPoint;
    std::u16string behindPoint;  // the decimal places that the number had before the user typed the point
    bool hasThousands = false;   // the user has typed thousands separators
    // The last digit has completed a group after a typed thousands separator. Another digit after 1,234 is refused,
    // because 1,2345 is not a number, and it is not clear whether the user means 12,345.
    bool endsGroup = false;
    bool hasNoRoom = false;  // The last digit was refused, because the mask has no more places before the point.
    // The user has deleted the 1 of a number such as 10, and its 0 is left before the point. A 2 typed before this 0
    // makes 20.
    bool isRest = false;

    int point() const { return static_cast<int>(std::min(digits.find(u'.'), digits.size())); }
    bool hasPoint() const { return point() < size(); }
    int size() const { return static_cast<int>(digits.size()); }
    int decimals() const { return hasPoint() ? size() - point() - 1 : 0; }
    bool isZero() const { return point() == 1 && digits[0] == u'0'; }  // whether there is only a 0 before the point
    void forgetKeys() { isSignBehind = hasThousands = endsGroup = false, typedPoint.clear(), behindPoint.clear(); }

    // Removes zeros from the front, which can be left after other digits were deleted. Keeps a 0 that is alone before
    // the point.
    std::u16string withoutLeadingZeros() const {
        const auto whole = static_cast<std::size_t>(std::max(point() - 1, 0));
        return digits.substr(std::min(digits.find_first_not_of(u'0'), whole));
    }
    bool isSameAs(const TypedNumber& other) const {
        const auto plain = [](const TypedNumber& number) {
            std::u16string digits = number.withoutLeadingZeros();
            if (number.hasPoint()) digits.erase(digits.find_last_not_of(u'0') + 1);
            if (digits.ends_with(u'.')) digits.pop_back();
            return digits;
        };
        return isNegative == other.isNegative && plain(*this) == plain(other);
    }
};

// How a TypedNumber is stored as a text: first the digits, then a character for each flag that is set, and then each
// text that is not empty. The character for a flag is in `facts`. A text begins with its character in `texts`, and ends
// with endOfText.
constexpr std::pair<char16_t, bool TypedNumber::*> facts[] = {
    {u'-', &TypedNumber::isNegative}, {u's', &TypedNumber::isSignBehind}, {u't', &TypedNumber::hasThousands},
    {u'r', &TypedNumber::isRest},     {u'g', &TypedNumber::endsGroup},    {u'n', &TypedNumber::hasNoRoom}};
constexpr std::pair<char16_t, std::u16string TypedNumber::*> texts[] = {
    {u'p', &TypedNumber::typedPoint}, {u'b', &TypedNumber::behindPoint}, {u'=', &TypedNumber::exact}};
constexpr char16_t endOfText = u';';

TypedNumber unpacked(std::u16string_view typed) {
    TypedNumber number;
    const std::size_t end = std::min(typed.find_first_not_of(u"0123456789."), typed.size());
    number.digits = typed.substr(0, end);
    for (std::size_t at = end; at < typed.size(); ++at) {
        for (const auto& [mark, fact] : facts) number.*fact |= typed[at] == mark;
        for (const auto& [mark, text] : texts) {
            if (typed[at] != mark) continue;
            const std::size_t start = at + 1;
            at = typed.find(endOfText, start);
            number.*text = typed.substr(start, at - start);
            break;
        }
    }
    return number;
}

std::u16string packed(const TypedNumber& number) {
    std::u16string typed = number.digits;
    for (const auto& [mark, fact] : facts)
        if (number.*fact) typed += mark;
    for (const auto& [mark, text] : texts)
        if (!(number.*text).empty()) (typed += mark) += number.*text + endOfText;
    return typed;
}

// Changes a section so that the user can type into it: without an exponent, and with a digit before the point. If
// [GENERAL] is the only place for digits, it is replaced by places with up to 15 decimals, and the fixed text stays.
// Any other section with [GENERAL], with an exponent or without places for digits is replaced as a whole, so its fixed
// text is removed.
FormatSection typingForm(FormatSection section) {
    constexpr int generalDecimals = 15;
    const std::size_t general = section.codes.find(generalNumber);
    const bool isFixed = section.wholePlaces + section.decimals > 0;
    if (section.hasExponent || !isFixed || general != std::u16string::npos) {
        std::u16string places = {wholePlace, pointPlace};
        places.append(generalDecimals, decimalPlace);
        const bool isGeneral = general != std::u16string::npos && general == section.codes.rfind(generalNumber);
        if (isGeneral && !isFixed) {
            section.codes.replace(general, 1, places);
        } else {
            section.codes = places;
            section.percents = 0;
        }
        section.wholePlaces = 1;
        section.decimals = generalDecimals;
        section.decimalZeros = 0;
        section.hasExponent = false;
    }
    section.wholeZeros = std::max(section.wholeZeros, 1);
    section.decimals = std::clamp(section.decimals, 0, std::max(maxDecimalScale - 2 * section.percents, 0));
    section.decimalZeros = std::min(section.decimalZeros, section.decimals);
    return section;
}

std::optional<NumberDigits> digitsIn(const std::string& neutral) {
    if (neutral.empty()) return std::nullopt;
    if (const auto decimal = parseDecimal(neutral, keepScale)) return digitsOf(*decimal);
    const auto number = parseNumber(std::u16string(neutral.begin(), neutral.end()), NumberForm::neutral);
    return number ? std::optional(digitsOf(*number)) : std::nullopt;
}

// Removes the fixed text of the section from both sides of `text`. Returns std::nullopt if the section has no fixed
// text, or if `text` does not begin and end with it.
std::optional<std::u16string_view> withinFixedText(const FormatSection& section, std::u16string_view text) {
    const std::u16string_view codes = section.codes;
    const auto first = std::ranges::find_if(codes, isPlaceCode);
    const auto last = std::ranges::find_if(codes.rbegin(), codes.rend(), isPlaceCode).base();
    const std::u16string_view before = trimmed({codes.begin(), first}), behind = trimmed({last, codes.end()});
    text = trimmed(text);
    if (before.empty() && behind.empty()) return std::nullopt;
    if (text.size() < before.size() + behind.size() || !text.starts_with(before) || !text.ends_with(behind))
        return std::nullopt;
    return text.substr(before.size(), text.size() - before.size() - behind.size());
}

constexpr int group = 3;

class NumberMask : public MaskRules {
public:
    explicit NumberMask(const PreparedFormat& format) : signs_(format.signs), section_(typingForm(format.value)) {
        if (format.belowZero) belowZero_ = typingForm(*format.belowZero);
        const bool isOpen = section_.wholePlaces == 1 || (section_.hasThousands && section_.wholePlaces % 3 == 1);
        maxWhole_ = isOpen ? decimalDigits : section_.wholePlaces;
    }

    MaskView show(const std::u16string& typed) const override;
    bool put(std::u16string_view value, std::u16string& typed) const override;
    bool read(std::u16string_view text, std::u16string& typed) const override { return read(text, Rest::cut, typed); }
    bool paste(std::u16string_view text, std::u16string& typed) const override {
        return read(text, Rest::rounded, typed);
    }
    std::optional<std::u16string> valueOf(const std::u16string& typed) const override;
    bool isNull(const std::u16string& typed) const override { return typed.empty(); }
    int end(const std::u16string& typed) const override { return unpacked(typed).size(); }
    PlainText plain(const std::u16string& typed, int caret) const override;
    MaskAnswer type(std::u16string& typed, int& caret, char16_t character) const override;
    int erase(std::u16string& typed, int from, int to) const override;
    bool dropSign(std::u16string& typed) const override;
    bool spin(std::u16string& typed, int caret, int steps, const MaskOptions& options) const override;

private:
    enum class Rest : std::uint8_t { cut, rounded };  // what happens to decimal places that the mask does not have
    const FormatSection& sectionFor(const TypedNumber& number) const {
        return number.isNegative && belowZero_ ? *belowZero_ : section_;
    }
    MaskView look(const TypedNumber& number, const FormatSection& section) const;
    bool read(std::u16string_view text, Rest rest, std::u16string& typed) const;
    TypedNumber typedFrom(NumberDigits digits, Rest rest) const;
    bool mayHaveMeantThousands(std::u16string_view text, std::string_view neutral) const;
    MaskAnswer typeDigit(TypedNumber& number, int& caret, char16_t digit) const;
    bool typePoint(TypedNumber& number, int& caret, char16_t sign) const;
    bool typeSign(TypedNumber& number, int caret, char16_t sign) const;
    bool separatesThousands(const TypedNumber& number, int caret) const;
    // Whether the number has filled the mask, so that the next field can get the focus. A mask such as #,##0 accepts
    // larger numbers than 9,999, so four digits do not fill it. The mask 0 also accepts larger numbers than 9, but is
    // full after one digit, because forms use it for single digits, such as grades.
    bool isFull(const TypedNumber& number) const {
        const int places = section_.hasThousands ? maxWhole_ : section_.wholePlaces;
        return section_.decimals > 0 ? number.decimals() == section_.decimals : number.size() >= places;
    }

    NumberSigns signs_;
    FormatSection section_;
    std::optional<FormatSection> belowZero_;
    int maxWhole_;
};

// Returns the digits of a typed number. Zeros after the point are kept, because the user may be about to type another
// digit after them.
NumberDigits digitsOf(const TypedNumber& typed, int percents) {
    NumberDigits number;
    number.isNegative = typed.isNegative;
    const bool isZero = typed.isZero();
    number.point = typed.point() - isZero - 2 * percents;
    for (const char16_t c : typed.digits.substr(isZero))
        if (c != u'.' && number.count < int{sizeof number.digits}) number.digits[number.count++] = static_cast<char>(c);
    return number;
}

MaskView NumberMask::show(const std::u16string& typed) const {
    const TypedNumber number = unpacked(typed);
    return look(number, sectionFor(number));
}

MaskView NumberMask::look(const TypedNumber& number, const FormatSection& section) const {
    if (number.digits.empty()) return number.isNegative ? MaskView{u"-", {1}} : MaskView{u"", {0}};

    const bool hasOwn = number.isNegative && belowZero_;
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
    // The format shows a point only if digits follow. But if the user has typed the point, show it, because the digits
    // may still come.
    if (number.hasPoint() && point < 0) {
        point = whole.back() + 1;
        view.text.insert(point, 1, signs_.decimal);
    }
    // A typed digit that the mask does not show has the same position as the nearest digit that is shown.
    const auto placeOf = [](const std::vector<int>& places, int i) {
        return places[std::clamp(i, 0, static_cast<int>(places.size()) - 1)];
    };
    const int missing = static_cast<int>(whole.size()) - number.point();
    for (int i = 0; i < number.point(); ++i) view.places.push_back(placeOf(whole, missing + i));
    if (point >= 0) view.places.push_back(point);
    for (int i = 0; i < std::max(number.decimals(), static_cast<int>(behind.size())); ++i)
        view.places.push_back(behind.empty() ? point : placeOf(behind, i));
    view.places.push_back(view.places.back() + 1);
    return view;
}

TypedNumber NumberMask::typedFrom(NumberDigits digits, Rest rest) const {
    digits.point += 2 * section_.percents;
    const int places = digits.point + section_.decimals;
    // Decimal places that the mask does not have are cut off or rounded, as `rest` says. But if the mask has no decimal
    // places at all, they are always cut off: 12.50 becomes 12.
    if (rest == Rest::cut || section_.decimals == 0) digits.count = std::clamp(places, 0, digits.count);
    digits.round(places);
    digits.dropZeros();
    if (digits.count == 0) digits.point = 0;
    TypedNumber number;
    number.isNegative = digits.isNegative && digits.count > 0;
    for (int i = 0; i < digits.point; ++i) number.digits += static_cast<char16_t>(digits.at(i));
    if (number.digits.empty()) number.digits += u'0';
    if (digits.count > digits.point) number.digits += u'.';
    for (int i = digits.point; i < digits.count; ++i) number.digits += static_cast<char16_t>(digits.at(i));
    return number;
}

bool NumberMask::put(std::u16string_view value, std::u16string& typed) const {
    typed.clear();
    const std::string neutral = asciiNumber(value, NumberForm::regional);
    const std::optional<NumberDigits> digits = digitsIn(neutral);
    if (!digits) return false;
    TypedNumber number = typedFrom(*digits, Rest::rounded);
    if (digits->count > digits->point + 2 * section_.percents + section_.decimals)
        number.exact.assign(neutral.begin(), neutral.end());
    typed = packed(number);
    return true;
}

// Whether a point may have been meant to separate thousands. In a region that separates thousands with points, 1.0850
// is a fraction if the mask has at least four decimal places. Otherwise the meaning of this text is not clear.
bool NumberMask::mayHaveMeantThousands(std::u16string_view text, std::string_view neutral) const {
    if (signs_.thousands != u'.' || text.find(signs_.decimal) != text.npos) return false;
    const std::size_t first = neutral.find_first_not_of("-0"), point = neutral.find('.');
    if (point == neutral.npos || first >= point || point - first > group) return false;
    return static_cast<int>(neutral.size() - point) - 1 > std::max(group, section_.decimals);
}

bool NumberMask::read(std::u16string_view text, Rest rest, std::u16string& typed) const {
    std::string neutral;
    if (const auto number = withinFixedText(section_, text)) neutral = writtenNumber(*number);
    if (const auto number = belowZero_ ? withinFixedText(*belowZero_, text) : std::nullopt; number && neutral.empty()) {
        neutral = writtenNumber(*number);
        if (!neutral.empty() && neutral[0] != '-') neutral.insert(0, 1, '-');
    }
    if (neutral.empty()) neutral = writtenNumber(text);
    std::optional<NumberDigits> digits = digitsIn(neutral);
    if (!digits || digits->point > maxWhole_) return false;
    const bool isTyped = rest == Rest::cut;
    if (isTyped && mayHaveMeantThousands(text, neutral)) return false;
    digits->point -= 2 * section_.percents;  // with a % in the mask, 7 means 7%
    TypedNumber number = typedFrom(*digits, rest);
    const auto isThousands = [&](char16_t c) { return isThousandsSign(c, signs_.thousands); };
    number.hasThousands = number.point() > group && std::ranges::any_of(text, isThousands);
    number.endsGroup =
        isTyped && number.hasThousands && text.size() > group && isThousands(text[text.size() - group - 1]);
    typed = packed(number);
    return true;
}

std::optional<std::u16string> NumberMask::valueOf(const std::u16string& typed) const {
    const TypedNumber number = unpacked(typed);
    if (number.digits.empty()) return std::nullopt;  // only a sign was typed
    if (const auto exact = digitsIn(std::string(number.exact.begin(), number.exact.end()));
        exact && typedFrom(*exact, Rest::rounded).isSameAs(number))
        return number.exact;
    std::u16string value = number.isNegative ? u"-" : u"";
    value += number.withoutLeadingZeros();
    if (value.back() == u'.') value.pop_back();
    if (section_.percents == 0) return value;
    const std::string shifted = std::string(value.begin(), value.end()) + "e-" + std::to_string(2 * section_.percents);
    const auto decimal = parseDecimal(shifted, keepScale);
    return decimal ? std::optional(std::u16string(plainText(*decimal).view())) : std::nullopt;
}

PlainText NumberMask::plain(const std::u16string& typed, int caret) const {
    TypedNumber number = unpacked(typed);
    const bool hasSignBehind = number.isSignBehind && caret == number.size();
    if (hasSignBehind) number.isNegative = !number.isNegative;
    FormatSection section = sectionFor(number);
    section.wholeZeros = 1;
    section.hasThousands = (section.hasThousands || number.endsGroup) && !number.hasNoRoom;
    const MaskView view = look(number, section);
    const auto shown = [&](int from, int to) { return view.text.substr(from, std::max(to - from, 0)); };
    const int point = number.point();
    int end = number.size();
    while (end > std::max(caret, point) && (number.digits[end - 1] == u'0' || number.digits[end - 1] == u'.')) --end;

    PlainText plain = {shown(0, view.places[caret]), {}};
    if (!number.typedPoint.empty() && caret > point) plain.before[view.places[point]] = number.typedPoint[0];
    // Remove thousands separators that the user has not typed. They are points, too, and would change the meaning of
    // the typed point.
    if (signs_.thousands == u'.' && !number.hasThousands)
        for (int i = std::min(caret, point) - 1; i > 0; --i)
            plain.before.erase(view.places[i - 1] + 1, view.places[i] - view.places[i - 1] - 1);
    if (hasSignBehind) plain.before += u'-';
    if (end > caret) plain.behind = shown(view.places[caret], view.places[end - 1] + 1);
    if (number.isNegative && belowZero_) plain.behind += view.text.substr(view.places.back());
    return plain;
}

// Types a character. If the mask has thousands separators, the user may type them, too. A typed separator changes
// nothing while there are digits between the caret and the decimal point. After these digits, it is refused. But a
// point is accepted there if the mask has decimal places, because it can begin a fraction.
MaskAnswer NumberMask::type(std::u16string& typed, int& caret, char16_t character) const {
    TypedNumber number = unpacked(typed);
    MaskAnswer answer = MaskAnswer::done;
    if (number.digits.empty() && isWhiteSpace(character)) return answer;
    number.hasNoRoom = false;
    if (isDigit(character))
        answer = typeDigit(number, caret, character);
    else if (section_.hasThousands && isThousandsSign(character, signs_.thousands) && caret < number.point())
        return MaskAnswer::done;
    else if (character == signs_.decimal || character == u'.')
        answer = typePoint(number, caret, character) ? answer : MaskAnswer::refused;
    else
        answer = typeSign(number, caret, character) ? answer : MaskAnswer::refused;
    typed = packed(number);
    return answer;
}

bool NumberMask::typeSign(TypedNumber& number, int caret, char16_t sign) const {
    if (sign == u'+' && caret == 0 && !number.digits.empty()) {
        number.isNegative = false;
        return true;
    }
    if (sign != u'-' || (number.digits.empty() && number.isNegative)) return false;
    // 12.- is a price without cents, not a number below zero.
    if (!number.typedPoint.empty() && caret == number.point() + 1 && number.decimals() == 0) return true;
    number.forgetKeys();
    number.isNegative = !number.isNegative;
    number.isSignBehind = caret > 0 && caret == number.size();
    return true;
}

bool NumberMask::separatesThousands(const TypedNumber& number, int caret) const {
    const bool canBegin = number.hasThousands || (number.point() <= group && !number.digits.starts_with(u'0'));
    return number.typedPoint == u"." && signs_.thousands == u'.' && canBegin && caret == number.point() + group;
}

MaskAnswer NumberMask::typeDigit(TypedNumber& number, int& caret, char16_t digit) const {
    const int point = number.point();
    if (number.isSignBehind && caret == number.size()) return MaskAnswer::refused;
    if (number.endsGroup && caret == point) return MaskAnswer::refused;
    const bool hasRoom = number.point() + group <= maxWhole_;
    if (separatesThousands(number, caret) && !hasRoom && number.hasThousands) return MaskAnswer::refused;
    if (separatesThousands(number, caret) && hasRoom) {
        number.digits = number.digits.substr(0, point) + number.digits.substr(point + 1, 2) + digit;
        if (!number.behindPoint.empty()) number.digits += u'.' + number.behindPoint;
        number.forgetKeys();
        number.hasThousands = number.endsGroup = true;
        return MaskAnswer::done;
    }
    if (caret > point) {
        if (caret - point > section_.decimals) return MaskAnswer::refused;
        if (!number.hasPoint()) number.digits += u'.';
        if (caret >= number.size()) number.digits.resize(static_cast<std::size_t>(caret) + 1, u'0');
        number.digits[caret] = digit;
    } else {
        if (number.isZero() && !(number.isRest && caret == 0)) {
            number.digits.erase(0, 1);
            caret = 0;
        } else if (point >= maxWhole_) {
            number.hasNoRoom = true;
            return MaskAnswer::refused;
        }
        number.digits.insert(caret, 1, digit);
        number.isRest = false;
    }
    ++caret;
    number.endsGroup = false;
    const bool mayGoOn = number.typedPoint == u"." && signs_.thousands == u'.';
    return caret == number.size() && isFull(number) && !mayGoOn ? MaskAnswer::full : MaskAnswer::done;
}

bool NumberMask::typePoint(TypedNumber& number, int& caret, char16_t sign) const {
    const int point = number.point();
    if (section_.decimals == 0 || caret > point + 1 || (number.isSignBehind && caret == number.size())) return false;
    // The caret is already after the point. If the user has not typed that point, typing one now changes nothing.
    // Otherwise, a second point is refused.
    if (caret > point) return number.typedPoint.empty();
    number.isSignBehind = number.endsGroup = false;
    number.typedPoint = sign;
    if (number.hasPoint()) {
        number.behindPoint = number.digits.substr(static_cast<std::size_t>(point) + 1);
    } else {
        number.digits.insert(caret, 1, u'.');
        const int tooMany = number.decimals() - section_.decimals;
        if (tooMany > 0) number.digits.resize(number.digits.size() - static_cast<std::size_t>(tooMany));
    }
    if (number.digits[0] == u'.') number.digits.insert(0, 1, u'0');
    caret = number.point() + 1;
    return true;
}

// Deletes digits. A digit after the point becomes 0 if more digits follow. So the following digits keep their
// positions, and the user can type another digit over the 0. The minus sign stays, so that another number below zero
// can be typed.
int NumberMask::erase(std::u16string& typed, int from, int to) const {
    TypedNumber number = unpacked(typed);
    number.forgetKeys();
    const int point = number.point();
    for (int i = std::max(from, point + 1); i < std::min(to, number.size()); ++i) number.digits[i] = u'0';
    if (to >= number.size())
        number.digits.resize(std::min<std::size_t>(std::max(from, point + 1), number.digits.size()));
    if (from <= point && to > point && number.hasPoint() && number.decimals() == 0) number.digits.pop_back();
    if (from < point) number.digits.erase(from, std::min(to, point) - from);
    number.isRest = number.isZero() && point > 1;
    if (number.point() == 0) {
        if (number.digits.find_first_not_of(u"0.") == std::u16string::npos)
            number.digits.clear(), number.exact.clear();
        else
            number.digits.insert(0, 1, u'0');
    }
    typed = packed(number);
    return from;
}

bool NumberMask::dropSign(std::u16string& typed) const {
    TypedNumber number = unpacked(typed);
    if (!std::exchange(number.isNegative, false)) return false;
    typed = packed(number);
    return true;
}

bool NumberMask::spin(std::u16string& typed, int, int steps, const MaskOptions& options) const {
    const SpinRange range = spinRange(options);
    const auto least = parseNumber(range.least, NumberForm::neutral),
               most = parseNumber(range.most, NumberForm::neutral);
    const auto text = isNull(typed) ? std::nullopt : valueOf(typed);
    if (!isNull(typed) && !text) return false;  // only a sign, or more digits than a value can have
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
