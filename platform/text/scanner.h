// The scanner for most texts that people write for the engine, such as definitions, expressions, Describe and Modify
// texts, and the rows in "data(". All of these have the same tokens:
//
//     word          salary, emp.salary.original, header.2, checkbox.3d, obj_$1: starts with a letter, "_" or "$" and
//                   goes on with letters, digits, "_", "$" and "."
//     integer, real 12 and 12.5, .5, 1e-3; never a sign, so "x -1" subtracts
//     string        'text' or "text", also over several lines; "~" escapes: ~" ~' ~~ ~\ and any other character stand
//                   for themselves, ~n ~r ~t for line feed, carriage return and TAB, ~65 for the character 65
//     columnNumber  #2 (its text is "2")
//     date          2003-01-31
//     time          10:20:30, with a fraction 10:20:30:250000 or 10:20:30.25
//     datetime      a date and a time with one space between. Only the form of these three is checked: 2003-02-30 is a
//                   date token, and the code that converts it has to reject it
//     comparison    <= <> >= are one punctuation token; every other character is a token of its own
//
// Scanning takes linear time. A token allocates no memory, unless it is a string with escapes. The source is borrowed:
// it must live as long as the scanner and the texts of its tokens.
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
    unclosedString,  // an opening quote without a closing one, and all text after it; usually a syntax error
    columnNumber,
    date,
    time,
    datetime,
    punctuation,  // comparison operators, and all characters without a kind of their own
    period,
    open,   // (
    close,  // )
};

struct Token {
    TokenKind kind = TokenKind::end;
    std::size_t start = 0;  // offsets into the source; a string includes its quotes
    std::size_t end = 0;
    std::size_t previousEnd = 0;  // the end of the previous token, to which putBack() returns
    // The text of the token. A string has no quotes here, and its escapes are resolved. A column number has no "#".
    std::u16string_view content;
    Text resolved;  // the content of a string with escapes, after they were resolved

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

    // Returns the next token without taking it. At the end of the source, returns TokenKind::end, however often it is
    // called.
    const Token& peek();
    Token next();

    // Takes the next token if it is of this kind. Otherwise returns std::nullopt, and the token stays the next one.
    std::optional<Token> take(TokenKind kind);
    std::optional<Token> takeNumber();  // takes an integer or a real number

    // Take the next token if it has this kind or text. Return whether it was taken.
    bool accept(TokenKind kind);
    bool accept(char16_t punctuation);            // also accepts "(", ")" and ".", which have kinds of their own
    bool acceptWord(std::string_view lowerCase);  // ignores the case of the source

    // Makes a token the next one again. Everything after it is read again, too, and position() returns to its earlier
    // value.
    void putBack(const Token& token);

    bool atEnd() { return peek().kind == TokenKind::end; }

    // The position after the last token that was taken, before any white space: as an offset, as a line and column for
    // error messages (from 1), and as the text from there on.
    std::size_t position() const { return position_; }
    TextPlace place() const;
    std::u16string_view rest() const { return source_.substr(position_); }
    // Takes everything up to the end, and returns it without leading white space.
    std::u16string_view takeRest();

    std::u16string_view source() const { return source_; }

private:
    std::u16string_view source_;
    std::size_t position_ = 0;
    Token ahead_;  // the next token, if `looked_` is true
    bool looked_ = false;
};

// Appends a text with escapes, so that the scanner reads the original text when it finds the result between quotes.
// `special` has the characters that need an escape. By default these are the ones for double quotes. Each gets a "~"
// before it, but a line feed becomes ~n, a carriage return ~r, and a TAB ~t. A zero character always becomes ~000.
void appendEscaped(std::u16string& to, std::u16string_view text, std::u16string_view special = u"\"\\~");
