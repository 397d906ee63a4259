// Parses display formats and edit masks.
#include "platform/settings/regional.h"
#include "platform/text/unicode.h"
#include "platform/values/prepared_format.h"

#include <algorithm>
#include <vector>

using namespace std::string_view_literals;

namespace {

// [GENERAL] shows a date with its time, but leaves out the time if it is midnight. For this, the prepared format must
// have the code timeOfDayFollows before the time. But [GENERAL] is first replaced by an ordinary format, which is then
// parsed, and characters below 32, such as timeOfDayFollows, are fixed text there. So the ordinary format contains
// timeMark, and the parser replaces it by timeOfDayFollows.
constexpr char16_t timeMark = 0xFDEF;

constexpr struct {
    std::string_view name;
    std::uint32_t colour;
} colours[] = {
    {"black", 0x000000}, {"red", 0x0000FF},     {"green", 0x008000},  {"blue", 0xFF0000},
    {"cyan", 0xFFFF00},  {"magenta", 0xFF00FF}, {"yellow", 0x00FFFF}, {"white", 0xFFFFFF},
};

bool isPlace(std::u16string_view text, std::size_t at) {
    return at < text.size() && (text[at] == u'0' || text[at] == u'#');
}

// Returns the length of a quoted text or an escaped character, with its quotes or "\". Returns 0 if none begins here,
// or if it is not closed.
std::size_t literalLength(std::u16string_view text, std::size_t at) {
    if (text[at] == u'\\') return at + 1 < text.size() ? 2 : 0;
    if (text[at] != u'"') return 0;
    const std::size_t end = text.find(u'"', at + 1);
    return end == text.npos ? 0 : end + 1 - at;
}

bool beginsLiteral(char16_t c) { return c == u'"' || c == u'\\'; }

std::u16string_view contentOf(std::u16string_view literal) {
    return literal[0] == u'"' ? literal.substr(1, literal.size() - 2) : literal.substr(1);
}

// Returns the sections between the ";". Returns none if a quoted text is not closed, or if the format ends with a "\"
// that escapes nothing.
std::vector<std::u16string_view> sectionsOf(std::u16string_view format) {
    std::vector<std::u16string_view> sections;
    std::size_t start = 0;
    for (std::size_t at = 0; at < format.size();) {
        if (beginsLiteral(format[at])) {
            const std::size_t length = literalLength(format, at);
            if (length == 0) return {};
            at += length;
        } else if (format[at++] == u';') {
            sections.push_back(format.substr(start, at - 1 - start));
            start = at;
        }
    }
    sections.push_back(format.substr(start));
    return sections;
}

FormatColour colourNamed(std::u16string_view name) {
    for (const auto& [word, colour] : colours)
        if (isWord(name, word)) return colour;
    std::uint64_t number = 0;
    for (const char16_t c : name) {
        if (!isDigit(c) || number > UINT32_MAX) return std::nullopt;
        number = number * 10 + (c - u'0');
    }
    return name.empty() || number > UINT32_MAX ? std::nullopt : FormatColour(static_cast<std::uint32_t>(number));
}

std::u16string timeFormat(const RegionalSettings& region) {
    std::u16string separator;
    for (const char16_t c : region.timeSeparator) (separator += u'\\') += c;
    return u"hh" + separator + u"mm" + separator + u"ss";
}

class SectionParser {
public:
    SectionParser(FormatKind kind, const RegionalSettings& region, bool belowZero)
        : kind_(kind), region_(region), belowZero_(belowZero) {}

    std::optional<FormatSection> parse(std::u16string_view text);

private:
    bool expandKeywords(std::u16string_view text, std::u16string& expanded) const;
    bool expandKeyword(std::u16string_view keyword, std::u16string& expanded) const;
    bool parseNumber(std::u16string_view text);
    bool addPlace(bool isZero);
    std::size_t parseExponent(std::u16string_view text, std::size_t at);
    void parseDate(std::u16string_view text);
    std::size_t parseDateLetters(std::u16string_view text, std::size_t at);
    void addDateCharacter(char16_t c);
    void parseText(std::u16string_view text);

    FormatKind kind_;
    const RegionalSettings& region_;
    bool belowZero_;
    FormatSection section_;
    enum class Part { whole, decimals, end } part_ = Part::whole;  // the part of a number that is being parsed
    char16_t lastDateCode_ = 0;
};

std::optional<FormatSection> SectionParser::parse(std::u16string_view text) {
    if (!text.empty() && text[0] == u'[') {
        const std::size_t end = text.find(u']');
        if (end == text.npos) return std::nullopt;
        section_.colour = colourNamed(text.substr(1, end - 1));
        if (section_.colour) text.remove_prefix(end + 1);
        if (section_.colour && text.empty()) text = u"[GENERAL]";
    }
    std::u16string expanded;
    if (!expandKeywords(text, expanded) || sectionsOf(expanded).empty()) return std::nullopt;
    if (kind_ == FormatKind::number) {
        if (!parseNumber(expanded)) return std::nullopt;
    } else if (kind_ == FormatKind::text) {
        parseText(expanded);
    } else {
        parseDate(expanded);
    }
    return std::move(section_);
}

bool SectionParser::expandKeywords(std::u16string_view text, std::u16string& expanded) const {
    for (std::size_t at = 0; at < text.size();) {
        std::size_t length = beginsLiteral(text[at]) ? literalLength(text, at) : 1;
        if (text[at] == u'[') {
            const std::size_t end = text.find(u']', at);
            if (end == text.npos || !expandKeyword(text.substr(at + 1, end - at - 1), expanded)) return false;
            length = end + 1 - at;
        } else {
            expanded += text.substr(at, length);
        }
        at += length;
    }
    return true;
}

bool SectionParser::expandKeyword(std::u16string_view keyword, std::u16string& expanded) const {
    const bool isGeneral = isWord(keyword, "general");
    if (kind_ == FormatKind::text) {
        if (isGeneral) expanded += u'@';
        return isGeneral;
    }
    if (kind_ == FormatKind::number) {
        if (isGeneral)
            expanded += generalNumber;
        else if (isWord(keyword, "currency"))
            expanded += belowZero_ ? negativeCurrencyFormat(region_) : positiveCurrencyFormat(region_);
        else
            return false;
        return true;
    }
    if (isWord(keyword, "time") || (isGeneral && kind_ == FormatKind::time))
        expanded += timeFormat(region_);
    else if (isGeneral)
        expanded += region_.shortDate + timeMark + u' ' + timeFormat(region_);
    else if (isWord(keyword, "shortdate"))
        expanded += region_.shortDate;
    else if (isWord(keyword, "longdate"))
        expanded += region_.longDate;
    else
        return false;
    return true;
}

bool SectionParser::parseNumber(std::u16string_view text) {
    for (std::size_t at = 0; at < text.size();) {
        const char16_t c = text[at];
        if (beginsLiteral(c)) {
            const std::size_t length = literalLength(text, at);
            section_.codes += contentOf(text.substr(at, length));
            at += length;
            continue;
        }
        if (isPlace(text, at)) {
            if (!addPlace(c == u'0')) return false;
        } else if (c == u'.' && isPlace(text, at + 1)) {
            if (part_ != Part::whole) return false;
            part_ = Part::decimals;
            section_.codes += pointPlace;
        } else if (c == u',' && part_ == Part::whole && section_.wholePlaces > 0 && isPlace(text, at + 1)) {
            section_.hasThousands = true;
        } else if (const std::size_t length = parseExponent(text, at); length > 0) {
            at += length;
            continue;
        } else {
            section_.percents += c == u'%';
            section_.codes += c;
        }
        ++at;
    }
    return true;
}

bool SectionParser::addPlace(bool isZero) {
    switch (part_) {
        case Part::whole:
            section_.codes += wholePlace;
            ++section_.wholePlaces;
            if (isZero || section_.wholeZeros > 0) ++section_.wholeZeros;
            return true;
        case Part::decimals:
            section_.codes += decimalPlace;
            ++section_.decimals;
            if (isZero) section_.decimalZeros = section_.decimals;
            return true;
        default:
            return false;
    }
}

// Parses e+ or e- and the "0" and "#" after it, which stand for the digits of the exponent. Returns the length of all
// this, or 0 if there is no exponent here.
std::size_t SectionParser::parseExponent(std::u16string_view text, std::size_t at) {
    const bool begins = lowerCase(text[at]) == u'e' && isPlace(text, at + 2) &&
                        (text[at + 1] == u'+' || text[at + 1] == u'-') &&
                        section_.wholePlaces + section_.decimals > 0 && part_ != Part::end;
    if (!begins) return 0;
    section_.hasExponent = true;
    section_.showsPlus = text[at + 1] == u'+';
    section_.codes += text[at];
    section_.codes += exponentPlace;
    part_ = Part::end;
    std::size_t end = at + 2;
    for (; isPlace(text, end); ++end)
        if (text[end] == u'0' || section_.exponentZeros > 0) ++section_.exponentZeros;
    return end - at;
}

void SectionParser::parseDate(std::u16string_view text) {
    for (std::size_t at = 0; at < text.size();) {
        if (beginsLiteral(text[at])) {
            const std::size_t length = literalLength(text, at);
            for (const char16_t c : contentOf(text.substr(at, length))) addDateCharacter(c);
            at += length;
        } else if (const std::size_t length = parseDateLetters(text, at); length > 0) {
            at += length;
        } else {
            addDateCharacter(text[at++]);
        }
    }
    bool hasHalfDays = false;
    const std::u16string& codes = section_.codes;
    for (std::size_t at = 0; at < codes.size(); at = nextDateCode(codes, at))
        hasHalfDays |= codes[at] >= amPmSmall && codes[at] <= aPLarge;
    for (std::size_t at = 0; hasHalfDays && at < codes.size(); at = nextDateCode(codes, at))
        if (codes[at] == hourDigits || codes[at] == hourTwoDigits) section_.codes[at] += hour12Digits - hourDigits;
}

// Adds a character of fixed text, or timeOfDayFollows for timeMark. A character that could be taken for a code is put
// between literalBegins and literalEnds. If the fixed text contains one of these two characters itself, that character
// is left out.
void SectionParser::addDateCharacter(char16_t c) {
    if (c == timeMark)
        section_.codes += timeOfDayFollows;
    else if (c >= u' ')
        section_.codes += c;
    else if (c != literalBegins && c != literalEnds)
        ((section_.codes += literalBegins) += c) += literalEnds;
}

// Whether the next code of a date format is for seconds, so that an "m" before it means minutes.
bool secondsFollow(std::u16string_view text, std::size_t at) {
    while (at < text.size()) {
        if (beginsLiteral(text[at])) {
            at += literalLength(text, at);
            continue;
        }
        const char16_t letter = lowerCase(text[at++]);
        if (u"dmyhsf"sv.find(letter) != std::u16string_view::npos) return letter == u's';
    }
    return false;
}

// Parses one code, such as "yyyy" or "am/pm". Returns its length, or 0 if there is no code here.
std::size_t SectionParser::parseDateLetters(std::u16string_view text, std::size_t at) {
    const char16_t letter = lowerCase(text[at]);
    if (letter == u'a') {
        for (const auto& [word, code] : {std::pair("am/pm"sv, amPmSmall), std::pair("a/p"sv, aPSmall)}) {
            if (!isWord(text.substr(at, word.size()), word)) continue;
            section_.codes += text[at] == letter ? code : code + 1;
            return word.size();
        }
        return 0;
    }
    const std::size_t length =
        std::min(text.find_first_not_of(std::u16string{letter, char16_t(letter - 32)}, at), text.size()) - at;
    const auto pick = [&](DateCode shortest, std::size_t forms) {
        lastDateCode_ = shortest + static_cast<char16_t>(std::min(length, forms) - 1);
    };
    const bool followsHour = lastDateCode_ == hourDigits || lastDateCode_ == hourTwoDigits;
    switch (letter) {
        case u'd':
            pick(dayDigits, 4);
            break;
        case u'm':
            if (length <= 2 && (followsHour || secondsFollow(text, at + length)))
                pick(minuteDigits, 2);
            else
                pick(monthDigits, 4);
            break;
        case u'y':
            lastDateCode_ = length <= 2 ? yearTwoDigits : yearFourDigits;
            break;
        case u'h':
            pick(hourDigits, 2);
            break;
        case u's':
            pick(secondDigits, 2);
            break;
        case u'f':
            lastDateCode_ = fraction;
            break;
        default:
            return 0;
    }
    section_.codes += lastDateCode_;
    if (lastDateCode_ == fraction) section_.codes += static_cast<char16_t>(std::min<std::size_t>(length, 6));
    return length;
}

void SectionParser::parseText(std::u16string_view text) {
    std::size_t last = std::u16string::npos;
    for (std::size_t at = 0; at < text.size();) {
        if (beginsLiteral(text[at])) {
            const std::size_t length = literalLength(text, at);
            section_.codes += contentOf(text.substr(at, length));
            at += length;
        } else {
            if (text[at] == u'@') last = section_.codes.size();
            section_.codes += text[at] == u'@' ? char16_t(nextCharacter) : text[at];
            ++at;
        }
    }
    if (last != std::u16string::npos) section_.codes[last] = restOfText;
}

bool holdsCodes(std::u16string_view text) { return std::any_of(text.begin(), text.end(), isPlaceCode); }

std::optional<PreparedFormat> parseIn(const RegionalSettings& region, std::u16string_view format, FormatKind kind) {
    PreparedFormat prepared;
    prepared.kind = kind;
    const RegionalSettings& now = regionalSettings();
    prepared.signs = {.decimal = now.decimal, .thousands = now.thousands};
    if (kind >= FormatKind::datetime) prepared.names = &calendarNames(now.locale);
    const bool isNumber = kind == FormatKind::number;
    const std::vector<std::u16string_view> sections = sectionsOf(format);
    if (sections.empty() || sections.size() > (isNumber ? 4 : 2)) return std::nullopt;

    const auto parse = [&](std::u16string_view text, bool belowZero) {
        return SectionParser(kind, region, belowZero).parse(text);
    };
    for (std::size_t i = 0; i < sections.size(); ++i) {
        auto section = parse(sections[i], isNumber && i == 1);
        if (!section) return std::nullopt;
        if (i == 0)
            prepared.value = *std::move(section);
        else if (!isNumber || i == 3)
            prepared.null = std::move(section);
        else
            (i == 1 ? prepared.belowZero : prepared.zero) = std::move(section);
    }
    // [CURRENCY] is replaced by another format if the number is below zero. So if there is only one section, parse it a
    // second time for such numbers.
    if (isNumber && sections.size() == 1) {
        auto belowZero = parse(sections[0], true);
        if (belowZero && belowZero->codes != prepared.value.codes) prepared.belowZero = std::move(belowZero);
    }
    return prepared;
}

}  // namespace

std::optional<PreparedFormat> parseFormat(std::u16string_view format, FormatKind kind) {
    // Longer formats are refused. Expressions can compute formats of any length, and a long one would have to be parsed
    // for each row.
    constexpr std::size_t longest = 32000;
    if (format.size() > longest || holdsCodes(format)) return std::nullopt;
    if (format.empty()) format = u"[GENERAL]";
    if (auto prepared = parseIn(regionalSettings(), format, kind)) return prepared;
    // The error may be in the regional settings, so try the default ones.
    return parseIn(RegionalSettings(), format, kind);
}

std::optional<PreparedFormat> parseMask(std::u16string_view mask, FormatKind kind) {
    if (trimmed(mask).empty()) return parseFormat(u"", kind);
    if (kind != FormatKind::text) return parseFormat(mask, kind);
    if (holdsCodes(mask)) return std::nullopt;
    PreparedFormat prepared;
    for (std::size_t at = 0; at < mask.size(); ++at) {
        char16_t code = mask[at];
        switch (code) {
            case u'#':
                code = digitPlace;
                break;
            case u'A':
                code = upperPlace;
                break;
            case u'a':
                code = lowerPlace;
                break;
            case u'*':
                code = anyPlace;
                break;
            case u'\\':
                if (++at == mask.size()) return std::nullopt;
                code = mask[at];
        }
        prepared.value.codes += code;
    }
    // A mask needs a place to type into, not only fixed text.
    return holdsCodes(prepared.value.codes) ? std::optional(std::move(prepared)) : std::nullopt;
}

bool hasColours(std::u16string_view format) {
    return std::ranges::any_of(sectionsOf(format), [](std::u16string_view section) {
        return section.starts_with(u'[') && colourNamed(section.substr(1, section.find(u']') - 1));
    });
}

char16_t editingForm(char16_t code) {
    static constexpr struct {
        char16_t last, form;
    } forms[] = {
        {0, 0},
        {dayName, dayTwoDigits},
        {monthWholeName, monthTwoDigits},
        {yearFourDigits, yearFourDigits},
        {hour12TwoDigits, hourTwoDigits},
        {minuteTwoDigits, minuteTwoDigits},
        {secondTwoDigits, secondTwoDigits},
        {aPLarge, u' '},  // am and pm are not needed, because hours count up to 23
    };
    for (const auto& [last, form] : forms)
        if (code <= last) return form;
    return code;
}

bool fitsPlace(char16_t place, char16_t character) {
    if (character == u' ') return true;
    if (place == digitPlace) return isDigit(character);
    return place == upperPlace || place == lowerPlace ? isLetter(character) : true;
}

char16_t shownInPlace(char16_t place, char16_t character) {
    return place == upperPlace ? upperCase(character) : place == lowerPlace ? lowerCase(character) : character;
}
