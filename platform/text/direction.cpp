#include "platform/text/direction.h"

#include "platform/text/surrogates.h"
#include "platform/text/unicode.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <memory>
#include <string>

namespace {

// Whether the unit may belong to text from right to left: a letter, half of a surrogate pair, or an invisible character
// that changes the direction.
constexpr bool mayRunLeft(char16_t unit) {
    return (unit >= 0x0590 && unit < 0x0900) || (unit >= 0xFB1D && unit < 0xFE00) ||
           (unit >= 0xFE70 && unit < 0xFEFF) || unit == 0x200F || (unit >= 0x202A && unit <= 0x202E) ||
           (unit >= 0x2066 && unit <= 0x2069) || unit == 0xD802 || unit == 0xD803 || unit == 0xD83A || unit == 0xD83B;
}

bool hasLetters(std::u16string_view text) {
    for (std::size_t i = 0; i < text.size(); ++i) {
        const UCharDirection direction = u_charDirection(static_cast<UChar32>(characterAt(text, i)));
        if (direction == U_LEFT_TO_RIGHT || direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC)
            return true;
        i += isSurrogatePair(text, i);
    }
    return false;
}

// Returns the text from which the reading direction is computed. In this text, a currency symbol replaces the sign of a
// number, such as the minus of -5. Unicode's rules take "-" for a hyphen between a word and a number, but keep a
// currency symbol beside its number, except after Arabic letters. A sign is recognised at the start of the text, and
// after a space or "(".
std::u16string withSignsOfNumbers(std::u16string_view text) {
    constexpr char16_t currency = u'$', minus = 0x2212;
    std::u16string read(text);
    for (std::size_t i = 0; i + 1 < text.size(); ++i) {
        const bool isSign = text[i] == u'-' || text[i] == u'+' || text[i] == minus;
        if (isSign && isDigit(text[i + 1]) && (i == 0 || isWhiteSpace(text[i - 1]) || text[i - 1] == u'('))
            read[i] = currency;
    }
    return read;
}

struct Close {
    void operator()(UBiDi* rules) const { ubidi_close(rules); }
};

}  // namespace

bool TextDirection::hasRightToLeft() const {
    return std::ranges::any_of(levels, [](std::uint8_t level) { return level % 2 == 1; });
}

TextDirection directionOf(std::u16string_view paragraph, ReadingOrder order) {
    if (order != ReadingOrder::rightToLeft && std::ranges::none_of(paragraph, mayRunLeft)) return {};
    if (!hasLetters(paragraph)) return {};
    static thread_local const std::unique_ptr<UBiDi, Close> rules(ubidi_open());
    const std::u16string read = withSignsOfNumbers(paragraph);
    const auto length = static_cast<std::int32_t>(read.size());
    UErrorCode status = U_ZERO_ERROR;
    const UBiDiLevel level = order == ReadingOrder::ofFirstLetter ? UBIDI_DEFAULT_LTR
                             : order == ReadingOrder::leftToRight ? 0
                                                                  : 1;
    ubidi_setPara(rules.get(), read.data(), length, level, nullptr, &status);
    const UBiDiLevel* const levels = ubidi_getLevels(rules.get(), &status);
    if (U_FAILURE(status)) return {};
    return {ubidi_getParaLevel(rules.get()) % 2 == 1, {levels, levels + length}};
}

std::vector<DirectedPart> partsOfLine(std::u16string_view paragraph, const TextDirection& direction, std::size_t first,
                                      std::size_t end) {
    if (first >= end) return {};
    if (direction.levels.empty()) return {{first, end, false}};
    std::vector<DirectedPart> parts;
    std::vector<UBiDiLevel> levels;
    std::size_t blanks = end;
    while (blanks > first && isWhiteSpace(paragraph[blanks - 1])) --blanks;
    for (std::size_t i = first; i < end; ++i) {
        const UBiDiLevel level = i < blanks ? direction.levels[i] : UBiDiLevel(direction.isRightToLeft);
        if (levels.empty() || level != levels.back()) {
            parts.push_back({i, i, level % 2 == 1});
            levels.push_back(level);
        }
        parts.back().end = i + 1;
    }
    std::vector<std::int32_t> order(parts.size());
    ubidi_reorderVisual(levels.data(), static_cast<std::int32_t>(levels.size()), order.data());
    std::vector<DirectedPart> ordered;
    for (const std::int32_t place : order) ordered.push_back(parts[static_cast<std::size_t>(place)]);
    return ordered;
}
