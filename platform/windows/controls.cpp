// Edits with a mask, statics, buttons and scroll bars.
#include "platform/windows/controls.h"

#include "platform/draw/controls.h"
#include "platform/windows/control_base.h"
#include "platform/windows/display.h"

#include <algorithm>
#include <utility>

void prepareControl(WindowHandle control, DeviceContext& device, unsigned colorMessage, int background) {
    device.setTextColor(systemColor(isEnabled(control) ? colorWindowText : colorGrayText));
    device.setBackgroundColor(systemColor(background));
    sendMessage(parentOf(control), colorMessage, reinterpret_cast<std::uintptr_t>(&device),
                static_cast<std::intptr_t>(control));
    device.fill(clientRect(control), device.state().backgroundColor);
}

namespace {

struct Control {
    static constexpr std::u16string_view propertyName = u"control";
    FontHandle font = prepareFont({});
    bool pressed = false, checked = false, hot = false;
    ScrollBar bar;
    MaskEditor mask;
    std::uint32_t kind = 0;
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
    constexpr unsigned blackBox = 4, alignments[] = {textLeft, textCenter, textRight};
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
    paint.device.setFont(control->font);
    paint.device.setOpaque(false);
    drawText(paint.device, textOf(window), clientRect(window), alignments[std::min(kind, 2u)] | textWordBreak);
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
    const Rect place = isBox ? rectAt({0, (room.height() - box.height) / 2}, box) : room;
    drawControl(paint.device, part, state, place);
    paint.device.setFont(control.font);
    paint.device.setOpaque(false);
    paint.device.setTextColor(controlTextColor(part, state));
    if (kind == buttonGroupBox)
        drawText(paint.device, textOf(window), {8, 0, room.right, room.bottom}, textSingleLine);
    else if (isBox)
        drawText(paint.device, textOf(window), {box.width + 6, 0, room.right, room.bottom},
                 textSingleLine | textMiddle);
    else
        drawText(paint.device, textOf(window), controlContent(part, room), textSingleLine | textMiddle | textCenter);
}

void checkAlone(WindowHandle window) {  // the radio buttons around it go off
    for (const WindowHandle sibling : childrenOf(parentOf(window)))
        if (sibling != window && classOf(sibling) == u"button" && (styleOf(sibling) & 0xF) == buttonRadio)
            setChecked(sibling, false);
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

// Scroll bar control: it has its bar in the whole of its area and sends its messages to the parent.

std::intptr_t scrollBarProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    const bool isVertical = (styleOf(window) & 1) != 0;
    const auto direction = isVertical ? ScrollDirection::vertical : ScrollDirection::horizontal;
    switch (message) {
        case messagePaint: {
            WindowPaint paint(window);
            drawScrollBar(paint.device, scrollBar(window, direction), clientRect(window), isVertical);
            return 0;
        }
        case messageLeftDown: {
            const Rect room = clientRect(window);
            const int at = isVertical ? highHalf(value) : lowHalf(value),
                      length = isVertical ? room.height() : room.width();
            const int code = at < scrollBarWidth             ? scrollLineUp
                             : at >= length - scrollBarWidth ? scrollLineDown
                             : at < length / 2               ? scrollPageUp
                                                             : scrollPageDown;
            sendMessage(parentOf(window), isVertical ? messageVerticalScroll : messageHorizontalScroll,
                        static_cast<std::uintptr_t>(code), static_cast<std::intptr_t>(window));
            return 0;
        }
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

// Masked edit

MaskEditor* maskOf(WindowHandle window) {
    if (classOf(window) != u"kredit100") return nullptr;
    const ControlRef control = controlState<Control>(window);
    return control ? &control->mask : nullptr;
}

void maskChanged(WindowHandle window) {
    invalidate(window);
    notifyParent(window, noticeChanged);
}

namespace {

void paintMask(WindowHandle window, const Control& control) {
    WindowPaint paint(window);
    prepareControl(window, paint.device, messageEditColors, colorWindow);
    paint.device.setFont(control.font);
    paint.device.setOpaque(false);
    const std::u16string& text = control.mask.text();
    const auto edges = control.font->edgesOf(text);
    const int room = clientRect(window).width(), width = static_cast<int>(edges.back());
    const int left = styleOf(window) & editRight    ? std::max(0, room - width - 1)
                     : styleOf(window) & editCenter ? std::max(0, (room - width) / 2)
                                                    : 0;
    const auto x = [&](int place) { return left + static_cast<int>(edges[static_cast<std::size_t>(place)]); };
    const int height = control.font->metrics().height;
    drawLine(paint.device, {left, 0}, text);
    if (focusWindow() != window) return;
    const Rect marked = {x(control.mask.selectionStart()), 0, x(control.mask.selectionEnd()), height};
    if (!marked.empty()) {
        const KeepState keep(paint.device);
        paint.device.setClip(Region(marked) & paint.device.clip());
        paint.device.fill(marked, systemColor(colorHighlight));
        paint.device.setTextColor(systemColor(colorHighlightText));
        drawLine(paint.device, {left, 0}, text);
    }
    paint.device.fill({x(control.mask.caret()), 0, x(control.mask.caret()) + 1, height}, systemColor(colorWindowText));
}

void answerMask(WindowHandle window, MaskAnswer answer) {
    if (answer == MaskAnswer::refused) return;
    if (answer == MaskAnswer::back) return notifyParent(window, noticeMaskBack);
    maskChanged(window);
    if (answer == MaskAnswer::full) notifyParent(window, noticeMaskFull);
}

void maskKey(WindowHandle window, MaskEditor& mask, int key) {
    const bool selecting = isKeyDown(keyShift);
    switch (key) {
        case keyLeft:
            mask.move(MaskMove::left, selecting);
            break;
        case keyRight:
            mask.move(MaskMove::right, selecting);
            break;
        case keyHome:
            mask.move(MaskMove::home, selecting);
            break;
        case keyEnd:
            mask.move(MaskMove::end, selecting);
            break;
        case keyUp:
            return answerMask(window, mask.spin(1));
        case keyDown:
            return answerMask(window, mask.spin(-1));
        case keyDelete:
            return answerMask(window, mask.erase());
        default:
            return;
    }
    invalidate(window);
}

void maskCharacter(WindowHandle window, MaskEditor& mask, char16_t character) {
    constexpr char16_t copySign = 3, pasteSign = 22, undoSign = 26;
    if (character == keyBackspace) return answerMask(window, mask.backspace());
    if (character == copySign) {
        setClipboardText(std::u16string_view(mask.text())
                             .substr(static_cast<std::size_t>(mask.selectionStart()),
                                     static_cast<std::size_t>(mask.selectionEnd() - mask.selectionStart())));
    } else if (character == pasteSign) {
        answerMask(window, mask.paste(clipboardText()));
    } else if (character == undoSign) {
        mask.undo();
        maskChanged(window);
    } else if (character >= u' ') {
        answerMask(window, mask.type(character));
    }
}

}  // namespace

std::intptr_t maskProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (message == messageCreate) keepState(window, std::make_shared<Control>());
    const ControlRef control = controlState<Control>(window);
    if (!control) return defaultProcedure(window, message, word, value);
    switch (message) {
        case messageDestroy:
            dropState<Control>(window);
            return 0;
        case messageSetFont:
            return keepFont(*control, value);
        case messagePaint:
            paintMask(window, *control);
            return 0;
        case messageSetText: {
            const Text& text = *reinterpret_cast<const Text*>(value);
            text.empty() ? control->mask.setNull() : control->mask.setText(text);
            invalidate(window);
            return 1;
        }
        case messageGetText:
            *reinterpret_cast<Text*>(value) = Text(control->mask.text());
            return 0;
        case messageGetTextLength:
            return static_cast<std::intptr_t>(control->mask.text().size());
        case messageDialogKeys:
            return wantsArrows;
        case messageSetFocus:
            control->mask.enter();
            invalidate(window);
            return 0;
        case messageKillFocus:
            invalidate(window);
            return 0;
        case messageKeyDown:
            maskKey(window, control->mask, static_cast<int>(word));
            return 0;
        case messageCharacter:
            maskCharacter(window, control->mask, static_cast<char16_t>(word));
            return 0;
        case messageUndo:
            control->mask.undo();
            maskChanged(window);
            return 0;
        case messageLeftDown:
            setFocus(window);
            return 0;
        default:
            return defaultProcedure(window, message, word, value);
    }
}

void registerControls() {
    static bool isDone = false;
    if (std::exchange(isDone, true)) return;
    registerWindowClass({.name = u"edit",
                         .procedure = editProcedure,
                         .doubleClicks = true,
                         .repaintWhenSized = true,
                         .cursor = CursorShape::text});
    registerWindowClass(
        {.name = u"kredit100", .procedure = maskProcedure, .repaintWhenSized = true, .cursor = CursorShape::text});
    registerWindowClass({.name = u"static", .procedure = staticProcedure, .repaintWhenSized = true});
    registerWindowClass({.name = u"button", .procedure = buttonProcedure, .repaintWhenSized = true});
    registerWindowClass({.name = u"scrollbar", .procedure = scrollBarProcedure, .repaintWhenSized = true});
}
