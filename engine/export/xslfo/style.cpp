#include "engine/export/xslfo/style.h"

#include "engine/export/object_text.h"
#include "engine/expr/display_text.h"
#include "engine/layout/looks.h"
#include "engine/model/column_object.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/shapes.h"
#include "engine/model/units.h"
#include "platform/text/encoding.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

// What the kinds of objects with a text have in common
struct Look {
    const VX_FONT_ATTRS* font = nullptr;
    const VX_BACKGROUND_ATTRS* background = nullptr;
    Attr color, alignment;
};

template <class Object>
Look lookOf(const Object& object, const Attr& alignment) {
    return {&object.font, &object.background, object.color, alignment};
}

Look lookOf(const VX_GOB& object) {
    if (const auto* column = as<VX_GOB_COLUMN>(&object)) return lookOf(*column, column->alignment);
    if (const auto* field = as<VX_GOB_COMPUTE>(&object)) return lookOf(*field, field->alignment);
    if (const auto* text = as<VX_GOB_TEXT>(&object)) return lookOf(*text, text->alignment);
    if (const auto* button = as<VX_GOB_BUTTON>(&object)) return lookOf(*button, button->horizontalAlignment);
    if (const auto* box = as<VX_GOB_GROUPBOX>(&object)) return lookOf(*box, {});
    return {};
}

bool fitsWindowsLatin(const Text& text) {
    std::u16string units(text);
    std::erase_if(units, [](char16_t unit) { return unit == pageNumberMark || unit == pageCountMark; });
    if (std::ranges::all_of(units, [](char16_t unit) { return unit < 0x80; })) return true;
    const auto written = encodeXmlText(units, "windows-1252");
    return written && written->find("&#") == std::string::npos;
}

// The families that every formatter has
Text familyFor(const Text& face, int family, const Text& text) {
    if (!fitsWindowsLatin(text)) return u"Cyberbit";
    const auto is = [&](const char16_t* name) { return sameName(face, name); };
    if (family == 0 || family == 2) return is(u"Wingdings") ? u"ZapfDingbats" : u"Helvetica";
    if (sameName(face.view().substr(0, 7), u"Courier") || is(u"Lucida Console")) return u"Courier";
    if (is(u"Symbol")) return u"Symbol";
    return is(u"Webdings") ? u"ZapfDingbats" : u"Times";
}

void FontStyle(VX_INSTANCE& instance, const Look& look, const Text& text, std::uint32_t bandColor,
               VX_GOB_STYLE& style) {
    const VX_FONT_ATTRS& font = *look.font;
    const auto colorOf = [&](const Attr& value) { return static_cast<std::uint32_t>(numberOf(instance, value)); };
    constexpr int transparentMode = 1;
    const std::uint32_t own = colorOf(look.background->color);
    style.isTransparent =
        !look.background->color || isTransparent(own) || numberOf(instance, look.background->mode) == transparentMode;
    const std::uint32_t behind = isTransparent(bandColor) ? instance.color : bandColor;
    style.backgroundColor = vxColorToRGB(style.isTransparent ? behind : own);
    style.textColor = vxColorToRGB(colorOf(look.color));
    const int alignment = numberOf(instance, look.alignment);
    style.alignment = alignment >= 0 && alignment <= VX_GOB_STYLE::justify ? alignment : 0;

    constexpr double pointsPerInch = 72, usualPoints = 9;
    const int height = numberOf(instance, font.height);
    style.points = height < 0 ? -height : vxUnitsToInchesY(instance, height) * pointsPerInch;
    if (style.points < 1) style.points = usualPoints;
    style.family = familyFor(vxEvalStringAttr(instance, font.face), numberOf(instance, font.family), text);
    style.weight = numberOf(instance, font.weight);
    style.italic = numberOf(instance, font.italic) != 0;
    style.underline = numberOf(instance, font.underline) != 0;
    style.strikeOut = numberOf(instance, font.strikethrough) != 0;
}

// Lines that the text is broken into at blanks, by the average width of a letter.
int linesOf(std::u16string_view text, std::size_t charactersOfLine) {
    text = withoutTrailing(text);
    int lines = 1;
    for (; text.size() > charactersOfLine; ++lines) {
        std::size_t blank = text.substr(0, charactersOfLine + 1).rfind(u' ');
        if (blank == text.npos) blank = text.find(u' ', charactersOfLine);
        if (blank == text.npos) return lines + int{lines == 1};
        text.remove_prefix(blank + 1);
    }
    return lines;
}

void WrapHeight(VX_INSTANCE& instance, const Text& text, VX_GOB_STYLE& style) {
    constexpr double pointsPerInch = 72, widthOfLetter = 0.6;  // of its height
    const int fontHeight = static_cast<int>(positionsPerInch(instance) * style.points / pointsPerInch);
    const int letterWidth = static_cast<int>(fontHeight * widthOfLetter);
    if (letterWidth > 0 && style.width > letterWidth)
        style.height *= linesOf(text, static_cast<std::size_t>(style.width / letterWidth));
}

bool isOneLine(const VX_INSTANCE& instance, const VX_GOB& object, const VX_GOB_STYLE& style) {
    return object.kind == ObjectKind::compute || style.height < 2 * positionsPerInch(instance) * style.points / 72;
}

}  // namespace

StyledObject BuildObjectStyle(VX_INSTANCE& instance, const VX_GOB& object, int row, std::uint32_t bandColor) {
    DisplayText shown = exportedText(instance, object, row);
    StyledObject built{{}, std::move(shown.text)};
    VX_GOB_STYLE& style = built.style;
    const auto number = [&](const Attr& value) { return numberOf(instance, value); };
    if (const auto* line = as<VX_GOB_LINE>(&object)) {
        style.left = number(line->x1);
        style.top = number(line->y1);
        style.width = number(line->x2) - style.left;
        style.height = number(line->y2) - style.top;
        style.isTransparent = true;
        return built;
    }
    style.left = number(object.x);
    style.top = number(object.y);
    style.width = number(object.width);
    style.height = number(object.height);
    const Look look = lookOf(object);
    if (!look.font) return built;
    style.border = number(object.border);
    FontStyle(instance, look, built.text, bandColor, style);
    if (shown.color) style.textColor = *shown.color;
    if (object.kind == ObjectKind::button) {  // whose codes are others
        enum { left = 1, right };
        style.alignment = style.alignment == left    ? VX_GOB_STYLE::left_
                          : style.alignment == right ? VX_GOB_STYLE::right
                                                     : VX_GOB_STYLE::center;
    }
    const bool grows =
        instance.detail.heightAutosize && (object.kind == ObjectKind::column || object.kind == ObjectKind::compute);
    if (grows && isOneLine(instance, object, style)) WrapHeight(instance, built.text, style);
    return built;
}

int positionsPerInch(const VX_INSTANCE& instance) {
    constexpr int screen = 96, thousandths = 1000;
    return instance.units == DisplayUnits::pixels ? screen : thousandths;
}
