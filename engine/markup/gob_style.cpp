#include "engine/markup/gob_style.h"

#include "engine/expr/attr_value.h"
#include "engine/model/column_object.h"
#include "engine/model/shapes.h"
#include "engine/model/units.h"

namespace {

template <class Object>
Look lookOf(const Object& object, const Attr& alignment) {
    return {&object.font, &object.background, object.color, alignment};
}

}  // namespace

Look lookOf(const VX_GOB& object) {
    if (const auto* column = as<VX_GOB_COLUMN>(&object)) return lookOf(*column, column->alignment);
    if (const auto* field = as<VX_GOB_COMPUTE>(&object)) return lookOf(*field, field->alignment);
    if (const auto* text = as<VX_GOB_TEXT>(&object)) return lookOf(*text, text->alignment);
    if (const auto* button = as<VX_GOB_BUTTON>(&object)) return lookOf(*button, button->horizontalAlignment);
    if (const auto* box = as<VX_GOB_GROUPBOX>(&object)) return lookOf(*box, {});
    return {};
}

void applyLook(VX_INSTANCE& instance, const VX_GOB& object, const Look& look, std::uint32_t bandColor,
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
    if (object.kind == ObjectKind::button) {  // buttons have other codes for the alignment
        enum { left = 1, right };
        const int alignment = numberOf(instance, look.alignment);
        style.alignment = alignment == left    ? TextAlignment::left
                          : alignment == right ? TextAlignment::right
                                               : TextAlignment::center;
    } else if (object.kind == ObjectKind::column && beginsAtTheRight(object)) {
        style.alignment = TextAlignment::right;
    } else {
        const TextAlignment alignment = alignmentOf(instance, look.alignment);
        const bool isKnown = alignment >= TextAlignment::left && alignment <= TextAlignment::justified;
        style.alignment = isKnown ? alignment : TextAlignment::left;
    }

    constexpr double pointsPerInch = 72, usualPoints = 9;
    const double height = numberOf(instance, font.height);
    style.points = height < 0 ? -height : unitsToInchesY(instance, static_cast<int>(height)) * pointsPerInch;
    if (style.points < 1) style.points = usualPoints;
    style.family = vxEvalStringAttr(instance, font.face);
    style.weight = numberOf(instance, font.weight);
    style.italic = numberOf(instance, font.italic) != 0;
    style.underline = numberOf(instance, font.underline) != 0;
    style.strikeOut = numberOf(instance, font.strikethrough) != 0;
}
