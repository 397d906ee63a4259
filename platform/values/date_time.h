// Dates and times of day: make, compare, calculate, read and write.
//
// A VX_DATETIME holds a date, a time, or both (orvex/values.h). A missing part is marked as absent, which is not the
// same as zero. All years from 1 to 32000 follow the Gregorian calendar, and the functions below only make days that
// exist: there is no 30 February.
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

// Make a date or a time. The year has all its digits, such as 2024, and the month is 1 to 12. Return std::nullopt if
// there is no such day or time.
std::optional<VX_DATETIME> makeDate(int year, int month, int day);
std::optional<VX_DATETIME> makeTime(int hour, int minute, int second, int microsecond = 0);
// Join a date and a time, or return one of them alone. The other part is then marked as absent.
VX_DATETIME joinDateTime(const VX_DATETIME& date, const VX_DATETIME& time);
VX_DATETIME dateOf(const VX_DATETIME& value);
VX_DATETIME timeOf(const VX_DATETIME& value);
int wholeYear(int twoDigits);  // 50 to 99 mean 1950 to 1999, and 0 to 49 mean 2000 to 2049
// Returns the year with all its digits, for a date that replaces `before`. This is:
//
// - the old year, if its last two digits are `twoDigits`
// - otherwise, if only the year was changed, the year with these two digits that is nearest to the old one; if the old
// year is not after 9999, neither is the new one
// - in all other cases, and if two years are equally near, wholeYear(twoDigits)
int wholeYear(int twoDigits, int month, int day, const VX_DATETIME* before);
// Returns false for an impossible date or time, such as 30 February, which values from files or other programs can
// have. A part that is marked as absent is valid.
bool isValid(const VX_DATETIME& value);

// Compare two values, and return -1, 0 or 1. An absent part is less than any other, and two absent parts are equal.
int compareDates(const VX_DATETIME& a, const VX_DATETIME& b);
int compareTimes(const VX_DATETIME& a, const VX_DATETIME& b);
int compareDateTimes(const VX_DATETIME& a, const VX_DATETIME& b);  // compares the dates first, then the times

// Calculate with dates or times. The values must have the part that is used: a time for secondsBetween(), a date for
// the others. addDays() and addMonths() return std::nullopt if the result is not in the years 1 to 32000. 31 January
// plus one month is the last day of February.
std::optional<VX_DATETIME> addDays(const VX_DATETIME& value, std::int64_t days);
std::optional<VX_DATETIME> addMonths(const VX_DATETIME& value, std::int64_t months);
int daysBetween(const VX_DATETIME& from, const VX_DATETIME& to);
int secondsBetween(const VX_DATETIME& from, const VX_DATETIME& to);  // ignores the dates and fractions of seconds
int weekday(const VX_DATETIME& date);                                // returns 0 for Sunday

// Names of weekdays and months in the language of the regional settings. They stay valid until the process ends.
enum class NameLength : std::uint8_t { whole, abbreviated };
std::u16string_view weekdayName(int weekday, NameLength length = NameLength::whole);
// Returns the first day of the week in this region; 0 is Sunday.
int firstWeekday();
std::u16string_view monthName(int month, NameLength length = NameLength::whole);  // `month` is 0 for January

// Returns the local date and time. In tests, setClock() stops the clock at a time of your choice; null starts it again.
VX_DATETIME currentDateTime();
void setClock(const VX_DATETIME* standingAt);

// Returns 2007-01-31 23:59:50:000000, 2007-01-31 or 23:59:50:000000, depending on the mode.
Text plainText(const VX_DATETIME& value, DateTimeMode mode);

// What is known about a date apart from its text: how the field in which the user typed it shows dates, and what the
// field contained before. Texts from definitions and files have no field.
struct DateHints {
    // The order in which the field shows day, month and year. If it is not set, the order of the region is used.
    std::optional<DateOrder> order = {};
    int yearDigits = 0;         // 2 if the field shows two digits of the year, otherwise 4; 0 if no field is known
    bool hidesYear = false;     // The field does not show the year. A date typed without a year gets that of `before`.
    std::u16string marks = {};  // separators that the field puts between the numbers of a date
    std::u16string timeMarks = {};
    // In a field for a date and a time, how many digits hours, minutes and seconds have together, such as 4 for 09:30;
    // 0 for none.
    int timeDigits = 0;
    const VX_DATETIME* before = nullptr;  // the old value, which the typed date replaces; can be null
    bool isCorrection = false;            // the user has corrected the old text, see isCorrection()
    // Refuses a day and a month without a year. If false, the year may be added.
    bool needsYear = false;
};

// Whether `text` looks like a correction of `before`: it differs in a single number, or is only the beginning of
// `before`. In a corrected date, the numbers are still in the order in which the field shows them.
bool isCorrection(std::u16string_view before, std::u16string_view text);

// Reads a date, a time, or both, as the mode requires. Accepts the texts of plainText() and other common forms: with
// numbers or names of months, with or without seconds, with am or pm. A datetime without a time is at midnight.
//
// In a text from a field (see DateHints), day, month and year may be in another order than that of the field, and
// 013107 and 1430 need no separators. If the order is not clear, the text is refused. Examples are in
// tests/platform/values/parsing_cases.h and tests/edit/typed_values.h.
std::optional<VX_DATETIME> parseDateTime(std::u16string_view text, DateTimeMode mode, const DateHints& hints = {});

// Does the same as parseDateTime(), but accepts more texts:
//
// - Day, month and year may be in another order than that of the region, or separators may be missing. parseDateTime()
// accepts this only in texts from a field.
// - The year may be missing, unless the hints have `needsYear` or `isCorrection`. It is then the present year, or the
// year of the old value if the field does not show the year.
// - If only a date is required, midnight may follow it. If only a time is required, it may follow a date.
std::optional<VX_DATETIME> parseDateTimeLeniently(std::u16string_view text, DateTimeMode mode,
                                                  const DateHints& hints = {});

// Whether the text begins with a date in numbers that is not valid with these hints. Then refuse the text, and do not
// try to read it in another way, because the user meant this date.
bool isRefusedDate(std::u16string_view text, const DateHints& hints);

// Returns how many parts of a time the text contains: 1 for hours, 2 for hours and minutes, and so on.
int timePartsIn(std::u16string_view text, DateTimeMode mode, const DateHints& hints = {});
