// Characters beyond the first 65536 are two units of a text. Whoever cuts a text by units may cut one in two.
#pragma once

#include <string_view>

constexpr bool isHighSurrogate(char16_t unit) { return (unit & 0xFC00) == 0xD800; }
constexpr bool isLowSurrogate(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }

constexpr bool isSurrogate(char16_t unit) { return (unit & 0xF800) == 0xD800; }  // of a pair, or alone

constexpr bool isSurrogatePair(std::u16string_view text, std::size_t i) {
    return i + 1 < text.size() && isHighSurrogate(text[i]) && isLowSurrogate(text[i + 1]);
}
constexpr char32_t characterAt(std::u16string_view text, std::size_t i) {
    return isSurrogatePair(text, i) ? 0x10000 + ((text[i] & 0x3FF) << 10) + (text[i + 1] & 0x3FF) : text[i];
}

// A piece of a text without the halves at its ends.
constexpr std::u16string_view withoutSplitPairs(std::u16string_view piece) {
    if (!piece.empty() && isLowSurrogate(piece.front())) piece.remove_prefix(1);
    if (!piece.empty() && isHighSurrogate(piece.back())) piece.remove_suffix(1);
    return piece;
}
constexpr std::string_view withoutSplitPairs(std::string_view bytes) { return bytes; }  // who encodes them sees to that
