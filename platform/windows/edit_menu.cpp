/*
 * Builds a popup menu for an edit from a fixed table of commands, without those that the style,
 * the selection or the undo state of the edit rules out at that moment. The remaining texts and
 * messages go into two lists with equal indexes, so that the number handed back for a choice finds
 * the message to send to the edit.
 */
#include "platform/windows/edit_menu.h"

#include <utility>

namespace {

enum class Needs { nothing, undo, selection, change, selectionAndChange };
struct Command {
    std::u16string_view text;
    unsigned message;  // 0 for "Select all"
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
    // The text of a password edit does not count as something to copy. Cut and Delete depend on
    // this value too, so they are missing there even with a selection.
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

void openEditMenu(PopupChoices& menu, WindowHandle edit, Point at) {
    menu.close();
    setFocus(edit);
    std::vector<Text> texts;
    std::vector<unsigned> messages;
    for (const Command& command : commands) {
        if (!isPossible(edit, command.needs)) continue;
        texts.emplace_back(command.text);
        messages.push_back(command.message);
    }
    // Holds its own copy of `messages`, so it can still be called after openEditMenu() has
    // returned.
    const auto take = [edit, messages](int chosen) {
        if (messages[chosen] == 0)
            selectInEdit(edit, {0, -1});
        else
            sendMessage(edit, messages[chosen]);
    };
    constexpr int minWidth = 110;
    menu.open(edit, toScreen(edit, at), std::move(texts), take, {}, minWidth);
}
