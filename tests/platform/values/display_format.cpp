/*
 * Checks the texts that display formats produce from numbers, dates, texts and nulls. through()
 * prepares a format, lets a small function write one value with it, and returns the text together
 * with the colour. Most expected results are in tables, and the cases that depend on the region
 * follow them. Bracketed formats such as [currency] or [shortdate] take their form from the
 * settings, so these tests set the region first and reset it at the end. The last test covers
 * formats that are rewritten for editing.
 */
#include "platform/values/display_format.h"

#include "platform/settings/settings.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

#include "tests/platform/values/format_cases.h"

#include <gtest/gtest.h>

namespace {

// The check is whether there is a colour, not which one, so colour 0 also appears in the result.
std::string shown(const std::u16string& text, FormatColour colour) {
    return toUtf8(text) + (colour ? " in " + std::to_string(*colour) : "");
}

// The text is not empty at the start, so a method that appends instead of replacing would be
// noticed by the word "before" in the result. A format that cannot be prepared gives "no format",
// which a table can expect as well.
template <class Format>
std::string through(const char16_t* format, FormatKind kind, Format write) {
    const auto prepared = DisplayFormat::prepare(format, kind);
    if (!prepared) return "no format";
    std::u16string text = u"before";
    const FormatColour colour = write(*prepared, text);
    return shown(text, colour);
}

// DBL_MAX means null here, because the table has only doubles. This number itself can therefore
// not be tested.
std::string number(const char16_t* format, double value) {
    return through(format, FormatKind::number, [&](const DisplayFormat& prepared, std::u16string& text) {
        return value == DBL_MAX ? prepared.formatNull(text) : prepared.formatNumber(value, text);
    });
}

// The first value has no time and the second no date. 120000 microseconds are the .12 seconds that
// some formats show.
const VX_DATETIME someDate = *makeDate(2007, 1, 31);
const VX_DATETIME someTime = *makeTime(21, 5, 9, 120000);

}  // namespace

TEST(DisplayFormats, showNumbersByFormatAndRegion) {
    useSettings(u"");
    for (const auto& [format, value, text] : numberFormatCases)
        EXPECT_EQ(number(format, value), text) << toUtf8(format) << " " << value;

    useSettings(u"[intl]\nsDecimal=,\nsThousand=.\nsCurrency=kr.\niCurrency=3\niNegCurr=1");
    EXPECT_EQ(number(u"#,##0.00", 1234.5), "1.234,50");
    EXPECT_EQ(number(u"[general]", 1234.5), "1234,5");
    EXPECT_EQ(number(u"[currency]", 1234.5), "1.234,50 kr.");
    // Negative amounts have a layout of their own: the currency stands behind 1.234,50 but before
    // it if the amount is negative.
    EXPECT_EQ(number(u"[currency]", -1234.5), "-kr.1.234,50");
    useSettings(u"");
}

TEST(DisplayFormats, showDatesByFormatAndRegion) {
    useSettings(u"");
    const VX_DATETIME both = joinDateTime(someDate, someTime);
    const auto date = [](const char16_t* format, const VX_DATETIME& value) {
        return through(format, FormatKind::datetime, [&](const DisplayFormat& prepared, std::u16string& text) {
            return prepared.formatDateTime(value, text);
        });
    };
    for (const auto& [format, text] : dateFormatCases) EXPECT_EQ(date(format, both), text) << toUtf8(format);

    // [general] leaves out a time of midnight as if there were none. A format that asks for the
    // time shows 00:00:00, even if the value has only a date.
    EXPECT_EQ(date(u"[general]", joinDateTime(someDate, *makeTime(0, 0, 0))), "1/31/07");
    EXPECT_EQ(date(u"[general]", someDate), "1/31/07");
    EXPECT_EQ(date(u"[general]", someTime), "21:05:09");
    EXPECT_EQ(date(u"[shortdate] [time]", someDate), "1/31/07 00:00:00");
    EXPECT_EQ(date(u"[shortdate]", someTime), "");
    // The part behind the semicolon is used for a value with neither date nor time. The space
    // before the quoted text belongs to it.
    EXPECT_EQ(date(u"d; \"no date\"", {.year = ORVEX_NO_DATE, .hour = ORVEX_NO_TIME}), " no date");
    EXPECT_EQ(date(u"h AM/PM", *makeTime(0, 30, 0)), "12 AM");
    // Fields out of range must not be used as indexes unchecked. The month is counted from 0, so
    // 200 is shown as 201. The test leaves open how the rest looks.
    EXPECT_EQ(date(u"[general]", VX_DATETIME{.year = -32000, .month = 200, .day = 99, .hour = 99}).substr(0, 7),
              "201/99/");

    useSettings(u"[intl]\nsShortDate=dd.MM.yyyy\nsLongDate=dddd, d. MMMM yyyy\nsTime=h\nsLocale=de_DE");
    EXPECT_EQ(date(u"[shortdate] [time]", both), "31.01.2007 21h05h09");
    EXPECT_EQ(date(u"[longdate]", both), "Mittwoch, 31. Januar 2007");
    // The pattern has a quotation mark that is never closed, so the usual short date is used
    // instead.
    useSettings(u"[intl]\nsShortDate=dd\"");
    EXPECT_EQ(date(u"[shortdate]", both), "1/31/07");
    useSettings(u"");
}

TEST(DisplayFormats, insertTheCharactersOfATextIntoTheirPattern) {
    for (const auto& [format, value, text] : textFormatCases) {
        const auto write = [value = value](const DisplayFormat& prepared, std::u16string& text) {
            // A null pointer in the table means a null value, not an empty text.
            return value ? prepared.formatText(value, text) : prepared.formatNull(text);
        };
        EXPECT_EQ(through(format, FormatKind::text, write), text) << toUtf8(format);
    }
}

TEST(DisplayFormats, ofNumbersCanBeUsedForValuesOfAllTypes) {
    const DisplayFormat money = *DisplayFormat::prepare(u"#,##0.00", FormatKind::number), general;
    std::u16string text;
    // The number has 25 digits before the decimals, more than a double can keep. So the format
    // must work on the decimal digits themselves and round .675 to .68 there.
    money.formatDecimal(*parseDecimal("-1234567890123456789012345.675", 3), text);
    EXPECT_EQ(text, u"-1,234,567,890,123,456,789,012,345.68");
    general.formatDecimal(*parseDecimal("0.010", 3), text);
    EXPECT_EQ(text, u"0.01");
    general.formatDecimal(*parseDecimal("1234567890123456789012.125", 3), text);
    EXPECT_EQ(text, u"1234567890123456789012.125");

    // If the format is for another type, the value is shown as if there were no format.
    money.formatText(u"Plum", text);
    EXPECT_EQ(text, u"Plum");
    money.formatDateTime(someDate, text);
    EXPECT_EQ(text, u"1/31/07");
}

TEST(DisplayFormats, ofDatesBecomeNumericForEditing) {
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
    // The format is changed in place, and the result tells whether that was necessary. Names and
    // short codes become numbers of fixed width, so "dddd" and "d" both give 31. The hours change
    // to 24, and spaces take the place of am/pm.
    for (const auto& [format, changes, expected] : cases) {
        DisplayFormat prepared = *DisplayFormat::prepare(format, FormatKind::datetime);
        EXPECT_EQ(vxMakeEditDateFormat(prepared), changes) << toUtf8(format);
        std::u16string text;
        prepared.formatDateTime(joinDateTime(someDate, someTime), text);
        EXPECT_EQ(text, expected);
    }
    // A format that is empty or made for numbers has nothing to change.
    DisplayFormat none, number = *DisplayFormat::prepare(u"0", FormatKind::number);
    EXPECT_FALSE(vxMakeEditDateFormat(none) || vxMakeEditDateFormat(number));
}
