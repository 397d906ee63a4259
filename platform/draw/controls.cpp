/*
 * Draws controls from boxes, ellipses and small icons in the system colours. drawControl() picks a
 * routine by the part; for buttons, fields and marks, the state of the control is first turned
 * into a Look, a pair of frame and inside colours, and then the shape is drawn with it. Marks and
 * arrows are drawn last, because they lie on top of the box. Sizes grow with the resolution of the
 * device through thin(), except for the margins in controlContent() and drawSpinButtons(), which
 * are plain pixels.
 */
#include "platform/draw/controls.h"

namespace {

constexpr Icon checkMark = {"M3.2 8.4 L6.6 11.8 L12.8 4.6", 2.2};
constexpr Icon mixedMark = {"M4 8 L12 8", 2.4};
// In the order of ArrowDirection, whose value is the index in drawArrow(): up, down, left, right.
constexpr Icon arrows[] = {
    {"M2 12 L8 5 L14 12 Z"}, {"M2 5 L14 5 L8 12 Z"}, {"M12 2 L5 8 L12 14 Z"}, {"M5 2 L12 8 L5 14 Z"}};
constexpr Icon chevronDown = {"M3.5 6 L8 10.5 L12.5 6", 1.8};

// The width of thin lines: one pixel at 96 dots per inch, in pixels of the device.
int thin(const DeviceContext& device) { return std::max(1, (device.traits().dotsPerInchDown + 48) / 96); }

// The mean of each channel, rounded down: the button face 0xEE and white 0xFF give 0xF6.
Color between(Color a, Color b) {
    return rgb((redOf(a) + redOf(b)) / 2, (greenOf(a) + greenOf(b)) / 2, (blueOf(a) + blueOf(b)) / 2);
}

// The largest square that fits into the middle of the box, but no larger than `most`.
Rect squareIn(const Rect& box, int most = 1 << 15) {
    // For a box of 30 by 20 and a limit of 12, the square has 12 pixels a side and starts 9 pixels
    // from the left and 4 from the top.
    const int size = std::min({box.width(), box.height(), most});
    return rectAt({box.left + (box.width() - size) / 2, box.top + (box.height() - size) / 2}, {size, size});
}

struct Look {
    Color frame, inside;
};

// The order of the tests decides when several flags are set: disabled wins over pressed, and
// pressed over hot. Focus changes only the frame, not the inside.
Look buttonLook(const ControlState& state) {
    const Color face = systemColor(colorButtonFace), accent = systemColor(colorHighlight);
    if (state.disabled) return {systemColor(colorWorkspace), face};
    if (state.pressed) return {accent, systemColor(colorWorkspace)};
    return {state.hot || state.focused ? accent : systemColor(colorButtonShadow),
            state.hot ? between(face, white) : face};
}

// A read-only field gets the duller inside of a disabled one, but its frame still reacts to the
// mouse and the focus.
Look fieldLook(const ControlState& state) {
    const bool off = state.disabled || state.readOnly;
    const Color window = systemColor(colorWindow);
    const Color frame = state.disabled               ? systemColor(colorWorkspace)
                        : state.hot || state.focused ? systemColor(colorHighlight)
                                                     : systemColor(colorGrayText);
    return {frame, off ? between(window, systemColor(colorButtonFace)) : window};
}

// The colours of a check box or radio button. Unless its state is `off`, it is filled with the accent colour (darker
// under the mouse), or with grey if it is disabled.
Look markLook(const ControlState& state) {
    Look look = fieldLook(state);
    if (state.check == CheckState::off) return look;
    const Color accent = systemColor(colorHighlight);
    look.inside = state.disabled ? systemColor(colorButtonShadow) : state.hot ? between(accent, black) : accent;
    look.frame = state.disabled ? look.inside : accent;
    return look;
}

// `corner` counts thin lines, not pixels: at 192 dots per inch a thin line is 2 pixels, so a
// corner of 6 becomes an ellipse of 12 by 12.
void drawBox(DeviceContext& device, const Rect& area, const Look& look, int corner) {
    const KeepState keep(device);
    device.setPen({PenStyle::insideFrame, thin(device), look.frame});
    device.setBrush({BrushStyle::solid, look.inside});
    const int round = corner * thin(device);
    device.roundRectangle(area, {round, round});
}

void drawRadioButton(DeviceContext& device, const ControlState& state, const Rect& area) {
    const KeepState keep(device);
    const Look look = markLook(state);
    device.setPen({PenStyle::insideFrame, thin(device), look.frame});
    device.setBrush({BrushStyle::solid, look.inside});
    device.ellipse(area);
    // A mixed state gets the same dot as `on`; only check boxes have a mark of their own for it.
    if (state.check != CheckState::off) device.draw(Icon{"O8 8 3.2"}, area, systemColor(colorHighlightText));
}

void drawCheckBox(DeviceContext& device, const ControlState& state, const Rect& area) {
    drawBox(device, area, markLook(state), 4);
    if (state.check != CheckState::off)
        device.draw(state.check == CheckState::on ? checkMark : mixedMark, area, systemColor(colorHighlightText));
}

void drawGroupBox(DeviceContext& device, const Rect& area) {
    const KeepState keep(device);
    device.setPen({PenStyle::insideFrame, thin(device), systemColor(colorButtonShadow)});
    // Without a brush, whatever was drawn inside the group before stays visible.
    device.setBrush(noBrush);
    device.roundRectangle(area, {6 * thin(device), 6 * thin(device)});
}

// At rest only the chevron is drawn, so the background shows through. The button's box appears
// under the mouse or while pressed.
void drawDropDownButton(DeviceContext& device, const ControlState& state, const Rect& area) {
    if (state.hot || state.pressed) drawBox(device, area, buttonLook(state), 0);
    device.draw(chevronDown, squareIn(area, 12 * thin(device)), controlTextColor(ControlPart::dropDownButton, state));
}

}  // namespace

void drawControl(DeviceContext& device, ControlPart part, const ControlState& state, const Rect& area) {
    if (area.empty()) return;
    switch (part) {
        case ControlPart::pushButton:
            return drawBox(device, area, buttonLook(state), 6);
        case ControlPart::radioButton:
            return drawRadioButton(device, state, area);
        case ControlPart::checkBox:
            return drawCheckBox(device, state, area);
        case ControlPart::groupBox:
            return drawGroupBox(device, area);
        case ControlPart::dropDownButton:
            return drawDropDownButton(device, state, area);
        case ControlPart::editFrame:
            return drawBox(device, area, fieldLook(state), 0);
    }
}

Size controlSize(ControlPart part, int dotsPerInch) {
    if (part != ControlPart::radioButton && part != ControlPart::checkBox) return {};
    // Rounded to the nearest pixel: 144 dots per inch give (1872 + 48) / 96 = 20.
    const int size = (13 * dotsPerInch + 48) / 96;
    return {size, size};
}

Rect controlContent(ControlPart part, const Rect& area) {
    // Limiting the margin to half the width and height keeps a tiny area from turning inside out:
    // a push button 4 pixels wide loses 2 on each side, not 3.
    const int frame = part == ControlPart::pushButton ? 3 : 1;
    return area.grownBy(-std::min({frame, area.width() / 2, area.height() / 2}));
}

Color controlTextColor(ControlPart part, const ControlState& state) {
    if (state.disabled) return systemColor(colorGrayText);
    const bool onButton = part == ControlPart::pushButton || part == ControlPart::dropDownButton;
    return systemColor(onButton ? colorButtonText : colorWindowText);
}

void drawSpinButtons(DeviceContext& device, const Rect& area, int pressed, bool enabled) {
    // With an odd height the lower button gets the extra pixel: 21 rows are split into 10 and 11.
    const int middle = (area.top + area.bottom) / 2;
    const Rect up = {area.left, area.top, area.right, middle}, down = {area.left, middle, area.right, area.bottom};
    device.fill(area, systemColor(colorButtonFace));
    if (pressed != 0) device.fill(pressed > 0 ? up : down, systemColor(colorWorkspace));
    // This separating line lies one pixel to the left of `area`, so the caller must leave that
    // column free.
    device.fill({area.left - 1, area.top, area.left, area.bottom}, systemColor(colorWorkspace));
    const Color arrow = systemColor(enabled ? color3DDarkShadow : colorButtonShadow);
    // The margin grows with the height, within limits: 16 rows give 1 pixel, 24 give 3, and 32 or
    // more give 5.
    const int margin = std::clamp(area.height() / 4 - 3, 1, 5);
    drawArrow(device, up.grownBy(-margin), ArrowDirection::up, arrow);
    drawArrow(device, down.grownBy(-margin), ArrowDirection::down, arrow);
}

void drawCheckMark(DeviceContext& device, const Rect& box, Color color) {
    device.draw(checkMark, squareIn(box), color);
}

void drawArrow(DeviceContext& device, const Rect& box, ArrowDirection direction, Color color) {
    device.draw(arrows[static_cast<int>(direction)], squareIn(box), color);
}
