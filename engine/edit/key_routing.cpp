// Decides which item a key is meant for. Users type ahead while the program sorts, saves, adds and deletes rows and the
// view is scrolled. A key should reach the item that the user saw when pressing it, or no item at all.
#include "engine/data/data.h"
#include "engine/edit/report_keys.h"
#include "engine/edit/state.h"

#include <algorithm>

namespace {

bool isHeldWithOthers(int key) { return key == keyShift || key == keyControl || key == keyAlt; }

// Whether a pressed key is for the edit. This is false for letters, because they also arrive as characters.
bool isForField(const Message& message) {
    const int key = static_cast<int>(message.word);
    const auto inEdit = keyInEdit(key);
    if (inEdit == KeyInEdit::opensList) return true;
    if (message.number == messageSystemKeyDown) return key == keyUp || key == keyDown;
    return inEdit && *inEdit != KeyInEdit::leaves &&
           (*inEdit != KeyInEdit::leavesWithControl || !isKeyDown(keyControl));
}

// Whether the key only types or deletes text, or moves the caret by one character, if the user is in a text field.
bool staysInField(const Message& message) {
    const int key = static_cast<int>(message.word);
    if (message.number == messageCharacter) return key >= ' ';
    const KeyInEdit inEdit = keyInEdit(key).value_or(KeyInEdit::stays);
    return message.number == messageKeyDown && key < keyF1 && !isKeyDown(keyControl) &&
           (inEdit == KeyInEdit::stays || inEdit == KeyInEdit::changesText);
}

bool isSeen(VX_INSTANCE& instance) {
    const EditState& state = editState(instance);
    if (state.hasRowMoved && state.paintedRowTop) return true;  // the view will follow the row when it is painted
    bringViewUpToDate(instance);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    const Pane pane = state.isInRightPane ? Pane::right : Pane::left;
    const auto area = column ? vxItemEditRect(instance, currentItem(instance), pane, true) : std::nullopt;
    checkPinned();
    return area && meet(*area, bandArea(instance, instance.detail));
}

// Scrolls to the current item and places its edit. This is done when the user presses a key for the edit, because the
// key cannot wait for the next painting. Returns 0 if no edit has the focus afterwards.
WindowHandle placedEdit(VX_INSTANCE& instance) {
    const EditState& state = editState(instance);
    const auto place = [&] {
        bringViewUpToDate(instance);
        placeEdit(instance);
        checkPinned();
    };
    place();
    // Do not scroll while a list or calendar is open, because that can close it.
    const bool isOpen = state.editor && (isListOpen(instance) || calendarOf(state.editor->window));
    if ((state.isHidden || state.isCut) && !isOpen) {
        showCurrentItem(instance);
        checkPinned();
        if (!state.editor || focusWindow() != state.editor->window) setFocus(windowOf(instance));
        place();
    }
    return !state.isHidden && state.editor && focusWindow() == state.editor->window ? state.editor->window : 0;
}

// Whether the key is a command, such as "save" or "open": a letter with Alt or Ctrl, or a function key. Ctrl+V also
// sends a character message, which makes the edit paste. This message is not a command.
bool isCommand(const Message& message) {
    constexpr int functionKeys = 24;
    const int key = static_cast<int>(message.word);
    if (message.number == messageKeyDown)
        return (key >= keyF1 && key < keyF1 + functionKeys) || (isKeyDown(keyControl) && !keyInEdit(key));
    return message.number == messageSystemCharacter || (message.number == messageSystemKeyDown && !isForField(message));
}

constexpr int longestPause = 1000;  // milliseconds between the keys of a user who types without looking

// Whether the key leaves the current field. Ctrl+Home and Ctrl+End do not count. If the field has a list or several
// lines, arrows and Enter do not count either, because they may be meant for the list or the text.
bool leavesField(VX_INSTANCE& instance, const Message& message) {
    using enum KeyInEdit;
    const int key = static_cast<int>(message.word);
    if (message.number != messageKeyDown || key == keyEscape || !currentColumn(instance)) return false;
    const KeyInEdit inEdit = keyInEdit(key).value_or(stays);
    const bool isArrow = inEdit == leavesFromEdgeLine && !spins(instance),
               isEnter = inEdit == leavesUnlessItBreaksLines;
    return inEdit == leaves || ((isArrow || isEnter) && !hasList(instance) && !breaksLines(instance));
}

bool isStrayKey(VX_INSTANCE& instance, const Message& message) {
    StrayTyping& lost = editState(instance).strayTypingAt;
    if (lost.at == 0 || isCommand(message)) return false;
    const std::int64_t now = tickCount();
    const bool goesOn = now - lost.at < longestPause, mayLeave = lost.itemStillExists || lost.followsEntry;
    // Discard keys until the user pauses. If `mayLeave` is true, a key that leaves the field, such as Tab, ends this:
    // this key and the next ones work again.
    lost.at = goesOn && !(mayLeave && leavesField(instance, message)) ? now : 0;
    // This key may be the first character of a text. If the program makes another item current before the next
    // character, discard the rest of the text, too. Otherwise it would get into that item.
    lost.endsAtNextItem = false;
    if (staysInField(message)) lost.followsEntry = false;
    return lost.at != 0;
}

// Scrolls to the document that is being edited in place, and gives it the focus. Returns 0 if there is none, or if it
// cannot get the focus.
WindowHandle placedNote(VX_INSTANCE& instance) {
    if (!inPlaceDocument(instance)) return 0;
    showInPlaceDocument(instance);
    checkPinned();
    const WindowHandle note = inPlaceDocument(instance);
    if (note) setFocus(note);
    return focusWindow() == note ? note : 0;
}

}  // namespace

bool isItemInUse(VX_INSTANCE& instance) {
    return editState(instance).isUserInItem || isUserTyping(instance) || inPlaceDocument(instance);
}

bool buttonDropsText(VX_INSTANCE& instance) {
    const EditState& state = editState(instance);
    return state.worksForButton && userActivity() == UserActivity::acts && state.isModified && !state.tellsItemChanged;
}

void onItemLost(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    if (userActivity() != UserActivity::nothing) return;  // caused by the user, who goes on in the next item
    // The user is typing, or has chosen from the list.
    const bool isInTheMiddle = state.hasStartedTyping || state.valueBeforeChoice;
    if (isInTheMiddle && state.hasFocus) state.strayTypingAt = tickCount();
    state.isUserInItem = state.hasStartedTyping = false;
}

void onItemChosenByProgram(VX_INSTANCE& instance, int row, bool isFieldChosen) {
    StrayTyping& lost = editState(instance).strayTypingAt;
    const RowSet& rows = *instance.rows.set;
    const bool isInNewRow = row >= 0 && row < rows.count() && rows.marks(rows.rows()[row]).isNew;
    if (lost.endsAtNextItem || (lost.followsEntry && (isFieldChosen || isInNewRow))) lost = 0;
}

void suspendItem(VX_INSTANCE& instance, const std::shared_ptr<RowSet>& rows) {
    EditState& state = editState(instance);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    const bool isHere = isItemInUse(instance);
    const bool works =
        isHere || std::ranges::any_of(rows->shownBy, [](VX_INSTANCE* shows) {
            return isItemInUse(*shows) || (editState(*shows).suspended && editState(*shows).suspended->wasInUse);
        });
    if (!works || state.row == 0) return onItemLost(instance);
    const int place = rows->positionOf(state.row, RowBuffer::primary),
              beside = place + 1 < rows->count() ? place + 1 : place - 1;
    state.suspended = SuspendedItem{.row = KeyedRow(instance, rows, state.row),
                                    .wasInUse = isHere,
                                    .isCausedByUser = userActivity() == UserActivity::acts,
                                    .hasEnteredValue = state.hasEnteredValue,
                                    .strayTypingAt = state.strayTypingAt,
                                    .column = column};
    if (beside >= 0) {
        state.suspended->beside = KeyedRow(instance, rows, rows->rows()[beside]);
        state.suspended->first = KeyedRow(instance, rows, rows->rows()[0]);
    }
    if (!column) return;
    state.suspended->number = column->column;
    if (buttonDropsText(instance)) return;
    state.suspended->before = rows->valueBefore(state.row, column->column);
    state.suspended->calendarDay = calendarDay(instance);
    const bool isToBeStored = state.isModified && (!state.isAssigned || state.tellsItemChanged);
    (state.hasStartedTyping || isToBeStored ? state.suspended->edit : state.suspended->seen) = snapshotEdit(instance);
    state.suspended->valueBeforeChoice = state.valueBeforeChoice;
    if (state.valueBeforeChoice) state.suspended->chosen = state.text;
}

bool isDeletedFromList(VX_INSTANCE& instance, const SuspendedItem& gone) {
    const RowSet& rows = *instance.rows.set;
    if (gone.beside.id() == 0 || rows.count() == 0 || rows.marks(rows.rows()[0]).isNew) return false;
    return !gone.beside.hasKey() || gone.beside.in(rows) != 0 || gone.first.in(rows) != 0;
}

// Whether the user is still pressing keys that are meant for a row that has gone. There are two cases:
// - The rows around it are still there. The user was typing in the row, or had gone to it less than a second ago.
// - The other rows have gone, too, but not because of a click or a command. The user was typing in the row. If there is
// only a single new row now, this case does not apply: the program has emptied a form, and the user continues there.
//
// In both cases, the user must not have gone to another report since.
bool stillTypesFor(VX_INSTANCE& instance, const SuspendedItem& gone) {
    if (!editState(instance).isUserInItem) return false;
    const RowSet& rows = *instance.rows.set;
    if (isDeletedFromList(instance, gone))
        return gone.edit || (gone.column && tickCount() - editState(instance).enteredItemAt.at < longestPause);
    return gone.edit && !gone.isCausedByUser && (!rows.marks(rows.rows()[0]).isNew || rows.count() > 1);
}

void onRichTextClicked(VX_INSTANCE& instance) {
    ensureCurrentItem(instance);
    checkPinned();
    EditState& state = editState(instance);
    state.isUserInItem = !hasStyle(instance, styleDropDown);
    state.enteredItemAt = tickCount();
    state.strayTypingAt = 0;
}

std::optional<WindowHandle> routeKey(VX_INSTANCE& instance, const Message& message) {
    if (message.number != messageKeyDown && message.number != messageCharacter &&
        message.number != messageSystemKeyDown && message.number != messageSystemCharacter)
        return 0;
    const bool isCharacter = message.number == messageCharacter || message.number == messageSystemCharacter;
    const int key = static_cast<int>(message.word);
    if (!isCharacter && isHeldWithOthers(key)) return 0;
    editState(instance).lastPress.reset();
    // Reset the time only when a key is pressed. The character message of Tab or Enter arrives later, when the user is
    // already in the next item. It must not reset the time at which the user entered that item.
    if (!isCharacter && !staysInField(message)) editState(instance).enteredItemAt.at = 0;
    ensureCurrentItem(instance);
    moveInPlaceDocument(instance);  // closes the document if its row has gone
    checkPinned();
    if (isStrayKey(instance, message)) return {};
    if (const WindowHandle note = placedNote(instance)) return note;
    // If a document is open but cannot be shown now, discard what the user types into it.
    if (inPlaceDocument(instance) && (isCharacter || isForField(message))) return {};

    EditState& state = editState(instance);
    const bool isInText = currentColumn(instance) && (instance.richTextView || takesText(currentEdit(instance)));
    if (isInText && staysInField(message)) markAsTyping();  // even if the field is out of view
    const bool wasInItem = std::exchange(state.isUserInItem, !hasStyle(instance, styleDropDown));
    const WindowHandle edit = currentColumn(instance) && state.editor ? state.editor->window : 0;
    if (!edit || instance.print.preview || message.number == messageSystemCharacter) return 0;
    if (isCharacter) {
        if (key == keyTab || key == keyEnter || key == keyEscape) return 0;
        if (state.clickedBesideItems && !isSeen(instance)) return {};
        const WindowHandle placed = placedEdit(instance);
        return placed ? std::optional(placed) : std::nullopt;
    }
    const bool hasKeys = focusWindow() == windowOf(instance) || focusWindow() == edit;
    const bool isForText = keyInEdit(key) == KeyInEdit::leavesWithControl && breaksLines(instance);
    return hasKeys && (isForField(message) || isForText) && (wasInItem || isSeen(instance)) ? placedEdit(instance) : 0;
}
