/*
 * Checks LikePattern in two ways. A table covers chosen texts, among them escaped characters. Then
 * every short pattern over a small alphabet is matched against every short text, and each answer
 * is compared with that of a plain recursive matcher, which tries all ways to divide the text.
 */
#include "engine/expr/like.h"

#include <gtest/gtest.h>

#include <string>

TEST(Like, matchesWildcardsAndEscapedCharacters) {
    const struct {
        std::u16string_view text, pattern;
        bool matches;
        char16_t escape = 0;
    } cases[] = {
        {u"abc", u"a%", true},
        {u"abc", u"a_c", true},
        {u"abc", u"ABC", false},
        {u"abc", u"ab", false},
        {u"abc", u"%", true},
        {u"", u"%", true},
        {u"", u"", true},
        {u"abc", u"a%%", true},
        {u"", u"%%", true},
        {u"xyab", u"%ab", true},
        {u"abxab", u"%ab", true},
        {u"ab", u"%abc", false},
        {u"ab", u"ab%b", false},
        {u"one two three", u"one%two%ee", true},
        {u"xaby", u"%ab_", true},
        {u"xabyab1", u"%ab_", true},
        {u"Mia Müller", u"%M_ller", true},
        {u"abc", u"__%", true},
        {u"a", u"__%", false},
        {u"a%", u"a!%", true, u'!'},
        {u"ab", u"a!%", false, u'!'},
        {u"a!", u"a!!", true, u'!'},
        {u"a", u"a!", false, u'!'},
    };
    for (const auto& [text, pattern, matches, escape] : cases)
        EXPECT_EQ(LikePattern(pattern, escape).matches(text), matches)
            << std::string(text.begin(), text.end()) << " like " << std::string(pattern.begin(), pattern.end());
}

// Whether a text matches a pattern, found out by trying all possibilities.
static bool fits(std::u16string_view text, std::u16string_view pattern) {
    if (pattern.empty()) return text.empty();
    // A "%" either matches nothing more and is dropped, or takes one character and stays. Each
    // call shortens the text or the pattern, so the recursion ends.
    if (pattern[0] == u'%') return fits(text, pattern.substr(1)) || (!text.empty() && fits(text.substr(1), pattern));
    return !text.empty() && (pattern[0] == u'_' || pattern[0] == text[0]) && fits(text.substr(1), pattern.substr(1));
}

TEST(Like, findsEveryPossibleMatch) {
    // Gives each number its own text, beginning with the empty text for 0. With the letters "ab",
    // 1 is "a", 2 is "b", 3 is "aa" and 4 is "ba".
    const auto written = [](int number, std::u16string_view letters) {
        std::u16string text;
        for (; number > 0; number = (number - 1) / static_cast<int>(letters.size()))
            text += letters[(number - 1) % letters.size()];
        return text;
    };
    for (int i = 0; i < 5461; ++i) {  // all patterns of up to 6 characters
        const std::u16string pattern = written(i, u"ab_%");
        const LikePattern prepared(pattern, 0);
        // 1 + 2 + 4 + ... + 64 = 127, so these are all texts of up to 6 letters.
        for (int j = 0; j < 127; ++j) {
            const std::u16string text = written(j, u"ab");
            ASSERT_EQ(prepared.matches(text), fits(text, pattern))
                << std::string(text.begin(), text.end()) << " like " << std::string(pattern.begin(), pattern.end());
        }
    }
}
