/*
 * Turns the attributes that a definition stores for an object into what drawing needs: RGB
 * colours, font descriptions, pens, brushes and backgrounds. Numbers come from numberOf(); sizes
 * of pens and fonts also pass through sizeIn(), and the result is then fitted to the resolution
 * and zoom of a LayoutScale. Colours stay in their stored form until vxColorToRGB(), because that
 * step loses whether a colour was transparent. The rest draws grid lines and focus rectangles and
 * measures texts. No results are kept here between calls, so each call reads the attributes again.
 */
#include "engine/layout/looks.h"

#include "engine/expr/attr_value.h"
#include "engine/model/column_object.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/shapes.h"
#include "engine/model/units.h"
#include "platform/settings/settings.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

// Bits that mark a colour as a system colour. If several are set, vxColorToRGB() uses the first one that it tests.
constexpr std::uint32_t windowColor = 0x40000000, workspaceColor = 0x10000000, transparentColor = 0x20000000;
constexpr std::uint32_t buttonFaceColor = 0x04000000, windowTextColor = 0x02000000, numberedColor = 0x08000000;

// Numbers below 128 go to systemColor() unchanged. From 128 on the colours are fixed: 130 and 131
// share one, and numbers above 131 give white.
Color numbered(std::uint32_t number) {
    constexpr std::uint32_t systemColors = 128;
    if (number < systemColors) return systemColor(static_cast<int>(number));
    switch (number) {
        case 128:
            return 0xFF0000;
        case 129:
            return 0x0000FF;
        case 130:
        case 131:
            return 0x800080;
        default:
            return white;
    }
}

// The cast keeps the bits of the number, so the marking bits can be tested on an unsigned value.
std::uint32_t colorIn(VX_INSTANCE& instance, const Attr& value) {
    return static_cast<std::uint32_t>(numberOf(instance, value));
}

// The size of a pen or font. Definitions can contain any number, but very large ones would overflow when they are
// scaled.
int sizeIn(const ScaledReport& report, const Attr& value) {
    constexpr int largest = 1'000'000;
    // Limits both directions, since heights can be negative: 5000000 becomes 1000000, and -5000000
    // becomes -1000000.
    return std::clamp(numberOf(report, value), -largest, largest);
}

// The value of a length. If it is given in pixels of the screen, it is converted to pixels of the printer.
double lengthOf(const ScaledReport& report, const Attr& value) {
    // A missing attribute does not count as given in pixels, so its value is not multiplied. With
    // 600 printer and 96 screen pixels, a width of 2 in pixels becomes 2 * 6.25 = 12.5.
    const bool isInPixels = value && value->units == Units::none;
    return sizeIn(report, value) * (isInPixels ? vxPrinterScaleX(report) : 1);
}

// A zoom of 0 counts as not set and gives 1, so that sizes do not shrink to nothing. 150 gives
// 1.5.
double zoomOf(int percent) { return percent == 0 ? 1 : percent / 100.0; }

// The height of a font is not rounded. So texts usually break at the same words on paper as on the screen.
double heightInPixels(const LayoutScale& scale, int height) {
    // The sign tells the unit: a negative height is in points, and a height from 0 up is in the
    // units of the report.
    if (height < 0) return heightOfPoints(-height, scale.pixels.down) * vxZoomFactor(scale);
    return unitsToInchesY(scale, height) * scale.pixels.down * vxZoomFactor(scale);
}

// The family matters only if the name of the face is empty. A family other than these three leaves
// the face empty.
Text faceOf(VX_INSTANCE& instance, const VX_FONT_ATTRS& font) {
    Text face = vxEvalStringAttr(instance, font.face);
    if (!face.empty()) return face;
    enum Family { roman = 1, swiss, modern };
    switch (numberOf(instance, font.family)) {
        case roman:
            return u"Times New Roman";
        case modern:
            return u"Courier New";
        case swiss:
            return u"Arial";
        default:
            return {};
    }
}

}  // namespace

bool isTransparent(std::uint32_t color) { return color & transparentColor; }

std::uint32_t colorOfBand(VX_INSTANCE& instance, const VX_BAND& band, int row) {
    if (!band.color) return transparentColor;
    // The colour can be an expression, so the row has to be set before numberOf() reads it.
    const EvaluationRow scope(instance, row);
    return static_cast<std::uint32_t>(numberOf(instance, band.color));
}

// The marking bits are tested before the plain RGB case, which drops the top byte. A transparent
// colour comes out as the window colour, so callers that must not paint it have to ask
// isTransparent() about the stored value first. For example, 0x08000081 has the numbered bit and
// the number 129, so numbered() returns 0x0000FF.
Color vxColorToRGB(std::uint32_t color) {
    if (color & windowColor) return systemColor(colorWindow);
    if (color & workspaceColor) return systemColor(colorWorkspace);
    if (color & transparentColor) return systemColor(colorWindow);
    if (color & buttonFaceColor) return systemColor(colorButtonFace);
    if (color & windowTextColor) return systemColor(colorWindowText);
    if (color & numberedColor) return numbered(color & 0xFFFF);
    return color & 0xFFFFFF;
}

double vxZoomFactor(const LayoutScale& scale) {
    // The zoom of the preview comes on top of the report's own zoom: 150 and 50 give 1.5 * 0.5 =
    // 0.75. For other media it is ignored.
    return zoomOf(scale.zoom) * (scale.medium == Medium::preview ? zoomOf(scale.previewZoom) : 1);
}

// The factor of type double keeps the fraction of the quotient: 600 / 96 has to give 6.25, not 6.
double vxPrinterScaleX(const LayoutScale& scale) { return double{1} * scale.pixels.across / scale.screen.across; }
double vxPrinterScaleY(const LayoutScale& scale) { return double{1} * scale.pixels.down / scale.screen.down; }

// The fraction is cut off before the minimum applies: 3 * 6.25 gives 18, and 3 * 0.25 gives 1
// instead of 0.
int vxScaleAtLeastOne(int length, double factor) { return std::max(1, static_cast<int>(length * factor)); }

// Fonts

FontDescription vxMakeLogFont(const ScaledReport& report, const VX_FONT_ATTRS& font) {
    VX_INSTANCE& instance = report.instance;
    FontDescription made;
    made.face = faceOf(instance, font);
    // heightInPixels() applies resolution and zoom itself, so the height does not go through
    // lengthOf() as the width does.
    made.height = heightInPixels(report, sizeIn(instance, font.height));
    made.width = lengthOf(report, font.width);
    made.weight = numberOf(instance, font.weight);
    made.escapement = numberOf(instance, font.escapement);
    made.italic = numberOf(instance, font.italic) != 0;
    made.underline = numberOf(instance, font.underline) != 0;
    made.strikeOut = numberOf(instance, font.strikethrough) != 0;
    return made;
}

FontHandle fontOf(const ScaledReport& report, const VX_FONT_ATTRS& font) {
    // The second argument is the vertical resolution including the zoom, for example 48 for 96
    // pixels at 50%. The minimum of 1 keeps it from becoming 0 at a tiny zoom.
    return prepareFont(vxMakeLogFont(report, font),
                       std::max(1, static_cast<int>(report.pixels.down * vxZoomFactor(report))));
}

bool isSameForAllRows(const VX_FONT_ATTRS& font) {
    // Only looks for expressions and does not evaluate them. An expression that yields the same
    // value in every row therefore still returns false, while missing attributes do not matter.
    return std::ranges::none_of(
        std::initializer_list<const Attr*>{&font.face, &font.family, &font.height, &font.weight, &font.width,
                                           &font.escapement, &font.italic, &font.underline, &font.strikethrough},
        [](const Attr* value) { return *value && (*value)->tree; });
}

TextAlignment alignmentOf(VX_INSTANCE& instance, const Attr& alignment) {
    // The enum has int as its fixed underlying type, so the conversion is defined even for numbers
    // without an enumerator.
    return TextAlignment{numberOf(instance, alignment)};
}

bool beginsAtTheRight(const VX_GOB& column) {
    return column.rightToLeft && !settingIsOn(u"Orvexen", u"RTL_NoAlignment");
}

int cellMargin(const ScaledReport& report, const VX_GOB& object) {
    const VX_INSTANCE& instance = report.instance;
    constexpr int margin = 3;
    const bool isCell = instance.isTabular() && object.band && object.band != instance.background.get() &&
                        object.band != instance.foreground.get();
    return isCell ? vxScaleAtLeastOne(margin, vxPrinterScaleX(report) * vxZoomFactor(report)) : 0;
}

// Pens and brushes

const VX_PEN_ATTRS* penOf(const VX_GOB& object) {
    if (const auto* line = as<VX_GOB_LINE>(&object)) return &line->pen;
    if (const auto* rectangle = as<VX_GOB_RECTANGLE>(&object)) return &rectangle->shape.pen;
    if (const auto* round = as<VX_GOB_ROUNDRECTANGLE>(&object)) return &round->shape.pen;
    if (const auto* ellipse = as<VX_GOB_ELLIPSE>(&object)) return &ellipse->shape.pen;
    return nullptr;
}

const VX_FONT_ATTRS* fontOf(const VX_GOB& object) {
    if (const auto* column = as<VX_GOB_COLUMN>(&object)) return &column->font;
    if (const auto* field = as<VX_GOB_COMPUTE>(&object)) return &field->font;
    if (const auto* text = as<VX_GOB_TEXT>(&object)) return &text->font;
    return nullptr;
}

Size overhangOf(const ScaledReport& report, const VX_GOB& object) {
    if (const VX_PEN_ATTRS* const pen = penOf(object)) {
        // Allows for the whole pen width plus one pixel in both directions. A width of 0 still
        // counts as 1, as in penOf(), and gives 2.
        const int width = std::max(1, sizeIn(report, pen->width)) + 1;
        return {width, width};
    }
    const VX_FONT_ATTRS* const font = fontOf(object);
    // Characters overhang only sideways, by about an eighth of the font height: a height of -40 or
    // 40 gives 1 + 40 / 8 = 6. Objects with neither pen nor font get 0.
    return {font ? 1 + std::abs(sizeIn(report, font->height)) / 8 : 0, 0};
}

Pen penOf(const ScaledReport& report, const VX_PEN_ATTRS& pen) {
    VX_INSTANCE& instance = report.instance;
    static constexpr PenStyle styles[] = {PenStyle::solid,      PenStyle::dash, PenStyle::dot,        PenStyle::dashDot,
                                          PenStyle::dashDotDot, PenStyle::none, PenStyle::insideFrame};
    // A negative number becomes a huge unsigned one, so the single comparison below catches it
    // too. Both cases fall back to a solid pen.
    const auto style = static_cast<std::size_t>(numberOf(instance, pen.style));
    return {style < std::size(styles) ? styles[style] : PenStyle::solid,
            std::max(1, static_cast<int>(lengthOf(report, pen.width))), vxColorToRGB(colorIn(instance, pen.color))};
}

Brush brushOf(VX_INSTANCE& instance, const VX_BRUSH_ATTRS& brush) {
    static constexpr BrushStyle styles[] = {
        BrushStyle::horizontal,      BrushStyle::risingDiagonal, BrushStyle::vertical, BrushStyle::cross,
        BrushStyle::fallingDiagonal, BrushStyle::diagonalCross,  BrushStyle::solid};
    // Negative numbers become huge here as well. Unlike pens, a number outside the table gives no
    // brush pattern at all, so the area stays unfilled.
    const auto hatch = static_cast<std::size_t>(numberOf(instance, brush.hatch));
    return {hatch < std::size(styles) ? styles[hatch] : BrushStyle::none, vxColorToRGB(colorIn(instance, brush.color))};
}

Background backgroundOf(VX_INSTANCE& instance, const VX_BACKGROUND_ATTRS& background) {
    if (!background.color) return {};
    const std::uint32_t color = colorIn(instance, background.color);
    // Either mode 1 or a transparent colour is enough to prevent filling. The colour returned with
    // it is then still set, so callers have to check `opaque`.
    const bool isOpaque = numberOf(instance, background.mode) != 1 && !isTransparent(color);
    return {isOpaque, vxColorToRGB(color)};
}

// Lines

void vxDrawGridLine(const LayoutScale& scale, DeviceContext& device, Point from, Point to) {
    const Color color = systemColor(colorWindow) == black ? white : black;
    const bool runsDown = from.y != to.y;
    // The strip is one pixel thick, and `to` is its exclusive end: from (10, 20) to (50, 20) it
    // covers x 10 to 49 in row 20. `from` therefore has to be the upper or left end.
    const Rect strip = {from.x, from.y, runsDown ? from.x + 1 : to.x, runsDown ? to.y : from.y + 1};
    if (scale.isPaper()) return device.fill(strip, color);
    const KeepState keep(device);
    device.setOpaque(true);
    device.setBackgroundColor(systemColor(colorWindow));
    device.setBrush({BrushStyle::dots, color});
    device.fill(strip);
}

void vxDrawFocusRect(const LayoutScale& scale, DeviceContext& device, const Rect& area) {
    // The preview gets no focus rectangle either, since it is a medium of its own.
    if (scale.medium == Medium::screen) device.focusRectangle(area);
}

// Texts

Text withTabsReplaced(const VX_INSTANCE& instance, const Text& text) {
    const std::u16string_view characters = text;
    if (!instance.replacesTabs || characters.find(u'\t') == std::u16string_view::npos) return text;
    std::u16string replaced;
    for (const char16_t character : characters)
        if (character == u'\t')
            replaced += u"    ";
        else
            replaced += character;
    return Text(replaced);
}

Size vxGetTextExtentMultiline(const PreparedFont& font, std::u16string_view text, bool mnemonics) {
    const auto widthOf = [&](std::u16string_view line) {
        // The small tolerance absorbs rounding errors in the sum of widths: 50.0004 stays 50,
        // while 50.2 becomes 51.
        return static_cast<int>(std::ceil(font.widthOf(line) - 1e-3));
    };
    if (text.find(u'\r') == std::u16string_view::npos) {
        const bool isMarked = mnemonics && text.find(u'&') != std::u16string_view::npos;
        return {isMarked ? widthOf(readMnemonics(text).text) : widthOf(text), font.metrics().height};
    }
    Size size;
    while (true) {
        // Without a further carriage return, find() returns npos, and the minimum turns this into
        // the end of the text, which ends the loop.
        const std::size_t end = std::min(text.find(u'\r'), text.size());
        size.width = std::max(size.width, widthOf(text.substr(0, end)));
        size.height += font.metrics().height;
        if (end == text.size()) return size;
        // A carriage return with or without a line feed is one break. A break at the very end
        // leaves an empty last line that still adds its height, so "a\r" is two lines high.
        text.remove_prefix(end + (text.substr(end, 2) == u"\r\n" ? 2 : 1));
    }
}
