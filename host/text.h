// Texts of the command line and of files are UTF-8, those of the library UTF-16.
#pragma once

#include <locale>
#include <string>
#include <string_view>

inline std::u16string toUtf16(std::string_view text) {
    const auto& convert = std::use_facet<std::codecvt<char16_t, char8_t, std::mbstate_t>>(std::locale::classic());
    std::u16string wide(text.size(), u'\0');
    std::mbstate_t state{};
    const auto* from = reinterpret_cast<const char8_t*>(text.data());
    const char8_t* fromEnd = from;
    char16_t* end = wide.data();
    convert.in(state, from, from + text.size(), fromEnd, wide.data(), wide.data() + wide.size(), end);
    wide.resize(end - wide.data());
    return wide;
}

inline std::string toUtf8(std::u16string_view text) {
    const auto& convert = std::use_facet<std::codecvt<char16_t, char8_t, std::mbstate_t>>(std::locale::classic());
    std::string narrow(text.size() * 3, '\0');
    std::mbstate_t state{};
    const char16_t* fromEnd = text.data();
    auto* const to = reinterpret_cast<char8_t*>(narrow.data());
    char8_t* end = to;
    convert.out(state, text.data(), text.data() + text.size(), fromEnd, to, to + narrow.size(), end);
    narrow.resize(end - to);
    return narrow;
}
