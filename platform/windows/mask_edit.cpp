// The edit with a mask: a MaskEditor in a window. It can have buttons that step through the values, and a calendar.
#include "platform/draw/controls.h"
#include "platform/draw/paragraph.h"
#include "platform/text/typing_rules.h"
#include "platform/values/date_time.h"
#include "platform/windows/control_base.h"
#include "platform/windows/edit_menu.h"
#include "platform/windows/lists.h"
#include "platform/windows/month_calendar.h"
#include "platform/windows/window_record.h"

#include <algorithm>
#include <utility>

namespace {

// The first step comes at once, from leftDown(). The next follows after 400 milliseconds and then
// one every 80, so holding a button for a second gives about nine steps.
constexpr int spinWidth = 16, firstSpin = 400, nextSpin = 80;  // pixels, milliseconds

void spinAgain();

// Connects a MaskEditor, which holds text, caret and selection, with a window. Most input by the
// user goes to the mask, and its answer to take(), which notifies the parent. `pressedAt` and
// `spinning` describe a pressed mouse button and are reset in captureLost().
struct MaskEdit final : WindowControl {
    using WindowControl::WindowControl;

    MaskEditor mask;
    // The pixels by which a text that is too long is shifted to the left. showCaret() adjusts it,
    // and textStart() applies it.
    int scrolledAcross = 0;
    int pressedAt = -1;  // the character where the mouse began to select; -1 for none
    int spinning = 0;    // the button that the mouse holds down: 1 for up, -1 for down
    // May still hold the handle of a calendar window that is gone, so test it with
    // isCalendarOpen() and not against 0.
    WindowHandle calendar = 0;
    PopupChoices menu;
    TypeAhead word;          // letters that the user types to select one of the choices (MaskOptions::choices)
    bool isKeyUsed = false;  // the open menu got the last key, so the character of this key is ignored

    AccessibleRole role() const override { return AccessibleRole::text; }

    void paint() override;
    void fontChanged() override { invalidate(window); }
    CursorShape cursor() const override {
        return toClient(window, cursorPosition()).x >= buttonsLeft() ? CursorShape::arrow : CursorShape::text;
    }
    std::optional<Text> ownText() const override { return Text(mask.text()); }
    // Sends no noticeChanged, because the new text doesn't come from the user. An empty text sets
    // the null value instead of going through setText().
    bool takeText(const Text& text) override {
        closeCalendar();
        text.empty() ? mask.setNull() : mask.setText(text);
        scrolledAcross = 0;
        invalidate(window);
        return true;
    }

    // Keeps the caret and the selection. If it selected the whole text instead, the next key would replace the text.
    void focusGot() override { invalidate(window); }
    void focusLost() override {
        menu.close();
        isKeyUsed = false;  // characters that arrive after this belong to other keys
        closeCalendar();
        invalidate(window);
    }
    // With an open calendar or menu, Enter and Escape must arrive in keyPressed() instead of
    // working on the dialog.
    int dialogKeys() const override { return isCalendarOpen() || menu.isOpen() ? int{wantsAllKeys} : int{wantsArrows}; }
    void keyPressed(int key) override;
    // These arrive here while Alt is held down. Without Alt, the same arrows go to keyPressed()
    // and step through the values.
    void systemKeyPressed(int key) override {
        if (key == keyDown || key == keyUp) toggleCalendar();
    }
    void typed(char16_t character) override;
    // If the user copies an empty field, the clipboard becomes empty, too. Otherwise an older text would be pasted as
    // if it had been copied here.
    void copy() override {
        const std::u16string text = mask.selectedText();
        if (!text.empty() || (mask.hasSelection() && mask.isNull())) setClipboardText(text);
    }
    void cut() override {
        copy();
        clear();
    }
    void clear() override {
        // Does nothing without a selection, unlike the Delete key, which calls mask.erase() in
        // that case, too.
        if (mask.hasSelection()) take(mask.erase());
    }
    void paste() override { take(mask.paste(firstLineOf(clipboardText()))); }
    void undo() override {
        if (!mask.canUndo()) return;
        mask.undo();
        tellChanged();
    }

    void leftDown(Point at) override {
        const Rect buttons = spinArea();
        setFocus(window);
        menu.close();
        // Must come before closeCalendar(). Otherwise a click on the button of an open calendar
        // would close it and toggleCalendar() would open it again.
        if (calendarArea().contains(at)) return toggleCalendar();
        closeCalendar();
        setCapture(window);
        if (buttons.contains(at)) {
            // The upper half steps up, the lower half down: with a height of 20, y = 9 gives 1 and
            // y = 10 gives -1.
            spinning = at.y < buttons.height() / 2 ? 1 : -1;
            callEvery(firstSpin, spinAgain);
            invalidate(window);
            return take(mask.spin(spinning));
        }
        pressedAt = characterAt(at.x);
        mask.select(pressedAt, pressedAt);
        showCaret();
    }
    void leftDouble(Point at) override {
        // The second of two quick clicks on a button counts as another press, so that no step is
        // lost.
        if (at.x >= buttonsLeft()) return leftDown(at);
        mask.enter();
        showCaret();
    }
    void mouseMoved(Point at) override {
        if (pressedAt < 0) return;
        mask.select(pressedAt, characterAt(at.x));
        showCaret();
    }
    void leftUp(Point) override {
        // Only releases the capture. captureLost() does the rest, so that it also happens when
        // another window takes the capture away.
        if (captureWindow() == window) releaseCapture();
    }
    void captureLost() override {
        // An interval of 0 stops the repeated calls.
        callEvery(0, spinAgain);
        pressedAt = -1;
        spinning = 0;
        invalidate(window);
    }

    // The calendar
    bool isCalendarOpen() const { return isWindow(calendar); }
    void closeCalendar() {
        // `calendar` is already 0 when the window is destroyed, so a call that comes back here
        // meanwhile finds no calendar to close again.
        if (const WindowHandle open = std::exchange(calendar, 0); isWindow(open)) destroyWindow(open);
    }
    void toggleCalendar() {
        isCalendarOpen() ? closeCalendar() : openCalendar(mask.dateTime().value_or(currentDateTime()));
    }
    void openCalendar(const VX_DATETIME& day) {
        // Callers must make sure that no calendar is open, since its handle would be overwritten
        // here. Without editCalendar, or with editReadOnly, nothing opens.
        if (has(editCalendar) && !has(editReadOnly)) calendar = openMonthCalendar(window, day);
    }
    void takeDay() {
        // The day must be read before closeCalendar(), which destroys the window that holds it.
        const auto day = dayInSheet(calendar);
        closeCalendar();
        if (!day) return;
        const auto before = mask.dateTime();
        // Keeps the time of the old value: if the field holds March 5, 14:30 and the user takes
        // March 9, the result is March 9, 14:30. Without an old time, the day is set alone.
        mask.setDateTime(before && hasTime(*before) ? joinDateTime(*day, *before) : *day);
        mask.enter();
        tellChanged();
    }
    void rightUp(Point at) override { openEditMenu(menu, window, at); }
    void childNotified(WindowHandle part, int notice) override {
        if (part == calendar && notice == noticeTaken) return takeDay();
        menu.chosenIn(part);
    }
    void windowWillClose() override {
        menu.close();
        closeCalendar();
    }

    // The common end of changes by typing, keys, spin buttons and the clipboard. A refused change
    // sends no notice, and MaskAnswer::back sends only noticeMaskBack. For a full field, the
    // parent gets noticeChanged first, so that it knows of the new value before it gets
    // noticeMaskFull.
    void take(MaskAnswer answer) {
        closeCalendar();  // the user is changing the date in the edit instead
        if (answer == MaskAnswer::refused) return;
        if (answer == MaskAnswer::back) return notifyParent(window, noticeMaskBack);
        tellChanged();
        if (answer == MaskAnswer::full) notifyParent(window, noticeMaskFull);
    }
    // Turns erasing a word into erasing a selection, so it must run just before mask.erase() or
    // mask.backspace(). `by` is 1 for the word after the caret and -1 for the one before it. An
    // existing selection stays as it is.
    void selectWordToErase(int by) {
        const int caret = mask.caret();
        if (erasesWord(by) && !mask.hasSelection()) mask.select(caret, wordBoundaryBeside(mask.text(), caret, by));
    }
    void showCaret();
    bool hasButtonAt(Point at) const { return at.x >= buttonsLeft() && clientRect(window).contains(at); }
    void tellChanged() {
        showCaret();
        notifyParent(window, noticeChanged);
    }

private:
    Rect spinArea() const {
        const Rect client = clientRect(window);
        return has(editSpin) ? Rect{std::max(0, client.right - spinWidth), 0, client.right, client.bottom} : Rect();
    }
    // Lies to the left of the spin buttons, if there are any. In a window 100 pixels wide, the
    // spin buttons take 84 to 100 and this button 68 to 84; without spin buttons it takes 84 to
    // 100.
    Rect calendarArea() const {
        const Rect client = clientRect(window);
        const int right = has(editSpin) ? spinArea().left : client.right;
        return has(editCalendar) ? Rect{std::max(0, right - spinWidth), 0, right, client.bottom} : Rect();
    }
    // The left edge of all buttons together. Without buttons it is the right edge of the window,
    // so no point inside counts as a button.
    int buttonsLeft() const {
        return has(editCalendar) ? calendarArea().left : has(editSpin) ? spinArea().left : clientRect(window).right;
    }
    Rect room() const {
        Rect room = textRoom(window, font, false);
        // Leaves 3 pixels between text and buttons. The maximum keeps the width from becoming
        // negative in a narrow window.
        if (has(editSpin | editCalendar)) room.right = std::max(room.left, buttonsLeft() - 3);
        return room;
    }
    TextParagraph shownText() const { return {*font, mask.text(), has(editRightToLeft)}; }
    int textStart(double width) const;
    int characterAt(int x) const;
};

int MaskEdit::textStart(double width) const {
    const Rect room = this->room();
    // One pixel is kept for the caret behind the text. In a room of 100 pixels, a text of 60
    // leaves 39, so it is shifted by 39 with editRight and by 19 with editCenter. A text that
    // doesn't fit ignores both styles and follows `scrolledAcross`.
    const int rest = room.width() - static_cast<int>(width) - 1;
    if (rest > 0 && has(editRight)) return room.left + rest;
    if (rest > 0 && has(editCenter)) return room.left + rest / 2;
    return room.left - scrolledAcross;
}

// Must run after each change of the text or the caret, because it also corrects the scroll
// position.
void MaskEdit::showCaret() {
    const Rect room = this->room();
    const PlacesOnLine places = shownText().placesOn(0, mask.text().size());
    const int beyond = static_cast<int>(places.right()) + 1 - room.width();
    scrolledAcross = std::clamp(scrolledAcross, 0, std::max(0, beyond));  // a shorter text may fit now
    // Uses the offset that was just clamped, so the two corrections below start from where the
    // text would really be drawn.
    const int x = textStart(places.right()) + static_cast<int>(places.caretAt(mask.caret()));
    if (x < room.left) scrolledAcross = std::max(0, scrolledAcross + x - room.left);
    // Moves the caret to the last pixel of the room: with a right edge of 100 and x = 105, the
    // text moves by 6 and the caret stands at 99.
    if (x >= room.right && room.width() > 0) scrolledAcross += x - room.right + 1;
    restartCaret();
    invalidate(window);
}

int MaskEdit::characterAt(int x) const {
    const PlacesOnLine places = shownText().placesOn(0, mask.text().size());
    // Uses the same textStart() as paint(), so that a click meets the character that is drawn
    // there.
    return static_cast<int>(places.characterAt(x - textStart(places.right())));
}

void MaskEdit::paint() {
    WindowPaint paint(window);
    DeviceContext& device = paint.device;
    prepareControl(window, device, messageEditColors, colorWindow);
    // The buttons are drawn before the clip is set below, which ends at the text and would cut
    // them off.
    if (has(editSpin)) drawSpinButtons(paint.device, spinArea(), spinning, isEnabled(window));
    if (has(editCalendar))
        drawControl(device, ControlPart::dropDownButton, {.disabled = !isEnabled(window)}, calendarArea());
    device.setFont(font);
    device.setOpaque(false);
    const Rect room = this->room();
    device.setClip(Region({0, 0, room.right, clientRect(window).bottom}) & device.clip());

    const TextParagraph text = shownText();
    const std::size_t length = text.text().size();
    const PlacesOnLine places = text.placesOn(0, length);
    const int left = textStart(places.right());
    // Without the focus, neither selection nor caret is drawn, but the mask keeps both.
    const TextRange selected = hasFocus() ? TextRange{mask.selectionStart(), mask.selectionEnd()} : TextRange();
    drawMarkedLine(device, text, 0, length, {left, room.top}, selected.start, selected.end);
    if (!hasFocus()) return;
    const int caret = left + static_cast<int>(places.caretAt(mask.caret()));
    drawCaret(window, device, rectAt({caret, room.top}, {1, font->metrics().height}));
}

void MaskEdit::keyPressed(int key) {
    // Must be read before menu.key(), because this key may close the menu, and its character would
    // then reach the mask.
    isKeyUsed = menu.isOpen();
    if (menu.key(key)) return;
    if (opensMenu(key)) return openEditMenu(menu, window, {room().left, room().bottom});
    if (key == keyF4) return toggleCalendar();
    // An open calendar gets the remaining keys, so arrows move in its sheet and not in the text.
    if (isCalendarOpen()) {
        if (key == keyEnter) return takeDay();
        return key == keyEscape ? closeCalendar() : moveInSheet(calendar, key);
    }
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
            return take(mask.spin(1));
        case keyDown:
            return take(mask.spin(-1));
        case keyInsert:
            // Ctrl+Insert copies and Shift+Insert pastes; Insert alone does nothing.
            if (isKeyDown(keyControl)) sendMessage(window, messageCopy);
            if (selecting) sendMessage(window, messagePaste);
            return;
        case keyDelete:
            if (selecting) return static_cast<void>(sendMessage(window, messageCut));
            selectWordToErase(1);
            return take(mask.erase());
        default:
            return;
    }
    // Reached only by keys that move the caret. They change no value, so the parent gets no
    // notice.
    showCaret();
}

void MaskEdit::typed(char16_t character) {
    // The characters that Windows sends for Ctrl+A and Ctrl+Y.
    constexpr char16_t selectAll = 1, redo = 25;
    if (std::exchange(isKeyUsed, false)) return;
    if (character == redo && mask.canRedo()) return undo();
    if (isEditCommand(window, character)) return;
    if (character == keyBackspace) {
        // Backspace changes the mask directly, so the next letter begins a new word for the
        // choices.
        word = {};
        selectWordToErase(-1);
        return take(mask.backspace());
    }
    if (character >= u' ' && mask.hasChoices()) {
        // Stays refused if word.type() tries nothing, as after a first letter that fits no choice.
        // If several words are tried, the last answer counts, since the search stops at the first
        // success.
        MaskAnswer answer = MaskAnswer::refused;
        word.type(character, [&](std::u16string_view typed, bool) {
            answer = mask.choose(typed);
            return answer != MaskAnswer::refused;
        });
        return take(answer);
    }
    if (character >= u' ') return take(mask.type(character));
    if (character != selectAll) return;
    mask.enter();
    showCaret();
}

// Steps to the next value as long as the mouse holds a spin button down.
void spinAgain() {
    // The timer function gets no window, so it finds the edit through the mouse capture. If the
    // capture is gone or belongs to another kind of window, it stops itself.
    const auto edit = controlIn<MaskEdit>(captureWindow());
    if (!edit || edit->spinning == 0) return callEvery(0, spinAgain);
    callEvery(nextSpin, spinAgain);
    edit->take(edit->mask.spin(edit->spinning));
}

}  // namespace

constinit const WindowProcedure maskProcedure = procedureOf<MaskEdit>;

// The pointer leads into the control and must not be used after the window is gone. After changing
// the mask through it, call maskChanged() to update the caret and notify the parent.
MaskEditor* maskOf(WindowHandle window) {
    const auto edit = controlIn<MaskEdit>(window);
    return edit ? &edit->mask : nullptr;
}

WindowHandle calendarOf(WindowHandle window) {
    const auto edit = controlIn<MaskEdit>(window);
    return edit && edit->isCalendarOpen() ? edit->calendar : 0;
}

std::optional<VX_DATETIME> dayInCalendar(WindowHandle window) { return dayInSheet(calendarOf(window)); }

void openCalendar(WindowHandle window, const VX_DATETIME& day) {
    const auto edit = controlIn<MaskEdit>(window);
    // A calendar that is already open stays as it is and doesn't move to `day`.
    if (edit && !edit->isCalendarOpen()) edit->openCalendar(day);
}

void closeCalendar(WindowHandle window) {
    if (const auto edit = controlIn<MaskEdit>(window)) edit->closeCalendar();
}

// Works like a real press, with focus and capture, so a held spin button goes on stepping. If it
// returns false, nothing has happened and the caller can use the click itself.
bool pressEditButton(WindowHandle window, Point at) {
    const auto edit = controlIn<MaskEdit>(window);
    if (!edit || !edit->hasButtonAt(at)) return false;
    edit->leftDown(at);
    return true;
}

void maskChanged(WindowHandle window) {
    const auto edit = controlIn<MaskEdit>(window);
    if (!edit) return;
    edit->closeCalendar();  // it shows the day of the old value
    edit->tellChanged();
}
