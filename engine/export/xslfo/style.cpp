/*
 * Works out where an object stands on an XSL-FO page, how it looks and which text it shows.
 * BuildObjectStyle() gets the text first, because the choice of fonts and the estimate of the
 * height both depend on it. Then it fills the style from the scaled position and the look,
 * replaces the font family and at last enlarges the height of texts that may grow. Lines and
 * objects without a font leave early with little more than a position. The height is only an
 * estimate from an average width of letters, as no text is measured here.
 */
#include "engine/export/xslfo/style.h"

#include "engine/expr/display_text.h"
#include "engine/layout/looks.h"
#include "engine/markup/object_text.h"
#include "engine/model/shapes.h"
#include "platform/draw/paragraph.h"
#include "platform/text/encoding.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

bool fitsWindowsLatin(const Text& text) {
    std::u16string units(text);
    // The marks for page number and page count stand for digits that are filled in later, so they
    // must not influence the choice of the font.
    std::erase_if(units, [](char16_t unit) { return unit == pageNumberMark || unit == pageCountMark; });
    if (std::ranges::all_of(units, [](char16_t unit) { return unit < 0x80; })) return true;
    const auto written = encodeXmlText(units, "windows-1252");
    // A character that the encoding lacks is written as a numeric reference, which starts with &#.
    return written && written->find("&#") == std::string::npos;
}

// Returns a list of fonts for the characters of a text. If a font lacks a character, the program that formats the
// XSL-FO document takes it from the next font in the list.
Text familiesForAllScripts(const PreparedFont& font, const Text& text) {
    std::u16string list = u"Cyberbit";
    for (const Text& family : familiesOf(font, text)) list.append(u", ").append(family.view());
    return Text(list);
}

// Chooses a font that every program for XSL-FO documents has. `face` and `family` are the name and the family of the
// original font.
Text familyFor(const Text& face, int family) {
    const auto is = [&](const char16_t* name) { return sameName(face, name); };
    // The family is tested before most names, so a face in family 0 or 2 becomes Helvetica unless
    // it is Wingdings.
    if (family == 0 || family == 2) return is(u"Wingdings") ? u"ZapfDingbats" : u"Helvetica";
    // Compares only the first seven characters, so that Courier New counts as Courier too.
    if (sameName(face.view().substr(0, 7), u"Courier") || is(u"Lucida Console")) return u"Courier";
    if (is(u"Symbol")) return u"Symbol";
    return is(u"Webdings") ? u"ZapfDingbats" : u"Times";
}

// Estimates into how many lines a text without line breaks is broken, if a line has room for `charactersOfLine`
// characters.
int piecesOf(std::u16string_view text, std::size_t charactersOfLine) {
    text = withoutTrailing(text);
    int lines = 1;
    for (; text.size() > charactersOfLine; ++lines) {
        // The extra character allows a break at a blank right behind a full line: with 5
        // characters, "hello world" is cut at position 5 and gives 2 lines.
        std::size_t blank = text.substr(0, charactersOfLine + 1).rfind(u' ');
        // The first word is longer than the line. It is not split, and the break comes at the next
        // blank.
        if (blank == text.npos) blank = text.find(u' ', charactersOfLine);
        // No blank is left. A single long word counts as 2 lines, but after an earlier break the
        // rest counts as one.
        if (blank == text.npos) return lines + int{lines == 1};
        text.remove_prefix(blank + 1);
    }
    return lines;
}

int linesOf(std::u16string_view text, std::size_t charactersOfLine) {
    text = withoutTrailing(text);
    for (int lines = 0;;) {
        const std::size_t end = text.find(u'\n');
        // An empty line counts too, because piecesOf() returns at least 1: "ab\\n\\ncd" has 3
        // lines.
        lines += piecesOf(text.substr(0, end), charactersOfLine);
        if (end == text.npos) return lines;
        text.remove_prefix(end + 1);
    }
}

// Multiplies the height, so the height on entry stands for one line. With 96 positions per inch
// and 10 points, a letter is 13 high and 7 wide, and a width of 100 has room for 14 characters.
void WrapHeight(VX_INSTANCE& instance, const Text& text, VX_GOB_STYLE& style) {
    constexpr double pointsPerInch = 72, widthOfLetter = 0.6;  // the width of a character, relative to its height
    const int fontHeight = static_cast<int>(positionsPerInch(instance) * style.points / pointsPerInch);
    const int letterWidth = static_cast<int>(fontHeight * widthOfLetter);
    // Guards the division against zero and makes sure that a line has room for at least one
    // character.
    if (letterWidth > 0 && style.width > letterWidth)
        style.height *= linesOf(text, static_cast<std::size_t>(style.width / letterWidth));
}

bool isOneLine(const VX_INSTANCE& instance, const VX_GOB_STYLE& style) {
    // With 96 positions per inch and 10 points the limit is 26.7, so a height of 26 is one line
    // and 27 is not.
    return style.height < 2 * positionsPerInch(instance) * style.points / 72;
}

}  // namespace

StyledObject BuildObjectStyle(const ScaledReport& report, const VX_GOB& object, int row, std::uint32_t bandColor) {
    VX_INSTANCE& instance = report.instance;
    DisplayText shown = exportedText(instance, object, row);
    StyledObject built{{}, std::move(shown.text)};
    VX_GOB_STYLE& style = built.style;
    const auto number = [&](const Attr& value) { return numberOf(report, value); };
    if (const auto* line = as<VX_GOB_LINE>(&object)) {
        // The ends of a line can be stored in either order. Sorting them keeps width and height
        // from being negative, but loses the direction of the slope.
        const auto [left, right] = std::minmax({number(line->x1), number(line->x2)});
        const auto [top, bottom] = std::minmax({number(line->y1), number(line->y2)});
        style.left = left;
        style.top = top;
        style.width = right - left;
        style.height = bottom - top;
        style.isTransparent = true;
        return built;
    }
    style.left = number(object.x);
    style.top = number(object.y);
    style.width = number(object.width);
    style.height = number(object.height);
    const Look look = lookOf(object);
    style.isTransparent = !look.font;
    if (!look.font) return built;
    style.border = number(object.border);
    applyLook(instance, object, look, bandColor, style);
    // Has to follow applyLook(), since familyFor() starts from the family in the style.
    style.family = fitsWindowsLatin(built.text) ? familyFor(style.family, numberOf(instance, look.font->family))
                                                : familiesForAllScripts(*fontOf(report, *look.font), built.text);
    // A colour that comes with the text overrides the one from the look.
    if (shown.color) style.textColor = *shown.color;
    const bool isField = object.kind == ObjectKind::compute;
    built.grows = instance.detail.heightAutosize && (object.kind == ObjectKind::column || isField);
    // Has to be determined before WrapHeight(), which changes the height.
    built.isOneLine = isOneLine(instance, style);
    if (built.grows && (isField || built.isOneLine)) WrapHeight(instance, built.text, style);
    return built;
}
