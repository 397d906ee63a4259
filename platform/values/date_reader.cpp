#include "platform/values/date_reader.h"

#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/prepared_format.h"

#include <algorithm>

namespace {

bool isUnseen(char16_t c) { return isWhiteSpace(c) || isDirectionMark(c); }

class FormatReader {
public:
    FormatReader(std::u16string_view text, const CalendarNames& names) : text_(text), names_(names) {}

    bool read(std::u16string_view codes);
    std::optional<VX_DATETIME> value() const;
    std::u16string_view rest() const { return text_; }

private:
    bool readCode(char16_t code, int fractionDigits);
    bool readNumber(int& part, int mostDigits);
    bool readYear();
    bool readHalfDay();
    template <class Names>
    bool readName(int& part, const Names& names);
    bool readFixed(char16_t c);
    void skipUnseen() {
        while (!text_.empty() && isUnseen(text_[0])) text_.remove_prefix(1);
    }

    std::u16string_view text_;
    const CalendarNames& names_;
    int year_ = 0, month_ = -1, day_ = 0;
    int hour_ = -1, minute_ = 0, second_ = 0, microsecond_ = 0;
    int half_ = -1;  // of the day: 1 in the afternoon
};

bool FormatReader::read(std::u16string_view codes) {
    for (std::size_t at = 0; at < codes.size(); at = nextDateCode(codes, at)) {
        skipUnseen();
        if (codes[at] == timeOfDayFollows && text_.empty()) return true;
        if (codes[at] == literalBegins) {
            for (std::size_t i = at + 1; codes[i] != literalEnds; ++i)
                if (!readFixed(codes[i])) return false;
        } else if (codes[at] >= u' ' ? !readFixed(codes[at])
                                     : !readCode(codes[at], codes[at] == fraction ? codes[at + 1] : 0)) {
            return false;
        }
    }
    skipUnseen();
    return true;
}

bool FormatReader::readCode(char16_t code, int fractionDigits) {
    int weekday = 0;
    switch (code) {
        case dayDigits:
        case dayTwoDigits:
            return readNumber(day_, 2);
        case dayShortName:
        case dayName:
            return readName(weekday, names_.weekdays);
        case monthDigits:
        case monthTwoDigits:
            return readNumber(month_, 2) && month_-- > 0;
        case monthShortName:
        case monthWholeName:
            return readName(month_, names_.months);
        case yearTwoDigits:
        case yearFourDigits:
            return readYear();
        case hourDigits:
        case hourTwoDigits:
        case hour12Digits:
        case hour12TwoDigits:
            return readNumber(hour_, 2);
        case minuteDigits:
        case minuteTwoDigits:
            return readNumber(minute_, 2);
        case secondDigits:
        case secondTwoDigits:
            return readNumber(second_, 2);
        case fraction: {
            const std::size_t before = text_.size();
            if (!readNumber(microsecond_, fractionDigits)) return false;
            for (std::size_t digits = before - text_.size(); digits < 6; ++digits) microsecond_ *= 10;
            return true;
        }
        case timeOfDayFollows:
            return true;
        default:
            return readHalfDay();
    }
}

bool FormatReader::readNumber(int& part, int mostDigits) {
    int digits = 0;
    for (part = 0; digits < mostDigits && !text_.empty() && isDigit(text_[0]); ++digits) {
        part = part * 10 + (text_[0] - u'0');
        text_.remove_prefix(1);
    }
    return digits > 0;
}

bool FormatReader::readYear() {
    const std::size_t before = text_.size();
    constexpr int longestYear = 5;
    if (!readNumber(year_, longestYear)) return false;
    const std::size_t digits = before - text_.size();
    if (digits < 3) year_ = wholeYear(year_);
    return digits != 3;
}

bool FormatReader::readHalfDay() {
    if (text_.empty()) return false;
    const char16_t letter = lowerCase(text_[0]);
    half_ = letter == u'p';
    if (letter != u'a' && letter != u'p') return false;
    text_.remove_prefix(text_.size() > 1 && lowerCase(text_[1]) == u'm' ? 2 : 1);
    return true;
}

// The longest that fits: "tháng 1" is how "tháng 12" begins.
template <class Names>
bool FormatReader::readName(int& part, const Names& names) {
    std::size_t longest = 0;
    for (const auto& list : names) {
        for (std::size_t i = 0; i < std::size(list); ++i) {
            const std::u16string& name = list[i];
            if (name.size() <= longest || !sameName(text_.substr(0, name.size()), name)) continue;
            longest = name.size();
            part = static_cast<int>(i);
        }
    }
    text_.remove_prefix(longest);
    return longest > 0;
}

bool FormatReader::readFixed(char16_t c) {
    if (isUnseen(c)) return true;
    skipUnseen();
    if (text_.empty() || lowerCase(text_[0]) != lowerCase(c)) return false;
    text_.remove_prefix(1);
    return true;
}

std::optional<VX_DATETIME> FormatReader::value() const {
    const auto date = makeDate(year_, month_ + 1, day_);
    if (hour_ < 0) return date;
    if (half_ >= 0 && (hour_ < 1 || hour_ > 12)) return {};
    const auto time = makeTime(half_ < 0 ? hour_ : hour_ % 12 + 12 * half_, minute_, second_, microsecond_);
    const bool isTimeAlone = year_ == 0 && month_ < 0 && day_ == 0;
    if (!time || isTimeAlone) return time;
    return date ? std::optional(joinDateTime(*date, *time)) : std::nullopt;
}

}  // namespace

std::optional<VX_DATETIME> readDateTime(std::u16string_view& text, std::u16string_view codes,
                                        const CalendarNames& names) {
    FormatReader reader(text, names);
    const auto value = reader.read(codes) ? reader.value() : std::nullopt;
    if (value) text = reader.rest();
    return value;
}

bool isDirectionMark(char16_t c) {
    return c == 0x200E || c == 0x200F || c == 0x061C || (c >= 0x202A && c <= 0x202E) || (c >= 0x2066 && c <= 0x2069);
}
