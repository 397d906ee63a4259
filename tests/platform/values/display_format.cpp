#include "platform/values/display_format.h"

#include "platform/settings/settings.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

#include <gtest/gtest.h>

#include <cfloat>
#include <cmath>

namespace {

// The text, and the colour behind it when there is one.
std::string shown(const std::u16string& text, FormatColour colour) {
    return toUtf8(text) + (colour ? " in " + std::to_string(*colour) : "");
}

template <class Format>
std::string through(const char16_t* format, FormatKind kind, Format write) {
    const auto prepared = DisplayFormat::prepare(format, kind);
    if (!prepared) return "no format";
    std::u16string text = u"before";
    const FormatColour colour = write(*prepared, text);
    return shown(text, colour);
}

std::string number(const char16_t* format, double value) {
    return through(format, FormatKind::number, [&](const DisplayFormat& prepared, std::u16string& text) {
        return value == DBL_MAX ? prepared.formatNull(text) : prepared.formatNumber(value, text);
    });
}

const VX_DATETIME someDate = *makeDate(2007, 1, 31);
const VX_DATETIME someTime = *makeTime(21, 5, 9, 120000);

}  // namespace

// The reference of number formats. DBL_MAX is null.
TEST(DisplayFormats, ofNumbers) {
    const struct {
        const char16_t* format;
        double value;
        const char* text;
    } cases[] = {
        // places and rounding
        {u"0", 12.5, "13"},
        {u"0", -2.5, "-3"},
        {u"0.00", 1.005, "1.01"},
        {u"0.00", 0.994999, "0.99"},
        {u"0.00", 999.995, "1000.00"},
        {u"0.00", -0.001, "0.00"},
        {u"0000", 42, "0042"},
        {u"#", 0, ""},
        {u"#.##", 0.5, ".5"},
        {u".00", 12.5, "12.50"},
        {u"0.##", 5, "5"},
        {u"0.0##", 5.25, "5.25"},
        {u"0.0##", 5, "5.0"},
        {u"0.00", 1e20, "100000000000000000000.00"},
        {u"0.000000000", 1e-9, "0.000000001"},
        // thousands
        {u"#,##0", 1234567, "1,234,567"},
        {u"#,##0.00", -1234.5, "-1,234.50"},
        {u"#,##0", 12, "12"},
        {u"000,000", 1234, "001,234"},
        // percent and exponent
        {u"0.0%", 0.1256, "12.6%"},
        {u"0\\%", 0.5, "1%"},
        {u"0.0##############e+##0", 4294967296, "4.294967296e+9"},
        {u"0.0##############e+##0", -1.5e-7, "-1.5e-7"},
        {u"0.00E-00", 123456, "1.23E05"},
        {u"0.0e+0", 9.96, "1.0e+1"},
        {u"00.0e+0", 1234, "12.3e+2"},
        {u"0.0e+0", 0, "0.0e+0"},
        // fixed text
        {u"$#,##0.00", -5, "-$5.00"},
        {u"(000) 000-0000", 5551234567, "(555) 123-4567"},
        {u"000-00-0000", 12345678, "012-34-5678"},
        {u"0 \"items; e+0\"", 3, "3 items; e+0"},
        {u"\\#0", 7, "#7"},
        {u"0 kg", 7, "7 kg"},
        {u"0. of 5", 3, "3. of 5"},
        // sections
        {u"0.0;(0.0)", -1.5, "(1.5)"},
        {u"0.0;(0.0)", 0, "0.0"},
        {u"0;-0;none;?", 0, "none"},
        {u"0;-0;none;?", DBL_MAX, "?"},
        {u"0;-0;none;0", DBL_MAX, "0"},
        {u"0;-0;none", DBL_MAX, ""},
        {u"0;;", -5, ""},
        {u"\"yes\";\"no\"", 1, "yes"},
        {u"\"any\"", -1, "any"},
        // colours
        {u"[red]0", 5, "5 in 255"},
        {u"0;[RED]-0", -5, "-5 in 255"},
        {u"0;[RED]-0", 5, "5"},
        {u"[black]0", 5, "5 in 0"},
        {u"[16711680]0;;;[blue]\"-\"", DBL_MAX, "- in 16711680"},
        {u"[red]", 1.5, "1.5 in 255"},
        // keywords
        {u"[GENERAL]", 12.5, "12.5"},
        {u"[general]", 0, "0"},
        {u"[general] kg", -0.25, "-0.25 kg"},
        {u"", 12.5, "12.5"},
        {u"[general]", 0.1 + 0.2, "0.3"},
        {u"[general]", 1.0 / 3, "0.333333333333333"},
        {u"[general]", 9007199254740991, "9007199254740991"},
        {u"[general]", 1e21, "1e+21"},
        {u"[general]", -1.25e-7, "-1.25e-7"},
        {u"[general]", 0.00012, "0.00012"},
        {u"[Currency]", 1234.5, "$1,234.50"},
        {u"[Currency]", -1234.5, "($1,234.50)"},
        {u"[red][currency]", -1, "($1.00) in 255"},
        // no numbers
        {u"0.00", INFINITY, "Infinity"},
        {u"0.00", NAN, "NaN"},
        // no formats
        {u"0.0.0", 1, "no format"},
        {u"0;0;0;0;0", 1, "no format"},
        {u"0\"open", 1, "no format"},
        {u"0\\", 1, "no format"},
        {u"[purple]0", 1, "no format"},
        {u"0[red]", 1, "no format"},
        {u"[4294967296]0", 1, "no format"},
        {u"[red", 1, "no format"},
        {u"[shortdate]", 1, "no format"},
        {u"0e+0 0", 1, "no format"},
        {u"0\uFDD0", 1, "no format"},
    };
    useSettings(u"");
    for (const auto& [format, value, text] : cases)
        EXPECT_EQ(number(format, value), text) << toUtf8(format) << " " << value;

    useSettings(u"[intl]\nsDecimal=,\nsThousand=.\nsCurrency=kr.\niCurrency=3\niNegCurr=1");
    EXPECT_EQ(number(u"#,##0.00", 1234.5), "1.234,50");
    EXPECT_EQ(number(u"[general]", 1234.5), "1234,5");
    EXPECT_EQ(number(u"[currency]", 1234.5), "1.234,50 kr.");
    EXPECT_EQ(number(u"[currency]", -1234.5), "-kr.1.234,50");
    useSettings(u"");
}

// The reference of date formats, for 31 January 2007, 21:05:09.12, a Wednesday.
TEST(DisplayFormats, ofDates) {
    const struct {
        const char16_t* format;
        const char* text;
    } cases[] = {
        {u"d.m.yy", "31.1.07"},
        {u"dd/mm/yyyy", "31/01/2007"},
        {u"ddd, d mmm yyyy", "Wed, 31 Jan 2007"},
        {u"dddd, mmmm d", "Wednesday, January 31"},
        {u"YYYY-MM-DD", "2007-01-31"},
        {u"h:m:s", "21:5:9"},
        {u"hh:mm:ss.fff", "21:05:09.120"},
        {u"ss.f", "09.1"},
        {u"mm:ss", "05:09"},
        {u"mm/yy hh\\hmm", "01/07 21h05"},
        {u"hh:mm mm/dd", "21:05 01/31"},
        {u"h:mm am/pm", "9:05 pm"},
        {u"hh:mm AM/PM", "09:05 PM"},
        {u"h a/p", "9 p"},
        {u"d \"days\"", "31 days"},
        {u"d\td", "31\t31"},
        {u"[red]d", "31 in 255"},
        {u"[SHORTDATE] [TIME]", "1/31/07 21:05:09"},
        {u"[longdate]", "January 31, 2007"},
        {u"[general]", "1/31/07 21:05:09"},
        {u"", "1/31/07 21:05:09"},
        {u"d;none;x", "no format"},
        {u"[currency]", "no format"},
        {u"d\"", "no format"},
    };
    useSettings(u"");
    const VX_DATETIME both = joinDateTime(someDate, someTime);
    const auto date = [](const char16_t* format, const VX_DATETIME& value) {
        return through(format, FormatKind::datetime, [&](const DisplayFormat& prepared, std::u16string& text) {
            return prepared.formatDateTime(value, text);
        });
    };
    for (const auto& [format, text] : cases) EXPECT_EQ(date(format, both), text) << toUtf8(format);

    EXPECT_EQ(date(u"[general]", joinDateTime(someDate, *makeTime(0, 0, 0))), "1/31/07");
    EXPECT_EQ(date(u"[general]", someDate), "1/31/07");
    EXPECT_EQ(date(u"[general]", someTime), "21:05:09");
    EXPECT_EQ(date(u"[shortdate] [time]", someDate), "1/31/07 00:00:00");
    EXPECT_EQ(date(u"[shortdate]", someTime), "");
    EXPECT_EQ(date(u"d; \"no date\"", {.year = ORVEX_NO_DATE, .hour = ORVEX_NO_TIME}), " no date");
    EXPECT_EQ(date(u"h AM/PM", *makeTime(0, 30, 0)), "12 AM");
    EXPECT_EQ(date(u"[general]", VX_DATETIME{.year = -32000, .month = 200, .day = 99, .hour = 99}).substr(0, 7),
              "201/99/");

    useSettings(u"[intl]\nsShortDate=dd.MM.yyyy\nsLongDate=dddd, d. MMMM yyyy\nsTime=h\nsLocale=de_DE");
    EXPECT_EQ(date(u"[shortdate] [time]", both), "31.01.2007 21h05h09");
    EXPECT_EQ(date(u"[longdate]", both), "Mittwoch, 31. Januar 2007");
    useSettings(u"[intl]\nsShortDate=dd\"");
    EXPECT_EQ(date(u"[shortdate]", both), "1/31/07");
    useSettings(u"");
}

// The reference of text formats.
TEST(DisplayFormats, ofTexts) {
    const struct {
        const char16_t *format, *value;
        const char* text;
    } cases[] = {
        {u"@", u"Plum", "Plum"},
        {u"@-@", u"Plum", "P-lum"},
        {u"(@@@) @@@-@@@@", u"5551234567", "(555) 123-4567"},
        {u"(@@@) @@@-@@@@", u"555", "(555)"},
        {u"(@@@) @@@-@@@@", u"", ""},
        {u"<@>", u"Plum", "<Plum>"},
        {u"\\@@", u"Plum", "@Plum"},
        {u"\"any text\"", u"Plum", "any text"},
        {u"[blue]@;none", u"Plum", "Plum in 16711680"},
        {u"[blue]@;none", nullptr, "none"},
        {u"@", nullptr, ""},
        {u"[GENERAL]", u"Plum", "Plum"},
        {u"", u"Plum", "Plum"},
        {u"[red]", u"Plum", "Plum in 255"},
        {u"[time]", u"Plum", "no format"},
        {u"@;@;@", u"Plum", "no format"},
    };
    for (const auto& [format, value, text] : cases) {
        const auto write = [value = value](const DisplayFormat& prepared, std::u16string& text) {
            return value ? prepared.formatText(value, text) : prepared.formatNull(text);
        };
        EXPECT_EQ(through(format, FormatKind::text, write), text) << toUtf8(format);
    }
}

TEST(DisplayFormats, takeEveryTypeOfNumber) {
    const DisplayFormat money = *DisplayFormat::prepare(u"#,##0.00", FormatKind::number), general;
    std::u16string text;
    money.formatDecimal(*parseDecimal("-1234567890123456789012345.675", 3), text);
    EXPECT_EQ(text, u"-1,234,567,890,123,456,789,012,345.68");
    general.formatDecimal(*parseDecimal("0.010", 3), text);
    EXPECT_EQ(text, u"0.01");
    general.formatDecimal(*parseDecimal("1234567890123456789012.125", 3), text);
    EXPECT_EQ(text, u"1234567890123456789012.125");
    general.formatReal(0.1F, text);
    EXPECT_EQ(text, u"0.1");

    // A format for another type shows the value as if there were none.
    money.formatText(u"Plum", text);
    EXPECT_EQ(text, u"Plum");
    money.formatDateTime(someDate, text);
    EXPECT_EQ(text, u"1/31/07");
}

TEST(DisplayFormats, ofDatesHaveAnEditingForm) {
    const struct {
        const char16_t* format;
        bool changes;
        const char16_t* text;
    } cases[] = {
        {u"[SHORTDATE] [TIME]", true, u"01/31/2007 21:05:09"},
        {u"dddd, d mmm yy", true, u"31, 31 01 2007"},
        {u"h:m am/pm", true, u"21:05  "},
        {u"hh:mm:ss.f \t", true, u"21:05:09.120000 \t"},
        {u"dd.mm.yyyy", false, u"31.01.2007"},
        {u"\"no code\"", false, u"no code"},
    };
    for (const auto& [format, changes, expected] : cases) {
        DisplayFormat prepared = *DisplayFormat::prepare(format, FormatKind::datetime);
        EXPECT_EQ(vxMakeEditDateFormat(prepared), changes) << toUtf8(format);
        std::u16string text;
        prepared.formatDateTime(joinDateTime(someDate, someTime), text);
        EXPECT_EQ(text, expected);
    }
    DisplayFormat none, number = *DisplayFormat::prepare(u"0", FormatKind::number);
    EXPECT_FALSE(vxMakeEditDateFormat(none) || vxMakeEditDateFormat(number));
}
