/*
 * Matches text against the codes of a display format, from front to back, and makes a date, a time
 * or both from what it finds. For each call, readDateTime() creates a FormatReader, whose read()
 * takes characters off text_ and stores numbers in the fields. After that, value() and date() see
 * from the start values that are still in place which parts were missing, fill these in, and let
 * makeDate() and makeTime() refuse impossible results.
 */
#include "platform/values/date_reader.h"

#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/prepared_format.h"

#include <algorithm>

namespace {

bool isUnseen(char16_t c) { return isWhiteSpace(c) || isDirectionMark(c); }

// Whether the rest of a format is only fixed text, which people may leave out: "18.5" is read as "18.5."
bool isFixed(std::u16string_view codes) {
    for (std::size_t at = 0; at < codes.size(); at = nextDateCode(codes, at))
        if (codes[at] < u' ' && codes[at] != literalBegins) return false;
    return true;
}

class FormatReader {
public:
    FormatReader(std::u16string_view text, const CalendarNames& names, const VX_DATETIME* before)
        : text_(text), names_(names), before_(before) {}

    bool read(std::u16string_view codes);
    std::optional<VX_DATETIME> value() const;
    std::u16string_view rest() const { return text_; }

private:
    bool readCode(char16_t code, int fractionDigits);
    bool readNumber(int& part, int maxDigits);
    bool readYear();
    bool readHalfDay();
    template <class Names>
    bool readName(int& part, const Names& names);
    bool readFixed(char16_t c);
    std::optional<VX_DATETIME> date() const;
    void skipUnseen() {
        while (!text_.empty() && isUnseen(text_[0])) text_.remove_prefix(1);
    }

    std::u16string_view text_;
    const CalendarNames& names_;
    const VX_DATETIME* const before_;
    // A month counts from 0, so -1 means that none was read, while 0 does this for the day. For
    // the year, yearDigits_ tells it, because 00 is a year that can be typed.
    int year_ = 0, month_ = -1, day_ = 0;
    int hour_ = -1, minute_ = 0, second_ = 0, microsecond_ = 0;
    int half_ = -1;  // 0 for am, 1 for pm, -1 if there is neither
    std::size_t yearDigits_ = 0;
};

bool FormatReader::read(std::u16string_view codes) {
    for (std::size_t at = 0; at < codes.size(); at = nextDateCode(codes, at)) {
        skipUnseen();
        // Text may stop where the time of day begins. Then hour_ stays at -1, and value() returns
        // the date alone.
        if (text_.empty() && (codes[at] == timeOfDayFollows || isFixed(codes.substr(at)))) return true;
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
            return readNumber(day_, 2) && day_ > 0;
        case dayShortName:
        case dayName:
            return readName(weekday, names_.weekdays);
        case monthDigits:
        case monthTwoDigits:
            // Tests the number as typed, then makes it count from 0: 12 becomes 11, and 0 is
            // refused.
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
            // Scales to millionths by the digits typed, not those of the format: "25" needs four
            // steps and becomes 250000.
            for (std::size_t digits = before - text_.size(); digits < 6; ++digits) microsecond_ *= 10;
            return true;
        }
        case timeOfDayFollows:
            return true;
        default:
            return readHalfDay();
    }
}

// Stopping at maxDigits splits numbers without separators: two-digit codes read 0131 as 01 and
// then 31.
bool FormatReader::readNumber(int& part, int maxDigits) {
    int digits = 0;
    for (part = 0; digits < maxDigits && !text_.empty() && isDigit(text_[0]); ++digits) {
        part = part * 10 + (text_[0] - u'0');
        text_.remove_prefix(1);
    }
    return digits > 0;
}

bool FormatReader::readYear() {
    constexpr int usual = 4, longest = 5;
    // Counts the whole run of digits first, because five are one long year, accepted only under
    // the conditions below. In longer runs the year gets four: 20260518 gives 2026 and leaves 0518
    // for the next codes.
    const auto end = std::ranges::find_if_not(text_, isDigit);
    const bool isLong = end - text_.begin() == longest, isInFront = month_ < 0 && day_ == 0;
    const bool hasUsualYear = before_ && hasDate(*before_) && before_->year + 1900 <= 9999;
    if (isLong && (!isInFront || hasUsualYear)) return false;  // 5/18/20266 has a digit too many
    const std::size_t before = text_.size();
    if (!readNumber(year_, isLong ? longest : usual)) return false;
    yearDigits_ = before - text_.size();
    // One or two digits are completed in date(), and three are refused as neither form.
    return yearDigits_ != 3;
}

bool FormatReader::readHalfDay() {
    if (text_.empty()) return false;
    const char16_t letter = lowerCase(text_[0]);
    half_ = letter == u'p';
    if (letter != u'a' && letter != u'p') return false;
    text_.remove_prefix(text_.size() > 1 && lowerCase(text_[1]) == u'm' ? 2 : 1);
    return true;
}

// Takes the longest name that matches, because "tháng 12" begins with "tháng 1".
template <class Names>
bool FormatReader::readName(int& part, const Names& names) {
    std::size_t longest = 0;
    for (const auto& list : names) {
        for (std::size_t i = 0; i < std::size(list); ++i) {
            const std::u16string& name = list[i];
            // A name no longer than the best match so far is skipped, which also rules out empty
            // names.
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
    // read() skips unseen characters only once before a literal, so between its characters it is
    // done here.
    skipUnseen();
    if (text_.empty() || lowerCase(text_[0]) != lowerCase(c)) return false;
    text_.remove_prefix(1);
    return true;
}

std::optional<VX_DATETIME> FormatReader::date() const {
    const bool hasBefore = before_ && hasDate(*before_);
    const int month = month_ >= 0 ? month_ + 1 : hasBefore ? before_->month + 1 : 1;
    const int day = day_ > 0 ? day_ : hasBefore ? before_->day : 1;
    // Month and day must be settled before this, because wholeYear() compares them with the old
    // date to complete a short year.
    const int year = yearDigits_ == 0  ? (hasBefore ? *before_ : currentDateTime()).year + 1900
                     : yearDigits_ < 3 ? wholeYear(year_, month, day, before_)
                                       : year_;
    const auto date = makeDate(year, month, day);
    if (date || day_ > 0) return date;
    // The format shows no day, and this month is too short for the old day. So take the last day of this month.
    const auto first = makeDate(year, month, 1);
    // If 31 January 2024 is replaced by February 2023, 31 February fails. Then 1 February plus a
    // month is 1 March, and a day less is 28 February.
    return first ? addDays(*addMonths(*first, 1), -1) : std::nullopt;
}

std::optional<VX_DATETIME> FormatReader::value() const {
    const bool isTimeAlone = yearDigits_ == 0 && month_ < 0 && day_ == 0;
    if (hour_ < 0) return isTimeAlone ? std::nullopt : date();
    if (half_ >= 0 && (hour_ < 1 || hour_ > 12)) return {};
    // The remainder makes 12 count as 0 before the half day is added: 12 am gives 0, 12 pm 12, and
    // 3 pm 15.
    const auto time = makeTime(half_ < 0 ? hour_ : hour_ % 12 + 12 * half_, minute_, second_, microsecond_);
    if (!time || isTimeAlone) return time;
    const auto day = date();
    return day ? std::optional(joinDateTime(*day, *time)) : std::nullopt;
}

}  // namespace

std::optional<VX_DATETIME> readDateTime(std::u16string_view& text, std::u16string_view codes,
                                        const CalendarNames& names, const VX_DATETIME* before) {
    FormatReader reader(text, names, before);
    const auto value = reader.read(codes) ? reader.value() : std::nullopt;
    // After a failure the caller's text is unchanged, so another format can be tried. After a
    // success it holds what follows the value.
    if (value) text = reader.rest();
    return value;
}

bool isUsualYear(int year) {
    constexpr int first = 1900, last = 2099, noEnd = 9999;
    return (year >= first && year <= last) || year == noEnd;
}

bool isDirectionMark(char16_t c) {
    return c == 0x200E || c == 0x200F || c == 0x061C || (c >= 0x202A && c <= 0x202E) || (c >= 0x2066 && c <= 0x2069);
}
