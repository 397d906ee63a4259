/*
 * Moves dates and times by a number of units and measures the distance between two of them. Years
 * become months, and units below a day become microseconds, so that two helpers do the carrying. A
 * moment can lack its date or its time: a step that needs the missing part changes nothing, and a
 * distance leaves out what either side lacks. Years are stored as the distance from 1900, and
 * months count from 0.
 */
#include "engine/graph/moments.h"

#include <algorithm>

namespace {

constexpr std::int64_t microsecondsPerSecond = 1000000, secondsPerDay = 86400;

int daysInMonth(int year, int month) {  // month from 0
    static constexpr int days[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    // By this rule 2000 has a 29 February, but 1900 has none.
    const bool isLeap = year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);
    return month == 1 && isLeap ? 29 : days[month];
}

// The day is cut to the length of the new month: 31 January 2024 plus one month gives 29 February.
VX_DATETIME monthsLater(VX_DATETIME moment, std::int64_t count) {
    if (!hasDate(moment)) return moment;
    const std::int64_t all = moment.year * std::int64_t{12} + moment.month + count;
    // The remainder of a negative number is negative in C++, so it is moved into 0 to 11. For -1
    // this gives month 11 and year -1, which is December 1899.
    const std::int64_t month = (all % 12 + 12) % 12;
    moment.year = static_cast<std::int16_t>((all - month) / 12);
    moment.month = static_cast<std::uint8_t>(month);
    moment.day = static_cast<std::uint8_t>(std::min<int>(moment.day, daysInMonth(moment.year + 1900, moment.month)));
    return moment;
}

// Adds microseconds to a time. If there is no date, the result does not go beyond the beginning or the end of the day.
VX_DATETIME addMicroseconds(VX_DATETIME moment, std::int64_t count) {
    if (!hasTime(moment)) return moment;
    const std::int64_t day = secondsPerDay * microsecondsPerSecond;
    std::int64_t time =
        ((moment.hour * 60 + moment.minute) * 60 + moment.second) * microsecondsPerSecond + moment.microsecond + count;
    if (!hasDate(moment)) {
        time = std::clamp<std::int64_t>(time, 0, day - 1);
    } else {
        // Rounds down also for negative times, where a plain division would round towards zero.
        // One microsecond before midnight gives -1 day, and the time left is 23:59:59.999999.
        const std::int64_t days = (time >= 0 ? time : time - day + 1) / day;
        moment = addDays(moment, days).value_or(moment);
        time -= days * day;
    }
    moment.microsecond = static_cast<std::uint32_t>(time % microsecondsPerSecond);
    const auto seconds = static_cast<int>(time / microsecondsPerSecond);
    moment.hour = static_cast<std::uint8_t>(seconds / 3600);
    moment.minute = static_cast<std::uint8_t>(seconds / 60 % 60);
    moment.second = static_cast<std::uint8_t>(seconds % 60);
    return moment;
}

}  // namespace

VX_DATETIME grAddUnits(const VX_DATETIME& moment, std::int64_t count, GraphUnit unit) {
    switch (unit) {
        case GraphUnit::years:
            return monthsLater(moment, count * 12);
        case GraphUnit::months:
            return monthsLater(moment, count);
        case GraphUnit::days:
            return hasDate(moment) ? addDays(moment, count).value_or(moment) : moment;
        case GraphUnit::hours:
            return addMicroseconds(moment, count * 3600 * microsecondsPerSecond);
        case GraphUnit::minutes:
            return addMicroseconds(moment, count * 60 * microsecondsPerSecond);
        case GraphUnit::seconds:
            return addMicroseconds(moment, count * microsecondsPerSecond);
        default:
            return addMicroseconds(moment, count);
    }
}

VX_DATETIME grAtMidnight(VX_DATETIME moment) {
    // The fields are only cleared if there is a time, since zeros would turn a missing time into
    // midnight.
    if (hasTime(moment)) moment.hour = moment.minute = moment.second = 0;
    moment.microsecond = 0;
    return moment;
}

double grSecondsBetween(const VX_DATETIME& from, const VX_DATETIME& to) {
    double seconds = 0;
    if (hasDate(from) && hasDate(to)) seconds += static_cast<double>(daysBetween(from, to)) * secondsPerDay;
    if (hasTime(from) && hasTime(to))
        seconds +=
            secondsBetween(from, to) + (static_cast<double>(to.microsecond) - from.microsecond) / microsecondsPerSecond;
    return seconds;
}

// Counts whole months and adds the part of the last month that has passed. From 1 January to 16
// April this is 3 + 15/30 = 3.5. The day of `from` has no influence.
double grMonthsBetween(const VX_DATETIME& from, const VX_DATETIME& to) {
    return (to.year - from.year) * 12.0 + to.month - from.month +
           (to.day - 1.0) / daysInMonth(to.year + 1900, to.month);
}
