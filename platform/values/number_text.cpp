#include "platform/values/number_text.h"

#include "platform/settings/regional.h"
#include "platform/text/unicode.h"

#include <locale.h>
#include <stdlib.h>

#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

// The characters that begin the decimal places and separate thousands. 0 means that there is no such character.
struct Separators {
    char16_t decimal = u'.';
    char16_t thousands = 0;

    bool groups(char16_t c) const { return thousands != 0 && isThousandsSign(c, thousands); }
};

std::size_t digitsAt(std::u16string_view text, std::size_t at) {
    std::size_t end = at;
    while (end < text.size() && isDigit(text[end])) ++end;
    return end - at;
}

// Whether points are where thousands are separated, as in 1.500: after one to three digits that do not begin with 0,
// each point is followed by three digits. A number with an exponent was written by a program, so its point begins a
// fraction: 1.234E+11.
bool hasPointsAtThousands(std::u16string_view number) {
    const std::size_t first = digitsAt(number, 0);
    if (first < 1 || first > 3 || number[0] == u'0') return false;
    std::size_t at = first;
    for (; at < number.size() && number[at] == u'.'; at += 4)
        if (digitsAt(number, at + 1) != 3) return false;
    const bool hasExponent = at < number.size() && (number[at] == u'e' || number[at] == u'E');
    return at > first && !hasExponent;
}

Separators separatorsOf(std::u16string_view number, NumberForm form) {
    if (form == NumberForm::neutral) return {};
    const RegionalSettings& region = regionalSettings();
    const Separators regional = {region.decimal, region.thousands};
    if (region.decimal == u'.') return regional;
    if (form == NumberForm::typed && region.thousands == u'.' && hasPointsAtThousands(number)) return regional;

    int points = 0;
    for (const char16_t c : number) {
        if (c == region.decimal) return regional;
        points += c == u'.';
        if (!isDigit(c) && c != u'.' && !regional.groups(c)) break;
    }
    if (points != 1) return regional;
    return {u'.', region.thousands == u'.' ? char16_t{0} : region.thousands};
}

// Reads a number at the beginning of a text, and converts it to neutral form.
class NumberReader {
public:
    NumberReader(std::u16string_view text, NumberForm form) : text_(text) {
        while (at_ < text_.size() && isWhiteSpace(text_[at_])) ++at_;
        if (next(u'-'))
            neutral_ += '-';
        else
            next(u'+');
        separators_ = separatorsOf(text_.substr(at_), form);
        if (readWhole() + readFraction() == 0)
            neutral_.clear();
        else
            readExponent();
    }

    const std::string& neutral() const { return neutral_; }  // empty if there is no number
    bool isAll() const {
        return !neutral_.empty() &&
               std::all_of(text_.begin() + static_cast<std::ptrdiff_t>(at_), text_.end(), isWhiteSpace);
    }

private:
    bool next(char16_t c) {
        if (at_ >= text_.size() || text_[at_] != c) return false;
        ++at_;
        return true;
    }
    int digitsFrom(std::size_t at) const {
        return static_cast<int>(std::min<std::size_t>(digitsAt(text_, at), 1 << 30));
    }
    int takeDigits() {
        const int digits = digitsFrom(at_);
        for (int i = 0; i < digits; ++i) neutral_ += static_cast<char>(text_[at_++]);
        return digits;
    }
    int readWhole() {
        int digits = takeDigits();
        const bool isZero = digits == 1 && neutral_.back() == '0';  // nobody separates thousands after a single 0
        if (digits == 0 || digits > 3 || isZero) return digits;
        while (at_ < text_.size() && separators_.groups(text_[at_]) && digitsFrom(at_ + 1) == 3) {
            ++at_;
            digits += takeDigits();
        }
        return digits;
    }
    int readFraction() {
        const std::size_t before = at_;
        if (!next(separators_.decimal)) return 0;
        neutral_ += '.';
        const int digits = takeDigits();
        if (digits > 0 || neutral_.size() > 2 || isDigit(neutral_[0])) return digits;
        at_ = before;  // a point alone is not a number
        return 0;
    }
    void readExponent() {
        std::size_t at = at_;
        if (at >= text_.size() || (text_[at] != u'e' && text_[at] != u'E')) return;
        ++at;
        const bool hasSign = at < text_.size() && (text_[at] == u'-' || text_[at] == u'+');
        if (digitsFrom(at + hasSign) == 0) return;
        neutral_ += 'e';
        if (hasSign && text_[at] == u'-') neutral_ += '-';
        at_ = at + hasSign;
        takeDigits();
    }

    std::u16string_view text_;
    std::size_t at_ = 0;
    Separators separators_;
    std::string neutral_;
};

// Converts a number from its neutral form. Returns std::nullopt if it is too large for a double, and 0 if it is too
// close to 0.
std::optional<double> toNumber(const std::string& neutral) {
    double value = 0;
    const char* end = neutral.data() + neutral.size();
    if (std::from_chars(neutral.data(), end, value).ec != std::errc::result_out_of_range) return value;
    // The number is too large, or too close to 0. std::from_chars() does not say which, but strtod() does.
    static const locale_t plain = ::newlocale(LC_ALL_MASK, "C", nullptr);
    value = ::strtod_l(neutral.c_str(), nullptr, plain);
    return std::isinf(value) ? std::nullopt : std::optional(value);
}

template <class Number>
Text shortestText(Number value) {
    // Write no exponent as long as people can read the number without one.
    const Number size = std::abs(value);
    const bool isReadable = size == 0 || (size >= Number(1e-5) && size < Number(1e16));
    char written[64];
    const auto end = std::to_chars(written, written + sizeof written, value,
                                   isReadable ? std::chars_format::fixed : std::chars_format::scientific)
                         .ptr;
    return Text(std::u16string(written, end));
}

}  // namespace

bool isThousandsSign(char16_t c, char16_t regional) {
    const auto plain = [](char16_t c) { return c == u'\u00A0' || c == u'\u202F' ? u' ' : c == u'\u2019' ? u'\'' : c; };
    return plain(c) == plain(regional);
}

bool leavesPoint(std::u16string_view before, std::u16string_view corrected) {
    if (regionalSettings().thousands != u'.') return false;
    // Returns the offset at which the number begins. A point before the first digit belongs to the number, unless the
    // point ends the name of a currency.
    const auto startOf = [](std::u16string_view text) {
        const auto digit = static_cast<std::size_t>(std::ranges::find_if(text, isDigit) - text.begin());
        const bool isBehindPoint = digit > 0 && text[digit - 1] == u'.' && (digit == 1 || !isLetter(text[digit - 2]));
        return digit - isBehindPoint;
    };
    const auto isFraction = [&](std::u16string_view text) {
        return separatorsOf(text.substr(startOf(text)), NumberForm::typed).decimal == u'.';
    };
    const std::size_t point = corrected.find(u'.', startOf(corrected));
    if (point == corrected.npos || !isFraction(corrected) || isFraction(before)) return false;
    const std::size_t behind = corrected.size() - point;
    return before.substr(0, point + 1) == corrected.substr(0, point + 1) ||
           (before.size() >= behind && before.substr(before.size() - behind) == corrected.substr(point));
}

bool isNumber(std::u16string_view text, NumberForm form) { return parseNumber(text, form).has_value(); }

std::optional<double> parseNumber(std::u16string_view text, NumberForm form) {
    const NumberReader reader(text, form);
    return reader.isAll() ? toNumber(reader.neutral()) : std::nullopt;
}

double leadingNumber(std::u16string_view text, NumberForm form) {
    const NumberReader reader(text, form);
    return reader.neutral().empty() ? 0 : toNumber(reader.neutral()).value_or(0);
}

std::optional<std::int32_t> parseLong(std::u16string_view text, NumberForm form) {
    const auto value = parseNumber(text, form);
    if (!value || *value < INT32_MIN || *value > INT32_MAX) return std::nullopt;
    return static_cast<std::int32_t>(*value);
}

std::optional<std::uint32_t> parseULong(std::u16string_view text, NumberForm form) {
    const auto value = parseNumber(text, form);
    if (!value || *value < 0 || *value > UINT32_MAX) return std::nullopt;
    return static_cast<std::uint32_t>(*value);
}

std::u16string neutralNumber(std::u16string_view regional) {
    const std::string neutral = asciiNumber(regional, NumberForm::regional);
    return neutral.empty() ? std::u16string(regional) : std::u16string(neutral.begin(), neutral.end());
}

std::string asciiNumber(std::u16string_view text, NumberForm form) {
    const NumberReader reader(text, form);
    return reader.isAll() ? reader.neutral() : std::string();
}

std::u16string regionalNumber(std::u16string_view neutral) {
    std::u16string regional(neutral);
    if (isNumber(neutral, NumberForm::neutral))
        std::replace(regional.begin(), regional.end(), u'.', regionalSettings().decimal);
    return regional;
}

Text plainText(double value) { return shortestText(value); }
Text plainText(float value) { return shortestText(value); }

std::u16string decimalText(std::int64_t number) {
    std::u16string text;
    appendNumber(text, number);
    return text;
}

double asWritten(float number) {
    if (number == std::trunc(number) || !std::isfinite(number)) return number;
    char digits[32];
    const char* const end = std::to_chars(digits, digits + sizeof digits, number).ptr;
    double meant = number;
    std::from_chars(digits, end, meant);
    return meant;
}

std::int32_t leadingLong(std::u16string_view neutral) {
    return nearestInt32(leadingNumber(neutral, NumberForm::neutral));
}

std::int32_t lowInt32(double value) {
    constexpr double limit = 9.2e18;  // slightly less than a 64-bit integer can hold
    if (!(std::abs(value) < limit)) return 0;
    return static_cast<std::int32_t>(static_cast<std::uint32_t>(static_cast<std::int64_t>(value)));
}

std::int32_t nearestInt32(double value) {
    return std::isnan(value) ? 0 : static_cast<std::int32_t>(std::clamp<double>(value, INT32_MIN, INT32_MAX));
}
