// Surrogate pairs. A character above U+FFFF has two units in a text. Code that cuts a text at any unit can split such a
// pair.
#pragma once

#include <string_view>

constexpr bool isHighSurrogate(char16_t unit) { return (unit & 0xFC00) == 0xD800; }
constexpr bool isLowSurrogate(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }

constexpr bool isSurrogate(char16_t unit) { return (unit & 0xF800) == 0xD800; }  // in a pair or alone

constexpr bool isSurrogatePair(std::u16string_view text, std::size_t i) {
    return i + 1 < text.size() && isHighSurrogate(text[i]) && isLowSurrogate(text[i + 1]);
}
constexpr char32_t characterAt(std::u16string_view text, std::size_t i) {
    return isSurrogatePair(text, i) ? 0x10000 + ((text[i] & 0x3FF) << 10) + (text[i + 1] & 0x3FF) : text[i];
}

// Removes the halves of split pairs from both ends of a piece of text.
constexpr std::u16string_view withoutSplitPairs(std::u16string_view piece) {
    if (!piece.empty() && isLowSurrogate(piece.front())) piece.remove_prefix(1);
    if (!piece.empty() && isHighSurrogate(piece.back())) piece.remove_suffix(1);
    return piece;
}
// Returns bytes unchanged, because they have no surrogates. For templates that work with both texts and bytes.
constexpr std::string_view withoutSplitPairs(std::string_view bytes) { return bytes; }
