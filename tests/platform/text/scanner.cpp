/*
 * Checks that the scanner divides a source into tokens, keeps track of its place, and reads
 * escaped strings back. The expected tokens of scannerCases are compared with the output of
 * describeAll(), which takes tokens one by one and writes them with describe(). The other tests
 * call the scanner as a parser would, and a refused token must still be there for the next call.
 */
#include "platform/text/scanner.h"

#include "platform/text/unicode.h"
#include "scanner_cases.h"

#include <gtest/gtest.h>

#include <string>

namespace {

std::string describe(const Token& token) {
    // The kind is used as an index, so these names must follow the order of TokenKind up to
    // punctuation.
    constexpr const char* kinds[] = {"end",          "word", "integer", "real",    "string", "unclosedString",
                                     "columnNumber", "date", "time",    "datetime"};
    const std::string content = toUtf8(token.content);
    return token.kind >= TokenKind::punctuation ? content : kinds[static_cast<int>(token.kind)] + (":" + content);
}

std::string describeAll(std::u16string_view source) {
    std::string tokens;
    // The end token is never described, so an empty source gives an empty string.
    for (Scanner scanner(source); !scanner.atEnd();) {
        if (!tokens.empty()) tokens += ' ';
        tokens += describe(scanner.next());
    }
    return tokens;
}

TEST(Scanner, dividesTextsIntoTokens) {
    for (const auto& [source, tokens] : scannerCases) EXPECT_EQ(describeAll(source), tokens) << toUtf8(source);
}

TEST(Scanner, takesTokensByKind) {
    Scanner scanner(u"name Like 'A~'%' 12 (x");
    EXPECT_FALSE(scanner.take(TokenKind::string));
    // A word must match as a whole, but in any case: "like" accepts "Like" below.
    EXPECT_FALSE(scanner.acceptWord("nam"));
    EXPECT_TRUE(scanner.acceptWord("name"));
    EXPECT_TRUE(scanner.acceptWord("like"));
    const auto pattern = scanner.take(TokenKind::string);
    ASSERT_TRUE(pattern);
    EXPECT_EQ(scanner.takeNumber()->content, u"12");
    EXPECT_FALSE(scanner.accept(u')'));
    EXPECT_TRUE(scanner.accept(u'('));
    EXPECT_EQ(scanner.rest(), u"x");
    // text() resolves the escapes, even after the scanner has moved on. The start and end of the
    // token include its quotes.
    EXPECT_EQ(pattern->text(), u"A'%");
    EXPECT_EQ(scanner.source().substr(pattern->start, pattern->end - pattern->start), u"'A~'%'");
}

TEST(Scanner, putsTokensBackWithTheirPosition) {
    Scanner scanner(u"release 10;\r\n  total  (\r'a\nb' x");
    scanner.next(), scanner.next(), scanner.next();
    const TextPlace before = scanner.place();
    // "release 10;" has 11 characters, so the place is column 12, before the line break is
    // skipped.
    EXPECT_EQ(before.line, 1);
    EXPECT_EQ(before.column, 12);
    const Token word = scanner.next();
    EXPECT_EQ(scanner.place().line, 2);
    EXPECT_EQ(scanner.place().column, 8);
    scanner.next();
    EXPECT_EQ(scanner.next().content, u"a\nb");
    // \r\n is one line break, the single \r is the second, and the \n within the string is the
    // third. After it, b' fills two columns.
    EXPECT_EQ(scanner.place().line, 4);
    EXPECT_EQ(scanner.place().column, 3);
    // This goes back to the place before the blanks that precede the word, not to the word itself.
    scanner.putBack(word);
    EXPECT_EQ(scanner.place().column, before.column);
    EXPECT_EQ(scanner.next().content, u"total");
    EXPECT_EQ(scanner.takeRest(), u"(\r'a\nb' x");
    EXPECT_TRUE(scanner.accept(TokenKind::end) && scanner.accept(TokenKind::end));
}

// A parser tries several kinds for each token. Even so, a long token must be read only once.
TEST(Scanner, readsALongTokenOnlyOnce) {
    const std::u16string inside(5'000'000, u'x');
    const std::u16string source = u"'" + inside + u"' \"" + inside;
    Scanner scanner(source);
    // Reading the string again each time would mean five billion characters.
    for (int attempt = 0; attempt < 1000; ++attempt) EXPECT_FALSE(scanner.take(TokenKind::word));
    EXPECT_EQ(scanner.take(TokenKind::string)->content.size(), inside.size());
    for (int attempt = 0; attempt < 1000; ++attempt) EXPECT_FALSE(scanner.take(TokenKind::string));
    // The string and its two quotes fill size + 2 columns.
    EXPECT_EQ(scanner.place().column, static_cast<int>(inside.size()) + 3);
    EXPECT_EQ(scanner.next().kind, TokenKind::unclosedString);
    EXPECT_TRUE(scanner.atEnd());
}

TEST(Scanner, readsEscapedTextsBack) {
    const std::u16string text = u"a \"b\" 'c' ~n \\ ~\r\n\t";
    // Both sets contain the double quote, which would end the string, and the tilde. Otherwise the
    // "~n" in the text would be read back as a line break.
    for (const std::u16string_view special : {u"\"\\~", u"\"'~\n\r\t"}) {
        std::u16string written = u"\"";
        appendEscaped(written, text, special);
        written += u'"';
        EXPECT_EQ(Scanner(written).next().text(), text);
    }
    std::u16string written;
    appendEscaped(written, u"say \"no\"\n~", u"\"~\n");
    EXPECT_EQ(written, uR"(say ~"no~"~n~~)");
}

}  // namespace
