/*
 * Makes, compares and calculates with VX_DATETIME values, and supplies the current time and the
 * names of weekdays and months. makeDate() and makeTime() start from `absent`, so the part that
 * they do not set stays marked as missing. Calculation in days turns a date into a day number and
 * back, while addMonths() counts months and then looks for a day that exists. Between calls, each
 * thread keeps the names of its region, and all threads share the clock of setClock() under a
 * lock.
 */
#include "platform/values/date_time.h"

#include "platform/settings/regional.h"
#include "platform/values/calendar_names.h"
#include "platform/values/text_output.h"

#include <time.h>

#include <algorithm>
#include <mutex>
#include <string>

namespace {

constexpr VX_DATETIME absent = {.year = ORVEX_NO_DATE, .hour = ORVEX_NO_TIME};
// Years are stored less 1900 in 16 bits. 32000 is kept as 30100, which fits.
constexpr int firstYear = 1, lastYear = 32000;

bool isLeapYear(int year) { return year % 4 == 0 && (year % 100 != 0 || year % 400 == 0); }

int daysInMonth(int year, int month) {
    static constexpr unsigned char days[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    return month == 2 && isLeapYear(year) ? 29 : days[month - 1];
}

// Returns the number of days since 1 March of the year 0. Years are counted from March, so that the leap day is the
// last one. An invalid date gives a meaningless number, but does no harm.
std::int64_t dayNumber(const VX_DATETIME& date) {
    const std::int64_t year = date.year + 1900 - (date.month < 2);
    const int month = (date.month + 10) % 12;  // 0 is March
    const std::int64_t centuries = year / 100;
    // Five months from March have 153 days, and this fraction gives the days before each month: 31
    // for April (155 / 5) and 61 for May (308 / 5).
    return year * 365 + year / 4 - centuries + centuries / 4 + (month * 153 + 2) / 5 + date.day - 1;
}

// Undoes dayNumber(). The day must not be negative, because the divisions round towards zero;
// addDays() ensures this with its limits.
VX_DATETIME dateOfDayNumber(std::int64_t day) {
    const std::int64_t era = day / 146097;  // the number of whole periods of 400 years
    const int dayOfEra = static_cast<int>(day % 146097);
    // Takes out the leap days before dividing by 365. On day 1460, the leap day that ends the
    // fourth year, 1459 / 365 gives 3, and on day 1461, 1460 / 365 gives 4. The last term keeps
    // day 146096 in year 399.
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

const CalendarNames& regionalNames() {
    thread_local const RegionalSettings* region = nullptr;
    thread_local const CalendarNames* names = nullptr;
    // Names are looked up again only if regionalSettings() returns another object. The address is
    // compared, not the content.
    if (const RegionalSettings& now = regionalSettings(); region != &now) {
        region = &now;
        names = &calendarNames(now.locale);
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

}  // namespace

std::optional<VX_DATETIME> makeDate(int year, int month, int day) {
    // The month must be checked before daysInMonth(), which uses it as an index.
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

// Copies the marks for absent parts too, since a date has its mark in the year and a time in the
// hour. dateOf() and timeOf() rely on this.
VX_DATETIME joinDateTime(const VX_DATETIME& date, const VX_DATETIME& time) {
    VX_DATETIME joined = time;
    joined.year = date.year;
    joined.month = date.month;
    joined.day = date.day;
    return joined;
}

VX_DATETIME dateOf(const VX_DATETIME& value) { return joinDateTime(value, absent); }
VX_DATETIME timeOf(const VX_DATETIME& value) { return joinDateTime(absent, value); }

int wholeYear(int twoDigits) { return twoDigits + (twoDigits < 50 ? 2000 : 1900); }

int wholeYear(int twoDigits, int month, int day, const VX_DATETIME* before) {
    if (!before || !hasDate(*before)) return wholeYear(twoDigits);
    const int year = before->year + 1900, away = twoDigits - year % 100;
    if (away == 0) return year;
    const bool isOtherDay = before->month + 1 != month || before->day != day;
    if (isOtherDay || std::abs(away) == 50) return wholeYear(twoDigits);
    // Moves to the neighbouring century if that is nearer. From 1998, 03 is 95 less, which gives
    // 1903 + 100 = 2003; from 2024, 99 is 75 more, which gives 2099 - 100 = 1999.
    const int near = year + away + (away > 50 ? -100 : away < -50 ? 100 : 0);
    // Hides the constant of the same name above, which is 32000. From 9999, 01 would give 10001,
    // so it becomes 9901.
    constexpr int lastYear = 9999;
    return near > lastYear && year <= lastYear ? near - 100 : near;
}

bool isValid(const VX_DATETIME& value) {
    return (!hasDate(value) || makeDate(value.year + 1900, value.month + 1, value.day)) &&
           (!hasTime(value) || (value.microsecond < 1000000 && makeTime(value.hour, value.minute, value.second)));
}

int compareDates(const VX_DATETIME& a, const VX_DATETIME& b) {
    if (!hasDate(a) || !hasDate(b)) return hasDate(a) - hasDate(b);
    // Month and day take less than 256 each, so one number orders by year, month and day. Even the
    // largest 16-bit year fits into an int.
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
    // Compares differences, because from + days could overflow if the caller passes a huge number.
    if (days < first - from || days > last - from) return std::nullopt;
    return joinDateTime(dateOfDayNumber(from + days), value);
}

std::optional<VX_DATETIME> addMonths(const VX_DATETIME& value, std::int64_t months) {
    // Counts months from the year 0, so January of year 1 is 12. 31 January 2024 plus one is
    // 24289, which is February 2024; days 31 and 30 fail there, and 29 is taken.
    const std::int64_t month = (value.year + 1900) * 12 + value.month + months;
    if (month < 12 || month > INT32_MAX) return std::nullopt;
    for (int day = value.day; day > 0; --day)
        if (const auto date = makeDate(static_cast<int>(month / 12), static_cast<int>(month % 12) + 1, day))
            return joinDateTime(*date, value);
    return std::nullopt;
}

int daysBetween(const VX_DATETIME& from, const VX_DATETIME& to) {
    return static_cast<int>(dayNumber(to) - dayNumber(from));
}

int secondsBetween(const VX_DATETIME& from, const VX_DATETIME& to) { return secondOfDay(to) - secondOfDay(from); }

int weekday(const VX_DATETIME& date) {
    // What each month adds to the sum below. January and February count as months of the previous year, so that the
    // leap day is at the end of a year.
    static constexpr unsigned char firstDays[] = {0, 3, 2, 5, 0, 3, 5, 1, 4, 6, 2, 4};
    // The remainder keeps the index inside the table if a stored month is above 11.
    const int month = date.month % 12;
    // Adding 82 times 400 years keeps the sum above zero. Weekdays repeat every 400 years.
    const auto year = static_cast<unsigned>(date.year + 1900 + 32800 - (month < 2));
    // For 31 January 2007, year is 34806 and the sum is 34806 + 8701 - 348 + 87 + 0 + 31 = 43277,
    // which leaves 3, a Wednesday.
    return static_cast<int>((year + year / 4 - year / 100 + year / 400 + firstDays[month] + date.day) % 7);
}

std::u16string_view weekdayName(int weekday, NameLength length) {
    if (weekday < 0 || weekday > 6) return {};
    return regionalNames().weekdays[static_cast<int>(length)][weekday];
}

int firstWeekday() { return regionalNames().firstWeekday; }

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
    // tm counts years from 1900 and months from 0, as VX_DATETIME does, so both are copied as they
    // are.
    return {.microsecond = static_cast<std::uint32_t>(now.tv_nsec / 1000),
            .year = static_cast<std::int16_t>(local.tm_year),
            .month = static_cast<std::uint8_t>(local.tm_mon),
            .day = static_cast<std::uint8_t>(local.tm_mday),
            .hour = static_cast<std::uint8_t>(local.tm_hour),
            .minute = static_cast<std::uint8_t>(local.tm_min),
            .second = static_cast<std::uint8_t>(std::min(local.tm_sec, 59))};  // leap seconds are not supported
}

void setClock(const VX_DATETIME* standingAt) {
    const std::lock_guard guard(theClock().lock);
    theClock().standsAt = standingAt ? std::optional(*standingAt) : std::nullopt;
}

Text plainText(const VX_DATETIME& value, DateTimeMode mode) {
    const bool withDate = mode != DateTimeMode::time && hasDate(value);
    // In datetime mode a time is written even if it is absent, as midnight. An absent date is left
    // out.
    const bool withTime = mode == DateTimeMode::datetime || (mode == DateTimeMode::time && hasTime(value));
    std::u16string text;
    {
        TextOutput output(text);
        if (withDate) {
            // A negative year would become a huge unsigned number, so it is written as 0.
            output.addNumber(static_cast<unsigned>(std::max(value.year + 1900, 0)), 4);
            output += u'-';
            output.addNumber(value.month + 1u, 2);
            output += u'-';
            output.addNumber(value.day, 2);
        }
        if (withDate && withTime) output += u' ';
        if (withTime) {
            const VX_DATETIME time = hasTime(value) ? value : VX_DATETIME();
            for (const unsigned part : {time.hour, time.minute, time.second}) {
                output.addNumber(part, 2);
                output += u':';
            }
            output.addNumber(time.microsecond, 6);
        }
    }
    return Text(text);
}
