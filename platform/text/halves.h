// Characters beyond the first 65536 are two units of a text. Whoever cuts a text by units may cut one in two.
#pragma once

#include <string_view>

constexpr bool isFirstHalf(char16_t unit) { return (unit & 0xFC00) == 0xD800; }
constexpr bool isSecondHalf(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }

// A piece of a text without the halves at its ends.
constexpr std::u16string_view withoutHalves(std::u16string_view piece) {
    if (!piece.empty() && isSecondHalf(piece.front())) piece.remove_prefix(1);
    if (!piece.empty() && isFirstHalf(piece.back())) piece.remove_suffix(1);
    return piece;
}
constexpr std::string_view withoutHalves(std::string_view bytes) { return bytes; }  // who encodes them sees to that
