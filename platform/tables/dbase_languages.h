// The header of a dBASE III file can name the code page of its texts with one byte. These are the values for the usual
// code pages.
#pragma once

#include <cstdint>

struct DbaseLanguage {
    std::uint8_t mark;
    int codePage;
};
inline constexpr DbaseLanguage dbaseLanguages[] = {
    {0x03, 1252}, {0xC8, 1250}, {0xC9, 1251}, {0xCB, 1253}, {0xCA, 1254}, {0x7D, 1255},
    {0x7E, 1256}, {0xCC, 1257}, {0x7C, 874},  {0x7B, 932},  {0x7A, 936},  {0x79, 949},
    {0x78, 950},  {0x01, 437},  {0x02, 850},  {0x64, 852},  {0x66, 865},  {0x65, 866},
};

// Returns the byte for a code page, or 0 if the table has none.
constexpr std::uint8_t dbaseLanguageOf(int codePage) {
    for (const DbaseLanguage& language : dbaseLanguages)
        if (language.codePage == codePage) return language.mark;
    return 0;
}
constexpr int codePageOfDbase(char mark) {
    for (const DbaseLanguage& language : dbaseLanguages)
        if (language.mark == static_cast<std::uint8_t>(mark)) return language.codePage;
    return 0;
}
