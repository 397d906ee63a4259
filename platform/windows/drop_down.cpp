// The class "combobox": one text of a list, which opens below it.
#include "platform/draw/controls.h"
#include "platform/windows/control_base.h"
#include "platform/windows/lists.h"

#include <algorithm>

namespace {

constexpr int mostLinesShown = 12, buttonWidth = 18;

struct DropDown {
    static constexpr std::u16string_view propertyName = u"combobox";

    WindowHandle window = 0, list = 0;  // the list has the texts, also while it is closed
    WindowHandle edit = 0;              // where texts can be typed
    FontHandle font = prepareFont({});
    bool isHot = false;
    int chosenBefore = -1;  // what Esc goes back to

    bool staysOpen() const { return (styleOf(window) & dropDownShown) != 0; }
    bool isOpen() const { return !staysOpen() && isVisible(list); }
    int lineHeight() const { return font->metrics().lineHeight() + 7; }  // of the first line, where the list is shown
    Rect line() const {
        const Rect room = clientRect(window);
        return staysOpen() ? Rect{0, 0, room.right, lineHeight()} : room;
    }
    // The parts that are windows themselves
    void arrange() const {
        const Rect first = line();
        const int right = first.right - (staysOpen() ? 4 : buttonWidth), height = font->metrics().lineHeight();
        if (edit) moveWindow(edit, rectAt({4, (first.bottom - height) / 2}, {right - 4, height}));
        if (staysOpen()) moveWindow(list, {0, first.bottom, first.right, clientRect(window).bottom});
    }
    void showChosen() const {
        const int chosen = chosenInList(list);
        if (!edit || chosen < 0) return;
        setWindowText(edit, listTexts(list)[static_cast<std::size_t>(chosen)]);
        selectInEdit(edit, {0, -1});
    }
    void open() {
        if (staysOpen()) return;
        chosenBefore = chosenInList(list);
        const Rect below = windowRect(window);
        const int lines = std::clamp(static_cast<int>(listTexts(list).size()), 1, mostLinesShown);
        const int height = lines * lineHeightOfList(list) + 2 * borderWidth;
        const bool fits = below.bottom + height <= screenSize().height;
        moveWindow(list, rectAt({below.left, fits ? below.bottom : below.top - height}, {below.width(), height}));
        showWindow(list, true, false);
        invalidate(window);
    }
    void close() {
        if (staysOpen()) return;
        showWindow(list, false, false);
        invalidate(window);
    }
};
using DropDownRef = std::shared_ptr<DropDown>;

void paint(const DropDown& box) {
    WindowPaint paint(box.window);
    const Rect room = box.line();
    const WindowHandle focus = focusWindow();
    const ControlState state{.hot = box.isHot,
                             .disabled = !isEnabled(box.window),
                             .focused = focus && (focus == box.window || focus == box.edit)};
    prepareControl(box.window, paint.device, messageEditColors, colorWindow);
    drawControl(paint.device, ControlPart::editFrame, state, room);
    if (box.staysOpen()) return;
    const Rect button = {room.right - buttonWidth, room.top, room.right, room.bottom};
    drawControl(paint.device, ControlPart::dropDownButton, {.disabled = state.disabled}, button);
    const int chosen = chosenInList(box.list);
    if (chosen < 0 || box.edit) return;
    paint.device.setFont(box.font);
    paint.device.setOpaque(false);
    paint.device.setTextColor(controlTextColor(ControlPart::editFrame, state));
    drawListItem(box.list, paint.device, chosen, {4, 0, button.left, room.bottom},
                 textSingleLine | textMiddle | textNoMnemonics);
}

void choose(const DropDownRef& box, int number) {
    const int count = static_cast<int>(listTexts(box->list).size()), before = chosenInList(box->list);
    if (count == 0) return;
    chooseInList(box->list, std::clamp(number, 0, count - 1));
    invalidate(box->window);
    if (chosenInList(box->list) == before) return;
    box->showChosen();
    notifyParent(box->window, noticeChosen);
}

void pressKey(const DropDownRef& box, std::uintptr_t key) {
    const int chosen = chosenInList(box->list);
    const bool opens = key == keyF4 || ((key == keyDown || key == keyUp) && isKeyDown(keyAlt));
    if (opens)
        box->isOpen() ? box->close() : box->open();
    else if (box->isOpen() && (key == keyEnter || key == keyTab))
        box->close();
    else if (box->isOpen() && key == keyEscape) {
        box->close();
        choose(box, box->chosenBefore);
    } else if (key == keyUp || key == keyDown)
        choose(box, key == keyUp ? chosen - 1 : chosen + 1);
    else if (!box->edit && (key == keyHome || key == keyEnd))
        choose(box, key == keyHome ? 0 : static_cast<int>(listTexts(box->list).size()));
}

// The edit leaves the keys that choose to the list around it.
std::intptr_t typedProcedure(WindowHandle edit, unsigned message, std::uintptr_t word, std::intptr_t value) {
    const WindowHandle window = parentOf(edit);
    const bool isKey = message == messageKeyDown || message == messageSystemKeyDown;
    const bool chooses = word == keyUp || word == keyDown || word == keyF4;
    if (const DropDownRef box = controlState<DropDown>(window)) {
        const bool isForList = chooses || (box->isOpen() && (word == keyEnter || word == keyTab || word == keyEscape));
        if (isKey && isForList) return sendMessage(window, message, word, value);
        if (message == messageDialogKeys) return sendMessage(window, message, word, value);
        if (message == messageKillFocus) box->close();
        if (message == messageSetFocus || message == messageKillFocus) invalidate(window);
    }
    return classProcedureOf(edit)(edit, message, word, value);
}

// What was typed is looked for, so that the list shows where it stands.
void typed(const DropDownRef& box) {
    const Text text = windowText(box->edit);
    const int found = findInList(box->list, text);
    chooseInList(box->list, found);
    if (found < 0) makeVisibleInList(box->list, std::max(0, findPrefixInList(box->list, text)));
    notifyParent(box->window, noticeChanged);
}

void makeParts(DropDown& box) {
    const std::uint32_t style = styleOf(box.window);
    const std::uint32_t ofList = box.staysOpen() ? std::uint32_t{styleChild} | styleVisible : std::uint32_t{stylePopup};
    box.list = createWindow({.className = u"listbox", .style = ofList | styleBorder, .parent = box.window});
    if (!(style & (dropDownTyped | dropDownShown))) return;
    box.edit = createWindow({.className = u"edit",
                             .style = std::uint32_t{styleChild} | styleVisible | editScrollAcross,
                             .parent = box.window});
    replaceProcedure(box.edit, typedProcedure);
    box.arrange();
}

}  // namespace

std::intptr_t dropDownProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (message == messageCreate) {
        auto made = std::make_shared<DropDown>();
        made->window = window;
        makeParts(*made);
        keepState(window, std::move(made));
        return 0;
    }
    const DropDownRef box = controlState<DropDown>(window);
    if (!box) return defaultProcedure(window, message, word, value);
    switch (message) {
        case messageDestroy:
            destroyWindow(box->list);
            dropState<DropDown>(window);
            return 0;
        case messageSetFont:
            box->font = *reinterpret_cast<const FontHandle*>(value);
            setEditFont(box->list, box->font);
            if (box->edit) setEditFont(box->edit, box->font);
            box->arrange();
            return 0;
        case messageSize:
            box->arrange();
            return 0;
        case messageSetText:
            if (!box->edit) return defaultProcedure(window, message, word, value);
            chooseInList(box->list, findInList(box->list, *reinterpret_cast<const Text*>(value)));
            return sendMessage(box->edit, message, word, value);
        case messageGetText:
        case messageGetTextLength:
            return box->edit ? sendMessage(box->edit, message, word, value)
                             : defaultProcedure(window, message, word, value);
        case messagePaint:
            paint(*box);
            return 0;
        case messageEnable:
            for (const WindowHandle part : {box->edit, box->list}) enableWindow(part, isEnabled(window));
            invalidate(window);
            return 0;
        case messageSetFocus:
            invalidate(window);
            if (!box->edit) return 0;
            setFocus(box->edit);
            selectInEdit(box->edit, {0, -1});
            return 0;
        case messageKillFocus:
            box->close();
            return 0;
        case messageMouseMove:
            if (!std::exchange(box->isHot, true)) invalidate(window);
            trackMouseLeave(window);
            return 0;
        case messageMouseLeave:
            box->isHot = false;
            invalidate(window);
            return 0;
        case messageLeftDown: {
            const bool wasOpen = box->isOpen();
            setFocus(window);
            wasOpen ? box->close() : box->open();
            return 0;
        }
        case messageCommand:
            if (box->edit && value == static_cast<std::intptr_t>(box->edit)) {
                if (highWord(word) == noticeChanged) typed(box);
                return 0;
            }
            box->close();  // a person chose in the list
            box->showChosen();
            notifyParent(window, noticeChosen);
            return 0;
        case messageDialogKeys:
            return box->isOpen() ? int{wantsAllKeys} : int{wantsArrows};
        case messageKeyDown:
        case messageSystemKeyDown:
            pressKey(box, word);
            return 0;
        case messageCharacter: {
            const auto typed = static_cast<char16_t>(word);
            const int found = findPrefixInList(box->list, {&typed, 1}, chosenInList(box->list));
            if (typed > u' ' && found >= 0) choose(box, found);
            return 0;
        }
        default:
            return defaultProcedure(window, message, word, value);
    }
}

WindowHandle listOfDropDown(WindowHandle comboBox) {
    const DropDownRef box = controlState<DropDown>(comboBox);
    return box ? box->list : 0;
}
