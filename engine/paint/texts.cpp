// Draws the texts of objects. Columns, computed fields and static texts share this code.
#include "engine/expr/attr_value.h"
#include "engine/expr/node.h"
#include "engine/grid/selection.h"
#include "engine/layout/autosize.h"
#include "engine/layout/labels.h"
#include "engine/layout/objects.h"
#include "engine/paint/context.h"
#include "engine/rows/rows.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

unsigned alignmentFormat(TextAlignment alignment) {
    switch (alignment) {
        case TextAlignment::right:
            return textRight;
        case TextAlignment::center:
            return textCenter;
        case TextAlignment::justified:
            return textJustified;
        default:
            return textLeft;
    }
}

// Most objects have the same font in all rows, so it is prepared only once.
FontHandle fontIn(VX_PAINT_CONTEXT& context, const VX_FONT_ATTRS& font) {
    const auto [known, isNew] = context.fonts.try_emplace(&font);
    if (isNew && isSameForAllRows(font)) known->second = fontOf(context.instance, font);
    return known->second ? known->second : fontOf(context.instance, font);
}

DisplayText shownBy(VX_PAINT_CONTEXT& context, const VX_GOB_COMPUTE& field) {
    VX_INSTANCE& instance = context.instance;
    const RowSet* const rows = instance.rows.set.get();
    const int last = std::max(0, (rows ? rows->count() : 0) - 1), row = std::min(instance.evaluationRow(), last);
    const std::uint64_t changes = rows ? rows->changes() : 0;
    const bool isKnown = context.values && context.values->row == row && context.valuesAt == changes;
    if (!isKnown) context.values.emplace(instance, row);
    context.valuesAt = changes;
    return vxComputeDisplayText(field, *context.values);
}

// What drawText() needs to know for breaking a text into lines. In the preview, lines break as on the printer, and are
// drawn at the scale of the preview.
LaidOutText laidOutText(VX_PAINT_CONTEXT& context, const TextLook& look, const PreparedFont& font, const Rect& area) {
    const bool isHigh = (look.format & textExternalLeading) != 0;
    const auto lineHeight = [&](const FontMetrics& metrics) { return isHigh ? metrics.lineHeight() : metrics.height; };
    VX_INSTANCE& instance = context.instance;
    const PagePlace place = look.object ? context.overPages : PagePlace();
    if (mediumOf(instance) != Medium::preview)
        return {{}, 0, double(lineHeight(font.metrics())), double(place.remaining()), double(place.page)};
    const ScaledReport printed(instance, LayoutScale(instance).asPrinted());
    const double scale = previewScale(instance);
    LaidOutText text = {fontOf(printed, *look.font), static_cast<int>(area.width() / scale), 0};
    if (look.object)
        text.room = vxGetObjectWidth(printed, *look.object) - (look.margin ? cellMargin(printed, *look.object) : 0);
    text.lineHeight = lineHeight(text.font->metrics()) * scale;
    text.onFirstPage = place.remaining() * scale;
    text.page = place.page * scale;
    return text;
}

// Whether there is space for several lines. In the preview, the height that the object has on the printer decides,
// because heights in the preview are rounded and could give another result. If the object grows with its text, or if
// the text fills only a part of the object, the height of `area` decides.
bool hasRoomForLines(const VX_PAINT_CONTEXT& context, const TextLook& look, int height, const Rect& area) {
    VX_INSTANCE& instance = context.instance;
    if (mediumOf(instance) != Medium::preview || !look.object || look.object->heightAutosize)
        return hasRoomForSecondLine(area.height(), height);
    const int taken = vxGetObjectHeight(instance, *look.object) - area.height();
    const ScaledReport printed(instance, LayoutScale(instance).asPrinted());
    const FontMetrics metrics = fontOf(printed, *look.font)->metrics();
    const bool isHigh = (look.format & textExternalLeading) != 0;
    return hasRoomForSecondLine(
        vxGetObjectHeight(printed, *look.object) - static_cast<int>(taken / previewScale(instance)),
        isHigh ? metrics.lineHeight() : metrics.height);
}

// Returns the flags for one or several lines. If there is no space for a second line, the text is shown in one line.
unsigned lineFormat(const VX_PAINT_CONTEXT& context, const TextLook& look, int height, const Rect& area) {
    if (hasRoomForLines(context, look, height, area)) return look.breaksLines ? unsigned{textWordBreak} : 0;
    const bool isMiddle = context.isPrinted() || isInMiddleOfFrame(look.border, area.height(), height);
    return isMiddle ? textSingleLine | textMiddle : unsigned{textSingleLine};
}

// Returns how far a text is moved down when it is printed, so that it is level with the texts beside it. If a box has
// space for only one line, the line is printed in the middle of the box. But if an object grows with its text, its box
// is only as high as the text. So the text is moved as if the box had its designed height. It is moved only as far as
// there is space below it, and not at all if it has a border or a background, or if its row needs several pages.
int loweredBy(const VX_PAINT_CONTEXT& context, const TextLook& look, int lineHeight, const Rect& area) {
    const bool isMeasured = context.isPrinted() && look.object && look.object->heightAutosize;
    if (!isMeasured || look.border != Border::none || look.background.opaque || context.overPages.page > 0) return 0;
    const int designed = vxGetObjectHeight(context.instance, *look.object);
    if (designed >= lineHeight + lineHeight / 2) return 0;
    return std::clamp((designed - lineHeight) / 2, 0, std::max(0, context.device.reach().bottom - area.bottom));
}

// Whether the box cuts off more than half of a digit, a minus sign or a bracket. Spaces and currency symbols around the
// number may be cut off. If `mayBeCut` is MayBeCut::atRight, only the left end counts.
bool losesDigit(const PreparedFont& font, std::u16string_view text, double room, unsigned format, MayBeCut mayBeCut) {
    const double width = font.widthOf(text);
    if (width <= room || std::ranges::none_of(text, isDigit)) return false;

    constexpr std::u16string_view signs = u"-\u2212()";
    const auto counts = [&](char16_t c) { return isDigit(c) || signs.find(c) != signs.npos; };
    const auto first = std::ranges::find_if(text, counts);
    // The end of the last digit or sign.
    const auto last = std::ranges::find_if(text.rbegin(), text.rend(), counts).base();
    const auto widthOf = [&](auto from, auto to) { return font.widthOf({from, to}); };
    if (const auto blank = std::find(first, text.end(), u' '); (format & textWordBreak) && blank != text.end())
        return losesDigit(font, {first, blank}, room, format, mayBeCut) ||  // the two parts can be on different lines
               losesDigit(font, {blank + 1, text.end()}, room, format, mayBeCut);
    const double hidden = width - room, atLeft = format & textRight ? hidden : format & textCenter ? hidden / 2 : 0;
    const double before = widthOf(text.begin(), first) + widthOf(first, first + 1) / 2,
                 behind = widthOf(last, text.end()) + widthOf(last - 1, last) / 2;
    return atLeft > before || (mayBeCut == MayBeCut::nowhere && hidden - atLeft > behind);
}

// Whether a digit is cut off, so that the number must not be shown. If possible, this is decided with the sizes that
// the object has on the screen, even if it is drawn on paper. If each medium used its own sizes, rounding could hide a
// number on one medium and not on another.
bool losesDigit(VX_INSTANCE& instance, const TextLook& look, std::u16string_view text, const PreparedFont& font,
                double room, unsigned format) {
    constexpr double rounded = 2;
    // This estimate avoids measuring most texts. A digit is usually narrower than the font is high, unless the font is
    // stretched.
    const double most = static_cast<double>(text.size()) * font.metrics().height;
    const bool isStretched = font.description().width > 0;
    if ((!isStretched && most <= room) || font.widthOf(text) <= room - rounded) return false;
    const LayoutScale scale = instance;
    const ScaledReport drawn(instance, scale.medium == Medium::preview ? scale.asPrinted() : scale);
    const int width = look.object ? vxGetObjectWidth(drawn, *look.object) : 0;
    if (width <= 0) return losesDigit(font, text, room, format, look.mayBeCut);
    const ScaledReport screen(instance, LayoutScale::ofScreen(instance));
    return losesDigit(*fontOf(screen, *look.font), text, room / width * vxGetObjectWidth(screen, *look.object), format,
                      look.mayBeCut);
}

// Returns a text of # characters that fills the whole width. It is shown if a number does not fit, because the user
// could take a part of the number for its value.
std::u16string marksFilling(const PreparedFont& font, double room) {
    return std::u16string(static_cast<std::size_t>(std::max(1.0, room / font.widthOf(u"#"))), u'#');
}

}  // namespace

void applyHighlight(const VX_PAINT_CONTEXT& context, TextLook& look) {
    if (!context.rowIsSelected) return;
    look.color = systemColor(colorHighlightText);
    look.background = {!context.rowIsHighlighted, systemColor(colorHighlight)};
}

void applyCellSelection(const VX_PAINT_CONTEXT& context, const VX_GOB& object, TextLook& look) {
    if (context.onPaper() || !vxIsCellSelected(context.instance, object, context.instance.evaluationRow())) return;
    look.color = white;
    look.background = {true, black};
}

void drawTextIn(VX_PAINT_CONTEXT& context, std::u16string_view text, const Rect& box, const TextLook& look) {
    DeviceContext& device = context.device;
    if (look.background.opaque) device.fill(box, look.background.color);
    if (text.empty()) return;
    const FontHandle font = fontIn(context, *look.font);
    device.setFont(font);
    device.setTextColor(look.color);
    device.setOpaque(false);
    const TextAlignment alignment = look.alignsRight ? TextAlignment::right
                                    : look.alignment ? alignmentOf(context.instance, *look.alignment)
                                                     : TextAlignment::left;
    Rect area = box;
    if (alignment == TextAlignment::right) area.right -= look.margin;
    if (alignment == TextAlignment::left || alignment == TextAlignment::justified) area.left += look.margin;
    const LaidOutText laidOut = laidOutText(context, look, *font, area);
    const int lineHeight = static_cast<int>(laidOut.lineHeight);
    const unsigned format =
        look.format | textShownTabs | alignmentFormat(alignment) | lineFormat(context, look, lineHeight, area);
    area = area.movedBy(0, loweredBy(context, look, lineHeight, area));
    const PreparedFont& measured = laidOut.font ? *laidOut.font : *font;
    const double room = laidOut.font ? laidOut.room : area.width();
    if (look.mayBeCut != MayBeCut::anywhere && font->description().escapement == 0 &&
        losesDigit(context.instance, look, text, measured, room, format))
        return void(drawText(device, marksFilling(measured, room), area, format, laidOut));
    drawText(device, text, area, format, laidOut);
}

void vxDrawTextObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box) {
    const auto& label = static_cast<const VX_GOB_TEXT&>(object);
    VX_INSTANCE& instance = context.instance;
    TextLook look = {&label.font, &label.alignment, 0, backgroundOf(instance, label.background),
                     vxColorToRGB(static_cast<std::uint32_t>(numberOf(instance, label.color)))};
    const int border = borderOf(context, object);
    // In grids and on labels, a text that is too wide has to be cut off. Otherwise it would cover the next cell or the
    // next label.
    const bool isAlone = !instance.isTabular() && !isLabelReport(instance);
    if (context.isPrinted() && !instance.print.clipText && border == Border::none && isAlone) look.format |= textNoClip;
    if (context.rowIsHighlighted) applyHighlight(context, look);
    look.margin = cellMargin(instance, object);
    look.object = &object;
    look.border = border;
    drawTextIn(context, vxEvalStringAttr(instance, label.text), box, look);
    vxDrawBorder(context, box, border);
}

void vxDrawComputeObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box) {
    const auto& field = static_cast<const VX_GOB_COMPUTE&>(object);
    if (!field.expression) return;
    VX_INSTANCE& instance = context.instance;
    const DisplayText shown = shownBy(context, field);
    if (field.expression->root == Root::picture) {
        vxDrawPictureCell(context, object, box, shown.text, instance.evaluationRow());
        return vxDrawBorder(context, box, borderOf(context, object));
    }
    const auto color = static_cast<std::uint32_t>(numberOf(instance, field.color));
    TextLook look = {&field.font, &field.alignment, textNoMnemonics, backgroundOf(instance, field.background),
                     shown.color.value_or(vxColorToRGB(color))};
    if (context.rowIsHighlighted) applyHighlight(context, look);
    applyCellSelection(context, object, look);
    look.margin = cellMargin(instance, object);
    look.object = &object;
    look.mayBeCut = mayBeCut(columnTypeOf(vxExprResultType(field.expression.get())));
    look.border = borderOf(context, object);
    drawTextIn(context, shown.text, box, look);
    vxDrawBorder(context, box, look.border);
}
