/*
 * Fits text that is about to enter a field to the rules of that field. The case comes first, then
 * the choice of one line, then the length, so dropped lines use up none of the limit.
 */
#include "platform/text/typing_rules.h"

#include "platform/text/boundaries.h"
#include "platform/text/desktop_language.h"
#include "platform/text/surrogates.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

// Whether the language of the desktop is Turkish or Azerbaijani. These languages have two letters i, each with its own
// capital: i and İ, ı and I.
bool hasDottedCapital() {
    const std::string language = desktopLanguage("LC_CTYPE");
    return language.starts_with("tr") || language.starts_with("az");
}

}  // namespace

std::u16string typeable(std::u16string_view added, const TypingRules& rules, std::size_t staying) {
    std::u16string text(added);
    if ((rules.upperCase || rules.lowerCase) && hasDottedCapital()) {
        // makeUpperCase() would turn i into I. It leaves İ unchanged, so this has to come first.
        if (rules.upperCase) std::ranges::replace(text, u'i', u'\u0130');
        if (rules.lowerCase) std::ranges::replace(text, u'I', u'\u0131');
    }
    if (rules.upperCase) makeUpperCase(text);
    if (rules.lowerCase) makeLowerCase(text);
    if (!rules.hasLines) text = std::u16string(firstLineOf(text));
    if (rules.limit > 0) {
        // With a limit of 10 and 12 units staying, the room is 0, not -2.
        const int room = std::max(0, rules.limit - static_cast<int>(staying));
        if (room < static_cast<int>(text.size()))
            text.resize(static_cast<std::size_t>(startOfCharacter(text, room + 1)));
    }
    const bool endsInHalf = !text.empty() && isHighSurrogate(text.back());
    if (endsInHalf) text.pop_back();
    return text;
}

std::u16string_view firstLineOf(std::u16string_view text) {
    constexpr std::u16string_view ends = u"\r\n";
    // If there are only line ends, the search returns npos, and min() makes the result empty.
    text.remove_prefix(std::min(text.size(), text.find_first_not_of(ends)));
    return text.substr(0, text.find_first_of(ends));
}
