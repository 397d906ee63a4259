// LIKE does not try all ways to fit a pattern; definitions rely on what it finds.
#include "engine/expr/like.h"

#include <gtest/gtest.h>

TEST(Like, patterns) {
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
        {u"abc", u"a%%", false},
        {u"abc", u"%%", false},
        {u"xyab", u"%ab", true},
        {u"abxab", u"%ab", true},
        {u"ab", u"%abc", false},
        {u"ab", u"ab%b", false},
        {u"one two three", u"one%two%ee", true},
        {u"xaby", u"%ab_", true},
        {u"xabyab1", u"%ab_", false},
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
