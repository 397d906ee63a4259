// Handles the messages of the edit, the window over the current item. Decides which keys stay in it, and which go on to
// the report.
#include "engine/edit/copy_paste.h"
#include "engine/edit/report_keys.h"
#include "engine/edit/state.h"
#include "engine/expr/attr_value.h"
#include "engine/layout/looks.h"
#include "engine/model/evaluation_row.h"
#include "engine/notify/notify.h"
#include "engine/window/delegates.h"
#include "platform/settings/regional.h"
#include "platform/windows/choices.h"

namespace {

constexpr unsigned replayedKey = messageUser + 256;

std::intptr_t toControl(VX_INSTANCE& instance, const Message& message) {
    return sendMessage(windowOf(instance), message.number, message.word, message.value);
}

// Whether the field has room for a second line. If not, a long text may still be broken into lines, but the user sees
// only one.
bool hasRoom(VX_INSTANCE& instance) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (!column) return false;
    const EvaluationRow scope(instance, currentRow(instance));
    const int lineHeight = fontOf(instance, column->font)->metrics().height;
    return column->heightAutosize || numberOf(instance, column->height) >= 2 * lineHeight;
}

// Whether an arrow key stays in the text, because the field has room for several lines and the text has another line
// above or below. Up starts from the end of a selection, and Down from its beginning. So both keys stay in a text of
// several lines if all of it is selected, for example because the user has just come to the field.
bool staysWithin(VX_INSTANCE& instance, WindowHandle edit, int key) {
    if (!hasRoom(instance)) return false;
    const TextRange selected = editSelection(edit);
    const int lines = editLineCount(edit), line = editLineOf(edit, key == keyUp ? selected.end : selected.start);
    return lines > 1 && (key == keyUp ? line > 0 : line + 1 < lines);
}

// Whether Ctrl+Home or Ctrl+End stays in a text of several lines, and does not go to the first or last item of the
// report. The first press always stays in the text, even if a click has already put the caret at that end, because the
// user may want to go on writing there. A second press right after the first, with the caret at that end, goes to the
// first or last item.
bool hasEndBefore(VX_INSTANCE& instance, WindowHandle edit, int key) {
    const int step = inputStep();
    const bool goesOn = std::exchange(editState(instance).key.lastToEnd, step) == step - 1 && !isKeyRepeated();
    if (!breaksLines(instance)) return false;
    const TextRange selected = editSelection(edit);
    const int length = static_cast<int>(windowText(edit).size());
    return !goesOn || isKeyDown(keyShift) || (key == keyHome ? selected.end > 0 : selected.start < length);
}

// Handles Home and End if the text is broken into several lines, but the field has only room for one. The user sees a
// single line, so the keys go to the ends of the whole text.
bool goesToEndOfText(VX_INSTANCE& instance, WindowHandle edit, int key) {
    if (editLineCount(edit) < 2 || hasRoom(instance)) return false;
    const int end = key == keyHome ? 0 : -1, caret = editCaret(edit);
    const TextRange selected = editSelection(edit);
    const int anchor = caret == selected.start ? selected.end : selected.start;
    selectInEdit(edit, {isKeyDown(keyShift) ? anchor : end, end});
    return true;
}

// F4, and Alt with Up or Down, open and close a list.
bool togglesList(VX_INSTANCE& instance, int key) {
    if (!currentColumn(instance) || !hasList(instance) || staysOpen(instance)) return false;
    if (key != keyF4 && !((key == keyUp || key == keyDown) && isKeyDown(keyAlt))) return false;
    isListOpen(instance) ? closeList(instance) : openList(instance);
    return true;
}

// In query mode, Backspace and Delete remove the condition from a field that only takes entries of a list.
bool dropsChoice(VX_INSTANCE& instance, int key) {
    const bool isMeant = (key == keyBackspace || key == keyDelete) && instance.queryMode && currentColumn(instance) &&
                         hasList(instance) && !allowsTyping(instance);
    if (!isMeant) return false;
    vxAcceptText(instance, nullWord);
    checkPinned();
    reloadText(instance);
    return true;
}

// Page Up and Page Down go through an open list. So do Home and End, unless the user can type in the field, where they
// move the caret.
bool movesInOpenList(VX_INSTANCE& instance, int key) {
    const bool isPage = key == keyPageUp || key == keyPageDown, isEnd = key == keyHome || key == keyEnd;
    const bool isMeant = isPage || (isEnd && !allowsTyping(instance));
    return isMeant && !isKeyDown(keyControl) && isListOpen(instance) && moveInList(instance, key);
}

enum class Goes { toEdit, toControl, toList, nowhere };

Goes wayOf(VX_INSTANCE& instance, WindowHandle edit, int key) {
    // If a calendar was open when the program moved the current row to another position, open the calendar again. The
    // key may be meant for it.
    if (editState(instance).calendarDay) placeEdit(instance);
    checkPinned();
    if (calendarOf(edit) && key != keyTab) return Goes::toEdit;
    if (const WindowHandle menu = openChoices(); menu && parentOf(menu) == edit) return Goes::toEdit;
    if (movesInOpenList(instance, key)) return Goes::toList;
    switch (keyInEdit(key).value_or(KeyInEdit::stays)) {
        case KeyInEdit::stays:
            break;
        case KeyInEdit::changesText:
            return instance.readOnly || dropsChoice(instance, key) ? Goes::nowhere : Goes::toEdit;
        case KeyInEdit::opensList:
            return togglesList(instance, key) ? Goes::nowhere : Goes::toEdit;
        case KeyInEdit::leaves:
            return Goes::toControl;
        case KeyInEdit::leavesWithControl:
            if (isKeyDown(keyControl)) return hasEndBefore(instance, edit, key) ? Goes::toEdit : Goes::toControl;
            return goesToEndOfText(instance, edit, key) ? Goes::nowhere : Goes::toEdit;
        case KeyInEdit::leavesFromEdgeLine:
            if (spins(instance)) return Goes::toEdit;
            if (togglesList(instance, key) || moveInList(instance, key)) return Goes::toList;
            return staysWithin(instance, edit, key) ? Goes::toEdit : Goes::toControl;
        case KeyInEdit::leavesUnlessItBreaksLines:
            editState(instance).key.enterIsTaken.reset();
            editState(instance).key.enterStays = keepsEnter(instance);
            return editState(instance).key.enterStays ? Goes::toEdit : Goes::toControl;
    }
    return Goes::toEdit;
}

// Whether the key is part of typing a text. Function keys and keys with Ctrl are commands. What the program changes
// when it gets a command counts as the wish of the user (see UserActivity).
bool isOfText(int key) { return key < keyF1 && !isKeyDown(keyControl); }

std::intptr_t keyPressed(VX_INSTANCE& instance, WindowHandle edit, const Message& message, WindowProcedure original) {
    const int key = static_cast<int>(message.word);
    if (key == keyKeypadDecimal && regionalSettings().decimal != u'.')
        return original(edit, messageCharacter, regionalSettings().decimal, 0);
    const bool isReal = message.number == messageKeyDown;
    const Goes goes = wayOf(instance, edit, key);
    checkPinned();
    if (goes == Goes::toControl) return toControl(instance, message);
    if (isOfText(key)) markAsTyping();
    // Keys that go through the entries of a list or the values of a spin field send no event of their own. The program
    // only gets an event if the value changes.
    const bool chooses = goes == Goes::toList || ((key == keyUp || key == keyDown) && spins(instance));
    if (isReal && !chooses) tellKeyDown(instance, key);
    if (goes == Goes::nowhere || goes == Goes::toList) return 0;
    return original(edit, messageKeyDown, message.word, message.value);
}

bool isDropped(VX_INSTANCE& instance, std::uintptr_t character) {
    if (instance.readOnly || character == keyTab || character == keyEscape) return true;
    if (character == keyEnter) return !editState(instance).key.enterStays;
    // The decimal key of the keypad has already typed the regional decimal sign, so its own character is dropped.
    const bool isSeparator = character == u'.' || character == u',';
    return isSeparator && regionalSettings().decimal != u'.' && isKeyDown(keyKeypadDecimal);
}

Message inControl(VX_INSTANCE& instance, WindowHandle edit, const Message& message) {
    const Point at = toClient(windowOf(instance), toScreen(edit, message.point()));
    return {message.number, message.word, packWords(at.x, at.y)};
}

// Whether this click has brought the user back from another report and selected the whole text. The click must not move
// the caret then.
bool isMarkedByPress(VX_INSTANCE& instance) { return editState(instance).returnedInStep == inputStep(); }

std::intptr_t handle(VX_INSTANCE& instance, WindowHandle edit, const Message& message, WindowProcedure original) {
    const auto way = routeKey(instance, message);
    if (!way) return 0;
    if (*way != 0 && *way != edit) return sendMessage(*way, message.number, message.word, message.value);
    const auto passOn = [&] { return original(edit, message.number, message.word, message.value); };
    switch (message.number) {
        case messageDialogKeys:
            return wantsArrows | wantsTab | wantsAllKeys;
        case messageSetFocus:
        case messageKillFocus:
            // Forget the last Ctrl+Home or Ctrl+End. In a text with several lines, only a second press right after the
            // first leaves the text, and a press before the change of focus must not count as the first.
            editState(instance).key.lastToEnd = 0;
            toControl(instance, message);
            checkPinned();
            return passOn();
        case messageKeyDown:
        case replayedKey:
            return keyPressed(instance, edit, message, original);
        case messageCharacter:
            if (isDropped(instance, message.word)) return 0;
            markAsTyping();
            editState(instance).replacesAll = message.word >= u' ' && isAllSelected(edit);
            return passOn();
        case messageCopy:
        case messageCut:
            rememberCopied(instance, edit);
            return passOn();
        case messagePaste:
            return paste(instance, edit, passOn);
        case messageUndo:
            editState(instance).isTypedAnew = false;
            return passOn();
        case messageSystemKeyDown:
            return togglesList(instance, static_cast<int>(message.word)) ? 0 : passOn();
        case messageSystemCharacter:
            return toControl(instance, message);
        case messageLeftDown:
            if (currentColumn(instance) && hasList(instance)) {
                onListFieldClicked(instance, inControl(instance, edit, message).point());
                if (currentColumn(instance) && allowsTyping(instance)) setFocus(edit);
                return isMarkedByPress(instance) ? 0 : passOn();
            }
            [[fallthrough]];
        case messageMouseMove:
        case messageLeftUp:
        case messageRightDown:
        case messageRightUp:
        case messageRightDouble:
        case messageLeftDouble: {
            const Message moved = inControl(instance, edit, message);
            const std::intptr_t answer = toControl(instance, moved);
            checkPinned();
            if (message.number == messageLeftDown && isMarkedByPress(instance))
                return pressEditButton(edit, message.point());
            return answer != 0 && message.number != messageMouseMove ? answer : passOn();
        }
        case messageMouseWheel:
            toControl(instance, message);
            return 1;
        default:
            return passOn();
    }
}

}  // namespace

bool breaksLines(VX_INSTANCE& instance) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    const bool isPlain = column && as<TypedEdit>(column->edit) && !as<EditMask>(column->edit);
    if (!isPlain || instance.queryMode) return false;
    return instance.table->column(column->column).type == ColumnType::text && hasRoom(instance);
}

bool spins(VX_INSTANCE& instance) {
    const auto* mask = currentColumn(instance) ? as<EditMask>(currentEdit(instance)) : nullptr;
    return mask && mask->spin;
}

// Asks the program whether it wants Enter, but only once for each press, even if both the edit and the report handle
// the key.
bool takesEnter(VX_INSTANCE& instance) {
    if (const auto answer = std::exchange(editState(instance).key.enterIsTaken, {})) return *answer;
    return vxNotifyHost(instance, VX_EVENT_ENTER_KEY) != 0;
}

bool keepsEnter(VX_INSTANCE& instance) {
    if (!breaksLines(instance)) return false;
    if (!hostWants(instance, VX_EVENT_ENTER_KEY)) return true;
    const bool isTaken = vxNotifyHost(instance, VX_EVENT_ENTER_KEY) != 0;
    if (isTaken) editState(instance).key.enterIsTaken = true;
    return !isTaken;
}

std::intptr_t vxWinProcEdit(WindowHandle window, unsigned number, std::uintptr_t word, std::intptr_t value) {
    const WindowProcedure original = classProcedureOf(window);
    VX_INSTANCE* instance = reportIn(parentOf(window));
    if (!instance) return original ? original(window, number, word, value) : 0;
    return recover<std::intptr_t>(-1, [&] {
        const Operation operation(*instance);
        return handle(*instance, window, {number, word, value}, original);
    });
}
