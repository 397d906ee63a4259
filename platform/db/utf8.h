// UTF-8 of the libraries to UTF-16 and back. Most texts in databases are plain ASCII, which is only widened.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>

// Writes at most as many units as there are bytes. Bytes that are no UTF-8 become U+FFFD.
char16_t* utf16FromUtf8(const char* from, const char* end, char16_t* to);

inline char16_t* widenText(const char* from, std::size_t length, char16_t* to) {
    typedef unsigned char Bytes __attribute__((vector_size(8)));
    typedef char16_t Units __attribute__((vector_size(16)));
    const auto widenEight = [&](std::size_t at) {
        Bytes bytes;
        std::memcpy(&bytes, from + at, sizeof bytes);
        const Units units = __builtin_convertvector(bytes, Units);
        std::memcpy(to + at, &units, sizeof units);
        std::uint64_t word;
        std::memcpy(&word, &bytes, sizeof word);
        return word;
    };
    std::uint64_t seen = 0;
    if (length >= 8) {
        for (std::size_t at = 0; at + 8 < length; at += 8) seen |= widenEight(at);
        seen |= widenEight(length - 8);
    } else {
        for (std::size_t at = 0; at < length; ++at) {
            const auto byte = static_cast<unsigned char>(from[at]);
            to[at] = byte;
            seen |= byte;
        }
    }
    if (seen & 0x8080808080808080) return utf16FromUtf8(from, from + length, to);
    return to + length;
}

std::u16string utf16Of(std::string_view utf8);
std::string utf8Of(std::u16string_view utf16);
