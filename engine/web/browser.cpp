/*
 * Finds out the kind and main version of a browser from the user agent text. What follows the
 * first bracket decides: after "compatible;" the name is looked up there, otherwise netscapeOf()
 * takes over. Texts that fit neither form give a default Browser.
 */
#include "engine/web/gen_args.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>

namespace {

// Gives 0 if no digit comes first, and 6 for "6.0; …". The limit is applied before the cast,
// because a long row of digits wouldn't fit into an int.
int leadingWhole(std::u16string_view text) {
    return isDigit(text.empty() ? u' ' : text.front())
               ? static_cast<int>(std::min(1e6, leadingNumber(text, NumberForm::neutral)))
               : 0;
}

std::u16string_view from(std::u16string_view text, std::size_t place) {
    return text.substr(std::min(place, text.size()));
}

Browser netscapeOf(std::u16string_view userAgent, int mozilla) {
    constexpr int firstWithoutLayers = 6;
    // Below 5, the Mozilla number is itself the version. From 5 on, the number after "Netscape/"
    // counts, so "Netscape/7.1" gives 7.
    if (mozilla < 5) return {Browser::netscape, mozilla};
    const std::size_t name = userAgent.find(u"Netscape");
    const std::size_t slash = name == userAgent.npos ? name : userAgent.find(u'/', name);
    return {Browser::netscape, slash == userAgent.npos ? firstWithoutLayers : leadingWhole(from(userAgent, slash + 1))};
}

}  // namespace

// Reads a text such as "Mozilla/4.0 (compatible; MSIE 6.0; …" or "Mozilla/5.0 (X11; …".
Browser browserOf(std::u16string_view userAgent) {
    constexpr std::u16string_view everyone = u"Mozilla", compatible = u"compatible;", opera = u"Opera", ie = u"MSIE";
    const std::size_t bracket = userAgent.find(u'(');
    if (!userAgent.starts_with(everyone) || bracket == userAgent.npos) return {};
    const std::u16string_view facts = userAgent.substr(bracket + 1);
    if (!facts.starts_with(compatible))
        return netscapeOf(userAgent, leadingWhole(from(userAgent, everyone.size() + 1)));
    const std::u16string_view name = from(facts, compatible.size() + 1);
    // Must come before the test for MSIE, because Opera can also call itself MSIE: "MSIE 6.0; X)
    // Opera 8.5" is Opera 8.
    if (const std::size_t place = name.find(opera); place != name.npos)
        return {Browser::opera, leadingWhole(from(name, place + opera.size() + 1))};
    if (name.starts_with(ie)) return {Browser::internetExplorer, leadingWhole(from(name, ie.size() + 1))};
    return {};
}
