// The edit with a mask: a MaskEditor in a window, with buttons to step through its values when it has the style.
#include "platform/draw/controls.h"
#include "platform/windows/control_base.h"
#include "platform/windows/record.h"

#include <algorithm>
#include <utility>

namespace {

struct MaskEdit {
    static constexpr std::u16string_view propertyName = u"mask";

    MaskEditor mask;
    FontHandle font = prepareFont({});
    int scrolledAcross = 0;
    int pressedAt = -1;  // where the mouse began to select
    int spinning = 0;    // 1 up, -1 down: the button that the mouse holds
};
using MaskEditRef = std::shared_ptr<MaskEdit>;

constexpr int spinWidth = 16, firstSpin = 400, nextSpin = 80;  // pixels, milliseconds

bool hasSpin(WindowHandle window) { return (styleOf(window) & editSpin) != 0; }

Rect spinArea(WindowHandle window) {
    const Rect client = clientRect(window);
    return hasSpin(window) ? Rect{std::max(0, client.right - spinWidth), 0, client.right, client.bottom} : Rect();
}

Rect roomOf(WindowHandle window, const MaskEdit& edit) {
    Rect room = textRoom(window, edit.font, false);
    if (hasSpin(window)) room.right = std::max(room.left, spinArea(window).left - 3);
    return room;
}

int textStart(WindowHandle window, const MaskEdit& edit, double width) {
    const Rect room = roomOf(window, edit);
    const int rest = room.width() - static_cast<int>(width) - 1;
    if (rest > 0 && (styleOf(window) & editRight)) return room.left + rest;
    if (rest > 0 && (styleOf(window) & editCenter)) return room.left + rest / 2;
    return room.left - edit.scrolledAcross;
}

void showMaskCaret(WindowHandle window, MaskEdit& edit) {
    const Rect room = roomOf(window, edit);
    const auto edges = edit.font->edgesOf(edit.mask.text());
    const int x =
        textStart(window, edit, edges.back()) + static_cast<int>(edges[static_cast<std::size_t>(edit.mask.caret())]);
    if (x < room.left) edit.scrolledAcross = std::max(0, edit.scrolledAcross + x - room.left);
    if (x >= room.right && room.width() > 0) edit.scrolledAcross += x - room.right + 1;
    restartCaret();
    invalidate(window);
}

int characterAt(WindowHandle window, const MaskEdit& edit, int x) {
    const auto edges = edit.font->edgesOf(edit.mask.text());
    const int left = textStart(window, edit, edges.back());
    int character = 0;
    while (character + 1 < static_cast<int>(edges.size()) &&
           left + (edges[static_cast<std::size_t>(character)] + edges[static_cast<std::size_t>(character) + 1]) / 2 < x)
        ++character;
    return character;
}

void paintSpin(WindowHandle window, const MaskEdit& edit, DeviceContext& device) {
    const Rect area = spinArea(window);
    const int middle = area.height() / 2;
    const Rect up = {area.left, area.top, area.right, middle}, down = {area.left, middle, area.right, area.bottom};
    device.fill(area, systemColor(colorButtonFace));
    if (edit.spinning != 0) device.fill(edit.spinning > 0 ? up : down, systemColor(colorWorkspace));
    device.fill({area.left - 1, area.top, area.left, area.bottom}, systemColor(colorWorkspace));
    const Color arrow = systemColor(isEnabled(window) ? color3DDarkShadow : colorButtonShadow);
    const int margin = std::clamp(middle / 2 - 3, 1, 5);
    drawArrow(device, up.grownBy(-margin), ArrowDirection::up, arrow);
    drawArrow(device, down.grownBy(-margin), ArrowDirection::down, arrow);
}

void paintMask(WindowHandle window, const MaskEdit& edit) {
    WindowPaint paint(window);
    DeviceContext& device = paint.device;
    prepareControl(window, device, messageEditColors, colorWindow);
    if (hasSpin(window)) paintSpin(window, edit, device);
    device.setFont(edit.font);
    device.setOpaque(false);
    const Rect room = roomOf(window, edit);
    device.setClip(Region({0, 0, room.right, clientRect(window).bottom}) & device.clip());

    const std::u16string& text = edit.mask.text();
    const auto edges = edit.font->edgesOf(text);
    const int left = textStart(window, edit, edges.back()), height = edit.font->metrics().height;
    const auto x = [&](int place) { return left + static_cast<int>(edges[static_cast<std::size_t>(place)]); };
    drawLine(device, {left, room.top}, text);
    if (focusWindow() != window) return;
    const Rect marked = {x(edit.mask.selectionStart()), room.top, x(edit.mask.selectionEnd()), room.top + height};
    if (!marked.empty()) {
        const KeepState keep(device);
        device.setClip(Region(marked) & device.clip());
        device.fill(marked, systemColor(colorHighlight));
        device.setTextColor(systemColor(colorHighlightText));
        drawLine(device, {left, room.top}, text);
    }
    drawCaret(window, device, rectAt({x(edit.mask.caret()), room.top}, {1, height}));
}

void answerMask(WindowHandle window, MaskAnswer answer) {
    if (answer == MaskAnswer::refused) return;
    if (answer == MaskAnswer::back) return notifyParent(window, noticeMaskBack);
    maskChanged(window);
    if (answer == MaskAnswer::full) notifyParent(window, noticeMaskFull);
}

void pressKey(WindowHandle window, MaskEdit& edit, int key) {
    const bool selecting = isKeyDown(keyShift);
    switch (key) {
        case keyLeft:
            edit.mask.move(MaskMove::left, selecting);
            break;
        case keyRight:
            edit.mask.move(MaskMove::right, selecting);
            break;
        case keyHome:
            edit.mask.move(MaskMove::home, selecting);
            break;
        case keyEnd:
            edit.mask.move(MaskMove::end, selecting);
            break;
        case keyUp:
            return answerMask(window, edit.mask.spin(1));
        case keyDown:
            return answerMask(window, edit.mask.spin(-1));
        case keyInsert:
            if (isKeyDown(keyControl)) sendMessage(window, messageCopy);
            if (selecting) sendMessage(window, messagePaste);
            return;
        case keyDelete:
            if (selecting) return static_cast<void>(sendMessage(window, messageCut));
            return answerMask(window, edit.mask.erase());
        default:
            return;
    }
    showMaskCaret(window, edit);
}

void typeCharacter(WindowHandle window, MaskEdit& edit, char16_t character) {
    constexpr char16_t selectAll = 1;
    constexpr struct {
        char16_t sign;
        unsigned message;
    } commands[] = {{3, messageCopy}, {22, messagePaste}, {24, messageCut}, {26, messageUndo}};
    for (const auto& [sign, message] : commands)
        if (character == sign) sendMessage(window, message);
    if (character == keyBackspace) return answerMask(window, edit.mask.backspace());
    if (character >= u' ') return answerMask(window, edit.mask.type(character));
    if (character != selectAll) return;
    edit.mask.enter();
    showMaskCaret(window, edit);
}

void copy(const MaskEditor& mask) {
    const int start = mask.selectionStart(), end = mask.selectionEnd();
    if (start < end)
        setClipboardText(std::u16string_view(mask.text())
                             .substr(static_cast<std::size_t>(start), static_cast<std::size_t>(end - start)));
}

// Buttons that are held go on.
void spinAgain() {
    const WindowHandle window = captureWindow();
    const MaskEditRef edit = controlState<MaskEdit>(window);
    if (!edit || edit->spinning == 0) return callEvery(0, spinAgain);
    callEvery(nextSpin, spinAgain);
    answerMask(window, edit->mask.spin(edit->spinning));
}

void pressMouse(WindowHandle window, MaskEdit& edit, Point at) {
    const Rect buttons = spinArea(window);
    setFocus(window);
    setCapture(window);
    if (buttons.contains(at)) {
        edit.spinning = at.y < buttons.height() / 2 ? 1 : -1;
        callEvery(firstSpin, spinAgain);
        invalidate(window);
        return answerMask(window, edit.mask.spin(edit.spinning));
    }
    edit.pressedAt = characterAt(window, edit, at.x);
    edit.mask.select(edit.pressedAt, edit.pressedAt);
    showMaskCaret(window, edit);
}

void moveMouse(WindowHandle window, MaskEdit& edit, Point at) {
    if (edit.pressedAt < 0) return;
    edit.mask.select(edit.pressedAt, characterAt(window, edit, at.x));
    showMaskCaret(window, edit);
}

void releaseMouse(WindowHandle window, MaskEdit& edit) {
    callEvery(0, spinAgain);
    edit.pressedAt = -1;
    edit.spinning = 0;
    invalidate(window);
}

bool editMask(WindowHandle window, MaskEdit& edit, unsigned message) {  // whether it was a command of edits
    switch (message) {
        case messageCopy:
            copy(edit.mask);
            return true;
        case messageCut:
            copy(edit.mask);
            [[fallthrough]];
        case messageClear:
            if (edit.mask.selectionStart() < edit.mask.selectionEnd()) answerMask(window, edit.mask.erase());
            return true;
        case messagePaste:
            answerMask(window, edit.mask.paste(clipboardText()));
            return true;
        case messageUndo:
            if (!edit.mask.canUndo()) return true;
            edit.mask.undo();
            maskChanged(window);
            return true;
        default:
            return false;
    }
}

}  // namespace

MaskEditor* maskOf(WindowHandle window) {
    const MaskEditRef edit = controlState<MaskEdit>(window);
    return edit ? &edit->mask : nullptr;
}

void maskChanged(WindowHandle window) {
    if (const MaskEditRef edit = controlState<MaskEdit>(window)) showMaskCaret(window, *edit);
    notifyParent(window, noticeChanged);
}

std::intptr_t maskProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (message == messageCreate) {
        keepState(window, std::make_shared<MaskEdit>());
        return 0;
    }
    const MaskEditRef edit = controlState<MaskEdit>(window);
    if (!edit) return defaultProcedure(window, message, word, value);
    if (editMask(window, *edit, message)) return 0;
    const Point at = {lowHalf(value), highHalf(value)};
    switch (message) {
        case messageDestroy:
            dropState<MaskEdit>(window);
            return 0;
        case messageSetFont:
            edit->font = *reinterpret_cast<const FontHandle*>(value);
            invalidate(window);
            return 0;
        case messagePaint:
            paintMask(window, *edit);
            return 0;
        case messageSetText: {
            const Text& text = *reinterpret_cast<const Text*>(value);
            text.empty() ? edit->mask.setNull() : edit->mask.setText(text);
            edit->scrolledAcross = 0;
            invalidate(window);
            return 1;
        }
        case messageGetText:
            *reinterpret_cast<Text*>(value) = Text(edit->mask.text());
            return 0;
        case messageGetTextLength:
            return static_cast<std::intptr_t>(edit->mask.text().size());
        case messageDialogKeys:
            return wantsArrows;
        case messageSetFocus:
            edit->mask.enter();
            invalidate(window);
            return 0;
        case messageKillFocus:
            invalidate(window);
            return 0;
        case messageKeyDown:
            pressKey(window, *edit, static_cast<int>(word));
            return 0;
        case messageCharacter:
            typeCharacter(window, *edit, static_cast<char16_t>(word));
            return 0;
        case messageLeftDown:
            pressMouse(window, *edit, at);
            return 0;
        case messageLeftDouble:
            if (spinArea(window).contains(at)) {
                pressMouse(window, *edit, at);
            } else {
                edit->mask.enter();
                showMaskCaret(window, *edit);
            }
            return 0;
        case messageMouseMove:
            moveMouse(window, *edit, at);
            return 0;
        case messageLeftUp:
            if (captureWindow() == window) releaseCapture();
            return 0;
        case messageCaptureLost:
            releaseMouse(window, *edit);
            return 0;
        case messageSetCursor:
            setCursor(spinArea(window).contains(toClient(window, cursorPosition())) ? CursorShape::arrow
                                                                                    : CursorShape::text);
            return 1;
        default:
            return defaultProcedure(window, message, word, value);
    }
}
