/*
 * Checks a small pattern language: Pattern::prepare() refuses an invalid pattern, and isIn() then
 * searches for a valid one anywhere in a text unless ^ or $ ties it to an end.
 */
#include "platform/text/pattern.h"

#include "platform/text/unicode.h"

#include <gtest/gtest.h>

namespace {

TEST(Pattern, findsText) {
    // A dot takes a line break and also a whole surrogate pair. ^ and $ are special only at the
    // start and the end of a pattern, so "x^2" is plain text. A backslash just makes the next
    // character ordinary: \d is the letter d, not a digit.
    const struct {
        std::u16string_view pattern, text;
        bool isIn;
    } cases[] = {
        {u"", u"anything", true},
        {u"bc", u"abcd", true},
        {u"BC", u"abcd", false},
        {u"^bc", u"abcd", false},
        {u"^abcd$", u"abcd", true},
        {u"^abc$", u"abc\n", false},
        {u"a.c", u"a\nc", true},
        {u"^.$", u"\U0001F600", true},
        {u"^[0-9]+$", u"2026", true},
        {u"^[0-9]+$", u"20a6", false},
        {u"^[^0-9]*$", u"none", true},
        {u"^[a\\]b-]+$", u"a]b-", true},
        {u"[ä-ü]", u"für", true},
        {u"^colou?r$", u"color", true},
        // All other characters stand for themselves.
        {u"(030) {1}|x", u"call (030) {1}|x", true},
        {u"a|b", u"a", false},
        {u"5$ each", u"5$ each", true},
        {u"x^2", u"x^2", true},
        {u"1\\.5\\$", u"1.5$", true},
        {u"1\\.5", u"1x5", false},
        {u"^a_b[_ ]$", u"a_b ", true},
        {u"\\d", u"5", false},
        {u"\\d", u"d", true},
    };
    for (const auto& [pattern, text, isIn] : cases) {
        const auto prepared = Pattern::prepare(pattern);
        ASSERT_TRUE(prepared) << toUtf8(pattern);
        EXPECT_EQ(prepared->isIn(text), isIn) << toUtf8(pattern) << " in " << toUtf8(text);
    }
}

TEST(Pattern, refusesInvalidPatterns) {
    // These are unclosed or empty sets, repetitions of nothing or of a repetition, a backslash at
    // the end, and a range in the wrong order.
    for (const auto* pattern : {u"[a", u"[", u"[]", u"[^]", u"*a", u"^+", u"a**", u"a\\", u"[z-a]", u"[a-"}) {
        EXPECT_FALSE(Pattern::prepare(pattern)) << toUtf8(pattern);
    }
}

// A search that tries one possibility after the other would practically never end here.
TEST(Pattern, takesLinearTime) {
    std::u16string pattern;
    for (int i = 0; i < 200; ++i) pattern += u"a*";
    EXPECT_FALSE(Pattern::prepare(pattern + u"b")->isIn(std::u16string(100'000, u'a')));
}

}  // namespace
