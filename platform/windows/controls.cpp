// Statics and buttons, and what all controls do alike.
#include "platform/windows/controls.h"

#include "platform/draw/controls.h"
#include "platform/windows/control_base.h"
#include "platform/windows/display.h"
#include "platform/windows/lists.h"
#include "platform/windows/record.h"

#include <algorithm>
#include <utility>

void prepareControl(WindowHandle control, DeviceContext& device, unsigned colorMessage, int background) {
    device.setTextColor(systemColor(isEnabled(control) ? colorWindowText : colorGrayText));
    const WindowRef parent = findWindow(parentOf(control));
    const bool isOnParent = background == colorButtonFace && parent && parent->windowClass->background >= 0;
    device.setBackgroundColor(systemColor(isOnParent ? parent->windowClass->background : background));
    sendMessage(parentOf(control), colorMessage, reinterpret_cast<std::uintptr_t>(&device),
                static_cast<std::intptr_t>(control));
    device.fill(clientRect(control), device.state().backgroundColor);
}

std::vector<WindowHandle> groupOf(WindowHandle control) {
    const auto all = childrenOf(parentOf(control));
    const auto begins = [](WindowHandle each) { return (styleOf(each) & styleGroup) != 0; };
    auto first = std::ranges::find(all, control);
    if (first == all.end()) return {control};
    const auto end = std::find_if(first + 1, all.end(), begins);
    while (first != all.begin() && !begins(*first)) --first;
    return {first, end};
}

Rect textRoom(WindowHandle edit, const FontHandle& font, bool hasLines) {
    constexpr int margin = 3;
    const Rect client = clientRect(edit);
    if (!(styleOf(edit) & styleBorder)) return client;
    const int left = std::min(margin, client.width() / 2);
    const int above = hasLines ? margin - 1 : std::max(0, (client.height() - font->metrics().lineHeight()) / 2);
    return {left, std::min(above, client.bottom), client.right - left, client.bottom};
}

namespace {

struct Control {
    static constexpr std::u16string_view propertyName = u"control";
    FontHandle font = prepareFont({});
    bool pressed = false, checked = false, hot = false;
};
using ControlRef = std::shared_ptr<Control>;

Text textOf(WindowHandle window) {
    Text text;
    defaultProcedure(window, messageGetText, 0, reinterpret_cast<std::intptr_t>(&text));
    return text;
}

std::intptr_t keepFont(Control& control, std::intptr_t value) {
    control.font = *reinterpret_cast<const FontHandle*>(value);
    return 0;
}

// Static

std::intptr_t staticProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    constexpr unsigned blackBox = 4, warning = 5, alignments[] = {textLeft, textCenter, textRight};
    if (message == messageCreate) keepState(window, std::make_shared<Control>());
    const ControlRef control = controlState<Control>(window);
    if (!control) return defaultProcedure(window, message, word, value);
    if (message == messageDestroy) dropState<Control>(window);
    if (message == messageSetFont) return keepFont(*control, value);
    if (message != messagePaint) return defaultProcedure(window, message, word, value);
    WindowPaint paint(window);
    const unsigned kind = styleOf(window) & 0xF;
    if (kind == blackBox) {
        paint.device.fill(paint.area, black);
        return 0;
    }
    prepareControl(window, paint.device, messageStaticColors, colorButtonFace);
    if (kind == warning) {
        constexpr Sign triangle = {"M8 1 L15.5 14.5 L0.5 14.5 Z"}, stroke = {"M8 5.6 L8 9.6", 1.6},
                       dot = {"O8 12.2 0.9"};
        paint.device.draw(triangle, clientRect(window), rgb(0xF2, 0xA6, 0x1E));
        for (const Sign& sign : {stroke, dot}) paint.device.draw(sign, clientRect(window), white);
        return 0;
    }
    paint.device.setFont(control->font);
    paint.device.setOpaque(false);
    drawText(paint.device, textOf(window), clientRect(window),
             alignments[std::min(kind, 2u)] | textWordBreak |
                 (styleOf(window) & staticPlain ? unsigned{textNoMnemonics} : 0));
    return 0;
}

// Button

void paintButton(WindowHandle window, const Control& control) {
    WindowPaint paint(window);
    const std::uint32_t kind = styleOf(window) & 0xF;
    const Rect room = clientRect(window);
    const bool isBox = kind == buttonCheckBox || kind == buttonRadio;
    const ControlPart part = kind == buttonCheckBox   ? ControlPart::checkBox
                             : kind == buttonRadio    ? ControlPart::radioButton
                             : kind == buttonGroupBox ? ControlPart::groupBox
                                                      : ControlPart::pushButton;
    const ControlState state{.check = control.checked ? CheckState::on : CheckState::off,
                             .hot = control.hot,
                             .pressed = control.pressed,
                             .disabled = !isEnabled(window),
                             .focused = focusWindow() == window || kind == buttonDefault};
    prepareControl(window, paint.device, messageStaticColors, colorButtonFace);
    const Size box = controlSize(part);
    Rect place = isBox ? rectAt({0, (room.height() - box.height) / 2}, box) : room;
    if (kind == buttonGroupBox) place.top += control.font->metrics().height / 2;  // its text interrupts the line
    drawControl(paint.device, part, state, place);
    paint.device.setFont(control.font);
    paint.device.setOpaque(false);
    paint.device.setTextColor(controlTextColor(part, state));
    if (kind == buttonGroupBox) {
        paint.device.setOpaque(true);
        drawText(paint.device, textOf(window), {8, 0, room.right, room.bottom}, textSingleLine);
    } else if (isBox)
        drawText(paint.device, textOf(window), {box.width + 6, 0, room.right, room.bottom},
                 textSingleLine | textMiddle);
    else
        drawText(paint.device, textOf(window), controlContent(part, room), textSingleLine | textMiddle | textCenter);
}

void checkAlone(WindowHandle window) {  // the others of its group go off
    for (const WindowHandle other : groupOf(window))
        if (other != window && classOf(other) == u"button" && (styleOf(other) & 0xF) == buttonRadio)
            setChecked(other, false);
    setChecked(window, true);
}

void clickButton(WindowHandle window) {
    const std::uint32_t kind = styleOf(window) & 0xF;
    if (kind == buttonCheckBox) setChecked(window, !isChecked(window));
    if (kind == buttonRadio) checkAlone(window);
    notifyParent(window, noticeClicked);
}

void pressButton(WindowHandle window, Control& control, bool pressed) {
    control.pressed = pressed;
    invalidate(window);
}

std::intptr_t buttonProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (message == messageCreate) keepState(window, std::make_shared<Control>());
    const ControlRef control = controlState<Control>(window);
    if (!control) return defaultProcedure(window, message, word, value);
    const bool isInside = clientRect(window).contains(Point{lowHalf(value), highHalf(value)});
    switch (message) {
        case messageDestroy:
            dropState<Control>(window);
            return 0;
        case messageSetFont:
            return keepFont(*control, value);
        case messagePaint:
            paintButton(window, *control);
            return 0;
        case messageDialogKeys:
            return (styleOf(window) & 0xF) == buttonDefault ? int{isDefaultButton} : 0;
        case messageSetFocus:
        case messageKillFocus:
            invalidate(window);
            return 0;
        case messageMouseMove:
            if (!std::exchange(control->hot, true)) invalidate(window);
            trackMouseLeave(window);
            if (captureWindow() == window && control->pressed != isInside) pressButton(window, *control, isInside);
            return 0;
        case messageMouseLeave:
            control->hot = false;
            invalidate(window);
            return 0;
        case messageLeftDown:
            setFocus(window);
            setCapture(window);
            pressButton(window, *control, true);
            return 0;
        case messageLeftUp:
            if (captureWindow() != window) return 0;
            releaseCapture();
            pressButton(window, *control, false);
            if (isInside) clickButton(window);
            return 0;
        case messageKeyDown:
            if (word == keySpace) clickButton(window);
            return 0;
        default:
            return defaultProcedure(window, message, word, value);
    }
}

}  // namespace

bool isChecked(WindowHandle button) {
    const ControlRef control = controlState<Control>(button);
    return control && control->checked;
}
void setChecked(WindowHandle button, bool checked) {
    const ControlRef control = controlState<Control>(button);
    if (!control || std::exchange(control->checked, checked) == checked) return;
    invalidate(button);
}

void registerControls() {
    static bool isDone = false;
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
    registerWindowClass({.name = u"static", .procedure = staticProcedure, .repaintWhenSized = true});
    registerWindowClass(
        {.name = u"listbox", .procedure = listProcedure, .doubleClicks = true, .repaintWhenSized = true});
    registerWindowClass({.name = u"combobox", .procedure = dropDownProcedure, .repaintWhenSized = true});
    registerWindowClass({.name = u"tabs", .procedure = tabsProcedure, .repaintWhenSized = true});
    registerWindowClass({.name = u"button", .procedure = buttonProcedure, .repaintWhenSized = true});
    registerWindowClass(
        {.name = u"scrollbar", .procedure = scrollBarProcedure, .repaintWhenSized = true, .isScrollBar = true});
}
