// Draws buttons and group boxes.
#include "engine/expr/attr_value.h"
#include "engine/layout/paper.h"
#include "engine/paint/context.h"
#include "engine/paint/delegates.h"
#include "platform/draw/controls.h"
#include "platform/pictures/stock.h"

#include <algorithm>

namespace {

unsigned buttonFormat(int across, int down) {
    const unsigned horizontal = across == 1 ? textLeft : across == 2 ? textRight : textCenter;
    switch (down) {
        case 1:
            return horizontal | textSingleLine;
        case 2:
            return horizontal | textSingleLine | textBottom;
        case 3:
            return horizontal | textWordBreak;
        default:
            return horizontal | textSingleLine | textMiddle;
    }
}

int stockPictureOf(int action) {
    if (action < 1 || action > 20) return 0;
    return action < 3 ? 200 : 198 + action;
}

// Draws the picture of a button. Without a text, the picture is as large as there is space. If there is a text, the
// picture is to the left of it, and `room` becomes what is left for the text.
void drawButtonPicture(VX_PAINT_CONTEXT& context, const VX_GOB_BUTTON& button, Rect& room) {
    VX_INSTANCE& instance = context.instance;
    const int action = numberOf(instance, button.action);
    const Text fileName = vxEvalStringAttr(instance, button.fileName);
    if (button.defaultPicture ? stockPictureOf(action) == 0 : fileName.empty()) return;
    const bool hasText = !vxEvalStringAttr(instance, button.text).empty();
    const int side = std::min(room.width(), room.height());
    Rect place = room;
    if (hasText) {
        place = rectAt({room.left + side / 8, room.top + side / 8}, {side * 3 / 4, side * 3 / 4});
        room.left = place.right;
    }
    if (button.defaultPicture) {
        const int size = std::min(place.width(), place.height());
        const Bitmap picture = stockPicture(stockPictureOf(action), {size, size});
        context.device.draw(picture,
                            Point{place.left + (place.width() - size) / 2, place.top + (place.height() - size) / 2});
    } else {
        PictureOptions options = {
            std::max(1, numberOf(instance, button.page)), numberOf(instance, button.rotation), {}};
        if (button.transparentColor)
            options.transparent = vxColorToRGB(static_cast<std::uint32_t>(numberOf(instance, button.transparentColor)));
        drawPicture(context, button, place, fileName, options);
    }
    if (!button.enabled) grayOut(context.device, place);
}

// The parts of a group box. The frame begins half-way down the caption, and has a gap where the caption is.
struct GroupBoxParts {
    Rect frame, caption, text;
};
GroupBoxParts vxGroupBoxGeometry(VX_PAINT_CONTEXT& context, const VX_GOB_GROUPBOX& group, const Rect& box,
                                 std::u16string_view caption) {
    if (caption.empty()) return {box, {}, {}};
    const FontHandle font = fontOf(context.instance, group.font);
    const Size size = vxGetTextExtentMultiline(*font, caption, true);
    const double scale = vxPrinterScaleX(context.instance) * vxZoomFactor(context.instance);
    const int spacing = vxScaleAtLeastOne(8, scale), beside = std::max(1, spacing / 4);
    GroupBoxParts parts;
    parts.frame = {box.left, std::min(box.bottom, box.top + size.height / 2), box.right, box.bottom};
    parts.caption = {box.left + spacing, box.top, std::min(box.right, box.left + spacing + size.width + 2 * beside),
                     box.top + size.height};
    if (group.rightToLeft) {
        const int width = parts.caption.width();
        parts.caption.right = box.right - spacing;
        parts.caption.left = std::max(box.left, parts.caption.right - width);
    }
    parts.text = parts.caption.grownBy(-beside, 0);
    return parts;
}

}  // namespace

void vxDrawButtonObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box) {
    const auto& button = static_cast<const VX_GOB_BUTTON&>(object);
    VX_INSTANCE& instance = context.instance;
    if (mediumOf(instance) != Medium::screen && !pagesHaveButtons(instance)) return;

    PaintEditDelegate& window = *paintState(instance).edit;
    const PaintEditDelegate::Button now =
        button.enabled ? window.stateOf(instance, button, instance.evaluationRow()) : PaintEditDelegate::Button();
    const ControlState state = {
        .hot = button.enabled && window.isHot(instance, object, instance.evaluationRow(), -1, context.pane),
        .pressed = now.isPressed,
        .disabled = !button.enabled,
        .focused = now.isCurrent};

    // A button without a background colour, or with the system's colour for buttons, looks like a button of the system.
    // A button with another colour is filled with this colour. But if a button with a background colour is transparent,
    // it has no face.
    const Background face = backgroundOf(instance, button.background);
    const bool isUsual = !button.background.color || (face.opaque && face.color == systemColor(colorButtonFace));
    DeviceContext& device = context.device;
    if (isUsual) {
        drawControl(device, ControlPart::pushButton, state, box);
    } else if (face.opaque) {
        device.setPen({PenStyle::insideFrame, std::max(1, static_cast<int>(vxPrinterScaleX(instance))),
                       systemColor(state.focused || state.hot ? colorHighlight : colorButtonShadow)});
        device.setBrush({BrushStyle::solid, face.color});
        const int corner = vxScaleAtLeastOne(6, vxPrinterScaleX(instance) * vxZoomFactor(instance));
        device.roundRectangle(box, {corner, corner});
    }
    Rect room = controlContent(ControlPart::pushButton, box);
    if (now.isPressed) room = room.movedBy(1, 1);
    drawButtonPicture(context, button, room);

    const Text text = vxEvalStringAttr(instance, button.text);
    if (!text.empty()) {
        device.setFont(fontOf(instance, button.font));
        device.setOpaque(false);
        const unsigned format =
            buttonFormat(numberOf(instance, button.horizontalAlignment), numberOf(instance, button.verticalAlignment));
        if (!button.enabled && (isUsual || face.opaque)) {  // a white copy below makes the text look engraved
            Rect behind = {room.left + 2, room.top + 2, room.right, room.bottom};
            // The copy is as wide as the text, so that lines break at the same words.
            if (format & textWordBreak) behind = room.movedBy(1, 2);
            device.setTextColor(white);
            drawText(device, text, behind, format);
        }
        device.setTextColor(button.enabled ? vxColorToRGB(static_cast<std::uint32_t>(numberOf(instance, button.color)))
                                           : systemColor(colorGrayText));
        drawText(device, text, room, format);
    }
    if (now.isCurrent) vxDrawFocusRect(instance, device, box.grownBy(-3));
}

void vxDrawGroupBoxObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box) {
    const auto& group = static_cast<const VX_GOB_GROUPBOX&>(object);
    VX_INSTANCE& instance = context.instance;
    const Text caption = vxEvalStringAttr(instance, group.text);
    const GroupBoxParts parts = vxGroupBoxGeometry(context, group, box, caption);
    const Background behind = backgroundOf(instance, group.background);
    if (behind.opaque) context.device.fill(parts.frame, behind.color);
    vxDrawBorder(context, parts.frame, borderOf(context, object), true, parts.caption);
    if (caption.empty()) return;
    if (behind.opaque) context.device.fill(parts.caption, behind.color);
    TextLook look = {
        &group.font, nullptr, 0, {}, vxColorToRGB(static_cast<std::uint32_t>(numberOf(instance, group.color)))};
    if (context.rowIsHighlighted) applyHighlight(context, look);
    drawTextIn(context, caption, parts.text, look);
}
