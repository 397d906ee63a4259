/*
 * Converts the case of UTF-16 text, compares and hashes names without regard to case, and
 * translates between UTF-16 and UTF-8. Case work goes through lower() and upper(), which handle
 * ASCII by arithmetic and ask ICU about the rest. Both directions of UTF-8 alternate between a
 * fast path for runs of ASCII and a slower one that takes other characters one at a time. The
 * functions that write into raw memory do not check for room, so their callers reserve the largest
 * possible size first and then cut it to the count returned.
 */
#include "platform/text/unicode.h"

#include "platform/text/surrogates.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <charconv>
#include <cstring>

namespace {

constexpr bool isAscii(char16_t unit) { return unit < 0x80; }

// Returns `mapped`, which is `unit` converted to upper or lower case. If `mapped` is above U+FFFF and would need two
// units, returns `unit` unchanged.
char16_t oneUnit(UChar32 mapped, char16_t unit) { return mapped <= 0xFFFF ? static_cast<char16_t>(mapped) : unit; }

inline char16_t lower(char16_t unit) {
    if (isAscii(unit)) return unit >= u'A' && unit <= u'Z' ? unit + 32 : unit;
    return oneUnit(u_tolower(unit), unit);
}

inline char16_t upper(char16_t unit) {
    if (isAscii(unit)) return unit >= u'a' && unit <= u'z' ? unit - 32 : unit;
    return oneUnit(u_toupper(unit), unit);
}

// Looks for the first unit that changes, and returns the same Text if there is none. Otherwise
// copies the units before it as they are and converts only from there on.
template <class Map>
Text mapped(const Text& text, Map map) {
    const std::u16string_view from = text;
    const auto first = std::find_if(from.begin(), from.end(), [&](char16_t unit) { return map(unit) != unit; });
    if (first == from.end()) return text;
    return Text::written(from.size(), [&](char16_t* to) {
        std::transform(first, from.end(), std::copy(from.begin(), first, to), map);
        return from.size();
    });
}

int sign(int difference) { return (difference > 0) - (difference < 0); }

// The first pair of different units decides. If there is none, the shorter text comes first, so
// "ab" is before "abc".
template <class Other>
int compareLower(std::u16string_view a, Other b) {
    const std::size_t shorter = std::min(a.size(), b.size());
    for (std::size_t i = 0; i < shorter; ++i) {
        const int difference = lower(a[i]) - lower(static_cast<char16_t>(b[i]));
        if (difference) return sign(difference);
    }
    return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

// The next two functions convert eight characters at a time, which is much faster for ASCII texts. They return false if
// one of the characters is not ASCII.
using EightBytes = std::uint8_t __attribute__((vector_size(8)));
using EightUnits = std::uint16_t __attribute__((vector_size(16)));

bool widenEight(const std::uint8_t* from, char16_t* to) {
    std::uint64_t bits;
    std::memcpy(&bits, from, sizeof bits);
    // The mask picks the top bit of each byte, which is set in every byte that is not ASCII.
    if (bits & 0x8080808080808080) return false;
    EightBytes bytes;
    std::memcpy(&bytes, from, sizeof bytes);
    const auto units = __builtin_convertvector(bytes, EightUnits);
    std::memcpy(to, &units, sizeof units);
    return true;
}

bool narrowEight(const char16_t* from, char* to) {
    std::uint64_t bits[2];
    std::memcpy(bits, from, sizeof bits);
    // A unit is ASCII if its upper nine bits are 0. Nothing is written otherwise, so the caller
    // can go on from the same place.
    if ((bits[0] | bits[1]) & 0xFF80FF80FF80FF80) return false;
    EightUnits units;
    std::memcpy(&units, from, sizeof units);
    const auto bytes = __builtin_convertvector(units, EightBytes);
    std::memcpy(to, &bytes, sizeof bytes);
    return true;
}

constexpr char32_t noCharacter = 0xFFFD;

// How many bytes follow a lead byte of UTF-8, and the range of the first of them. These ranges exclude overlong forms,
// surrogates, and anything above U+10FFFF.
struct Sequence {
    int following;
    std::uint8_t lowest = 0x80, highest = 0xBF;
};

Sequence sequenceOf(std::uint8_t lead) {
    if (lead >= 0xC2 && lead <= 0xDF) return {1};
    if (lead == 0xE0) return {2, 0xA0, 0xBF};
    // This must come before the range below, which includes 0xED and would let surrogates through.
    if (lead == 0xED) return {2, 0x80, 0x9F};
    if (lead >= 0xE1 && lead <= 0xEF) return {2};
    if (lead == 0xF0) return {3, 0x90, 0xBF};
    if (lead == 0xF4) return {3, 0x80, 0x8F};
    if (lead >= 0xF1 && lead <= 0xF3) return {3};
    // Bytes that only continue a sequence, 0xC0, 0xC1, and all from 0xF5 cannot begin one.
    return {0};
}

// Reads a character that is not ASCII. If its sequence is invalid, returns noCharacter and stops before the first byte
// that cannot continue it.
char32_t readCharacter(const std::uint8_t*& at, const std::uint8_t* end) {
    const std::uint8_t lead = *at++;
    Sequence sequence = sequenceOf(lead);
    if (sequence.following == 0) return noCharacter;
    // Keeps the payload of the lead byte: five, four or three bits. For E2 82 AC this is 2, and
    // the loop makes it 0x82 and then 0x20AC, the euro sign.
    char32_t character = lead & (0x3F >> sequence.following);
    for (; sequence.following > 0; --sequence.following) {
        // The byte that does not fit is not consumed, because it can begin a character itself: E2
        // 82 41 gives U+FFFD and then A.
        if (at == end || *at < sequence.lowest || *at > sequence.highest) return noCharacter;
        character = character << 6 | (*at++ & 0x3F);
        // Only the first byte after the lead has a narrower range.
        sequence.lowest = 0x80;
        sequence.highest = 0xBF;
    }
    return character;
}

// 0xD7C0 is 0xD800 minus 0x40, which takes off the 0x10000 that a pair does not store. So U+1F600
// becomes D83D DE00.
char16_t* writeUnits(char32_t character, char16_t* to) {
    if (character <= 0xFFFF) {
        *to++ = static_cast<char16_t>(character);
    } else {
        *to++ = static_cast<char16_t>(0xD7C0 + (character >> 10));
        *to++ = static_cast<char16_t>(0xDC00 + (character & 0x3FF));
    }
    return to;
}

char32_t readUnits(const char16_t*& at, const char16_t* end) {
    const char16_t unit = *at++;
    // A high surrogate without its low half uses up one unit only, so the unit after it is still
    // read.
    if (isHighSurrogate(unit) && at != end && isLowSurrogate(*at))
        return ((unit & 0x3FF) << 10) + (*at++ & 0x3FF) + 0x10000;
    return isSurrogate(unit) ? noCharacter : unit;
}

char* writeBytes(char32_t character, char* to) {
    if (character < 0x80) {
        *to++ = static_cast<char>(character);
        return to;
    }
    const int following = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
    constexpr int leads[] = {0, 0xC0, 0xE0, 0xF0};
    *to++ = static_cast<char>(leads[following] | character >> 6 * following);
    // Each further byte takes six bits, the highest first. U+00E9 becomes C3 A9.
    for (int i = following - 1; i >= 0; --i) *to++ = static_cast<char>(0x80 | (character >> 6 * i & 0x3F));
    return to;
}

std::size_t writeUtf8(std::u16string_view text, char* to) {
    const char16_t *at = text.data(), *end = at + text.size();
    char* const start = to;
    while (at != end) {
        // Returning here after each run of other characters lets the rest of a mixed text use the
        // fast path again.
        for (; end - at >= 8 && narrowEight(at, to); at += 8) to += 8;
        for (; at != end && isAscii(*at); ++at) *to++ = static_cast<char>(*at);
        while (at != end && !isAscii(*at)) to = writeBytes(readUnits(at, end), to);
    }
    return to - start;
}

}  // namespace

bool isLetter(char16_t unit) {
    if (isAscii(unit)) return lower(unit) >= u'a' && lower(unit) <= u'z';
    constexpr std::uint32_t letters = U_GC_L_MASK | U_GC_M_MASK | U_GC_ND_MASK | U_GC_NL_MASK | U_GC_CS_MASK;
    return (U_GET_GC_MASK(unit) & letters) != 0;
}

bool isWhiteSpace(char16_t unit) {
    if (isAscii(unit)) return unit == u' ' || (unit >= u'\t' && unit <= u'\r');
    // The byte-order mark does not have the Unicode property White_Space, so it is tested
    // separately.
    return unit == 0xFEFF || u_isUWhiteSpace(unit);
}

char16_t lowerCase(char16_t unit) { return lower(unit); }
char16_t upperCase(char16_t unit) { return upper(unit); }
Text lowerCase(const Text& text) { return mapped(text, lower); }
Text upperCase(const Text& text) { return mapped(text, upper); }
void makeLowerCase(std::span<char16_t> text) { std::transform(text.begin(), text.end(), text.begin(), lower); }
void makeUpperCase(std::span<char16_t> text) { std::transform(text.begin(), text.end(), text.begin(), upper); }

bool sameName(std::u16string_view a, std::u16string_view b) {
    if (a.size() != b.size()) return false;
    for (std::size_t i = 0; i < a.size(); ++i) {
        // Comparing the units directly first saves the conversion where they are the same.
        if (a[i] != b[i] && lower(a[i]) != lower(b[i])) return false;
    }
    return true;
}

int compareNames(std::u16string_view a, std::u16string_view b) { return compareLower(a, b); }
int compareWord(std::u16string_view text, std::string_view word) { return compareLower(text, word); }
bool isWord(std::u16string_view text, std::string_view word) {
    return text.size() == word.size() && compareLower(text, word) == 0;
}

std::size_t NameHash::operator()(std::u16string_view name) const {
    std::uint64_t hash = name.size();
    // Must use the same lower() as sameName(). Otherwise, equal names could get different hashes
    // and not be found in a table.
    for (const char16_t unit : name) hash = (hash ^ lower(unit)) * 0x9E3779B97F4A7C15;
    // The low bits of a product depend only on the low bits of its factors, so the upper half is
    // mixed into them.
    return hash ^ hash >> 32;
}

std::u16string_view withoutLeading(std::u16string_view text, char16_t unit) {
    return text.substr(std::min(text.find_first_not_of(unit), text.size()));
}

std::u16string_view withoutTrailing(std::u16string_view text, char16_t unit) {
    // If the text has no other unit, npos + 1 is 0, and the result is empty.
    return text.substr(0, text.find_last_not_of(unit) + 1);
}

std::size_t numberOf(char16_t unit, std::u16string_view text) { return std::count(text.begin(), text.end(), unit); }

void appendNumber(std::u16string& to, std::int64_t number) {
    // Just enough for the longest number, -9223372036854775808: 19 digits and the sign.
    char digits[20];
    to.append(digits, std::to_chars(digits, std::end(digits), number).ptr);
}

// A byte never gives more than one unit: sequences of two or three bytes give one, those of four
// give two, and an invalid one gives a single U+FFFD.
std::size_t convertUtf8(std::string_view utf8, char16_t* to) {
    const auto* at = reinterpret_cast<const std::uint8_t*>(utf8.data());
    const auto* end = at + utf8.size();
    char16_t* const start = to;
    while (at != end) {
        const auto* const first = at;
        for (; end - at >= 8 && widenEight(at, to); at += 8) to += 8;
        // Convert the last characters in one step, too, by including some that were converted already.
        const std::ptrdiff_t left = end - at;
        // If a block was converted in this round, the eight units before `to` match the eight
        // bytes before `at` one to one, so the overlap writes the same values again. With 13 ASCII
        // bytes, the second block covers bytes 5 to 12.
        if (at != first && left < 8 && widenEight(end - 8, to + left - 8)) return to + left - start;
        for (; at != end && *at < 0x80; ++at) *to++ = *at;
        while (at != end && *at >= 0x80) to = writeUnits(readCharacter(at, end), to);
    }
    return to - start;
}

Text fromUtf8(std::string_view utf8) {
    return Text::written(utf8.size(), [&](char16_t* to) { return convertUtf8(utf8, to); });
}

void appendFromUtf8(std::u16string& to, std::string_view utf8) {
    const std::size_t old = to.size();
    // Makes room for the worst case, one unit per byte. The next line cuts off what was not used.
    to.resize(old + utf8.size());
    to.resize(old + convertUtf8(utf8, to.data() + old));
}

std::string toUtf8(std::u16string_view text) {
    std::string utf8;
    appendToUtf8(utf8, text);
    return utf8;
}

void appendToUtf8(std::string& to, std::u16string_view text) {
    const std::size_t old = to.size();
    // For "aé" this is 1, so there is room for 4 bytes, of which 3 are used.
    const std::size_t beyond = std::count_if(text.begin(), text.end(), [](char16_t unit) { return !isAscii(unit); });
    to.resize(old + text.size() + 2 * beyond);  // a unit takes at most three bytes
    to.resize(old + writeUtf8(text, to.data() + old));
}
