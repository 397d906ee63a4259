// The class "combobox": a field that shows one text of a list, and can open the list.
#include "platform/draw/controls.h"
#include "platform/windows/control_base.h"
#include "platform/windows/lists.h"

#include <algorithm>

namespace {

constexpr int maxLinesShown = 12, buttonWidth = 18;

bool isPageKey(int key) { return key == keyPageUp || key == keyPageDown; }

// The procedure of the edit in which texts are typed. It passes keys that are for the list on to the control.
std::intptr_t typedProcedure(WindowHandle edit, unsigned message, std::uintptr_t word, std::intptr_t value);

struct DropDown final : WindowControl {
    explicit DropDown(WindowHandle ofWindow) : WindowControl(ofWindow) {
        const std::uint32_t ofList = staysOpen() ? std::uint32_t{styleChild} | styleVisible : std::uint32_t{stylePopup};
        list = createWindow({.className = u"listbox", .style = ofList | styleBorder, .parent = window});
        if (!has(dropDownTyped | dropDownShown)) return;
        edit = createWindow({.className = u"edit",
                             .style = std::uint32_t{styleChild} | styleVisible | editScrollAcross,
                             .parent = window});
        replaceProcedure(edit, typedProcedure);
        arrange();
    }

    AccessibleRole role() const override { return AccessibleRole::comboBox; }
    std::vector<Text> entries() const override { return listTexts(list); }
    int chosenEntry() const override { return chosenInList(list); }
    void takeEntry(int number) override { anyControlIn(list)->takeEntry(number); }

    WindowHandle list = 0;  // contains the texts, even while it is closed
    WindowHandle edit = 0;  // for typing other texts; 0 if only those of the list are allowed
    bool isHot = false;
    TypeAhead word;
    int chosenBefore = -1;  // the entry to which Esc returns; -1 if none was chosen
    Text typedBefore;       // the text in the edit when the list was opened

    bool staysOpen() const { return has(dropDownShown); }
    bool isOpen() const { return !staysOpen() && isVisible(list); }
    // Returns the height of the field at the top of the control, if the list is always shown below the field.
    int lineHeight() const { return font->metrics().lineHeight() + 7; }
    Rect line() const {
        const Rect room = clientRect(window);
        return staysOpen() ? Rect{0, 0, room.right, lineHeight()} : room;
    }
    // Positions the child windows: the edit, and the list if it is always shown.
    void arrange() const {
        const Rect first = line();
        const int right = first.right - (staysOpen() ? 4 : buttonWidth), height = font->metrics().lineHeight();
        if (edit) moveWindow(edit, rectAt({4, (first.bottom - height) / 2}, {right - 4, height}));
        if (staysOpen()) moveWindow(list, {0, first.bottom, first.right, clientRect(window).bottom});
    }
    void showChosen() const {
        const int chosen = chosenInList(list);
        if (!edit || chosen < 0) return;
        setWindowText(edit, listTexts(list)[chosen]);
        selectInEdit(edit, {0, -1});
    }
    void open() {
        if (staysOpen()) return;
        chosenBefore = chosenInList(list);
        if (edit) typedBefore = windowText(edit);
        const Rect field = windowRect(window);
        const int lines = std::clamp(static_cast<int>(listTexts(list).size()), 1, maxLinesShown);
        const int height = lines * lineHeightOfList(list) + 2 * borderWidth;
        moveWindow(list, placeOfList(field, {field.width(), height}));
        showWindow(list, true, false);
        invalidate(window);
    }
    void close() {
        if (staysOpen()) return;
        showWindow(list, false, false);
        invalidate(window);
    }

    void paint() override {
        WindowPaint paint(window);
        const Rect room = line();
        const WindowHandle focus = focusWindow();
        const ControlState state{
            .hot = isHot, .disabled = !isEnabled(window), .focused = focus && (focus == window || focus == edit)};
        prepareControl(window, paint.device, messageEditColors, colorWindow);
        drawControl(paint.device, ControlPart::editFrame, state, room);
        if (staysOpen()) return;
        const Rect button = {room.right - buttonWidth, room.top, room.right, room.bottom};
        drawControl(paint.device, ControlPart::dropDownButton, {.disabled = state.disabled}, button);
        const int chosen = chosenInList(list);
        if (chosen < 0 || edit) return;
        paint.device.setFont(font);
        paint.device.setOpaque(false);
        paint.device.setTextColor(controlTextColor(ControlPart::editFrame, state));
        drawListItem(list, paint.device, chosen, {4, 0, button.left, room.bottom},
                     textSingleLine | textMiddle | textNoMnemonics);
    }
    void fontChanged() override {
        setEditFont(list, font);
        if (edit) setEditFont(edit, font);
        arrange();
    }
    void sizeChanged() override { arrange(); }
    void enabledChanged() override {
        for (const WindowHandle part : {edit, list}) enableWindow(part, isEnabled(window));
        invalidate(window);
    }
    void windowWillClose() override { destroyWindow(list); }

    std::optional<Text> ownText() const override { return edit ? std::optional(windowText(edit)) : std::nullopt; }
    bool takeText(const Text& text) override {
        if (!edit) return false;
        chooseInList(list, findInList(list, text));
        setWindowText(edit, text);
        return true;
    }

    void focusGot() override {
        invalidate(window);
        if (!edit) return;
        setFocus(edit);
        selectInEdit(edit, {0, -1});
    }
    void focusLost() override { close(); }
    int dialogKeys() const override { return isOpen() ? int{wantsAllKeys} : int{wantsArrows}; }
    void systemKeyPressed(int key) override { keyPressed(key); }
    void keyPressed(int key) override {
        const int chosen = chosenInList(list);
        const bool opens = key == keyF4 || ((key == keyDown || key == keyUp) && isKeyDown(keyAlt));
        if (opens)
            isOpen() ? close() : open();
        else if (isOpen() && (key == keyEnter || key == keyTab))
            close();
        else if (isOpen() && key == keyEscape) {
            close();
            chosenBefore < 0 ? chooseNone() : choose(chosenBefore);
        } else if (!isPageKey(key) || isVisible(list)) {
            if (const int step = stepInList(key, linesShownInList(list))) choose(chosen + step);
        }
    }
    void typed(char16_t character) override {
        if (!word.takes(character)) return;
        word.type(character, [this](std::u16string_view typed, bool) {
            const int found = findWordInList(list, typed);
            if (found >= 0) choose(found);
            return found >= 0;
        });
    }

    void mouseMoved(Point) override {
        if (!std::exchange(isHot, true)) invalidate(window);
        trackMouseLeave(window);
    }
    void mouseLeft() override {
        isHot = false;
        invalidate(window);
    }
    void leftDown(Point) override {
        const bool wasOpen = isOpen();
        setFocus(window);
        wasOpen ? close() : open();
    }

    void childNotified(WindowHandle part, int notice) override {
        if (edit && part == edit) {
            if (notice == noticeChanged) findTyped();
            return;
        }
        close();  // the user has chosen an entry in the list
        showChosen();
        notifyParent(window, noticeChosen);
    }

private:
    void choose(int number) {
        const int count = static_cast<int>(listTexts(list).size()), before = chosenInList(list);
        if (count == 0) return;
        chooseInList(list, std::clamp(number, 0, count - 1));
        invalidate(window);
        if (chosenInList(list) == before) return;
        showChosen();
        notifyParent(window, noticeChosen);
    }
    // Removes the choice that was made since the list was opened, and restores the text that the edit had then. Called
    // if the user presses Esc, and no entry was chosen when the list was opened.
    void chooseNone() {
        if (chosenInList(list) < 0) return;
        chooseInList(list, -1);
        if (edit) {
            setWindowText(edit, typedBefore);
            selectInEdit(edit, {0, -1});
        }
        invalidate(window);
        notifyParent(window, noticeChosen);
    }
    // Chooses the entry that was typed. If there is none, scrolls to the first entry that begins with the typed text,
    // or to the start of the list.
    void findTyped() {
        const Text text = windowText(edit);
        const int found = findInList(list, text);
        chooseInList(list, found);
        if (found < 0) makeVisibleInList(list, std::max(0, findPrefixInList(list, text)));
        notifyParent(window, noticeChanged);
    }
};

std::intptr_t typedProcedure(WindowHandle edit, unsigned message, std::uintptr_t word, std::intptr_t value) {
    const WindowHandle window = parentOf(edit);
    const bool isKey = message == messageKeyDown || message == messageSystemKeyDown;
    const auto box = controlIn<DropDown>(window);
    if (box) {
        const bool chooses = word == keyUp || word == keyDown || word == keyF4 ||
                             (isPageKey(static_cast<int>(word)) && isVisible(box->list));
        const bool isForList = chooses || (box->isOpen() && (word == keyEnter || word == keyTab || word == keyEscape));
        if (isKey && isForList) return sendMessage(window, message, word, value);
        if (message == messageDialogKeys) return sendMessage(window, message, word, value);
        if (message == messageKillFocus) box->close();
        if (message == messageSetFocus || message == messageKillFocus) invalidate(window);
    }
    return classProcedureOf(edit)(edit, message, word, value);
}

}  // namespace

constinit const WindowProcedure dropDownProcedure = procedureOf<DropDown>;

WindowHandle listOfDropDown(WindowHandle comboBox) {
    const auto box = controlIn<DropDown>(comboBox);
    return box ? box->list : 0;
}
