// Characters, names and UTF-8.
//
// Changing the case never changes the length: every code unit has one counterpart in the other case, so offsets into a
// text stay valid ("ß" has no capital here).
//
// Names (columns, objects, attributes, keywords) are equal if they differ only by case. A table keyed by names is
// std::unordered_map<Text, T, NameHash, SameName>; it can be searched by a string_view. To sort texts as people expect
// it, use platform/values/collation.h instead.
#pragma once

#include "platform/text/text.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// Characters. Letters are those of all scripts, together with their marks and their own digits. Each half of a
// surrogate pair counts as a letter, too. isDigit() only accepts 0 to 9.
bool isLetter(char16_t unit);
constexpr bool isDigit(char16_t unit) { return unit >= u'0' && unit <= u'9'; }
inline bool isInName(char16_t unit) { return isLetter(unit) || isDigit(unit) || unit == u'_' || unit == u'$'; }
bool isWhiteSpace(char16_t unit);  // spaces of all scripts, TAB, line ends, a byte-order mark

char16_t lowerCase(char16_t unit);
char16_t upperCase(char16_t unit);
Text lowerCase(const Text& text);  // shares the characters if there is nothing to change
Text upperCase(const Text& text);
void makeLowerCase(std::span<char16_t> text);
void makeUpperCase(std::span<char16_t> text);

// Compare names, ignoring case.
bool sameName(std::u16string_view a, std::u16string_view b);
// Compares the UTF-16 code units of the lower-case names, and returns -1, 0 or 1.
int compareNames(std::u16string_view a, std::u16string_view b);

// Compare a text with `word`, ignoring the case of the text. `word` must be ASCII and in lower case.
bool isWord(std::u16string_view text, std::string_view word);
int compareWord(std::u16string_view text, std::string_view word);

struct NameHash {
    using is_transparent = void;
    std::size_t operator()(std::u16string_view name) const;
};
struct SameName {
    using is_transparent = void;
    bool operator()(std::u16string_view a, std::u16string_view b) const { return sameName(a, b); }
};

// Parts of a text
std::u16string_view withoutLeading(std::u16string_view text, char16_t unit = u' ');
std::u16string_view withoutTrailing(std::u16string_view text, char16_t unit = u' ');
inline std::u16string_view trimmed(std::u16string_view text, char16_t unit = u' ') {
    return withoutTrailing(withoutLeading(text, unit), unit);
}
std::size_t numberOf(char16_t unit, std::u16string_view text);

void appendNumber(std::u16string& to, std::int64_t number);

// Conversion from and to UTF-8. Invalid sequences and single surrogates become U+FFFD.
Text fromUtf8(std::string_view utf8);
std::string toUtf8(std::u16string_view text);
void appendFromUtf8(std::u16string& to, std::string_view utf8);
void appendToUtf8(std::string& to, std::u16string_view text);

// Converts UTF-8, and writes the text into memory of the caller. `to` must have room for utf8.size() units. Returns how
// many were written.
std::size_t convertUtf8(std::string_view utf8, char16_t* to);
