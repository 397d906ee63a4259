/*
 * Converts text for use in page content, attribute values and addresses, and turns escapes back
 * into characters. The append functions add to the end of `to` and keep what it holds. Escaping
 * and withoutEscapes() share markupOf(), so a character added there must also be added to the list
 * in withoutEscapes().
 */
#include "engine/web/escape.h"

#include <algorithm>

namespace {

constexpr std::u16string_view markupOf(char16_t character) {
    switch (character) {
        case u'"':
            return u"&quot;";
        case u'<':
            return u"&lt;";
        case u'>':
            return u"&gt;";
        case u'&':
            return u"&amp;";
        default:
            return {};
    }
}

void appendCharacter(std::u16string& to, char16_t character) {
    if (const auto markup = markupOf(character); !markup.empty())
        to += markup;
    else if (character != 0)  // programs that read the page would stop at a null character
        to += character;
}

}  // namespace

// Does not escape "&amp;" and "&nbsp;" again. Authors of reports write "&nbsp;" to keep two words on one line.
void appendEscaped(std::u16string& to, std::u16string_view text, bool keepsLineBreaks, bool keepsBlanks) {
    constexpr std::u16string_view holdingBlank = u"&nbsp;";
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char16_t character = text[i];
        const std::u16string_view rest = text.substr(i);
        // Of a carriage return and line feed side by side, in either order, only the line feed
        // counts, so that a pair gives one break.
        if (character == u'\r' && (rest.starts_with(u"\r\n") || (i > 0 && text[i - 1] == u'\n'))) continue;
        if (character == u'\n' || character == u'\r')
            keepsLineBreaks ? to += character : to += u"<BR>";
        else if (rest.starts_with(u"&amp;") || rest.starts_with(holdingBlank))
            to += character;
        else if (character == u'\u00A0' || (character == u' ' && keepsBlanks))
            to += holdingBlank;
        else
            appendCharacter(to, character);
    }
}

// Unlike appendEscaped(), this escapes existing escapes again, "&amp;" to "&amp;amp;", and leaves
// line ends and blanks alone.
void appendAttributeValue(std::u16string& to, std::u16string_view text) {
    for (const char16_t character : text) appendCharacter(to, character);
}

std::u16string withoutEscapes(std::u16string_view markup) {
    std::u16string text;
    while (!markup.empty()) {
        constexpr std::u16string_view escaped = u"\"<>&";
        const auto* character =
            std::ranges::find_if(escaped, [&](char16_t each) { return markup.starts_with(markupOf(each)); });
        const bool isEscape = character != escaped.end();
        // Each escape is undone once, since the result isn't read again: "&amp;lt;" becomes
        // "&lt;". Other escapes, such as "&nbsp;", are copied unchanged.
        text += isEscape ? *character : markup.front();
        markup.remove_prefix(isEscape ? markupOf(*character).size() : 1);
    }
    return text;
}

void appendUrlEncoded(std::u16string& to, std::u16string_view text) {
    // Encode "+" too, because servers read it as a space, and line ends, because browsers remove them from addresses.
    constexpr std::u16string_view reserved = u" \"#%&+/:;<=>?@[\\]^`{|}~", digits = u"0123456789ABCDEF";
    // Encoded characters get exactly two digits, "#" becoming "%23", so `reserved` may only hold
    // characters below 0x100. Characters beyond ASCII are passed on as they are.
    for (const char16_t character : text) {
        if (character >= u' ' && reserved.find(character) == reserved.npos)
            to += character;
        else
            to += {u'%', digits[character >> 4], digits[character & 15]};
    }
}
