/*
 * Cuts a source into tokens on demand, looking one token ahead. peek() has a new Reader scan from
 * `position_` and keeps the token in `ahead_`; next() hands it out and moves `position_` to its
 * end. The take and accept methods are built on these two. While `looked_` is true, `ahead_` is
 * the token that follows `position_`, so code that moves `position_` must update `looked_` too. A
 * Reader chooses the kind of a token by its first units and serves for one token only.
 */
#include "platform/text/scanner.h"

#include "platform/text/unicode.h"

namespace {

bool startsWord(char16_t unit) { return isLetter(unit) || unit == u'_' || unit == u'$'; }
bool isInWord(char16_t unit) { return isInName(unit) || unit == u'.'; }

// Reads the first token at or after an offset.
class Reader {
public:
    Reader(std::u16string_view source, std::size_t at) : source_(source), at_(at) {}

    Token read(std::size_t previousEnd) {
        at_ = skipped(at_, isWhiteSpace);
        token_.start = at_;
        token_.previousEnd = previousEnd;
        if (at_ < source_.size()) token_.kind = readKind();
        token_.end = at_;
        if (!hasContent_) token_.content = source_.substr(token_.start, at_ - token_.start);
        return std::move(token_);
    }

private:
    // Gives a zero unit past the end. That is no digit, sign or period, so callers can look ahead
    // without checking the length.
    char16_t unit(std::size_t at) const { return at < source_.size() ? source_[at] : u'\0'; }

    template <class Test>
    std::size_t skipped(std::size_t at, Test test) const {
        while (at < source_.size() && test(source_[at])) ++at;
        return at;
    }

    TokenKind readKind() {
        const char16_t first = source_[at_];
        if (startsWord(first)) return at_ = skipped(at_, isInWord), TokenKind::word;
        if (isDigit(first) || (first == u'.' && isDigit(unit(at_ + 1)))) return readNumberOrMoment();
        if (first == u'"' || first == u'\'') return readString(first);
        if (first == u'#' && isDigit(unit(at_ + 1))) return readColumnNumber();
        return readPunctuation(first);
    }

    TokenKind readPunctuation(char16_t first) {
        ++at_;
        if (first == u'(') return TokenKind::open;
        if (first == u')') return TokenKind::close;
        if (first == u'.') return TokenKind::period;
        const char16_t second = unit(at_);
        if ((first == u'<' && (second == u'=' || second == u'>')) || (first == u'>' && second == u'=')) ++at_;
        return TokenKind::punctuation;
    }

    TokenKind readColumnNumber() {
        at_ = skipped(at_ + 1, isDigit);
        setContent(source_.substr(token_.start + 1, at_ - token_.start - 1));
        return TokenKind::columnNumber;
    }

    // Returns the offset after a text of this shape, or 0 if there is none at `at`, or if another digit follows it. "0"
    // in the shape means any digit.
    std::size_t behindShape(std::size_t at, std::u16string_view shape) const {
        for (const char16_t wanted : shape) {
            if (wanted == u'0' ? !isDigit(unit(at)) : unit(at) != wanted) return 0;
            ++at;
        }
        // Without this check, "10:20:301" would become the time 10:20:30 and the integer 1.
        return isDigit(unit(at)) ? 0 : at;
    }

    std::size_t behindTime(std::size_t at) const {
        std::size_t end = behindShape(at, u"00:00:00");
        if (!end) end = behindShape(at, u"0:00:00");
        // A ":" or "." belongs to the time only if a digit follows. In "10:20:30." the period is a
        // token of its own.
        const bool hasFraction = end && (unit(end) == u':' || unit(end) == u'.') && isDigit(unit(end + 1));
        return hasFraction ? skipped(end + 1, isDigit) : end;
    }

    TokenKind readNumberOrMoment() {
        // The longest forms are tried first, because a date, a time and a number can all start
        // with the same digits. In "2003-01-31 10:20" the time is incomplete, so the token is the
        // date and ends before the space.
        if (const std::size_t behindDate = behindShape(at_, u"0000-00-00")) {
            const std::size_t behind = unit(behindDate) == u' ' ? behindTime(behindDate + 1) : 0;
            at_ = behind ? behind : behindDate;
            return behind ? TokenKind::datetime : TokenKind::date;
        }
        if (const std::size_t behind = behindTime(at_)) return at_ = behind, TokenKind::time;
        return readNumber();
    }

    TokenKind readNumber() {
        TokenKind kind = TokenKind::integer;
        at_ = skipped(at_, isDigit);
        if (unit(at_) == u'.' && isDigit(unit(at_ + 1))) {
            at_ = skipped(at_ + 1, isDigit);
            kind = TokenKind::real;
        }
        // An "e" without digits is left for the next token: "12em" is the integer 12 and the word
        // "em". In "1e-3" the "e" is at offset 1 and `hasSign` adds 1, so `digits` is 3.
        if (unit(at_) == u'e' || unit(at_) == u'E') {
            const bool hasSign = unit(at_ + 1) == u'+' || unit(at_ + 1) == u'-';
            const std::size_t digits = at_ + 1 + hasSign;
            if (isDigit(unit(digits))) {
                at_ = skipped(digits, isDigit);
                kind = TokenKind::real;
            }
        }
        return kind;
    }

    TokenKind readString(char16_t quote) {
        bool hasEscapes = false;
        std::size_t at = at_ + 1;
        for (; at < source_.size() && source_[at] != quote; ++at) {
            // Skips the unit after "~", so that an escaped quote doesn't close the string. If "~"
            // is the last unit of the source, `at` ends one beyond the size, hence the ">=" below.
            if (source_[at] == u'~') hasEscapes = true, ++at;
        }
        const std::u16string_view inside = source_.substr(at_ + 1, at - at_ - 1);
        if (at >= source_.size()) {
            at_ = source_.size();
            return TokenKind::unclosedString;
        }
        at_ = at + 1;
        if (hasEscapes) token_.resolved = resolve(inside);
        // The view points into the shared memory of `resolved`, not into the token itself, so it
        // stays valid when the token is moved or copied.
        setContent(hasEscapes ? token_.resolved.view() : inside);
        return TokenKind::string;
    }

    static Text resolve(std::u16string_view inside) {
        // The length of `inside` is enough room, because an escape of two to four units becomes a
        // single one.
        return Text::written(inside.size(), [&](char16_t* to) {
            char16_t* const start = to;
            for (std::size_t at = 0; at < inside.size();) {
                const char16_t unit = inside[at++];
                *to++ = unit == u'~' ? resolveEscape(inside, at) : unit;
            }
            return to - start;
        });
    }

    static char16_t resolveEscape(std::u16string_view inside, std::size_t& at) {
        const char16_t unit = inside[at++];
        if (unit == u'n') return u'\n';
        if (unit == u'r') return u'\r';
        if (unit == u't') return u'\t';
        if (!isDigit(unit)) return unit;
        int code = unit - u'0';
        // Reads at most three digits: "~0651" is the character 65 and then a "1".
        for (int digits = 1; digits < 3 && at < inside.size() && isDigit(inside[at]); ++digits) {
            code = code * 10 + (inside[at++] - u'0');
        }
        return static_cast<char16_t>(code);
    }

    void setContent(std::u16string_view content) {
        token_.content = content;
        hasContent_ = true;
    }

    std::u16string_view source_;
    std::size_t at_;
    Token token_;
    bool hasContent_ = false;
};

}  // namespace

const Token& Scanner::peek() {
    if (!looked_) ahead_ = Reader(source_, position_).read(position_);
    looked_ = true;
    return ahead_;
}

Token Scanner::next() {
    peek();
    // The end token is copied and stays in `ahead_`. `position_` stays behind the last real token,
    // so place() doesn't count trailing white space.
    if (ahead_.kind == TokenKind::end) return ahead_;
    position_ = ahead_.end;
    looked_ = false;
    return std::move(ahead_);
}

std::optional<Token> Scanner::take(TokenKind kind) {
    if (peek().kind != kind) return std::nullopt;
    return next();
}

std::optional<Token> Scanner::takeNumber() {
    return peek().kind == TokenKind::integer ? take(TokenKind::integer) : take(TokenKind::real);
}

bool Scanner::accept(TokenKind kind) { return take(kind).has_value(); }

bool Scanner::accept(char16_t punctuation) {
    if (!peek().is(punctuation)) return false;
    next();
    return true;
}

bool Scanner::acceptWord(std::string_view lowerCase) {
    if (peek().kind != TokenKind::word || !isWord(ahead_.content, lowerCase)) return false;
    next();
    return true;
}

// The token must come from this scanner, because its offsets are used unchecked. A token that was
// already peeked is dropped and read again later.
void Scanner::putBack(const Token& token) {
    position_ = token.previousEnd;
    ahead_ = token;
    looked_ = true;
}

TextPlace Scanner::place() const {
    const std::u16string_view read = source_.substr(0, position_);
    TextPlace place;
    std::size_t lineStart = 0;
    for (std::size_t at = 0; at < read.size(); ++at) {
        const bool endsLine = read[at] == u'\n' || (read[at] == u'\r' && source_.substr(at + 1, 1) != u"\n");
        if (!endsLine) continue;
        ++place.line;
        lineStart = at + 1;
    }
    place.column = static_cast<int>(read.size() - lineStart) + 1;
    return place;
}

std::u16string_view Scanner::takeRest() {
    // Starts at `position_`, so a token that was only peeked is still part of the result.
    std::u16string_view rest = this->rest();
    while (!rest.empty() && isWhiteSpace(rest.front())) rest.remove_prefix(1);
    position_ = source_.size();
    looked_ = false;
    return rest;
}

// A caller that passes its own `special` must include "~" and the enclosing quote, or the scanner
// will not read the same text back.
void appendEscaped(std::u16string& to, std::u16string_view text, std::u16string_view special) {
    to.reserve(to.size() + text.size());
    for (const char16_t unit : text) {
        if (unit == u'\0') {  // a zero character would end the text for code that reads it as a C string
            // All three digits are needed: a zero character before a "5" would otherwise give
            // "~05", which reads as the character 5.
            to += u"~000";
            continue;
        }
        if (special.find(unit) == std::u16string_view::npos) {
            to += unit;
            continue;
        }
        to += u'~';
        to += unit == u'\n' ? u'n' : unit == u'\r' ? u'r' : unit == u'\t' ? u't' : unit;
    }
}
