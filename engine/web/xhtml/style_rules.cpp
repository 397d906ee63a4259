/*
 * Collects the style rules of a page and writes them as CSS or as an XML document. Elements with
 * the same look share one rule, while the place of each element is kept as a small rule of its own
 * behind the shared ones. Both outputs go through forEachRule, so they have the same rules in the
 * same order. Declarations builds the text for one element, and readDeclarations takes such a text
 * apart again.
 */
#include "engine/web/xhtml/style_rules.h"

#include "platform/text/surrogates.h"
#include "platform/text/unicode.h"
#include "platform/xml/xml.h"

#include <algorithm>
#include <array>
#include <cstdio>

namespace {

std::u16string_view withoutBlanks(std::u16string_view text) {
    constexpr std::u16string_view blanks = u" \t\r\n";
    // For a text of blanks alone, the search returns npos, and the minimum turns this into the
    // whole length. Below, npos + 1 wraps to 0, so the result is empty.
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    return text.substr(0, text.find_last_not_of(blanks) + 1);
}

// Returns the end of a declaration in a style sheet, such as "color:red". A semicolon in a quoted text or in brackets,
// as in url(…), does not end it.
std::size_t endOfDeclaration(std::u16string_view text) {
    char16_t quote = 0;
    // Counts the open brackets. In "background:url(a;b);color:red", the semicolon at 16 is at
    // depth 1 and is skipped, so the result is 19. A stray closing bracket makes the depth
    // negative, which still lets a semicolon end the declaration.
    int depth = 0;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const char16_t unit = text[at];
        if (quote)
            quote = unit == quote ? u'\0' : quote;
        else if (unit == u'"' || unit == u'\'')
            quote = unit;
        else if (unit == u'(' || unit == u')')
            depth += unit == u'(' ? 1 : -1;
        else if (unit == u';' && depth <= 0)
            return at;
    }
    return text.size();
}

// Puts a backslash before ASCII characters that have a meaning in selectors: a.b becomes a\.b.
// Units above 126 stay as they are, because appendAscii escapes them later.
std::u16string escapedName(std::u16string_view name) {
    std::u16string escaped;
    for (const char16_t unit : name) {
        const bool isPlain = isDigit(unit) || isLetter(unit) || unit == u'_' || unit == u'-' || unit > 126;
        if (!isPlain) escaped += u'\\';
        escaped += unit;
    }
    return escaped;
}

void appendAscii(std::string& to, std::u16string_view text) {
    constexpr char16_t lastAscii = 126;
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (text[at] <= lastAscii) {
            to += static_cast<char>(text[at]);
            continue;
        }
        const auto character = static_cast<unsigned>(characterAt(text, at));
        // A surrogate pair is one character in two units, so the second unit must be skipped.
        at += isSurrogatePair(text, at);
        std::array<char, 12> number;  // ends with a space
        // The space ends the escape. Without it, "éa" would become \e9a, which is a single
        // character, instead of \e9 and the letter a.
        to.append(number.data(),
                  static_cast<std::size_t>(std::snprintf(number.data(), number.size(), "\\%x ", character)));
    }
}

}  // namespace

void Declarations::add(std::u16string_view property, std::u16string_view value) {
    const auto given = std::ranges::find(overrides_, property, &StyleProperty::name);
    // An override wins over the given value, and an empty one drops the property. The value is
    // copied, because the next line erases the override so that take doesn't write it again.
    const std::u16string chosen = given == overrides_.end() ? std::u16string(value) : given->value;
    if (given != overrides_.end()) overrides_.erase(given);
    if (chosen.empty()) return;
    text_ += property;
    text_ += u':';
    text_ += chosen;
    text_ += u';';
}

std::u16string Declarations::take() {
    // Writes the overrides that no call of add has used. The list is emptied first, because add
    // searches it and would otherwise erase entries during the loop.
    for (const auto& [property, value] : std::exchange(overrides_, {})) add(property, value);
    return std::move(text_);
}

StyleProperties readDeclarations(std::u16string_view text) {
    StyleProperties properties;
    while (!withoutBlanks(text).empty()) {
        const std::u16string_view declaration = text.substr(0, endOfDeclaration(text));
        text.remove_prefix(std::min(declaration.size() + 1, text.size()));
        const std::size_t colon = declaration.find(u':');
        // Reading stops at the first piece without a colon. What was read before is kept.
        if (colon == declaration.npos) break;
        properties.push_back({std::u16string(withoutBlanks(declaration.substr(0, colon))),
                              std::u16string(withoutBlanks(declaration.substr(colon + 1)))});
    }
    return properties;
}

bool StyleRules::addElement(std::u16string_view selector, const std::u16string& look, const std::u16string& place,
                            bool mayComeAgain) {
    if (mayComeAgain) {
        // For a selector that was seen before, nothing is added. The result then tells whether its
        // look and place are the same as the first time; if it is false, the rules don't fit this
        // element.
        const auto [known, isNew] = known_.try_emplace(std::u16string(selector), look + place);
        if (!isNew) return known->second == look + place;
    }
    const auto [rule, isNew] = looks_.try_emplace(look, rules_.size());
    if (isNew) rules_.push_back({{}, look, {}});
    std::u16string& selectors = rules_[rule->second].selectors;
    if (!selectors.empty()) selectors += u',';
    selectors += selector;
    // The place goes behind the newest rule, not behind the rule of its look. If looks A and B
    // exist and another element has look A, its selector joins the first rule, but its place
    // follows the second. So a place comes after its look, and wins where both set a property.
    addPlace(selector, place);
    return true;
}

void StyleRules::addPlace(std::u16string_view selector, std::u16string_view declarations) {
    // There must be at least one rule, since back() needs an element.
    std::u16string& places = rules_.back().places;
    places += selector;
    places += u'{';
    places += declarations;
    places += u'}';
}

void StyleRules::addGridLine(std::u16string_view selector) {
    if (!gridLines_.empty()) gridLines_ += u',';
    gridLines_ += selector;
}

void StyleRules::setGridHeight(std::u16string_view selectors, std::u16string_view height) {
    const std::u16string declaration = u"height:" + std::u16string(height) + u';';
    selectors.empty() ? void(gridHeight_ = declaration) : addPlace(selectors, declaration);
}

template <class Visit>
void StyleRules::forEachRule(Visit visit) const {
    if (!gridLines_.empty())
        visit(gridLines_,
              u"background-color:transparent;border-style:groove;border-width:1px;width:1px;" + gridHeight_);
    for (const Rule& rule : rules_) {
        // A rule without selectors has no look to write, but its places still count.
        if (!rule.selectors.empty()) visit(rule.selectors, rule.declarations);
        // Takes the places apart at the braces. From ".a{x}.b{y}", the first round passes on ".a"
        // and "x" and leaves ".b{y}". The views point into the rule, so visit must not keep them.
        for (std::u16string_view places = rule.places; !places.empty();) {
            const std::size_t open = places.find(u'{'), close = places.find(u'}', open);
            visit(places.substr(0, open), places.substr(open + 1, close - open - 1));
            places.remove_prefix(close + 1);
        }
    }
}

std::string StyleRules::cssText() const {
    std::string text;
    forEachRule([&](std::u16string_view selectors, std::u16string_view declarations) {
        appendAscii(text, selectors);
        text += '{';
        appendAscii(text, declarations);
        // publishStyleSheet relies on this line break to divide a long sheet between two rules.
        text += "}\r\n";
    });
    return text;
}

std::u16string StyleRules::asDocument() const {
    CvxXML document;
    const XmlNode root = document.makeRoot(u"Stylesheet");
    forEachRule([&](std::u16string_view selectors, std::u16string_view declarations) {
        const XmlNode rule = root.addElement(u"rule");
        while (!selectors.empty()) {
            const std::size_t end = std::min(selectors.find(u','), selectors.size());
            rule.addElement(u"selector").addText(selectors.substr(0, end));
            // The last selector has no comma behind it, so the minimum keeps the removal within
            // the text.
            selectors.remove_prefix(std::min(end + 1, selectors.size()));
        }
        const XmlNode content = rule.addElement(u"declarations");
        for (const auto& [property, value] : readDeclarations(declarations))
            content.addElement(property).addText(value);
    });
    return document.SaveText();
}

std::u16string classSelector(std::u16string_view name) { return u'.' + escapedName(name); }
std::u16string idSelector(std::u16string_view name) { return u'#' + escapedName(name); }
