/*
 * Checks the helpers for UTF-16 text: changing case, comparing names in any case, classifying and
 * trimming characters, and converting from and to UTF-8. The cases for UTF-8 run in both
 * directions, and invalid input must give replacement characters instead of an error.
 */
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <unordered_map>

namespace {

TEST(Letters, changeCaseWithoutChangingTheLength) {
    // Each character is replaced by one of the same length. So ß stays in upper case, since SS
    // would be longer, and İ becomes a plain i.
    const struct {
        std::u16string_view text, lower, upper;
    } cases[] = {
        {u"Emp_Name1", u"emp_name1", u"EMP_NAME1"},
        {u"Größe", u"größe", u"GRÖßE"},
        {u"ЖУк Σας İI", u"жук σας ii", u"ЖУК ΣΑΣ İI"},
        {u"\U0001F600a", u"\U0001F600a", u"\U0001F600A"},
    };
    for (const auto& [text, lower, upper] : cases) {
        EXPECT_EQ(lowerCase(Text(text)), lower);
        EXPECT_EQ(upperCase(Text(text)), upper);
        std::u16string buffer(text);
        makeUpperCase(buffer);
        EXPECT_EQ(buffer, upper);
    }
    const Text name(u"salary");
    // Nothing had to change, so no new content was made.
    EXPECT_TRUE(lowerCase(name).sharesWith(name));
}

TEST(Names, areEqualInAnyCase) {
    std::unordered_map<Text, int, NameHash, SameName> columns{{u"salary", 1}, {u"größe", 2}};
    // The map has Text keys but is searched with a view, so NameHash must give equal values for
    // names that differ only in case.
    EXPECT_EQ(columns.find(std::u16string_view(u"SALARY"))->second, 1);
    EXPECT_EQ(columns.find(std::u16string_view(u"GRÖßE"))->second, 2);
    EXPECT_FALSE(columns.contains(std::u16string_view(u"salary ")));

    EXPECT_TRUE(isWord(u"AllAbove", "allabove"));
    EXPECT_FALSE(isWord(u"allabove2", "allabove"));
    EXPECT_LT(compareWord(u"BAND", "border"), 0);
    // A word that is the beginning of another one comes first.
    EXPECT_LT(compareWord(u"height", "height.autosize"), 0);
    // The order follows the character codes, not the alphabet: é comes after Z.
    EXPECT_GT(compareNames(u"é", u"Z"), 0);
}

TEST(Letters, areDistinguishedFromDigitsAndSpaces) {
    for (const char16_t unit : std::u16string_view(u"aZéЖ字ा")) EXPECT_TRUE(isLetter(unit)) << int(unit);
    for (const char16_t unit : std::u16string_view(u"0_$-\u00A0")) EXPECT_FALSE(isLetter(unit)) << int(unit);
    for (const char16_t unit : std::u16string_view(u" \t\n\u00A0\u3000\uFEFF"))
        EXPECT_TRUE(isWhiteSpace(unit)) << int(unit);
    EXPECT_EQ(trimmed(u"  a b  "), u"a b");
    EXPECT_EQ(trimmed(u"   "), u"");
    EXPECT_EQ(withoutTrailing(u"1.500", u'0'), u"1.5");
    // The tab is not removed, and it protects the blank behind it.
    EXPECT_EQ(withoutLeading(u"\t a"), u"\t a");
    EXPECT_EQ(numberOf(u'a', u"banana"), 3u);
    std::u16string text = u"x=";
    // The smallest number has no positive counterpart in 64 bits, so it cannot simply be negated
    // and written.
    appendNumber(text, INT64_MIN);
    EXPECT_EQ(text, u"x=-9223372036854775808");
}

TEST(Utf8, convertsInBothDirections) {
    const struct {
        std::string_view utf8;
        std::u16string_view text;
    } cases[] = {
        {"", u""},
        {"seven..", u"seven.."},
        {"exactly eight and more than sixteen", u"exactly eight and more than sixteen"},
        {"Größe in Österreich: 7 €", u"Größe in Österreich: 7 €"},
        {"\xF0\x9F\x98\x80 and \xF4\x8F\xBF\xBF", u"\U0001F600 and \U0010FFFF"},
        {"字字字字字字字字字字字字字字字字字字字字", u"字字字字字字字字字字字字字字字字字字字字"},
    };
    for (const auto& [utf8, text] : cases) {
        EXPECT_EQ(fromUtf8(utf8), text);
        EXPECT_EQ(toUtf8(text), utf8);
        std::u16string appended = u"+";
        // The converted text goes after the existing content, which must stay.
        appendFromUtf8(appended, utf8);
        EXPECT_EQ(appended, u"+" + std::u16string(text));
    }
}

TEST(Utf8, replacesInvalidBytes) {
    const struct {
        std::string_view utf8;
        std::u16string_view text;
    } cases[] = {
        {"a\x80z", u"a\uFFFDz"},                            // a continuation byte without a lead byte
        {"\xC3", u"\uFFFD"},                                // the text ends within a character
        {"\xE2\x82z", u"\uFFFDz"},                          // an incomplete character is replaced only once
        {"\xC0\xAF", u"\uFFFD\uFFFD"},                      // "/" in two bytes, which is not allowed
        {"\xED\xA0\x80", u"\uFFFD\uFFFD\uFFFD"},            // half a surrogate pair
        {"\xF4\x90\x80\x80", u"\uFFFD\uFFFD\uFFFD\uFFFD"},  // U+110000, which is after the last character
    };
    for (const auto& [utf8, text] : cases) EXPECT_EQ(fromUtf8(utf8), text);
    // Neither half has its partner directly beside it, so each of the three is replaced on its
    // own, also at the end. The array has no final zero, so its length is passed.
    const char16_t halves[] = {u'a', 0xD83D, u'b', 0xDE00, 0xD83D};
    EXPECT_EQ(toUtf8({halves, 5}), "a\uFFFDb\uFFFD\uFFFD");
}

}  // namespace
