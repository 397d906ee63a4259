#include "platform/values/written_number.h"

#include "platform/settings/regional.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <unicode/uchar.h>
#include <unicode/ucurr.h>

#include <algorithm>

namespace {

std::u16string_view withoutBlanks(std::u16string_view text) {
    while (!text.empty() && isWhiteSpace(text.front())) text.remove_prefix(1);
    while (!text.empty() && isWhiteSpace(text.back())) text.remove_suffix(1);
    return text;
}

// Whether the text is a currency: a symbol such as €, a code such as EUR, or the currency in the regional settings.
bool isCurrency(std::u16string_view text) {
    if (text.size() == 1 && ::u_charType(text[0]) == U_CURRENCY_SYMBOL) return true;
    if (sameName(text, withoutBlanks(regionalSettings().currency))) return true;
    constexpr std::size_t codeLength = 3;
    const bool isCode =
        text.size() == codeLength && std::ranges::all_of(text, [](char16_t c) { return c >= u'A' && c <= u'Z'; });
    return isCode && ::ucurr_getNumericCode(std::u16string(text).c_str()) != 0;
}

// Removes a currency before or after the number. Returns false if there is none.
bool takeCurrency(std::u16string_view& text) {
    const auto isPart = [](char16_t c) { return isDigit(c) || c == u'-' || c == u'(' || c == u')' || isWhiteSpace(c); };
    const auto first = static_cast<std::size_t>(std::ranges::find_if(text, isPart) - text.begin());
    if (first > 0 && isCurrency(text.substr(0, first))) {
        text.remove_prefix(first);
        return true;
    }
    std::size_t last = text.size();
    while (last > 0 && !isPart(text[last - 1])) --last;
    if (last == text.size() || !isCurrency(text.substr(last))) return false;
    text = text.substr(0, last);
    return true;
}

// Removes the point or comma and the dash from a price without cents, such as 12.- or 12,–. This dash is not a minus
// sign.
std::u16string_view withoutDashForCents(std::u16string_view text) {
    constexpr std::u16string_view dashes = u"-\u2012\u2013\u2014\u2212";
    const std::size_t last = text.find_last_not_of(dashes);
    const bool isPrice = last != text.npos && last > 0 && last + 1 < text.size() && isDigit(text[last - 1]) &&
                         (text[last] == u'.' || text[last] == u',');
    return isPrice ? text.substr(0, last) : text;
}

// Removes the sign or the parentheses from -12, 12- and (12). Returns whether there were any.
bool takeMinus(std::u16string_view& text) {
    constexpr std::u16string_view signs = u"-\u2212";
    if (text.size() < 2) return false;
    const auto isMinus = [&](char16_t c) { return signs.find(c) != signs.npos; };
    const bool isWithin = text.front() == u'(' && text.back() == u')', isBefore = isMinus(text.front()),
               isBehind = isMinus(text.back());
    if (isWithin || isBefore) text.remove_prefix(1);
    if (isWithin || (isBehind && !isBefore)) text.remove_suffix(1);
    return isWithin || isBefore || isBehind;
}

// Removes the separators from 1 234 567,89 and 1'234'567.89, if each is followed by three digits.
std::u16string withoutGroups(std::u16string_view text) {
    const auto digitsAt = [&](std::size_t at) {
        return static_cast<std::size_t>(
                   std::find_if_not(text.begin() + static_cast<std::ptrdiff_t>(at), text.end(), isDigit) -
                   text.begin()) -
               at;
    };
    std::size_t at = digitsAt(0);
    std::u16string number(text.substr(0, at));
    if (at < 1 || at > 3 || at == text.size()) return std::u16string(text);
    const char16_t sign = text[at];
    if (!isWhiteSpace(sign) && sign != u'\'' && sign != u'\u2019') return std::u16string(text);
    for (; at < text.size() && isThousandsSign(text[at], sign); at += 4) {
        if (digitsAt(at + 1) != 3) return std::u16string(text);
        number += text.substr(at + 1, 3);
    }
    return number.append(text.substr(at));
}

}  // namespace

std::string writtenNumber(std::u16string_view text) {
    text = withoutDashForCents(withoutBlanks(text));
    bool isNegative = takeMinus(text);
    text = withoutBlanks(text);
    if (takeCurrency(text)) text = withoutDashForCents(withoutBlanks(text));
    isNegative = isNegative || takeMinus(text);
    const std::u16string number = withoutGroups(withoutBlanks(text));
    if (number.starts_with(u'-')) return {};
    const std::string neutral = asciiNumber(number, NumberForm::typed);
    return neutral.empty() || !isNegative ? neutral : "-" + neutral;
}
