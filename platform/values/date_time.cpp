#include "platform/values/date_time.h"

#include "platform/settings/regional.h"

#include <time.h>
#include <unicode/dtfmtsym.h>

#include <algorithm>
#include <deque>
#include <mutex>
#include <string>

namespace {

constexpr VX_DATETIME absent = {.year = ORVEX_NO_DATE, .hour = ORVEX_NO_TIME};
constexpr int firstYear = 1, lastYear = 32000;

bool isLeapYear(int year) { return year % 4 == 0 && (year % 100 != 0 || year % 400 == 0); }

int daysInMonth(int year, int month) {
    static constexpr unsigned char days[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    return month == 2 && isLeapYear(year) ? 29 : days[month - 1];
}

// Days since 1 March of the year 0, so that the leap day is the last of its year. Good for any bytes.
std::int64_t dayNumber(const VX_DATETIME& date) {
    const std::int64_t year = date.year + 1900 - (date.month < 2);
    const int month = (date.month + 10) % 12;  // 0 is March
    const std::int64_t centuries = year / 100;
    return year * 365 + year / 4 - centuries + centuries / 4 + (month * 153 + 2) / 5 + date.day - 1;
}

VX_DATETIME dateOfDayNumber(std::int64_t day) {
    const std::int64_t era = day / 146097;  // 400 years
    const int dayOfEra = static_cast<int>(day % 146097);
    const int yearOfEra = (dayOfEra - dayOfEra / 1460 + dayOfEra / 36524 - dayOfEra / 146096) / 365;
    const int dayOfYear = dayOfEra - (yearOfEra * 365 + yearOfEra / 4 - yearOfEra / 100);
    const int month = (dayOfYear * 5 + 2) / 153;
    VX_DATETIME date = absent;
    date.year = static_cast<std::int16_t>(era * 400 + yearOfEra + (month >= 10) - 1900);
    date.month = static_cast<std::uint8_t>((month + 2) % 12);
    date.day = static_cast<std::uint8_t>(dayOfYear - (month * 153 + 2) / 5 + 1);
    return date;
}

int compare(int a, int b) { return (a > b) - (a < b); }

int secondOfDay(const VX_DATETIME& time) { return time.hour * 3600 + time.minute * 60 + time.second; }

struct CalendarNames {
    std::string locale;
    std::u16string months[2][12], weekdays[2][7];  // by NameLength

    explicit CalendarNames(const std::string& name) : locale(name) {
        UErrorCode error = U_ZERO_ERROR;
        const icu::DateFormatSymbols symbols(icu::Locale(name.c_str()), error);
        if (U_FAILURE(error)) return;
        for (int length = 0; length < 2; ++length) {
            const auto width = length == 0 ? icu::DateFormatSymbols::WIDE : icu::DateFormatSymbols::ABBREVIATED;
            std::int32_t count = 0;
            const icu::UnicodeString* found = symbols.getMonths(count, icu::DateFormatSymbols::FORMAT, width);
            for (int i = 0; i < 12 && i < count; ++i) months[length][i] = {found[i].getBuffer(), size(found[i])};
            found = symbols.getWeekdays(count, icu::DateFormatSymbols::FORMAT, width);  // the first one is empty
            for (int i = 0; i < 7 && i + 1 < count; ++i)
                weekdays[length][i] = {found[i + 1].getBuffer(), size(found[i + 1])};
        }
    }
    static std::size_t size(const icu::UnicodeString& text) { return static_cast<std::size_t>(text.length()); }
};

const CalendarNames& namesIn(const std::string& locale) {
    static std::mutex lock;
    static std::deque<CalendarNames> known;
    const std::lock_guard guard(lock);
    for (const CalendarNames& names : known)
        if (names.locale == locale) return names;
    return known.emplace_back(locale);
}

const CalendarNames& regionalNames() {
    thread_local const RegionalSettings* region = nullptr;
    thread_local const CalendarNames* names = nullptr;
    if (const RegionalSettings& now = regionalSettings(); region != &now) {
        region = &now;
        names = &namesIn(now.locale);
    }
    return *names;
}

struct Clock {
    std::mutex lock;
    std::optional<VX_DATETIME> standsAt;
};

Clock& theClock() {
    static Clock clock;
    return clock;
}

void append(std::u16string& text, unsigned number, int digits) {
    char16_t written[10];
    int at = 10;
    do {
        written[--at] = static_cast<char16_t>(u'0' + number % 10);
        number /= 10;
    } while (number != 0 || at > 10 - digits);
    text.append(written + at, written + 10);
}

}  // namespace

std::optional<VX_DATETIME> makeDate(int year, int month, int day) {
    if (year < firstYear || year > lastYear || month < 1 || month > 12 || day < 1 || day > daysInMonth(year, month))
        return std::nullopt;
    VX_DATETIME date = absent;
    date.year = static_cast<std::int16_t>(year - 1900);
    date.month = static_cast<std::uint8_t>(month - 1);
    date.day = static_cast<std::uint8_t>(day);
    return date;
}

std::optional<VX_DATETIME> makeTime(int hour, int minute, int second, int microsecond) {
    if (hour < 0 || hour > 23 || minute < 0 || minute > 59 || second < 0 || second > 59 || microsecond < 0 ||
        microsecond > 999999)
        return std::nullopt;
    VX_DATETIME time = absent;
    time.hour = static_cast<std::uint8_t>(hour);
    time.minute = static_cast<std::uint8_t>(minute);
    time.second = static_cast<std::uint8_t>(second);
    time.microsecond = static_cast<std::uint32_t>(microsecond);
    return time;
}

VX_DATETIME joinDateTime(const VX_DATETIME& date, const VX_DATETIME& time) {
    VX_DATETIME joined = time;
    joined.year = date.year;
    joined.month = date.month;
    joined.day = date.day;
    return joined;
}

VX_DATETIME dateOf(const VX_DATETIME& value) { return joinDateTime(value, absent); }
VX_DATETIME timeOf(const VX_DATETIME& value) { return joinDateTime(absent, value); }

bool isValid(const VX_DATETIME& value) {
    return (!hasDate(value) || makeDate(value.year + 1900, value.month + 1, value.day)) &&
           (!hasTime(value) || (value.microsecond < 1000000 && makeTime(value.hour, value.minute, value.second)));
}

int compareDates(const VX_DATETIME& a, const VX_DATETIME& b) {
    if (!hasDate(a) || !hasDate(b)) return hasDate(a) - hasDate(b);
    return compare((a.year * 256 + a.month) * 256 + a.day, (b.year * 256 + b.month) * 256 + b.day);
}

int compareTimes(const VX_DATETIME& a, const VX_DATETIME& b) {
    if (!hasTime(a) || !hasTime(b)) return hasTime(a) - hasTime(b);
    const int order = compare((a.hour * 256 + a.minute) * 256 + a.second, (b.hour * 256 + b.minute) * 256 + b.second);
    return order != 0 ? order : (a.microsecond > b.microsecond) - (a.microsecond < b.microsecond);
}

int compareDateTimes(const VX_DATETIME& a, const VX_DATETIME& b) {
    const int order = compareDates(a, b);
    return order != 0 ? order : compareTimes(a, b);
}

std::optional<VX_DATETIME> addDays(const VX_DATETIME& value, std::int64_t days) {
    static const std::int64_t first = dayNumber(*makeDate(firstYear, 1, 1)),
                              last = dayNumber(*makeDate(lastYear, 12, 31));
    const std::int64_t from = dayNumber(value);
    if (days < first - from || days > last - from) return std::nullopt;
    return joinDateTime(dateOfDayNumber(from + days), value);
}

int daysBetween(const VX_DATETIME& from, const VX_DATETIME& to) {
    return static_cast<int>(dayNumber(to) - dayNumber(from));
}

int secondsBetween(const VX_DATETIME& from, const VX_DATETIME& to) { return secondOfDay(to) - secondOfDay(from); }

int weekday(const VX_DATETIME& date) {
    const int day = static_cast<int>((dayNumber(date) + 3) % 7);  // day 0 was a Wednesday
    return day < 0 ? day + 7 : day;
}

std::u16string_view weekdayName(int weekday, NameLength length) {
    if (weekday < 0 || weekday > 6) return {};
    return regionalNames().weekdays[static_cast<int>(length)][weekday];
}

std::u16string_view monthName(int month, NameLength length) {
    if (month < 0 || month > 11) return {};
    return regionalNames().months[static_cast<int>(length)][month];
}

VX_DATETIME currentDateTime() {
    {
        const std::lock_guard guard(theClock().lock);
        if (theClock().standsAt) return *theClock().standsAt;
    }
    timespec now;
    ::clock_gettime(CLOCK_REALTIME, &now);
    tm local;
    ::localtime_r(&now.tv_sec, &local);
    return {.microsecond = static_cast<std::uint32_t>(now.tv_nsec / 1000),
            .year = static_cast<std::int16_t>(local.tm_year),
            .month = static_cast<std::uint8_t>(local.tm_mon),
            .day = static_cast<std::uint8_t>(local.tm_mday),
            .hour = static_cast<std::uint8_t>(local.tm_hour),
            .minute = static_cast<std::uint8_t>(local.tm_min),
            .second = static_cast<std::uint8_t>(std::min(local.tm_sec, 59))};  // no leap seconds here
}

void setClock(const VX_DATETIME* standingAt) {
    const std::lock_guard guard(theClock().lock);
    theClock().standsAt = standingAt ? std::optional(*standingAt) : std::nullopt;
}

Text plainText(const VX_DATETIME& value, DateTimeMode mode) {
    std::u16string text;
    if (mode != DateTimeMode::time && hasDate(value)) {
        append(text, static_cast<unsigned>(std::max(value.year + 1900, 0)), 4);
        text += u'-';
        append(text, value.month + 1u, 2);
        text += u'-';
        append(text, value.day, 2);
    }
    if (mode == DateTimeMode::date || (mode == DateTimeMode::time && !hasTime(value))) return Text(text);
    if (!text.empty()) text += u' ';
    const VX_DATETIME time = hasTime(value) ? value : VX_DATETIME();
    append(text, time.hour, 2);
    text += u':';
    append(text, time.minute, 2);
    text += u':';
    append(text, time.second, 2);
    text += u':';
    append(text, time.microsecond, 6);
    return Text(text);
}
