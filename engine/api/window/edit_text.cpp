// Exported functions for the text in the edit of the current item. Menus and scripts use them.
#include "orvex/edit_text.h"

#include "engine/api/functions.h"
#include "engine/edit/edit.h"
#include "engine/window/window.h"
#include "platform/windows/controls.h"
#include "platform/windows/queue.h"

#include <algorithm>
#include <limits>

namespace {

// Runs the work on the edit of the current item. Returns `missing` if there is none. A change can send an event, in
// which the program can destroy the report.
template <class Work>
Expected<int> inEdit(VX_INSTANCE& instance, Work work, Expected<int> missing = Status::failed) {
    ensureCurrentItem(instance);
    const WindowHandle edit = editControl(instance);
    sizeHiddenEdit(instance);
    const Expected<int> answer = edit ? work(edit) : missing;
    checkPinned();
    return answer;
}

// Does the same as inEdit() for work that changes the text. Fails if the report is read-only. Its edit is hidden then,
// and the changed text would be stored as soon as the report can be edited again.
template <class Work>
Expected<int> changeEdit(VX_INSTANCE& instance, Work work) {
    return instance.readOnly ? Expected<int>(Status::failed) : inEdit(instance, work);
}

int selectedIn(WindowHandle edit) {
    const auto [start, end] = editSelection(edit);
    return end - start;
}

// Sends a message for the selected text. Returns the length of this text.
template <unsigned message>
int sendForSelected(WindowHandle edit) {
    const int length = selectedIn(edit);
    sendMessage(edit, message);
    return length;
}
Expected<int> copy(VX_INSTANCE& instance) { return inEdit(instance, sendForSelected<messageCopy>); }
template <unsigned message>
Expected<int> change(VX_INSTANCE& instance) {
    return changeEdit(instance, sendForSelected<message>);
}
Expected<int> paste(VX_INSTANCE& instance) {
    return changeEdit(instance, [](WindowHandle edit) {
        const int before = editSelection(edit).start;
        sendMessage(edit, messagePaste);
        return editSelection(edit).start - before;
    });
}
Expected<int> replace(VX_INSTANCE& instance, const char16_t* text) {
    if (!text) return Status::failed;
    return changeEdit(instance, [&](WindowHandle edit) {
        const std::u16string_view with = text;
        replaceInEdit(edit, with);
        forgetEditUndo(edit);  // the user must not undo what the program did
        invalidateReport(instance);
        return static_cast<int>(with.size());
    });
}

Expected<int> undo(VX_INSTANCE& instance) {
    return changeEdit(instance, [](WindowHandle edit) -> Expected<int> {
        if (!canUndoEdit(edit)) return Status::failed;
        sendMessage(edit, messageUndo);
        return 1;
    });
}
Expected<int> canUndo(VX_INSTANCE& instance) {
    if (instance.readOnly) return 0;
    return inEdit(
        instance, [](WindowHandle edit) { return int{canUndoEdit(edit)}; }, 0);
}

Expected<int> select(VX_INSTANCE& instance, int start, int length) {
    return inEdit(instance, [&](WindowHandle edit) {
        const int first = std::max(start, 1) - 1;
        selectInEdit(edit, {first, first + std::clamp(length, 0, std::numeric_limits<int>::max() - first)});
        return selectedIn(edit);
    });
}
Expected<int> selectedStart(VX_INSTANCE& instance) {
    return inEdit(instance, [](WindowHandle edit) { return editSelection(edit).start + 1; });
}
Expected<int> selectedLength(VX_INSTANCE& instance) { return inEdit(instance, selectedIn); }
Expected<int> selectedLine(VX_INSTANCE& instance) {
    return inEdit(instance, [](WindowHandle edit) { return editLineOf(edit, editSelection(edit).start) + 1; });
}

int give(const Text& found, char16_t* text, int size) {
    giveText(found.given() ? found : Text(u""), text, size);
    return static_cast<int>(found.size());
}
Expected<int> selectedText(VX_INSTANCE& instance, char16_t* text, int size) {
    give({}, text, size);
    return inEdit(
        instance,
        [&](WindowHandle edit) {
            const Text all = windowText(edit);
            const auto [start, end] = editSelection(edit);
            return give(Text(all.view().substr(start, end - start)), text, size);
        },
        0);
}
Expected<int> textLine(VX_INSTANCE& instance, char16_t* text, int size) {
    give({}, text, size);
    return inEdit(
        instance,
        [&](WindowHandle edit) {
            const int start = editSelection(edit).start;
            selectInEdit(edit, {start, start});
            return give(editLine(edit, editLineOf(edit, start)), text, size);
        },
        0);
}

Expected<int> lineCount(VX_INSTANCE& instance) {
    return inEdit(instance,
                  [](WindowHandle edit) { return windowText(edit).empty() ? 0 : std::max(1, editLineCount(edit)); });
}
Expected<int> scroll(VX_INSTANCE& instance, int lines) {
    return inEdit(instance, [&](WindowHandle edit) {
        return (styleOf(edit) & editMultiline) != 0 ? Expected(scrollEditLines(edit, lines) + 1) : Status::failed;
    });
}

}  // namespace

ORVEX_FUNCTION(int, VX_Cut, -1, change<messageCut>, (), ())
ORVEX_FUNCTION(int, VX_Copy, -1, copy, (), ())
ORVEX_FUNCTION(int, VX_Clear, -1, change<messageClear>, (), ())
ORVEX_FUNCTION(int, VX_Paste, -1, paste, (), ())
ORVEX_FUNCTION(int, VX_ReplaceText, -1, replace, (const char16_t* text), (text))
ORVEX_FUNCTION(int, VX_Undo, -1, undo, (), ())
ORVEX_FUNCTION(int, VX_CanUndo, 0, canUndo, (), ())
ORVEX_FUNCTION(int, VX_SelectText, -1, select, (int start, int length), (start, length))
ORVEX_FUNCTION(int, VX_Position, -1, selectedStart, (), ())
ORVEX_FUNCTION(int, VX_SelectedStart, -1, selectedStart, (), ())
ORVEX_FUNCTION(int, VX_SelectedLength, -1, selectedLength, (), ())
ORVEX_FUNCTION(int, VX_SelectedLine, -1, selectedLine, (), ())
ORVEX_FUNCTION(int, VX_SelectedText, 0, selectedText, (char16_t* text, int size), (text, size))
ORVEX_FUNCTION(int, VX_TextLine, 0, textLine, (char16_t* text, int size), (text, size))
ORVEX_FUNCTION(int, VX_LineCount, -1, lineCount, (), ())
ORVEX_FUNCTION(int, VX_Scroll, -1, scroll, (int lines), (lines))
