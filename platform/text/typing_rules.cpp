#include "platform/text/typing_rules.h"

#include "platform/text/boundaries.h"
#include "platform/text/unicode.h"

#include <algorithm>

std::u16string typeable(std::u16string_view added, const TypingRules& rules, std::size_t staying) {
    std::u16string text(added);
    if (rules.upperCase) makeUpperCase(text);
    if (rules.lowerCase) makeLowerCase(text);
    if (!rules.hasLines) text = text.substr(0, text.find_first_of(u"\r\n"));
    const int room = rules.limit - static_cast<int>(staying);
    if (rules.limit > 0 && room < static_cast<int>(text.size()))
        text.resize(static_cast<std::size_t>(startOfCharacter(text, std::max(0, room) + 1)));
    const bool endsInHalf = !text.empty() && (text.back() & 0xFC00) == 0xD800;
    if (endsInHalf) text.pop_back();
    return text;
}
