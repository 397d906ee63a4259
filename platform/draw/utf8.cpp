/*
 * Encodes UTF-16 as UTF-8 and can record where each unit went. For "a" followed by a surrogate
 * pair, the places are 0, 1, 1 and 5.
 */
#include "platform/draw/utf8.h"

namespace {

void append(std::string& text, char32_t code) {
    if (code < 0x80) {
        text += static_cast<char>(code);
        return;
    }
    const int following = code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
    // The shift makes the leading byte 0xC0, 0xE0 or 0xF0. For U+20AC, two bytes follow: E2 82 AC.
    text += static_cast<char>((0xF0 << (3 - following) & 0xFF) | (code >> 6 * following));
    for (int i = following - 1; i >= 0; --i) text += static_cast<char>(0x80 | (code >> 6 * i & 0x3F));
}

bool isHigh(char16_t unit) { return unit >= 0xD800 && unit < 0xDC00; }
bool isLow(char16_t unit) { return unit >= 0xDC00 && unit < 0xE000; }

}  // namespace

std::string utf8Of(std::u16string_view text, std::vector<int>* places) {
    constexpr char32_t unknown = 0xFFFD;
    std::string utf8;
    utf8.reserve(text.size());
    const auto note = [&] {
        if (places) places->push_back(static_cast<int>(utf8.size()));
    };
    for (std::size_t i = 0; i < text.size(); ++i) {
        note();
        char32_t code = text[i];
        if (isHigh(text[i]) && i + 1 < text.size() && isLow(text[i + 1])) {
            code = 0x10000 + ((code - 0xD800) << 10) + (text[++i] - 0xDC00);
            // Both units of a pair get the place where their four bytes begin, so this must come
            // before append().
            note();
        } else if (isHigh(text[i]) || isLow(text[i])) {
            code = unknown;
        }
        append(utf8, code);
    }
    note();
    return utf8;
}
