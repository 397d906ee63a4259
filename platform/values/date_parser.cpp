// Dates and times from texts. A text is cut into numbers, words and marks; what they mean follows from their order.
#include "platform/settings/regional.h"
#include "platform/text/unicode.h"
#include "platform/values/date_reader.h"
#include "platform/values/date_time.h"
#include "platform/values/prepared_format.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

namespace {

constexpr std::size_t longestText = 100;

constexpr std::u16string_view englishMonths[] = {u"january",   u"february", u"march",    u"april",
                                                 u"may",       u"june",     u"july",     u"august",
                                                 u"september", u"october",  u"november", u"december"};
constexpr std::u16string_view englishWeekdays[] = {u"sunday",   u"monday", u"tuesday", u"wednesday",
                                                   u"thursday", u"friday", u"saturday"};

bool beginsWith(std::u16string_view name, std::u16string_view word) {
    return sameName(name.substr(0, word.size()), word);
}

// A name may be cut, but not below three letters; short names like "5月" must be whole.
template <class NameOf>
int findName(std::u16string_view word, int count, NameOf nameOf) {
    for (int i = 0; i < count; ++i) {
        const std::u16string_view name = nameOf(i);
        if (beginsWith(name, word) && (word.size() >= 3 || word.size() == name.size())) return i;
    }
    return -1;
}

int findMonth(std::u16string_view word) {
    for (int month = 0; month < 12; ++month)
        if (sameName(word, monthName(month, NameLength::abbreviated))) return month;
    const int english = findName(word, 12, [](int i) { return englishMonths[i]; });
    return english >= 0 ? english : findName(word, 12, [](int i) { return monthName(i); });
}

bool isWeekday(std::u16string_view word) {
    return findName(word, 7, [](int i) { return englishWeekdays[i]; }) >= 0 ||
           findName(word, 7, [](int i) { return weekdayName(i); }) >= 0 ||
           findName(word, 7, [](int i) { return weekdayName(i, NameLength::abbreviated); }) >= 0;
}

struct Piece {
    enum Kind { end, number, word, mark } kind = end;
    std::u16string_view text;

    int value() const {
        int value = 0;
        for (const char16_t digit : text.substr(0, 9)) value = value * 10 + (digit - u'0');
        return value;
    }
};

// The part of a date between its marks.
struct DatePart {
    int value = 0;
    int digits = 0;  // none for a month that was named
};

// Where year, month and day stand among the three parts.
struct PartOrder {
    int year, month, day;
};
constexpr PartOrder placesOf(DateOrder order) {
    return order == DateOrder::monthDayYear   ? PartOrder{2, 0, 1}
           : order == DateOrder::dayMonthYear ? PartOrder{2, 1, 0}
                                              : PartOrder{0, 1, 2};
}

class DateReader {
public:
    DateReader(std::u16string_view text, bool guesses, const DateHints& hints)
        : order_(hints.order.value_or(region_.dateOrder)), before_(hints.before), rest_(text), guesses_(guesses) {
        take();
    }

    bool atEnd() const { return piece_.kind == Piece::end; }
    std::optional<VX_DATETIME> readDate();
    std::optional<VX_DATETIME> readTime();
    void skipJoint();  // between date and time
    int timeParts() const { return timeParts_; }

private:
    void take();
    bool takeMark(std::u16string_view marks);
    bool takeTimeMark();
    bool takePart(DatePart& part);
    DateOrder orderOf(const std::array<DatePart, 3>& parts) const;
    std::optional<VX_DATETIME> dateFrom(const std::array<DatePart, 3>& parts, DateOrder order) const;
    std::optional<VX_DATETIME> guessDate(const std::array<DatePart, 3>& parts, int count) const;
    std::optional<VX_DATETIME> readClockDigits(const Piece& digits);
    int readFraction();

    const RegionalSettings& region_ = regionalSettings();
    const DateOrder order_;
    const VX_DATETIME* const before_;
    std::u16string_view rest_;
    Piece piece_;
    bool guesses_;
    int timeParts_ = 0;
};

void DateReader::take() {
    while (!rest_.empty() && (isWhiteSpace(rest_[0]) || isDirectionMark(rest_[0]))) rest_.remove_prefix(1);
    if (rest_.empty()) {
        piece_ = {};
        return;
    }
    std::size_t length = 1;
    Piece::Kind kind = Piece::mark;
    if (isDigit(rest_[0])) {
        kind = Piece::number;
        while (length < rest_.size() && isDigit(rest_[length])) ++length;
    } else if (isLetter(rest_[0])) {
        kind = Piece::word;
        while (length < rest_.size() && isLetter(rest_[length])) ++length;
    }
    piece_ = {kind, rest_.substr(0, length)};
    rest_.remove_prefix(length);
}

bool DateReader::takeMark(std::u16string_view marks) {
    if (piece_.kind != Piece::mark || marks.find(piece_.text[0]) == marks.npos) return false;
    take();
    return true;
}

bool DateReader::takeTimeMark() { return takeMark(u":") || takeMark(region_.timeSeparator); }

bool DateReader::takePart(DatePart& part) {
    if (piece_.kind == Piece::number) {
        part = {piece_.value(), static_cast<int>(piece_.text.size())};
    } else {
        const int month = piece_.kind == Piece::word ? findMonth(piece_.text) : -1;
        if (month < 0) return false;
        part = {month + 1, 0};
    }
    take();
    return true;
}

std::optional<VX_DATETIME> DateReader::dateFrom(const std::array<DatePart, 3>& parts, DateOrder order) const {
    const PartOrder places = placesOf(order);
    const DatePart year = parts[places.year], month = parts[places.month], day = parts[places.day];
    const bool fits = year.digits > 0 && year.digits != 3 && month.digits <= 2 && day.digits > 0 && day.digits <= 2;
    const bool hasDigitTooMany = order != DateOrder::yearMonthDay && year.digits > 4;  // 5/18/20266
    if (!fits || hasDigitTooMany) return std::nullopt;
    const int whole = year.digits < 3 ? wholeYear(year.value, month.value, day.value, before_) : year.value;
    return makeDate(whole, month.value, day.value);
}

// An order that no date has gives way to another one. Once the numbers can be a day and a month, it is decided: 31.4.25
// is no day, and not one of the year 2031. So two digits in front are only a year where that is the usual order.
DateOrder DateReader::orderOf(const std::array<DatePart, 3>& parts) const {
    const auto isPossible = [&](DateOrder order) {
        const PartOrder places = placesOf(order);
        const DatePart month = parts[places.month], day = parts[places.day];
        return month.digits <= 2 && day.digits <= 2 && month.value <= 12 && day.value <= 31;
    };
    const bool isMonthUsuallyFirst = region_.dateOrder == DateOrder::monthDayYear;
    const DateOrder usual = isMonthUsuallyFirst ? DateOrder::monthDayYear : DateOrder::dayMonthYear,
                    other = isMonthUsuallyFirst ? DateOrder::dayMonthYear : DateOrder::monthDayYear;
    if (guesses_)
        for (const DateOrder order : {order_, usual, other})
            if (isPossible(order)) return order;
    return order_;
}

std::optional<VX_DATETIME> DateReader::readDate() {
    if (piece_.kind == Piece::word && isWeekday(piece_.text) && findMonth(piece_.text) < 0) {
        take();
        takeMark(u".");
        takeMark(u",");
    }
    std::array<DatePart, 3> parts;
    int count = 0;
    while (count < 3 && takePart(parts[count])) {
        if (++count == 3 || parts[0].digits >= 6) break;
        takeMark(u".") ? takeMark(u",") : takeMark(u"/-,");
    }
    if (count == 3) takeMark(u".");
    if (count < 3) return guesses_ ? guessDate(parts, count) : std::nullopt;

    if (parts[0].digits > 2) return dateFrom(parts, DateOrder::yearMonthDay);
    if (parts[0].digits == 0) return dateFrom(parts, DateOrder::monthDayYear);
    if (parts[1].digits == 0) return dateFrom(parts, DateOrder::dayMonthYear);
    return dateFrom(parts, orderOf(parts));
}

// A day and a month, or nothing but digits.
std::optional<VX_DATETIME> DateReader::guessDate(const std::array<DatePart, 3>& parts, int count) const {
    if (count == 2) {
        const bool monthIsFirst = parts[0].digits == 0 || (parts[1].digits != 0 && order_ != DateOrder::dayMonthYear);
        const DatePart month = parts[monthIsFirst ? 0 : 1], day = parts[monthIsFirst ? 1 : 0];
        if (month.digits > 2 || day.digits > 2 || day.digits == 0) return std::nullopt;
        return makeDate(currentDateTime().year + 1900, month.value, day.value);
    }
    const int digits = parts[0].digits;
    if (count != 1 || (digits != 6 && digits != 8)) return std::nullopt;
    const auto cut = [&](DateOrder order) {
        std::array<DatePart, 3> cut;
        int rest = parts[0].value;
        for (int i = 2; i >= 0; --i) {
            cut[i].digits = i == placesOf(order).year ? digits - 4 : 2;
            const int unit = cut[i].digits == 4 ? 10000 : 100;
            cut[i].value = rest % unit;
            rest /= unit;
        }
        return dateFrom(cut, order);
    };
    // 20070131 reads as a day 20 of the year 131 too.
    const auto isLikely = [](const std::optional<VX_DATETIME>& date) {
        return date && date->year >= 0 && date->year < 200;
    };
    const auto regional = cut(order_);
    if (digits == 6 || isLikely(regional)) return regional;
    const auto byYear = cut(DateOrder::yearMonthDay);
    return isLikely(byYear) ? byYear : std::nullopt;
}

void DateReader::skipJoint() {
    if (isWord(piece_.text, "t"))
        take();
    else
        takeMark(u",");
}

// Digits behind the second: half a second is 5, 50 or 500000.
int DateReader::readFraction() {
    int microseconds = 0;
    timeParts_ = 4;
    for (std::size_t i = 0; i < 6; ++i)
        microseconds = microseconds * 10 + (i < piece_.text.size() ? piece_.text[i] - u'0' : 0);
    take();
    return microseconds;
}

// 9, 930, 0930 and 093015
std::optional<VX_DATETIME> DateReader::readClockDigits(const Piece& digits) {
    const int value = digits.value();
    timeParts_ = static_cast<int>(digits.text.size() + 1) / 2;
    switch (digits.text.size()) {
        case 1:
        case 2:
            return makeTime(value, 0, 0);
        case 3:
        case 4:
            return makeTime(value / 100, value % 100, 0);
        case 5:
        case 6:
            return makeTime(value / 10000, value / 100 % 100, value % 100);
        default:
            return std::nullopt;
    }
}

std::optional<VX_DATETIME> DateReader::readTime() {
    if (piece_.kind != Piece::number) return std::nullopt;
    const Piece first = piece_;
    int parts[3] = {first.value(), 0, 0}, count = 1, fraction = 0;
    take();
    while (count < 3 && takeTimeMark()) {
        if (piece_.kind != Piece::number || piece_.text.size() > 2 || first.text.size() > 2) return std::nullopt;
        parts[count++] = piece_.value();
        take();
    }
    if (count == 3 && (takeTimeMark() || takeMark(u".,") || takeMark({&region_.decimal, 1}))) {
        if (piece_.kind != Piece::number) return std::nullopt;
        fraction = readFraction();
    }
    timeParts_ = std::max(timeParts_, count);
    const bool isMorning = beginsWith(u"am", piece_.text), isEvening = beginsWith(u"pm", piece_.text);
    if (piece_.kind == Piece::word && (isMorning || isEvening)) {
        if (parts[0] < 1 || parts[0] > 12 || first.text.size() > 2) return std::nullopt;
        parts[0] = parts[0] % 12 + (isEvening ? 12 : 0);
        take();
    } else if (count == 1) {
        return guesses_ ? readClockDigits(first) : std::nullopt;
    }
    return makeTime(parts[0], parts[1], parts[2], fraction);
}

// What follows a date, if anything may.
std::optional<VX_DATETIME> withTimeBehind(const VX_DATETIME& date, DateReader& reader, DateTimeMode mode) {
    if (reader.atEnd()) return mode == DateTimeMode::datetime ? joinDateTime(date, *makeTime(0, 0, 0)) : date;
    if (mode == DateTimeMode::date) return std::nullopt;
    reader.skipJoint();
    const auto time = reader.readTime();
    return time && reader.atEnd() ? std::optional(joinDateTime(date, *time)) : std::nullopt;
}

// How this region writes dates, which may hold more than numbers and names of months: "5.03.25 г."
const std::vector<PreparedFormat>& regionalFormats() {
    thread_local const RegionalSettings* region = nullptr;
    thread_local std::vector<PreparedFormat> formats;
    if (const RegionalSettings* now = &regionalSettings(); std::exchange(region, now) != now) {
        formats.clear();
        for (const std::u16string& format : {now->shortDate, now->longDate})
            if (auto prepared = parseFormat(format, FormatKind::date)) formats.push_back(*std::move(prepared));
    }
    return formats;
}

std::optional<VX_DATETIME> readAsWrittenHere(std::u16string_view text, DateTimeMode mode, const VX_DATETIME* before) {
    for (const PreparedFormat& format : regionalFormats()) {
        std::u16string_view rest = text;
        const auto date = readDateTime(rest, format.value.codes, *format.names, before);
        DateReader reader(rest, false, {});
        if (const auto value = date ? withTimeBehind(*date, reader, mode) : std::nullopt) return value;
    }
    return std::nullopt;
}

std::optional<VX_DATETIME> readWhole(std::u16string_view text, DateTimeMode mode, bool guesses,
                                     const DateHints& hints) {
    DateReader reader(text, guesses, hints);
    if (mode == DateTimeMode::time) {
        const auto time = reader.readTime();
        return reader.atEnd() ? time : std::nullopt;
    }
    const auto date = reader.readDate();
    if (const auto value = date ? withTimeBehind(*date, reader, mode) : std::nullopt) return value;
    const DateOrder usual = regionalSettings().dateOrder;
    return hints.order.value_or(usual) == usual ? readAsWrittenHere(text, mode, hints.before) : std::nullopt;
}

}  // namespace

std::optional<VX_DATETIME> parseDateTime(std::u16string_view text, DateTimeMode mode, const DateHints& hints) {
    return text.size() > longestText ? std::nullopt : readWhole(text, mode, false, hints);
}

std::optional<VX_DATETIME> parseDateTimeLeniently(std::u16string_view text, DateTimeMode mode, const DateHints& hints) {
    if (text.size() > longestText) return std::nullopt;
    if (const auto value = readWhole(text, mode, true, hints)) return value;
    if (mode == DateTimeMode::datetime) return std::nullopt;

    // Other programs write both parts where one is meant. A time of day is nothing to drop from a date, midnight is.
    const auto both = readWhole(text, DateTimeMode::datetime, false, hints);
    if (!both) return std::nullopt;
    if (mode == DateTimeMode::time) {
        const bool isDateAlone = readWhole(text, DateTimeMode::date, false, hints).has_value();  // 10 15 20
        return isDateAlone ? std::nullopt : std::optional(timeOf(*both));
    }
    return compareTimes(*both, *makeTime(0, 0, 0)) == 0 ? std::optional(dateOf(*both)) : std::nullopt;
}

int timePartsIn(std::u16string_view text, DateTimeMode mode, const DateHints& hints) {
    DateReader reader(text.substr(0, longestText), true, hints);
    if (mode == DateTimeMode::date) return 0;
    if (mode == DateTimeMode::datetime) {
        reader.readDate();
        reader.skipJoint();
    }
    reader.readTime();
    return reader.timeParts();
}
