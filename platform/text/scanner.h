// The scanner for everything that people write for the engine: definitions, expressions, Describe and Modify texts, the
// rows of "data(". There are no other token rules anywhere.
//
//     word          salary, emp.salary.original, header.2, checkbox.3d, obj_$1: starts with a letter, "_" or "$" and
//                   goes on with letters, digits, "_", "$" and "."
//     integer, real 12 and 12.5, .5, 1e-3; never a sign, so "x -1" subtracts
//     string        'text' or "text", also over several lines; "~" escapes: ~" ~' ~~ ~\ and any other character stand
//                   for themselves, ~n ~r ~t for line feed, carriage return and TAB, ~65 for the character 65
//     columnNumber  #2 (its text is "2")
//     date          2003-01-31
//     time          10:20:30, with a fraction 10:20:30:250000 or 10:20:30.25
//     datetime      both with one blank between. The three go by their shape: 2003-02-30 is a date token, and whoever
//                   converts it finds out
//     comparison    <= <> >= are one punctuation token; every other character is a token of its own
//
// Texts of any size cost linear time, and a token costs no memory unless a string holds escapes. The source is
// borrowed: it must live as long as the scanner and the texts of its tokens.
//
//     Scanner scanner(u"color=\"255\" band=detail");
//     const auto name = scanner.take(TokenKind::word);
//     if (!name || !scanner.accept(u'=')) return syntaxError(scanner.place());
#pragma once

#include "platform/text/text.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

enum class TokenKind : std::uint8_t {
    end,
    word,
    integer,
    real,
    string,
    unclosedString,  // a quote without its partner, with all that follows; no parser takes it
    columnNumber,
    date,
    time,
    datetime,
    punctuation,  // all but the next three
    period,
    open,   // (
    close,  // )
};

struct Token {
    TokenKind kind = TokenKind::end;
    std::size_t start = 0;  // offsets into the source; a string includes its quotes
    std::size_t end = 0;
    std::size_t previousEnd = 0;  // of the token before
    std::u16string_view content;  // a string without quotes and escapes, a column number without "#"
    Text resolved;                // holds the content where escapes made it differ from the source

    Text text() const { return resolved.given() ? resolved : Text(content); }
    bool is(char16_t punctuation) const {
        return kind >= TokenKind::punctuation && content.size() == 1 && content[0] == punctuation;
    }
};

struct TextPlace {
    int line = 1;
    int column = 1;
};

class Scanner {
public:
    explicit Scanner(std::u16string_view source) : source_(source) {}

    // The token that comes next. At the end of the text that is TokenKind::end, again and again.
    const Token& peek();
    Token next();

    // The next token if it is of this kind, else nothing, and it stays the next one.
    std::optional<Token> take(TokenKind kind);
    std::optional<Token> takeNumber();  // integer or real

    // The same for tokens whose text is known.
    bool accept(TokenKind kind);
    bool accept(char16_t punctuation);            // also "(", ")" and "."
    bool acceptWord(std::string_view lowerCase);  // in any case

    // Makes a token the next one again, with everything that was read after it; line and column go back too.
    void putBack(const Token& token);

    bool atEnd() { return peek().kind == TokenKind::end; }

    // Behind the last token read, without the blanks that follow: the offset, the line and column (from 1) that error
    // messages name, and the unread text. takeRest reads on to the end and answers what is left without leading blanks.
    std::size_t position() const { return position_; }
    TextPlace place() const;
    std::u16string_view rest() const { return source_.substr(position_); }
    std::u16string_view takeRest();

    std::u16string_view source() const { return source_; }

private:
    std::u16string_view source_;
    std::size_t position_ = 0;
    Token ahead_;  // the token behind position_, once someone asked for it
    bool looked_ = false;
};

// Writes a text so that the scanner reads it back from between quotes: "~" goes before each of the special characters;
// a line feed among them becomes ~n, a carriage return ~r, a TAB ~t. Without them all that must be escaped between
// double quotes is.
void appendEscaped(std::u16string& to, std::u16string_view text, std::u16string_view special = u"\"\\~");
