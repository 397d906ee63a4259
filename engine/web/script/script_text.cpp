#include "engine/web/script/script_text.h"

#include "platform/text/surrogates.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <charconv>

using namespace std::string_view_literals;

std::u16string sourceComment(const Attr& expression) {
    std::u16string source(expression ? expression->source.view() : std::u16string_view());
    // Add a space to everything that would end the comment or the script.
    for (const std::u16string_view end : {u"*/"sv, u"</"sv, u"<!"sv})
        for (std::size_t at = 0; (at = source.find(end, at)) != source.npos; ++at) source.insert(at + 1, 1, u' ');
    return u"/* " + source + u" */\r\n";
}

std::u16string withoutBroken(std::u16string_view text) {
    constexpr char16_t replacement = 0xFFFD;
    std::u16string whole;
    whole.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (isSurrogatePair(text, i)) {
            whole += text.substr(i++, 2);
        } else if (text[i] != 0) {
            whole += isSurrogate(text[i]) ? replacement : text[i];
        }
    }
    return whole;
}

namespace {

// Escapes control characters except tabs, because XML can't contain them. Null characters are dropped, because a page
// would end there.
void appendInScript(std::u16string& to, char16_t unit) {
    constexpr std::u16string_view digits = u"0123456789ABCDEF";
    if (unit >= u' ' || unit == u'\t')
        to += unit;
    else if (unit != 0)
        to += {u'\\', u'u', u'0', u'0', digits[unit >> 4], digits[unit & 15]};
}

}  // namespace

std::u16string scriptText(std::u16string_view text) {
    std::u16string escaped;
    char16_t before = 0;
    for (const char16_t c : text) {
        switch (c) {
            case u'\n':
                escaped += u"\\n";
                break;
            case u'\r':
                escaped += u"\\r";
                break;
            case u'\u2028':
                escaped += u"\\u2028";
                break;
            case u'\u2029':
                escaped += u"\\u2029";
                break;
            case u'/':
            case u'!':
                if (before == u'<') escaped += u'\\';
                escaped += c;
                break;
            case u'>':  // "]]>" would end the CDATA section that contains the script
                if (before == u']') escaped += u'\\';
                escaped += c;
                break;
            case u'"':
            case u'\\':
                escaped += u'\\';
                [[fallthrough]];
            default:
                appendInScript(escaped, c);
        }
        before = c;
    }
    return escaped;
}

std::u16string scriptName(std::u16string_view name) {
    std::u16string escaped;
    for (const char16_t c : scriptText(name)) (c == u'\'' ? escaped += u'\\' : escaped) += c;
    return escaped;
}

std::string scriptFileText(std::u16string_view code) {
    constexpr char16_t lastAscii = 126;
    constexpr std::string_view digits = "0123456789ABCDEF";
    std::string text;
    for (const char16_t unit : code) {
        if (unit <= lastAscii) {
            text += static_cast<char>(unit);
            continue;
        }
        text += "\\u";
        for (int shift = 12; shift >= 0; shift -= 4) text += digits[unit >> shift & 15];
    }
    return text;
}

void appendScriptNumber(std::u16string& to, double number, int digits) {
    char text[64];
    const char* const end = std::to_chars(text, text + sizeof text, number, std::chars_format::general, digits).ptr;
    to.append(static_cast<const char*>(text), end);
}

bool isInScriptName(char16_t c) {
    return isDigit(c) || c == u'_' || c == u'$' || ((c | 0x20) >= u'a' && (c | 0x20) <= u'z');
}

std::u16string scriptMember(std::u16string_view name) {
    const bool isPlain = !name.empty() && !isDigit(name[0]) && std::ranges::all_of(name, isInScriptName);
    return isPlain ? u'.' + std::u16string(name) : u"[\"" + scriptText(name) + u"\"]";
}
