#include "platform/values/collation.h"

#include "platform/settings/settings.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <random>
#include <string>

namespace {

std::string sortKey(std::u16string_view text) {
    std::string key;
    appendSortKey(key, text);
    return key;
}

int signOf(int difference) { return (difference > 0) - (difference < 0); }

TEST(TextOrder, isThatOfADictionary) {
    // Letters are compared first, then accents, then case. So "Ä z" is among the texts with "a".
    const std::u16string_view inOrder[] = {u"",  u" a",  u"-",   u"1",  u"10", u"9", u"a", u"A",
                                           u"á", u"a b", u"Ä z", u"ab", u"B",  u"z", u"Ж"};
    for (std::size_t i = 1; i < std::size(inOrder); ++i) {
        EXPECT_EQ(compareTexts(inOrder[i - 1], inOrder[i]), -1) << i;
        EXPECT_EQ(compareTexts(inOrder[i], inOrder[i]), 0) << i;
    }
}

// ASCII texts are compared by a fast method, and other texts by a general one. Both methods must sort texts in the same
// order as the sort keys of these texts.
TEST(TextOrder, isTheSameForTextsAndSortKeys) {
    std::mt19937 random(1);
    const std::u16string_view characters = u"aAbBcChHlLsSzZ 09-_'.\t\u0001\u0301éÅß";
    const auto randomText = [&] {
        std::u16string text;
        for (int size = random() % 6; size > 0; --size) text += characters[random() % characters.size()];
        return text;
    };
    for (const char* locale : {"", "de", "sv", "da", "cs", "hu", "th", "fr_CA", "ja"}) {
        ASSERT_TRUE(setTextOrder(locale));
        for (int i = 0; i < 20'000; ++i) {
            const std::u16string a = randomText(), b = randomText();
            const int result = compareTexts(a, b);
            ASSERT_EQ(result, signOf(sortKey(a).compare(sortKey(b))))
                << locale << ' ' << testing::PrintToString(a + u"|" + b);
            ASSERT_EQ(result, -compareTexts(b, a));
        }
    }
    EXPECT_FALSE(setTextOrder("nowhere"));
    EXPECT_TRUE(setTextOrder(""));
}

TEST(TextOrder, followsTheLanguage) {
    EXPECT_LT(compareTexts(u"ö", u"z"), 0);
    ASSERT_TRUE(setTextOrder("sv"));
    EXPECT_GT(compareTexts(u"ö", u"z"), 0);
    ASSERT_TRUE(setTextOrder("cs"));
    EXPECT_GT(compareTexts(u"ch", u"cz"), 0);
    EXPECT_TRUE(setTextOrder(""));
}

// The language that determines the order is chosen at the first comparison, so each case needs a process of its own.
TEST(TextOrderDeathTest, followsTheRegion) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto comesBehindZ = [](std::u16string_view settings) {
        useSettings(settings);
        std::exit(compareTexts(u"ö", u"z") > 0);
    };
    EXPECT_EXIT(comesBehindZ(u"[intl]\nsLocale=sv_SE"), testing::ExitedWithCode(1), "");
    EXPECT_EXIT(comesBehindZ(u"[intl]\nsLocale=?"), testing::ExitedWithCode(0), "");
}

}  // namespace
