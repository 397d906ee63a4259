#include "platform/text/typing_rules.h"

#include "platform/text/unicode.h"

std::u16string typeable(std::u16string_view added, const TypingRules& rules, std::size_t staying) {
    std::u16string text(added);
    if (rules.upperCase) makeUpperCase(text);
    if (rules.lowerCase) makeLowerCase(text);
    if (!rules.hasLines) text = text.substr(0, text.find_first_of(u"\r\n"));
    const auto limit = static_cast<std::size_t>(rules.limit);
    if (rules.limit > 0) text = text.substr(0, limit > staying ? limit - staying : 0);
    const bool endsInHalf = !text.empty() && (text.back() & 0xFC00) == 0xD800;
    if (endsInHalf) text.pop_back();
    return text;
}
