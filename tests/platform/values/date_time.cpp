/*
 * Checks how dates and times are made, calculated, compared, named, read and written. A value can
 * lack its date or its time, and many expectations are about such halves. The helpers at() build
 * complete values or dates from parts, and most tests compare results with them. The settings, the
 * stopped clock and the variable LC_ALL apply to the whole process, so the tests that change them
 * put them back at the end. The last test sends values through a display format and back through
 * the parsers, once for each region.
 */
#include "platform/values/date_time.h"

#include "platform/settings/settings.h"
#include "platform/text/unicode.h"
#include "platform/values/display_format.h"
#include "platform/values/number_text.h"

#include "tests/platform/values/parsing_cases.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include <unicode/locid.h>

namespace {

// Narrows every UTF-16 unit to one char, so only ASCII characters come out unchanged.
std::string ascii(std::u16string_view text) { return {text.begin(), text.end()}; }

// The result of makeDate() is used without a check, so the arguments must name a date that exists.
VX_DATETIME at(int year, int month, int day) { return *makeDate(year, month, day); }
VX_DATETIME at(int year, int month, int day, int hour, int minute, int second) {
    return joinDateTime(at(year, month, day), *makeTime(hour, minute, second));
}

}  // namespace

TEST(Dates, areOnlyMadeIfTheyExist) {
    EXPECT_FALSE(makeDate(2023, 2, 30));
    // 1900 is divisible by 100 but not by 400, so it is no leap year. 2000 is one.
    EXPECT_FALSE(makeDate(1900, 2, 29));
    EXPECT_TRUE(makeDate(2000, 2, 29));
    EXPECT_FALSE(makeDate(2007, 13, 1));
    EXPECT_FALSE(makeDate(2007, 4, 31));
    EXPECT_FALSE(makeDate(0, 1, 1));
    EXPECT_TRUE(makeDate(32000, 12, 31));
    EXPECT_FALSE(makeTime(24, 0, 0));
    EXPECT_FALSE(makeTime(23, 59, 60));

    EXPECT_FALSE(isValid(VX_DATETIME()));  // 0 January
    // dateOf() drops the time, so the impossible hour 99 no longer matters. What is left has
    // neither date nor time, and that is valid.
    EXPECT_TRUE(isValid(dateOf(VX_DATETIME{.year = ORVEX_NO_DATE, .hour = 99})));
    EXPECT_FALSE(isValid(VX_DATETIME{.microsecond = 1000000, .year = ORVEX_NO_DATE}));
}

TEST(Dates, areCalculatedAndCompared) {
    const VX_DATETIME evening = at(2007, 12, 31, 23, 59, 59), morning = at(2008, 1, 1, 0, 0, 1);
    // January has 31 days and February 29 in 2008, so 60 days after 31 December is 29 February.
    // The time of day is kept.
    EXPECT_EQ(compareDateTimes(*addDays(evening, 60), at(2008, 2, 29, 23, 59, 59)), 0);
    EXPECT_EQ(compareDateTimes(*addDays(morning, -1), at(2007, 12, 31, 0, 0, 1)), 0);
    EXPECT_FALSE(addDays(at(32000, 12, 31), 1));
    EXPECT_FALSE(addDays(at(1, 1, 1), -1));
    // This number can neither be negated nor added without care for overflow. The call must give
    // nothing instead of a wrapped date.
    EXPECT_FALSE(addDays(morning, INT64_MIN));
    // Only the calendar dates count, so the result is 1 although two seconds lie between the
    // values. secondsBetween() in turn looks only at the times of day: 1 - 86399 is -86398.
    EXPECT_EQ(daysBetween(evening, morning), 1);
    // 100 years of 365 days and 24 leap days, because 1900 has none.
    EXPECT_EQ(daysBetween(at(2000, 1, 1), at(1900, 1, 1)), -36524);
    EXPECT_EQ(secondsBetween(evening, morning), -86398);
    // Sunday is 0, so Wednesday is 3.
    EXPECT_EQ(weekday(at(2007, 1, 31)), 3);
    EXPECT_EQ(weekday(at(1, 1, 1)), 1);

    // For 400 years, adding one day always gives a valid date with the next day of the week.
    VX_DATETIME day = at(1800, 1, 1);
    // 400 years have 400 * 365 + 97 = 146097 days, after which the Gregorian calendar repeats. The
    // range contains 1800, 1900 and 2100, which are no leap years, and 2000, which is one.
    for (int i = 1; i <= 146097; ++i) {
        const VX_DATETIME next = *addDays(day, 1);
        ASSERT_TRUE(isValid(next) && compareDates(day, next) < 0 && weekday(next) == (weekday(day) + 1) % 7);
        day = next;
    }
    EXPECT_EQ(compareDates(day, at(2200, 1, 1)), 0);

    const VX_DATETIME date = dateOf(morning), time = timeOf(morning);
    // A value without a date comes before one with a date, and two without dates are equal. The
    // same holds for missing times, so `time` comes behind `date` in compareTimes().
    EXPECT_EQ(compareDates(time, date), -1);
    EXPECT_EQ(compareDates(time, time), 0);
    EXPECT_EQ(compareTimes(time, date), 1);
    EXPECT_EQ(compareDateTimes(date, morning), -1);
    VX_DATETIME later = time;
    later.microsecond = 1;
    EXPECT_EQ(compareTimes(time, later), -1);
    EXPECT_EQ(compareDates(at(1899, 12, 31), at(1900, 1, 1)), -1);
}

TEST(Dates, useMonthNamesOfTheRegion) {
    useSettings(u"");
    EXPECT_EQ(weekdayName(3), u"Wednesday");
    EXPECT_EQ(monthName(0, NameLength::abbreviated), u"Jan");
    EXPECT_EQ(weekdayName(7), u"");
    useSettings(u"[intl]\nsLocale=de_DE");
    EXPECT_EQ(monthName(2), u"März");
    // An unknown region must still give some name, whatever its language.
    useSettings(u"[intl]\nsLocale=?");
    EXPECT_NE(monthName(2), u"");
    useSettings(u"");

    VX_DATETIME value = at(2007, 1, 31, 9, 5, 0);
    value.microsecond = 500;
    EXPECT_EQ(plainText(value, DateTimeMode::datetime), u"2007-01-31 09:05:00:000500");
    EXPECT_EQ(plainText(value, DateTimeMode::date), u"2007-01-31");
    EXPECT_EQ(plainText(value, DateTimeMode::time), u"09:05:00:000500");
    // If the time is missing, this mode writes midnight for it.
    EXPECT_EQ(plainText(dateOf(value), DateTimeMode::datetime), u"2007-01-31 00:00:00:000000");
}

TEST(Clock, canBeStoppedForTests) {
    const VX_DATETIME noon = at(2007, 1, 31, 12, 0, 0);
    setClock(&noon);
    EXPECT_EQ(compareDateTimes(currentDateTime(), noon), 0);
    setClock(nullptr);
    // Without a stopped clock the real time counts again, and that is later than the noon in 2007.
    EXPECT_EQ(compareDateTimes(currentDateTime(), noon), 1);
    EXPECT_TRUE(isValid(currentDateTime()));
}

TEST(Dates, areReadFromTexts) {
    const VX_DATETIME today = at(2007, 6, 15, 12, 0, 0);
    setClock(&today);
    for (const auto& [text, code, expected, order] : dateTextCases) {
        const std::u16string_view name(order);
        useSettings(name == u"dmy" ? u"[intl]\niDate=1" : name == u"ymd" ? u"[intl]\niDate=2" : u"");
        const auto mode = static_cast<DateTimeMode>(code);
        const auto strict = parseDateTime(text, mode), lenient = parseDateTimeLeniently(text, mode);
        const auto shown = [&](const std::optional<VX_DATETIME>& value) {
            return value ? ascii(plainText(*value, mode)) : "nothing";
        };
        std::string wanted = expected ? ascii(expected) : "nothing";
        // A "~" before the expected text means that only the lenient parser accepts the input. The
        // strict one must then give nothing, and the mark is removed before the lenient result is
        // compared.
        const bool onlyLenient = wanted[0] == '~';
        if (onlyLenient) wanted.erase(0, 1);
        EXPECT_EQ(shown(strict), onlyLenient ? "nothing" : wanted) << ascii(text);
        EXPECT_EQ(shown(lenient), wanted) << ascii(text);
    }
    setClock(nullptr);

    useSettings(u"[intl]\nsLocale=de_DE\niDate=1\nsTime=.");
    EXPECT_TRUE(parseDateTime(u"Mittwoch, 31. Januar 2007 10.20.30", DateTimeMode::datetime));
    EXPECT_TRUE(parseDateTime(u"5 märz 2007", DateTimeMode::date));
    useSettings(u"");
    // A number with a million digits must be refused. It must not overflow into something that
    // looks like a date.
    EXPECT_FALSE(parseDateTimeLeniently(std::u16string(1'000'000, u'1'), DateTimeMode::date));
}

// In all regions that ICU knows, dates must be readable in the form in which they are shown.
TEST(Regions, readTheDatesThatTheyWrite) {
    const struct {
        const char16_t* format;
        DateTimeMode mode;
        bool isRegional = true;  // if false, the text can only be read with its format
    } cases[] = {{u"[shortdate]", DateTimeMode::date},
                 {u"[longdate]", DateTimeMode::date},
                 {u"[shortdate] [time]", DateTimeMode::datetime},
                 {u"[time]", DateTimeMode::time},
                 {u"dddd, d mmm yyyy, h:mm am/pm", DateTimeMode::datetime, false}};
    // The value is copied, because setenv() may invalidate the pointer that getenv() returned.
    const std::string before = std::getenv("LC_ALL") ? std::getenv("LC_ALL") : "";
    std::int32_t count = 0;
    const icu::Locale* locales = icu::Locale::getAvailableLocales(count);
    ASSERT_GT(count, 100);
    for (int i = 0; i < count; ++i) {
        // The settings are empty here, so the region comes from this variable. It must be set
        // before useSettings().
        setenv("LC_ALL", locales[i].getName(), 1);
        useSettings(u"");
        for (const auto& [format, mode, isRegional] : cases) {
            const DisplayFormat prepared = *DisplayFormat::prepare(format, FormatKind::datetime);
            for (int month = 1; month <= 12; ++month) {
                // The hours are 1, 3, 5 and so on up to 23, so both halves of the day occur, and
                // the twelve months go through all month names. The seconds are 0 because one of
                // the formats does not show them.
                const VX_DATETIME both = at(2025, month, 5, 2 * month - 1, 15, 0);
                const VX_DATETIME value = mode == DateTimeMode::date   ? dateOf(both)
                                          : mode == DateTimeMode::time ? timeOf(both)
                                                                       : both;
                std::u16string text;
                prepared.formatDateTime(value, text);
                // For a format that is not regional, `value` takes the place of the parsed result.
                // Then only reading with the same format is really tested.
                for (const auto& read : {isRegional ? parseDateTime(text, mode) : value, prepared.readDateTime(text)})
                    EXPECT_TRUE(read && compareDateTimes(*read, value) == 0)
                        << locales[i].getName() << ": " << toUtf8(text);
            }
        }
        std::u16string text;
        DisplayFormat::prepare(u"#,##0.00", FormatKind::number)->formatNumber(-1234567.5, text);
        EXPECT_EQ(parseNumber(text, NumberForm::regional), -1234567.5) << locales[i].getName() << ": " << toUtf8(text);
    }
    before.empty() ? unsetenv("LC_ALL") : setenv("LC_ALL", before.c_str(), 1);
    useSettings(u"");
}
