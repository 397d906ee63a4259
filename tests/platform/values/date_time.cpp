#include "platform/values/date_time.h"

#include "platform/settings/settings.h"

#include <gtest/gtest.h>

namespace {

std::string ascii(std::u16string_view text) { return {text.begin(), text.end()}; }

VX_DATETIME at(int year, int month, int day) { return *makeDate(year, month, day); }
VX_DATETIME at(int year, int month, int day, int hour, int minute, int second) {
    return joinDateTime(at(year, month, day), *makeTime(hour, minute, second));
}

}  // namespace

TEST(Dates, areOnlyMadeWhenTheyExist) {
    EXPECT_FALSE(makeDate(2023, 2, 30));
    EXPECT_FALSE(makeDate(1900, 2, 29));
    EXPECT_TRUE(makeDate(2000, 2, 29));
    EXPECT_FALSE(makeDate(2007, 13, 1));
    EXPECT_FALSE(makeDate(2007, 4, 31));
    EXPECT_FALSE(makeDate(0, 1, 1));
    EXPECT_TRUE(makeDate(32000, 12, 31));
    EXPECT_FALSE(makeTime(24, 0, 0));
    EXPECT_FALSE(makeTime(23, 59, 60));

    EXPECT_FALSE(isValid(VX_DATETIME()));  // 0 January
    EXPECT_TRUE(isValid(dateOf(VX_DATETIME{.year = ORVEX_NO_DATE, .hour = 99})));
    EXPECT_FALSE(isValid(VX_DATETIME{.microsecond = 1000000, .year = ORVEX_NO_DATE}));
}

TEST(Dates, areCalculatedAndCompared) {
    const VX_DATETIME evening = at(2007, 12, 31, 23, 59, 59), morning = at(2008, 1, 1, 0, 0, 1);
    EXPECT_EQ(compareDateTimes(*addDays(evening, 60), at(2008, 2, 29, 23, 59, 59)), 0);
    EXPECT_EQ(compareDateTimes(*addDays(morning, -1), at(2007, 12, 31, 0, 0, 1)), 0);
    EXPECT_FALSE(addDays(at(32000, 12, 31), 1));
    EXPECT_FALSE(addDays(at(1, 1, 1), -1));
    EXPECT_FALSE(addDays(morning, INT64_MIN));
    EXPECT_EQ(daysBetween(evening, morning), 1);
    EXPECT_EQ(daysBetween(at(2000, 1, 1), at(1900, 1, 1)), -36524);
    EXPECT_EQ(secondsBetween(evening, morning), -86398);
    EXPECT_EQ(weekday(at(2007, 1, 31)), 3);
    EXPECT_EQ(weekday(at(1, 1, 1)), 1);

    // Every day of 400 years follows the one before.
    VX_DATETIME day = at(1800, 1, 1);
    for (int i = 1; i <= 146097; ++i) {
        const VX_DATETIME next = *addDays(day, 1);
        ASSERT_TRUE(isValid(next) && compareDates(day, next) < 0 && weekday(next) == (weekday(day) + 1) % 7);
        day = next;
    }
    EXPECT_EQ(compareDates(day, at(2200, 1, 1)), 0);

    const VX_DATETIME date = dateOf(morning), time = timeOf(morning);
    EXPECT_EQ(compareDates(time, date), -1);
    EXPECT_EQ(compareDates(time, time), 0);
    EXPECT_EQ(compareTimes(time, date), 1);
    EXPECT_EQ(compareDateTimes(date, morning), -1);
    VX_DATETIME later = time;
    later.microsecond = 1;
    EXPECT_EQ(compareTimes(time, later), -1);
    EXPECT_EQ(compareDates(at(1899, 12, 31), at(1900, 1, 1)), -1);
}

TEST(Dates, haveNamesAndPlainTexts) {
    useSettings(u"");
    EXPECT_EQ(weekdayName(3), u"Wednesday");
    EXPECT_EQ(monthName(0, NameLength::abbreviated), u"Jan");
    EXPECT_EQ(weekdayName(7), u"");
    useSettings(u"[intl]\nsLocale=de_DE");
    EXPECT_EQ(monthName(2), u"März");
    useSettings(u"[intl]\nsLocale=?");
    EXPECT_NE(monthName(2), u"");
    useSettings(u"");

    VX_DATETIME value = at(2007, 1, 31, 9, 5, 0);
    value.microsecond = 500;
    EXPECT_EQ(plainText(value, DateTimeMode::datetime), u"2007-01-31 09:05:00:000500");
    EXPECT_EQ(plainText(value, DateTimeMode::date), u"2007-01-31");
    EXPECT_EQ(plainText(value, DateTimeMode::time), u"09:05:00:000500");
    EXPECT_EQ(plainText(dateOf(value), DateTimeMode::datetime), u"2007-01-31 00:00:00:000000");
}

TEST(Clock, standsStillForTests) {
    const VX_DATETIME noon = at(2007, 1, 31, 12, 0, 0);
    setClock(&noon);
    EXPECT_EQ(compareDateTimes(currentDateTime(), noon), 0);
    setClock(nullptr);
    EXPECT_EQ(compareDateTimes(currentDateTime(), noon), 1);
    EXPECT_TRUE(isValid(currentDateTime()));
}

// The reference of what is read as a date or time. The month comes first, unless the table says "dmy" or "ymd", and
// today is 15 June 2007. "~" marks what only the lenient reader takes.
TEST(Dates, areReadFromTexts) {
    const struct {
        const char16_t* text;
        int mode;
        const char16_t* value;
        const char16_t* order = u"";
    } cases[] = {
        // dates
        {u"2007-01-31", 2, u"2007-01-31"},
        {u"2007-1-5", 2, u"2007-01-05"},
        {u"1/31/2007", 2, u"2007-01-31"},
        {u" 1 / 31 / 07 ", 2, u"2007-01-31"},
        {u"1.2.2007", 2, u"2007-01-02"},
        {u"1.2.2007", 2, u"2007-02-01", u"dmy"},
        {u"07-2-1", 2, u"2007-02-01", u"ymd"},
        {u"1-2-49", 2, u"2049-01-02"},
        {u"1-2-50", 2, u"1950-01-02"},
        {u"12/31/12007", 2, u"12007-12-31"},
        {u"Jan 31, 2007", 2, u"2007-01-31"},
        {u"january 31 2007", 2, u"2007-01-31"},
        {u"31 Jan 2007", 2, u"2007-01-31"},
        {u"31-Jan-07", 2, u"2007-01-31"},
        {u"31. Jan. 2007", 2, u"2007-01-31"},
        {u"2007 Jan 31", 2, u"2007-01-31"},
        {u"Wednesday, January 31, 2007", 2, u"2007-01-31"},
        {u"Wed. Sept 5 2007", 2, u"2007-09-05"},
        {u"2023-02-30", 2, nullptr},
        {u"2/30/2023", 2, nullptr},
        {u"1/31/107", 2, nullptr},
        {u"0000-01-01", 2, nullptr},
        {u"2007-01-31 extra", 2, nullptr},
        {u"2007--01-31", 2, nullptr},
        {u"", 2, nullptr},
        {u"Plum 31, 2007", 2, nullptr},
        {u"Ja 31, 2007", 2, nullptr},
        {u"99999999999-01-31", 2, nullptr},
        {u"31/1/2007", 2, u"~2007-01-31"},
        {u"1/31", 2, u"~2007-01-31"},
        {u"31.1.", 2, u"~2007-01-31", u"dmy"},
        {u"5 Mar", 2, u"~2007-03-05"},
        {u"2/29", 2, nullptr},
        {u"013107", 2, u"~2007-01-31"},
        {u"31012007", 2, u"~2007-01-31", u"dmy"},
        {u"20070131", 2, u"~2007-01-31"},
        {u"20010203", 2, u"~2001-02-03", u"dmy"},
        {u"12345", 2, nullptr},
        {u"2007-01-31 00:00:00", 2, u"~2007-01-31"},
        {u"2007-01-31 00:00:01", 2, nullptr},

        // times
        {u"23:59:50", 3, u"23:59:50:000000"},
        {u"9:05", 3, u"09:05:00:000000"},
        {u"10:20:30.5", 3, u"10:20:30:500000"},
        {u"10:20:30:000500", 3, u"10:20:30:000500"},
        {u"10:20:30,1234567", 3, u"10:20:30:123456"},
        {u"12:05 am", 3, u"00:05:00:000000"},
        {u"12:05PM", 3, u"12:05:00:000000"},
        {u"9 p", 3, u"21:00:00:000000"},
        {u"13:00 pm", 3, nullptr},
        {u"24:00", 3, nullptr},
        {u"10:60", 3, nullptr},
        {u"10:", 3, nullptr},
        {u"10:20:30:", 3, nullptr},
        {u"-1:20", 3, nullptr},
        {u"9", 3, u"~09:00:00:000000"},
        {u"930", 3, u"~09:30:00:000000"},
        {u"143015", 3, u"~14:30:15:000000"},
        {u"2460", 3, nullptr},
        {u"1899-12-30 10:20:30", 3, u"~10:20:30:000000"},

        // both
        {u"2007-01-31 10:20:30", 1, u"2007-01-31 10:20:30:000000"},
        {u"2007-01-31T10:20", 1, u"2007-01-31 10:20:00:000000"},
        {u"1/31/07 9:05 pm", 1, u"2007-01-31 21:05:00:000000"},
        {u"Jan 31, 2007, 10:20", 1, u"2007-01-31 10:20:00:000000"},
        {u"2007-01-31", 1, u"2007-01-31 00:00:00:000000"},
        {u"2007-01-31 25:00", 1, nullptr},
        {u"10:20:30", 1, nullptr},
        {u"20070131 1020", 1, u"~2007-01-31 10:20:00:000000"},
    };
    const VX_DATETIME today = at(2007, 6, 15, 12, 0, 0);
    setClock(&today);
    for (const auto& [text, code, expected, order] : cases) {
        const std::u16string_view name(order);
        useSettings(name == u"dmy" ? u"[intl]\niDate=1" : name == u"ymd" ? u"[intl]\niDate=2" : u"");
        const auto mode = static_cast<DateTimeMode>(code);
        const auto strict = parseDateTime(text, mode), lenient = parseDateTimeLeniently(text, mode);
        const auto shown = [&](const std::optional<VX_DATETIME>& value) {
            return value ? ascii(plainText(*value, mode)) : "nothing";
        };
        std::string wanted = expected ? ascii(expected) : "nothing";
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
    EXPECT_FALSE(parseDateTimeLeniently(std::u16string(1'000'000, u'1'), DateTimeMode::date));
}
