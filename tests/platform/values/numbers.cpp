#include "platform/values/decimal.h"
#include "platform/values/number_text.h"

#include "platform/settings/settings.h"

#include "tests/platform/values/parsing_cases.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace {

std::string ascii(std::u16string_view text) { return {text.begin(), text.end()}; }

std::string decimal(const std::optional<VX_DECIMAL>& value) { return value ? ascii(plainText(*value)) : "nothing"; }

}  // namespace

TEST(Numbers, areReadFromTexts) {
    const auto expect = [](const char16_t* text, const char16_t* wanted, NumberForm form) {
        const auto value = parseNumber(text, form);
        EXPECT_EQ(value ? ascii(plainText(*value)) : "nothing", wanted ? ascii(wanted) : "nothing") << ascii(text);
    };
    for (const auto& [text, neutral, point, comma, typed] : numberTextCases) {
        useSettings(u"[intl]\nsDecimal=,\nsThousand=.");
        expect(text, neutral, NumberForm::neutral);
        expect(text, comma, NumberForm::regional);
        expect(text, typed, NumberForm::typed);
        useSettings(u"");
        expect(text, point, NumberForm::regional);
        expect(text, point, NumberForm::typed);
    }
    EXPECT_TRUE(isNumber(u"1" + std::u16string(300, u'0') + u"." + std::u16string(100000, u'7'), NumberForm::neutral));
    EXPECT_EQ(leadingNumber(u"12.5 kg", NumberForm::neutral), 12.5);
    EXPECT_EQ(leadingNumber(u"kg", NumberForm::neutral), 0);
    EXPECT_EQ(leadingNumber(u"3 e5", NumberForm::neutral), 3);

    useSettings(u"[intl]\nsDecimal=,\nsThousand=\u00A0");
    EXPECT_EQ(parseNumber(u"1 234\u202F567,5", NumberForm::regional), 1234567.5);
    EXPECT_EQ(neutralNumber(u"1 234,50"), u"1234.50");
    EXPECT_EQ(parseNumber(u"1.500", NumberForm::typed), 1.5);
    EXPECT_EQ(neutralNumber(u"plum, 5"), u"plum, 5");
    EXPECT_EQ(regionalNumber(u"1234.50"), u"1234,50");
    useSettings(u"");
}

TEST(Numbers, areUnchangedWhenWrittenAndRead) {
    std::mt19937_64 random(1);
    for (int i = 0; i < 100000; ++i) {
        const double value = std::bit_cast<double>(random());
        if (!std::isfinite(value)) continue;
        ASSERT_EQ(parseNumber(plainText(value), NumberForm::neutral), value) << ascii(plainText(value));
    }
    EXPECT_EQ(plainText(100000.0), u"100000");
    EXPECT_EQ(plainText(0.1), u"0.1");
    EXPECT_EQ(plainText(0.1F), u"0.1");
    EXPECT_EQ(plainText(1e20), u"1e+20");
    EXPECT_EQ(plainText(0.0), u"0");
}

TEST(Numbers, areConvertedToWholeNumbersOrRefused) {
    EXPECT_EQ(parseLong(u"2147483647", NumberForm::neutral), INT32_MAX);
    EXPECT_FALSE(parseLong(u"2147483648", NumberForm::neutral));
    EXPECT_EQ(parseLong(u"-2.9e0", NumberForm::neutral), -2);
    EXPECT_EQ(parseULong(u"4294967295", NumberForm::neutral), UINT32_MAX);
    EXPECT_FALSE(parseULong(u"4294967296", NumberForm::neutral));
    EXPECT_FALSE(parseULong(u"-2", NumberForm::neutral));

    const double flagged = 0x40000000 * 2.0 + 255;
    EXPECT_EQ(static_cast<std::uint32_t>(lowInt32(flagged)), 0x800000FFu);
    EXPECT_EQ(lowInt32(-1.9), -1);
    EXPECT_EQ(nearestInt32(flagged), INT32_MAX);
    EXPECT_EQ(nearestInt32(-1e300), INT32_MIN);
    for (const double odd : {1e300, -1e300, double(INFINITY), double(NAN)}) EXPECT_EQ(lowInt32(odd), 0);
    EXPECT_EQ(nearestInt32(NAN), 0);
}

TEST(Decimals, areExact) {
    const struct {
        const char* text;
        int scale;
        const char* value;
    } cases[] = {
        {"12.5", 2, "12.50"},
        {"-0.005", 2, "-0.01"},
        {"-0.004", 2, "0.00"},
        {"1.005", 2, "1.01"},
        {"9.995", 2, "10.00"},
        {"0.5", 0, "1"},
        {"1.23456789", keepScale, "1.23456789"},
        {"1.50", keepScale, "1.50"},
        {"0.1234567890123456785", keepScale, "0.123456789012345679"},
        {"1234567890123.123456789012345678", 18, "1234567890123.123456789012345678"},
        {"9999999999999999999999999999999", 0, "9999999999999999999999999999999"},
        {"10000000000000000000000000000000", 0, "nothing"},
        {"9999999999999999999999999999999.5", 0, "nothing"},
        {"9999999999999999999999999999999", 1, "nothing"},
        {"1.5e3", 0, "1500"},
        {"15e-1", keepScale, "1.5"},
        {"1e30", 0, "1000000000000000000000000000000"},
        {"1e999999999999", 0, "nothing"},
        {"0e999999999999", 0, "0"},
        {"1e-999999999999", 2, "0.00"},
        {"7", 99, "7.000000000000000000"},
        {"1.2.3", 2, "nothing"},
        {"", 2, "nothing"},
        {"-", 2, "nothing"},
    };
    for (const auto& [text, scale, value] : cases) EXPECT_EQ(decimal(parseDecimal(text, scale)), value) << text;

    const VX_DECIMAL value = *parseDecimal("-9999999999999.999999999999999999", 18);
    EXPECT_EQ(value.word[7], 0);
    EXPECT_EQ(decimal(rescaled(value, 2)), "-10000000000000.00");
    EXPECT_EQ(decimal(makeDecimal(1.005, 2)), "1.01");
    EXPECT_EQ(decimal(makeDecimal(0.1F, keepScale)), "0.1");
    EXPECT_EQ(decimal(makeDecimal(INT64_MIN, 1)), "-9223372036854775808.0");
    EXPECT_EQ(decimal(makeDecimal(std::nan(""), 1)), "nothing");
    EXPECT_EQ(toDouble(*parseDecimal("0.1", 1)), 0.1);
    EXPECT_EQ(toDouble(*parseDecimal("-1234567890123456789012.5", 1)), -1234567890123456789012.5);
}

TEST(Decimals, compareByValue) {
    const char* ascending[] = {
        "-9999999999999999999999999999999", "-2.5", "-2.49", "0", "0.000000000000000001", "2.4", "2.5", "10",
        "9999999999999.999999999999999999"};
    for (std::size_t i = 0; i < std::size(ascending); ++i)
        for (std::size_t j = 0; j < std::size(ascending); ++j)
            EXPECT_EQ(compareDecimals(*parseDecimal(ascending[i], keepScale), *parseDecimal(ascending[j], keepScale)),
                      (i > j) - (i < j));
    EXPECT_EQ(compareDecimals(*parseDecimal("2.50", 2), *parseDecimal("2.5", 1)), 0);
    EXPECT_EQ(compareDecimals(*parseDecimal("-0", 0), *parseDecimal("0", 5)), 0);
}
