/*
 * Edits a definition as plain text, so that everything outside the replaced part keeps its
 * spelling and layout. Pieces cuts the source into words, signs and quoted texts, find() walks
 * through them and returns positions in a Found, and the public functions cut or insert there with
 * replaced(). Positions fit only the string that was searched, so find() must run again after a
 * change.
 */
#include "letter_texts.h"

#include <algorithm>

namespace {

constexpr std::size_t npos = std::u16string::npos;

// Splits a definition into words and punctuation marks. A text in quotes is one piece.
class Pieces {
public:
    // Keeps only a view, so the source must outlive this object. piece() is empty until next() has
    // returned true.
    explicit Pieces(std::u16string_view source) : source_(source) {}

    std::size_t start = 0, end = 0;
    std::u16string_view piece() const { return source_.substr(start, end - start); }

    bool next() {
        start = std::min(source_.find_first_not_of(u" \t\r\n", end), source_.size());
        end = start;
        if (start == source_.size()) return false;
        const char16_t first = source_[end++];
        // A quoted text ends at the same kind of quote that began it. A "~" takes the next unit
        // with it, so "say ~"hi~"" is one piece. Without a closing quote, the piece runs to the
        // end of the source.
        if (first == u'"' || first == u'\'') {
            while (end < source_.size() && source_[end] != first) end += source_[end] == u'~' ? 2 : 1;
            end = std::min(end + 1, source_.size());
        } else if (isInWord(first)) {
            while (end < source_.size() && isInWord(source_[end])) ++end;
        }
        return true;
    }
    // Setting the bit 0x20 makes ASCII capitals small, so "Detail" matches "detail". The word that
    // is passed must have small letters already.
    bool isWord(std::u16string_view word) const {
        return std::ranges::equal(piece(), word, {}, [](char16_t unit) { return char16_t(unit | 0x20); });
    }
    bool isSign(char16_t sign) const { return piece() == std::u16string_view(&sign, 1); }

private:
    static bool isInWord(char16_t unit) {
        const char16_t letter = unit | 0x20;
        return (letter >= u'a' && letter <= u'z') || (unit >= u'0' && unit <= u'9') || unit == u'_' || unit == u'.' ||
               unit == u'$';
    }
    std::u16string_view source_;
};

// Puts an escaped text into double quotes. Drops the "~" before a backslash or an apostrophe, which need none there.
std::u16string quoted(std::u16string_view escaped) {
    std::u16string text = u"\"";
    for (std::size_t i = 0; i < escaped.size(); ++i) {
        const bool isPlain =
            escaped[i] == u'~' && i + 1 < escaped.size() && (escaped[i + 1] == u'\\' || escaped[i + 1] == u'\'');
        // Copies the "~" here and its partner below, so that in "~~'" the second "~" is not taken
        // for the escape of the apostrophe.
        if (!isPlain && escaped[i] == u'~' && i + 1 < escaped.size()) text += escaped[i++];
        if (isPlain) ++i;
        text += escaped[i];
    }
    return text + u'"';
}

// Replaces escapes such as "~n" by their characters, but not codes such as "~233". Two texts are compared in this form,
// because the same text can be written with or without escapes.
std::u16string withoutEscapes(std::u16string_view escaped) {
    std::u16string text;
    for (std::size_t i = 0; i < escaped.size(); ++i) {
        const bool isEscape = escaped[i] == u'~' && i + 1 < escaped.size();
        // Steps over the "~" and takes its partner at once: "~~n" gives "~n" and no line break,
        // and "~233" gives "233".
        const char16_t unit = escaped[i += isEscape];
        text += isEscape && unit == u'n'   ? u'\n'
                : isEscape && unit == u'r' ? u'\r'
                : isEscape && unit == u't' ? u'\t'
                                           : unit;
    }
    return text;
}

// The position of a statement in a definition, and of one of its attributes. A position is npos if there is no such
// statement or attribute.
struct Found {
    std::size_t inside = npos, end = npos;  // after the opening and the closing bracket of the statement
    std::size_t attribute = npos, value = npos, valueEnd = npos;

    // Call this only if the attribute was found, because substr() throws if `value` is npos.
    std::u16string_view valueIn(std::u16string_view definition) const {  // without quotes
        std::u16string_view text = definition.substr(value, valueEnd - value);
        const bool isQuoted = text.size() > 1 && (text[0] == u'"' || text[0] == u'\'');
        return isQuoted ? text.substr(1, text.size() - 2) : text;
    }
};
Found find(std::u16string_view definition, std::u16string_view statement, std::u16string_view attribute) {
    Found found;
    Pieces pieces(definition);
    for (int depth = 0; pieces.next();) {
        // Looks at the depth before this piece changes it. The same word inside the brackets of
        // another statement is not a match.
        const bool isWanted = depth == 0 && pieces.isWord(statement);
        depth += pieces.isSign(u'(') - pieces.isSign(u')');
        if (!isWanted || !pieces.next() || !pieces.isSign(u'(')) continue;
        found.inside = pieces.end;
        for (depth = 1; depth > 0 && pieces.next();) {
            depth += pieces.isSign(u'(') - pieces.isSign(u')');
            // Takes the first match directly inside the statement, not one in nested brackets.
            // Brackets in a quoted text don't change the depth, because the whole text is one
            // piece.
            if (depth != 1 || found.attribute != npos || !pieces.isWord(attribute)) continue;
            const std::size_t start = pieces.start;
            if (!pieces.next() || !pieces.isSign(u'=') || !pieces.next()) continue;
            found.attribute = start;
            found.value = pieces.start;
            found.valueEnd = pieces.end;
        }
        // If the closing bracket is missing, this is the end of the definition.
        found.end = pieces.end;
        return found;
    }
    return found;
}

std::u16string replaced(std::u16string_view text, std::size_t start, std::size_t end, std::u16string_view by) {
    return std::u16string(text.substr(0, start)).append(by).append(text.substr(end));
}

constexpr std::u16string_view settings = u"orvex", letterFile = u"richtext.initialfile";

}  // namespace

std::u16string withText(const std::u16string& definition, std::u16string_view band, std::u16string_view text) {
    const std::u16string attribute = u"text=" + quoted(text);
    const Found place = find(definition, band, u"text");
    // A missing attribute counts as an empty text, so an empty text is not added to a band that
    // has none.
    const std::u16string_view before = place.attribute == npos ? std::u16string_view() : place.valueIn(definition);
    if (withoutEscapes(before) == withoutEscapes(text)) return definition;
    if (place.attribute != npos) return replaced(definition, place.attribute, place.valueEnd, attribute);
    // For the text Hi, detail(height=80) becomes detail(text="Hi" height=80).
    if (place.inside != npos) return replaced(definition, place.inside, place.inside, attribute + u' ');
    // The empty attribute matches no piece, so this search only finds where the statement ends. If
    // there is no such statement, min() turns npos into the end of the definition.
    const std::size_t behind = std::min(find(definition, settings, {}).end, definition.size());
    return replaced(definition, behind, behind, u"\n" + std::u16string(band) + u"(" + attribute + u")");
}

std::u16string letterFileOf(const std::u16string& definition) {
    const Found place = find(definition, settings, letterFile);
    return place.attribute == npos ? std::u16string() : withoutEscapes(place.valueIn(definition));
}

std::u16string withoutLetterFile(const std::u16string& definition) {
    const Found place = find(definition, settings, letterFile);
    if (place.attribute == npos) return definition;
    const std::size_t next = definition.find_first_not_of(u" \t\r\n", place.valueEnd);
    // Decides which blanks go with the attribute. Before another attribute, those behind it go, so
    // (a=1 richtext.initialfile="x" b=2) becomes (a=1 b=2). At the end, the spaces in front go, so
    // (a=1 richtext.initialfile="x") becomes (a=1).
    const bool isLast = next == definition.npos || definition[next] == u')';
    std::size_t start = place.attribute;
    while (isLast && start > place.inside && definition[start - 1] == u' ') --start;
    return replaced(definition, start, isLast ? place.valueEnd : next, {});
}
