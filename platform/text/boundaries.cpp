#include "platform/text/boundaries.h"

#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/uscript.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <memory>

namespace {

// Finds the boundaries of one kind, such as those of characters. Opening the rules takes long, so one object is used
// for all texts. The function of() returns an iterator for a text, and makes the one for the previous text invalid.
class Boundaries {
public:
    Boundaries(UBreakIteratorType type, const char* locale) {
        UErrorCode status = U_ZERO_ERROR;
        rules_.reset(ubrk_open(type, locale, nullptr, 0, &status));
    }
    UBreakIterator* of(std::u16string_view text) {
        UErrorCode status = U_ZERO_ERROR;
        if (rules_) ubrk_setText(rules_.get(), text.data(), static_cast<std::int32_t>(text.size()), &status);
        return U_SUCCESS(status) ? rules_.get() : nullptr;
    }

private:
    struct Close {
        void operator()(UBreakIterator* rules) const { ubrk_close(rules); }
    };
    std::unique_ptr<UBreakIterator, Close> rules_;
};

Boundaries& characters() {
    static thread_local Boundaries boundaries(UBRK_CHARACTER, "en");
    return boundaries;
}

// A quick test for common characters. Returns true if there is a character boundary between these two units, whatever
// text is around them. If it returns false, Unicode's rules have to decide.
constexpr bool standAlone(char16_t before, char16_t behind) {
    return before < 0x300 && behind < 0x300 && before != u'\r';
}

// Returns true for most scripts in which lines only break at spaces, and for symbols that are used with them.
constexpr bool putsBlanks(char16_t unit) {
    return (unit < 0x0E00 && unit != softHyphen) || (unit >= 0x10A0 && unit < 0x1100) ||
           (unit >= 0x1E00 && unit < 0x2600 && unit != 0x200B) || (unit >= 0x2C00 && unit < 0x2E80) ||
           (unit >= 0xA700 && unit < 0xA800) || (unit >= 0xFB00 && unit < 0xFE00) || (unit >= 0xFE70 && unit < 0xFEFF);
}

}  // namespace

int endOfCharacter(std::u16string_view text, int place) {
    const int length = static_cast<int>(text.size()), next = std::max(place, 0) + 1;
    if (next >= length) return length;
    if (standAlone(text[next - 1], text[next])) return next;
    UBreakIterator* const rules = characters().of(text);
    const int end = rules ? ubrk_following(rules, next - 1) : next;
    return end == UBRK_DONE ? length : end;
}

int startOfCharacter(std::u16string_view text, int place) {
    const int last = std::min(place, static_cast<int>(text.size())) - 1;
    if (last <= 0) return 0;
    if (standAlone(text[last - 1], text[last])) return last;
    UBreakIterator* const rules = characters().of(text);
    const int start = rules ? ubrk_preceding(rules, last + 1) : last;
    return start == UBRK_DONE ? 0 : start;
}

int startOfTyped(std::u16string_view text, int place) {
    const int start = startOfCharacter(text, place);
    if (place - start < 2) return start;
    UChar32 first = 0;
    U16_GET(text.data(), 0, start, static_cast<int>(text.size()), first);
    UErrorCode status = U_ZERO_ERROR;
    switch (uscript_getScript(first, &status)) {
        case USCRIPT_COMMON:
        case USCRIPT_INHERITED:
        case USCRIPT_LATIN:
        case USCRIPT_GREEK:
        case USCRIPT_CYRILLIC:
        case USCRIPT_HIRAGANA:
        case USCRIPT_KATAKANA:
        case USCRIPT_HANGUL:
        case USCRIPT_HAN:
            return start;
        default: {
            int before = place;
            U16_BACK_1(text.data(), 0, before);
            return before;
        }
    }
}

std::vector<std::size_t> breaksWithoutBlanks(std::u16string_view paragraph) {
    std::vector<std::size_t> places;
    if (std::ranges::all_of(paragraph, putsBlanks)) return places;
    static thread_local Boundaries lines(UBRK_LINE, "en@lb=strict");  // with "strict", no line begins with a small kana
    UBreakIterator* const rules = lines.of(paragraph);
    if (!rules) return places;
    for (int place = ubrk_next(rules); place != UBRK_DONE; place = ubrk_next(rules)) {
        const auto at = static_cast<std::size_t>(place);
        if (at < paragraph.size() && !(putsBlanks(paragraph[at - 1]) && putsBlanks(paragraph[at])))
            places.push_back(at);
    }
    return places;
}
