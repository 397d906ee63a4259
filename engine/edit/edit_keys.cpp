// Which keys stay in the edit, and which move the current item.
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

// For a second line. Where there is none, a long text has more lines than one all the same, but people see one.
bool hasRoom(VX_INSTANCE& instance) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (!column) return false;
    const EvaluationRow scope(instance, currentRow(instance));
    const int lineHeight = fontOf(instance, column->font)->metrics().height;
    return column->heightAutosize || numberOf(instance, column->height) >= 2 * lineHeight;
}

// Of what is selected the far end counts, so nobody leaves a text that was just entered.
bool staysWithin(VX_INSTANCE& instance, WindowHandle edit, int key) {
    if (!hasRoom(instance)) return false;
    const TextRange selected = editSelection(edit);
    const int lines = editLineCount(edit), line = editLineOf(edit, key == keyUp ? selected.end : selected.start);
    return lines > 1 && (key == keyUp ? line > 0 : line + 1 < lines);
}

// Ctrl+Home and Ctrl+End in a text of several lines: its ends. Only who goes on with these keys from there means those
// of the report. A click may have put the caret at the end already, and what she types next is for this text.
bool hasEndBefore(VX_INSTANCE& instance, WindowHandle edit, int key) {
    const int step = inputStep();
    const bool goesOn = std::exchange(editState(instance).key.lastToEnd, step) == step - 1 && !isKeyRepeated();
    if (!breaksLines(instance)) return false;
    const TextRange selected = editSelection(edit);
    const int length = static_cast<int>(windowText(edit).size());
    return !goesOn || isKeyDown(keyShift) || (key == keyHome ? selected.end > 0 : selected.start < length);
}

// Home and End in a line that people see as one: the ends of the text, not those of the part that is shown.
bool goesToEndOfText(VX_INSTANCE& instance, WindowHandle edit, int key) {
    if (editLineCount(edit) < 2 || hasRoom(instance)) return false;
    const int end = key == keyHome ? 0 : -1, caret = editCaret(edit);
    const TextRange selected = editSelection(edit);
    const int anchor = caret == selected.start ? selected.end : selected.start;
    selectInEdit(edit, {isKeyDown(keyShift) ? anchor : end, end});
    return true;
}

// F4, and Alt with an arrow, open and close a list.
bool togglesList(VX_INSTANCE& instance, int key) {
    if (!currentColumn(instance) || !hasList(instance) || staysOpen(instance)) return false;
    if (key != keyF4 && !((key == keyUp || key == keyDown) && isKeyDown(keyAlt))) return false;
    isListOpen(instance) ? closeList(instance) : openList(instance);
    return true;
}

// In query mode any value will do again where a list can only be chosen from.
bool dropsChoice(VX_INSTANCE& instance, int key) {
    const bool isMeant = (key == keyBackspace || key == keyDelete) && instance.queryMode && currentColumn(instance) &&
                         hasList(instance) && !allowsTyping(instance);
    if (!isMeant) return false;
    vxAcceptText(instance, nullWord);
    checkPinned();
    reloadText(instance);
    return true;
}

// Through its entries. Who can type there moves the caret with Home and End.
bool movesInOpenList(VX_INSTANCE& instance, int key) {
    const bool isPage = key == keyPageUp || key == keyPageDown, isEnd = key == keyHome || key == keyEnd;
    const bool isMeant = isPage || (isEnd && !allowsTyping(instance));
    return isMeant && !isKeyDown(keyControl) && isListOpen(instance) && moveInList(instance, key);
}

enum class Goes { toEdit, toControl, toList, nowhere };

Goes wayOf(VX_INSTANCE& instance, WindowHandle edit, int key) {
    if (editState(instance).calendarDay) placeEdit(instance);  // before it is painted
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

// Letters and the like, but no shortcut: a program that hears of one does something for her.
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
    // The host hears what a key has chosen in a list or a spin field, and not of the key as well.
    const bool chooses = goes == Goes::toList || ((key == keyUp || key == keyDown) && spins(instance));
    if (isReal && !chooses) tellKeyDown(instance, key);
    if (goes == Goes::nowhere || goes == Goes::toList) return 0;
    return original(edit, messageKeyDown, message.word, message.value);
}

bool isDropped(VX_INSTANCE& instance, std::uintptr_t character) {
    if (instance.readOnly || character == keyTab || character == keyEscape) return true;
    if (character == keyEnter) return !editState(instance).key.enterStays;
    const bool isSeparator = character == u'.' || character == u',';  // the keypad's key has typed its own
    return isSeparator && regionalSettings().decimal != u'.' && isKeyDown(keyKeypadDecimal);
}

Message inControl(VX_INSTANCE& instance, WindowHandle edit, const Message& message) {
    const Point at = toClient(windowOf(instance), toScreen(edit, message.point()));
    return {message.number, message.word, packWords(at.x, at.y)};
}

// Whoever comes back from another report goes on in the whole field, and not where she clicked.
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
            editState(instance).key.lastToEnd = 0;  // whoever comes back begins anew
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
                if (allowsTyping(instance)) setFocus(edit);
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

// Into a text with room for a second line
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

// The host is asked once for each press, whether it comes from an edit or not.
bool takesEnter(VX_INSTANCE& instance) {
    if (const auto answer = std::exchange(editState(instance).key.enterIsTaken, {})) return *answer;
    return vxNotifyHost(instance, VX_EVENT_ENTER_KEY) != 0;
}

// Enter breaks a line unless the host wants it.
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
