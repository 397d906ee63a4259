// Dates and times of day: make, compare, calculate, read and write.
//
// One record holds a date, a time, or both (orvex/values.h); a part that is not there is absent, not zero. Dates follow
// the present calendar for all years from 1 to 32000, and every day made here exists: there is no 30 February.
#pragma once

#include "orvex/values.h"
#include "platform/settings/regional.h"
#include "platform/text/text.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

enum class DateTimeMode : std::uint8_t { datetime = 1, date = 2, time = 3 };

inline bool hasDate(const VX_DATETIME& value) { return value.year != ORVEX_NO_DATE; }
inline bool hasTime(const VX_DATETIME& value) { return value.hour != ORVEX_NO_TIME; }
inline bool isMidnight(const VX_DATETIME& value) {
    return value.hour == 0 && value.minute == 0 && value.second == 0 && value.microsecond == 0;
}

// Make. The year is the whole year, the month 1 to 12; nothing when there is no such day or time.
std::optional<VX_DATETIME> makeDate(int year, int month, int day);
std::optional<VX_DATETIME> makeTime(int hour, int minute, int second, int microsecond = 0);
VX_DATETIME joinDateTime(const VX_DATETIME& date, const VX_DATETIME& time);  // the date of one, the time of the other
VX_DATETIME dateOf(const VX_DATETIME& value);
VX_DATETIME timeOf(const VX_DATETIME& value);
int wholeYear(int twoDigits);  // 50 to 99 are in the 20th century, 0 to 49 in the 21st
// Who corrects a date keeps its century, and moves its year only a little.
int wholeYear(int twoDigits, int month, int day, const VX_DATETIME* before);
bool isValid(const VX_DATETIME& value);  // each part is absent or a real one; bytes from outside may be neither

// Compare: -1, 0 or 1. An absent part comes first, two absent parts are equal.
int compareDates(const VX_DATETIME& a, const VX_DATETIME& b);
int compareTimes(const VX_DATETIME& a, const VX_DATETIME& b);
int compareDateTimes(const VX_DATETIME& a, const VX_DATETIME& b);  // dates, then times

// Calculate. The parts that are asked for must be there.
std::optional<VX_DATETIME> addDays(const VX_DATETIME& value, std::int64_t days);      // nothing beyond the years above
std::optional<VX_DATETIME> addMonths(const VX_DATETIME& value, std::int64_t months);  // a short month: its last day
int daysBetween(const VX_DATETIME& from, const VX_DATETIME& to);
int secondsBetween(const VX_DATETIME& from, const VX_DATETIME& to);  // of the times of day, without their fractions
int weekday(const VX_DATETIME& date);                                // 0 is Sunday

// Names in the language of the regional settings. They stay valid until the end of the program.
enum class NameLength : std::uint8_t { whole, abbreviated };
std::u16string_view weekdayName(int weekday, NameLength length = NameLength::whole);
int firstWeekday();                                                               // of a week in this country
std::u16string_view monthName(int month, NameLength length = NameLength::whole);  // 0 is January

// The local date and time. A test sets the clock, which then stands still; null lets it run again.
VX_DATETIME currentDateTime();
void setClock(const VX_DATETIME* standingAt);

// 2007-01-31 23:59:50:000000, 2007-01-31 or 23:59:50:000000
Text plainText(const VX_DATETIME& value, DateTimeMode mode);

// What is known about a date beside its text: how the field writes dates in which somebody typed it, and what stood
// there. Programs, definitions and files have no field.
struct DateHints {
    std::optional<DateOrder> order = {};  // in which it shows day, month and year; none: the region's
    int yearDigits = 0;                   // 2 or 4, as it shows the year; 0: there is no field
    std::u16string marks = {};            // between the numbers of its dates, and of its times
    std::u16string timeMarks = {};
    int timeDigits = 0;                   // of the time behind the date, without a fraction; 0: it shows none
    const VX_DATETIME* before = nullptr;  // what was there when somebody changed the text
    bool isCorrection = false;            // of what stood there, see isCorrection()
    bool needsYear = false;               // nothing completes a day and a month
};

// Whether one number was changed in a text that holds several, or its end was deleted. Who does that means one part of
// the date, and not another order of its numbers.
bool isCorrection(std::u16string_view before, std::u16string_view text);

// Read what was typed or stored: the plain texts, other common forms with numbers or month names, times with or without
// seconds, am and pm. The text must be what the mode asks for; a datetime without a time is at midnight. In a field,
// numbers are a date in the order that fits them, and 013107 and 1430 need no separators; one that might be another day
// as well is refused. Cases are in tests/platform/values/parsing_cases.h and tests/edit/typed_values.h.
std::optional<VX_DATETIME> parseDateTime(std::u16string_view text, DateTimeMode mode, const DateHints& hints = {});

// The same for people who type without a field, and 31.1. is in this year.
std::optional<VX_DATETIME> parseDateTimeLeniently(std::u16string_view text, DateTimeMode mode,
                                                  const DateHints& hints = {});

// Three numbers, or as many digits, that are no date with these hints, whatever stands behind them. Nothing else that
// the text may be read as is what was meant.
bool isRefusedDate(std::u16string_view text, const DateHints& hints);

// How many parts of a time of day a text names, from the hour on.
int timePartsIn(std::u16string_view text, DateTimeMode mode, const DateHints& hints = {});
