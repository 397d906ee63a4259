/*
 * Converts through code points: utf16Of() and utf8Of() each take one character apart and put it
 * together in the other encoding, while utf16In() only joins bytes to units.
 */
#include "text.h"

#include "platform/text/surrogates.h"

std::u16string utf16Of(std::string_view text) {
    std::u16string units;
    for (std::size_t i = 0; i < text.size();) {
        const auto lead = static_cast<unsigned char>(text[i++]);
        const int more = lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : lead >= 0xC0 ? 1 : 0;
        // The mask keeps the lead byte's payload: for E2 82 AC, `more` is 2, so 0xE2 & 0x0F gives
        // 2, and the loop makes 0x20AC.
        char32_t point = more ? lead & (0x3F >> more) : lead;
        for (int k = 0; k < more && i < text.size(); ++k) point = point << 6 | (text[i++] & 0x3F);
        // Needs two units: 0x1F600 becomes 0xD83D here, and 0xDE00 stays in `point` for the append
        // below.
        if (point >= 0x10000) {
            point -= 0x10000;
            units += static_cast<char16_t>(0xD800 + (point >> 10));
            point = 0xDC00 + (point & 0x3FF);
        }
        units += static_cast<char16_t>(point);
    }
    return units;
}

std::string utf8Of(std::u16string_view text) {
    std::string bytes;
    const auto follow = [&](char32_t point, int shift) { bytes += static_cast<char>(0x80 | (point >> shift & 0x3F)); };
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char32_t point = characterAt(text, i);
        // Skips the second half of a pair, but only after characterAt() has used `i`.
        i += isSurrogatePair(text, i);
        if (point < 0x80) {
            bytes += static_cast<char>(point);
        } else if (point < 0x800) {
            bytes += static_cast<char>(0xC0 | point >> 6);
            follow(point, 0);
        } else if (point < 0x10000) {
            bytes += static_cast<char>(0xE0 | point >> 12);
            follow(point, 6);
            follow(point, 0);
        } else {
            bytes += static_cast<char>(0xF0 | point >> 18);
            follow(point, 12);
            follow(point, 6);
            follow(point, 0);
        }
    }
    return bytes;
}

std::optional<std::u16string> utf16In(std::string_view bytes) {
    const bool isLittle = bytes.starts_with("\xFF\xFE");
    if (!isLittle && !bytes.starts_with("\xFE\xFF")) return {};
    std::u16string text;
    // Starts behind the mark; an odd last byte is ignored.
    for (std::size_t i = 2; i + 1 < bytes.size(); i += 2) {
        const auto first = static_cast<unsigned char>(bytes[i]), second = static_cast<unsigned char>(bytes[i + 1]);
        text += static_cast<char16_t>(isLittle ? second << 8 | first : first << 8 | second);
    }
    return text;
}
