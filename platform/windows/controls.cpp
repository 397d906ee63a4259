// Static controls and buttons, and the classes of all controls of this folder.
#include "platform/windows/controls.h"

#include "platform/draw/controls.h"
#include "platform/windows/control_base.h"
#include "platform/windows/lists.h"

#include <algorithm>
#include <utility>

namespace {

// Paints static controls and buttons, turns mouse and keyboard input on a button into clicks, and
// registers the window classes of the controls. Registration ties each class name to a window
// procedure, and those for "static" and "button" come from the two types here. What a control
// shows follows from the low four bits of its style, read afresh at each painting. A button keeps
// its pressed, checked and hot state in its object, and a change that shows invalidates the window
// so that the next painting picks it up. Other code reaches the check mark through isChecked() and
// setChecked().
struct Static final : WindowControl {
    using WindowControl::WindowControl;

    AccessibleRole role() const override { return AccessibleRole::staticText; }

    void paint() override {
        constexpr unsigned blackBox = 4, warning = 5;
        WindowPaint paint(window);
        const unsigned kind = styleOf(window) & 0xF;
        // A black rectangle needs neither font nor colours, so it is finished before the controls
        // are prepared for painting.
        if (kind == blackBox) return paint.device.fill(paint.area, black);
        prepareControl(window, paint.device, messageStaticColors, colorButtonFace);
        kind == warning ? paintWarning(paint.device) : paintText(paint.device, kind);
    }

private:
    void paintWarning(DeviceContext& device) const {
        constexpr Icon triangle = {"M8 1 L15.5 14.5 L0.5 14.5 Z"}, stroke = {"M8 5.6 L8 9.6", 1.6},
                       dot = {"O8 12.2 0.9"};
        device.draw(triangle, clientRect(window), rgb(0xF2, 0xA6, 0x1E));
        // The white stroke and dot go over the triangle, so they must be drawn after it.
        for (const Icon& sign : {stroke, dot}) device.draw(sign, clientRect(window), white);
    }
    void paintText(DeviceContext& device, unsigned kind) const {
        // Indexed by the style: 0 is left, 1 centred, 2 right. The limit of 2 below keeps larger
        // kinds within the array, so kind 3 is also aligned right.
        constexpr unsigned alignments[] = {textLeft, textCenter, textRight};
        device.setFont(font);
        device.setOpaque(false);
        drawText(device, windowText(window), clientRect(window),
                 alignments[std::min(kind, 2u)] | textWordBreak | (has(staticPlain) ? unsigned{textNoMnemonics} : 0));
    }
};

struct Button final : WindowControl {
    using WindowControl::WindowControl;

    bool isPressed = false, isChecked = false, isHot = false;

    std::uint32_t kind() const { return styleOf(window) & 0xF; }
    // The dialog code asks its controls for this flag to find the button that Enter presses when
    // the focus is not on a push button.
    int dialogKeys() const override { return kind() == buttonDefault ? int{isDefaultButton} : 0; }
    AccessibleRole role() const override {
        using enum AccessibleRole;
        // The order must match the button style constants 0 to 4, since the kind is the index. The
        // limit keeps larger kinds inside the array.
        constexpr AccessibleRole kinds[] = {pushButton, pushButton, checkButton, radioButton, grouping};
        return kinds[std::min<std::uint32_t>(kind(), buttonGroupBox)];
    }

    void paint() override {
        WindowPaint paint(window);
        const Rect room = clientRect(window);
        const bool isBox = kind() == buttonCheckBox || kind() == buttonRadio;
        const ControlPart part = kind() == buttonCheckBox   ? ControlPart::checkBox
                                 : kind() == buttonRadio    ? ControlPart::radioButton
                                 : kind() == buttonGroupBox ? ControlPart::groupBox
                                                            : ControlPart::pushButton;
        // A default button is drawn as focused even while another control has the focus.
        const ControlState state{.check = isChecked ? CheckState::on : CheckState::off,
                                 .hot = isHot,
                                 .pressed = isPressed,
                                 .disabled = !isEnabled(window),
                                 .focused = hasFocus() || kind() == buttonDefault};
        prepareControl(window, paint.device, messageStaticColors, colorButtonFace);
        const Size box = controlSize(part);
        // Only the box itself is centred vertically: with a room 21 high and a box 13 high, its
        // top is at 4. Other kinds fill the whole client area.
        Rect place = isBox ? rectAt({0, (room.height() - box.height) / 2}, box) : room;
        // The text interrupts the upper line of the frame.
        if (kind() == buttonGroupBox) place.top += font->metrics().height / 2;
        drawControl(paint.device, part, state, place);
        paint.device.setFont(font);
        paint.device.setOpaque(false);
        paint.device.setTextColor(controlTextColor(part, state));
        const Text text = windowText(window);
        if (kind() == buttonGroupBox) {
            // The opaque background covers the frame line behind the caption, which is why the
            // frame has to be drawn first.
            paint.device.setOpaque(true);
            drawText(paint.device, text, {8, 0, room.right, room.bottom}, textSingleLine);
        } else if (isBox)
            drawText(paint.device, text, {box.width + 6, 0, room.right, room.bottom}, textSingleLine | textMiddle);
        else
            drawText(paint.device, text, controlContent(part, room), textSingleLine | textMiddle | textCenter);
    }

    void keyPressed(int key) override {
        // Clicks at once, without the pressed look. Dialogs rely on this: they send a Space key to
        // a button when its mnemonic is typed or an arrow key selects a radio button.
        if (key == keySpace) click();
    }
    void mouseMoved(Point at) override {
        // exchange() returns the old value, so only the first move onto the button repaints it.
        if (!std::exchange(isHot, true)) invalidate(window);
        trackMouseLeave(window);
        const bool isInside = clientRect(window).contains(at);
        // While the button holds the capture, its look follows the pointer: dragging out releases
        // it, dragging back in presses it again.
        if (captureWindow() == window && isPressed != isInside) press(isInside);
    }
    void mouseLeft() override {
        isHot = false;
        invalidate(window);
    }
    void leftDown(Point) override {
        setFocus(window);
        // With the capture, the release of the mouse button arrives here even if the pointer has
        // left the window.
        setCapture(window);
        press(true);
    }
    void leftUp(Point at) override {
        // Without the capture, the press did not begin here or was interrupted, so it is no click.
        if (captureWindow() != window) return;
        releaseCapture();
        press(false);
        // The click comes last because the parent may destroy this control while handling it.
        // Nothing may use the object afterwards.
        if (clientRect(window).contains(at)) click();
    }

private:
    void press(bool pressed) {
        isPressed = pressed;
        invalidate(window);
    }
    void click() {
        // The check mark changes before the parent is notified, so a handler that calls
        // isChecked() sees the new state.
        if (kind() == buttonCheckBox) setChecked(window, !isChecked);
        if (kind() == buttonRadio) checkAlone();
        notifyParent(window, noticeClicked);
    }
    void checkAlone() {  // checks this radio button, and unchecks the others of its group
        for (const WindowHandle other : groupOf(window)) {
            const auto button = controlIn<Button>(other);
            // A group can hold other controls too. If a radio button is clicked in a group with a
            // checked radio button and a checked check box, only the former loses its mark.
            if (other != window && button && button->kind() == buttonRadio) setChecked(other, false);
        }
        setChecked(window, true);
    }
};

}  // namespace

constinit const WindowProcedure staticProcedure = procedureOf<Static>, buttonProcedure = procedureOf<Button>;

bool isChecked(WindowHandle window) {
    const auto button = controlIn<Button>(window);
    return button && button->isChecked;
}
void setChecked(WindowHandle window, bool checked) {
    // Does nothing for a window without a Button, and repaints only if the value differs. The
    // parent is not notified, and other radio buttons of the group keep their state; click() takes
    // care of both.
    const auto button = controlIn<Button>(window);
    if (button && std::exchange(button->isChecked, checked) != checked) invalidate(window);
}

void registerControls() {
    static bool isDone = false;
    // The flag is set on the first call, so later calls return without registering the classes
    // twice.
    if (std::exchange(isDone, true)) return;
    registerWindowClass({.name = u"edit",
                         .procedure = editProcedure,
                         .doubleClicks = true,
                         .repaintWhenSized = true,
                         .cursor = CursorShape::text});
    registerWindowClass({.name = u"kredit100",
                         .procedure = maskProcedure,
                         .doubleClicks = true,
                         .repaintWhenSized = true,
                         .cursor = CursorShape::text});
    registerWindowClass({.name = u"static", .procedure = staticProcedure, .repaintWhenSized = true, .isLabel = true});
    registerWindowClass(
        {.name = u"listbox", .procedure = listProcedure, .doubleClicks = true, .repaintWhenSized = true});
    registerWindowClass({.name = u"combobox", .procedure = dropDownProcedure, .repaintWhenSized = true});
    registerWindowClass({.name = u"tabs", .procedure = tabsProcedure, .repaintWhenSized = true});
    registerWindowClass({.name = u"monthsheet", .procedure = monthSheetProcedure});
    // Repainting on every size change is needed because the text and box are placed relative to
    // the whole client area.
    registerWindowClass({.name = u"button", .procedure = buttonProcedure, .repaintWhenSized = true});
    registerWindowClass(
        {.name = u"scrollbar", .procedure = scrollBarProcedure, .repaintWhenSized = true, .isScrollBar = true});
}
