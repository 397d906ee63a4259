// Characters beyond the first 65536 are two units of a text. Whoever cuts a text by units may cut one in two.
#pragma once

#include <string_view>

constexpr bool isFirstHalf(char16_t unit) { return (unit & 0xFC00) == 0xD800; }
constexpr bool isSecondHalf(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }

constexpr bool isHalf(char16_t unit) { return (unit & 0xF800) == 0xD800; }  // of a pair, or alone

constexpr bool isPair(std::u16string_view text, std::size_t i) {
    return i + 1 < text.size() && isFirstHalf(text[i]) && isSecondHalf(text[i + 1]);
}
constexpr char32_t characterAt(std::u16string_view text, std::size_t i) {
    return isPair(text, i) ? 0x10000 + ((text[i] & 0x3FF) << 10) + (text[i + 1] & 0x3FF) : text[i];
}

// A piece of a text without the halves at its ends.
constexpr std::u16string_view withoutHalves(std::u16string_view piece) {
    if (!piece.empty() && isSecondHalf(piece.front())) piece.remove_prefix(1);
    if (!piece.empty() && isFirstHalf(piece.back())) piece.remove_suffix(1);
    return piece;
}
constexpr std::string_view withoutHalves(std::string_view bytes) { return bytes; }  // who encodes them sees to that
