#include "platform/windows/edit_menu.h"

#include "platform/windows/lists.h"

#include <algorithm>
#include <utility>

namespace {

enum class Needs { nothing, undo, selection, change, selectionAndChange };
struct Command {
    std::u16string_view text;
    unsigned message;  // 0: selects all
    Needs needs;
};
constexpr Command commands[] = {
    {u"Undo", messageUndo, Needs::undo},
    {u"Cut", messageCut, Needs::selectionAndChange},
    {u"Copy", messageCopy, Needs::selection},
    {u"Paste", messagePaste, Needs::change},
    {u"Delete", messageClear, Needs::selectionAndChange},
    {u"Select all", 0, Needs::nothing},
};

bool isPossible(WindowHandle edit, Needs needs) {
    const auto [start, end] = editSelection(edit);
    const bool canChange = (styleOf(edit) & editReadOnly) == 0;
    const bool canCopy = start != end && (styleOf(edit) & editPassword) == 0;
    switch (needs) {
        case Needs::nothing:
            return true;
        case Needs::undo:
            return canChange && canUndoEdit(edit);
        case Needs::selection:
            return canCopy;
        case Needs::change:
            return canChange;
        case Needs::selectionAndChange:
            return canChange && canCopy;
    }
    return false;
}

}  // namespace

void EditMenu::open(WindowHandle edit, Point at) {
    close();
    setFocus(edit);
    std::vector<Text> texts;
    for (const Command& command : commands)
        if (isPossible(edit, command.needs)) texts.emplace_back(command.text);
    list_ = createWindow({.className = u"listbox", .style = stylePopup | styleBorder, .parent = edit});
    constexpr int width = 110;
    const Size size = {width, static_cast<int>(texts.size()) * lineHeightOfList(list_) + 2 * borderWidth};
    const Point corner = toScreen(edit, at);
    const Size screen = screenSize();
    setListTexts(list_, std::move(texts));
    moveWindow(list_, rectAt({std::clamp(corner.x, 0, std::max(0, screen.width - size.width)),
                              std::clamp(corner.y, 0, std::max(0, screen.height - size.height))},
                             size));
    showWindow(list_, true, false);
}

void EditMenu::close() {
    if (const WindowHandle list = std::exchange(list_, 0); isWindow(list)) destroyWindow(list);
}

void EditMenu::take(WindowHandle edit, WindowHandle part) {
    if (part != list_ || part == 0) return;
    const int chosen = chosenInList(list_);
    const Text text = chosen < 0 ? Text() : listTexts(list_)[chosen];
    close();
    const auto command = std::ranges::find_if(commands, [&](const Command& each) { return text == each.text; });
    if (command == std::end(commands)) return;
    if (command->message == 0)
        selectInEdit(edit, {0, -1});
    else
        sendMessage(edit, command->message);
}
