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
    FontHandle font = prepareFont({});
    bool isHot = false;
    int chosenBefore = -1;  // what Esc goes back to

    bool isOpen() const { return isVisible(list); }
    void open() {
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
        showWindow(list, false, false);
        invalidate(window);
    }
};
using DropDownRef = std::shared_ptr<DropDown>;

void paint(const DropDown& box) {
    WindowPaint paint(box.window);
    const Rect room = clientRect(box.window);
    const ControlState state{
        .hot = box.isHot, .disabled = !isEnabled(box.window), .focused = focusWindow() == box.window};
    prepareControl(box.window, paint.device, messageEditColors, colorWindow);
    drawControl(paint.device, ControlPart::editFrame, state, room);
    const Rect button = {room.right - buttonWidth, room.top, room.right, room.bottom};
    drawControl(paint.device, ControlPart::dropDownButton, {.disabled = state.disabled}, button);
    const int chosen = chosenInList(box.list);
    if (chosen < 0) return;
    paint.device.setFont(box.font);
    paint.device.setOpaque(false);
    paint.device.setTextColor(controlTextColor(ControlPart::editFrame, state));
    drawText(paint.device, listTexts(box.list)[static_cast<std::size_t>(chosen)], {4, 0, button.left, room.bottom},
             textSingleLine | textMiddle | textNoMnemonics);
}

void choose(const DropDownRef& box, int number) {
    const int count = static_cast<int>(listTexts(box->list).size()), before = chosenInList(box->list);
    if (count == 0) return;
    chooseInList(box->list, std::clamp(number, 0, count - 1));
    invalidate(box->window);
    if (chosenInList(box->list) != before) notifyParent(box->window, noticeChosen);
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
    else if (key == keyHome || key == keyEnd)
        choose(box, key == keyHome ? 0 : static_cast<int>(listTexts(box->list).size()));
}

}  // namespace

std::intptr_t dropDownProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (message == messageCreate) {
        auto made = std::make_shared<DropDown>();
        made->window = window;
        made->list = createWindow({.className = u"listbox", .style = stylePopup | styleBorder, .parent = window});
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
            return 0;
        case messagePaint:
            paint(*box);
            return 0;
        case messageSetFocus:
        case messageEnable:
            invalidate(window);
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
        case messageLeftDown:
            setFocus(window);
            box->isOpen() ? box->close() : box->open();
            return 0;
        case messageCommand:  // the list: a person chose
            box->close();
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
