/*
 * Converts between UTF-8 and UTF-16 without failing: malformed input in either direction becomes
 * U+FFFD instead of an error.
 */
#include "platform/db/utf8.h"

#include <unicode/utf16.h>
#include <unicode/utf8.h>

char16_t* utf16FromUtf8(const char* from, const char* end, char16_t* to) {
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(from);
    const std::ptrdiff_t length = end - from;
    for (std::ptrdiff_t at = 0; at < length;) {
        UChar32 character;
        U8_NEXT_OR_FFFD(bytes, at, length, character);
        if (character <= 0xFFFF) {
            *to++ = static_cast<char16_t>(character);
        } else {
            *to++ = U16_LEAD(character);
            *to++ = U16_TRAIL(character);
        }
    }
    return to;
}

std::u16string utf16Of(std::string_view utf8) {
    // One unit per byte is enough room: "€" has 3 bytes and needs 1 unit, a character of 4 bytes
    // needs 2. The next step cuts off the rest.
    std::u16string text(utf8.size(), u'\0');
    text.resize(static_cast<std::size_t>(widenText(utf8.data(), utf8.size(), text.data()) - text.data()));
    return text;
}

std::string utf8Of(std::u16string_view utf16) {
    std::string text;
    text.reserve(utf16.size() + 8);
    for (std::size_t at = 0; at < utf16.size();) {
        UChar32 character;
        U16_NEXT(utf16.data(), at, utf16.size(), character);
        // An unpaired surrogate comes back unchanged, and has no valid form in UTF-8.
        if (U_IS_SURROGATE(character)) character = 0xFFFD;
        char bytes[4];
        int length = 0;
        U8_APPEND_UNSAFE(bytes, length, character);
        text.append(bytes, static_cast<std::size_t>(length));
    }
    return text;
}
