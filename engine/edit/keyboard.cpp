// Handles keys that reach the report itself, accelerators, and the notifications that edits and lists send.
#include "engine/edit/button_actions.h"
#include "engine/edit/report_keys.h"
#include "engine/edit/state.h"
#include "engine/expr/attr_value.h"
#include "engine/layout/objects.h"
#include "engine/model/evaluation_row.h"
#include "engine/notify/notify.h"
#include "engine/window/delegates.h"
#include "platform/text/unicode.h"

namespace {

// Call after a key such as Tab or Enter if the item is still current, for example because it is the last one. If the
// key has stored a typed text, selects the whole text, as if the user had just come to the item. Selects nothing in a
// field for several lines: the user may have pressed an arrow key to move within the text, and the next character would
// replace everything.
void stayBehindText(VX_INSTANCE& instance, bool wasTyped) {
    if (!wasTyped || editState(instance).isModified || breaksLines(instance)) return;
    selectWholeText(instance);
    editState(instance).hasStartedTyping = false;
}

bool goByKey(VX_INSTANCE& instance, Navigation action) {
    const bool wasTyped = editState(instance).isModified;
    if (vxNavigate(instance, action)) return true;
    checkPinned();
    stayBehindText(instance, wasTyped);  // there was no item to go to
    return false;
}

// Notifies the program that a key has found no item to go to, for example at an edge of the report. The program may add
// or retrieve a row and go there. What the user types next is for that row.
void tellEdge(VX_INSTANCE& instance, VX_EVENT atEdge) {
    const TrackedItem last(instance, currentItem(instance));
    vxNotifyHost(instance, atEdge);
    if (!last.isCurrent()) editState(instance).strayTypingAt = 0;
}

std::intptr_t tellUnlessMoved(VX_INSTANCE& instance, bool hasMoved, VX_EVENT atEdge) {
    if (hasMoved) return 0;
    checkPinned();
    tellEdge(instance, atEdge);
    return 1;
}

// Goes to another item because the user has pressed a key. In a window that is a list, this also chooses the new row,
// so the program is notified.
bool chooseByKey(VX_INSTANCE& instance, Navigation action) {
    const int before = currentRow(instance);
    const bool moved = goByKey(instance, action);
    checkPinned();
    if (hasStyle(instance, styleList) && currentRow(instance) != before)
        vxNotifyHost(instance, VX_EVENT_LIST_SELECTION);
    return moved;
}

void changeRow(VX_INSTANCE& instance, Navigation action, VX_EVENT atEdge) {
    if (chooseByKey(instance, action)) return;
    checkPinned();
    tellEdge(instance, atEdge);
}

bool isRadio(VX_INSTANCE& instance) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    return column && as<RadioButtons>(currentEdit(instance));
}

std::intptr_t changeColumnByTab(VX_INSTANCE& instance, int) {
    const bool goesBack = isKeyDown(keyShift);
    const bool hasMoved = goByKey(instance, goesBack ? Navigation::previousColumn : Navigation::nextColumn);
    return tellUnlessMoved(instance, hasMoved, goesBack ? VX_EVENT_BACK_TAB_OUT : VX_EVENT_TAB_OUT);
}

// Handles Enter in a list that the user has opened. Enter ends the choice, but stays in the row. In a form, the next
// row would appear at the same place, and the user could mistake it for the old one.
void endChoice(VX_INSTANCE& instance) {
    const bool wasTyped = editState(instance).isModified;
    closeList(instance);
    vxAcceptText(instance, Accept::changes);
    checkPinned();
    stayBehindText(instance, wasTyped);
}

std::intptr_t enter(VX_INSTANCE& instance, int) {
    const bool shift = isKeyDown(keyShift), chooses = isListOpen(instance) && !staysOpen(instance);
    editState(instance).key.enterStays = false;
    if (takesEnter(instance)) return 1;
    if (chooses)
        endChoice(instance);
    else
        changeRow(instance, shift ? Navigation::previousRow : Navigation::nextRow,
                  shift ? VX_EVENT_UP_OUT : VX_EVENT_DOWN_OUT);
    return 0;
}

// Chooses the next or previous radio button. Scrolls to the buttons first, so that the user sees what changes.
void stepRadio(VX_INSTANCE& instance, RadioStep step) {
    showCurrentItem(instance);
    checkPinned();
    stepRadioButton(instance, step);
}

std::intptr_t goUpOrDown(VX_INSTANCE& instance, int key) {
    const bool stepsRadio = isRadio(instance) && instance.rows.set->count() == 1;
    if (stepsRadio)
        stepRadio(instance, key == keyUp ? RadioStep::previous : RadioStep::next);
    else if (key == keyUp)
        changeRow(instance, Navigation::previousRow, VX_EVENT_UP_OUT);
    else
        changeRow(instance, Navigation::nextRow, VX_EVENT_DOWN_OUT);
    return 0;
}

std::intptr_t goAcross(VX_INSTANCE& instance, int key) {
    if (isRadio(instance))
        stepRadio(instance, key == keyLeft ? RadioStep::previous : RadioStep::next);
    else
        scrollAcross(instance, key == keyLeft ? ScrollTo::lineBack : ScrollTo::lineForth);
    return 0;
}

std::intptr_t goToOtherPage(VX_INSTANCE& instance, int key) {
    vxNavigate(instance, key == keyPageUp ? Navigation::previousPage : Navigation::nextPage);
    return 0;
}

std::intptr_t goToEnd(VX_INSTANCE& instance, int key) {
    const bool isControlAlone = isKeyDown(keyControl) && !isKeyDown(keyShift) && !isKeyDown(keyAlt);
    const bool wholeReport = isControlAlone || hasStyle(instance, styleList);
    chooseByKey(instance, key == keyHome ? (wholeReport ? Navigation::firstItem : Navigation::firstColumn)
                                         : (wholeReport ? Navigation::lastItem : Navigation::lastColumn));
    return 0;
}

std::intptr_t takeBackTyped(VX_INSTANCE& instance, int) {
    revertListChoice(instance);
    if (currentColumn(instance))
        vxMakeItemCurrent(instance, ensureCurrentItem(instance), {.asksHost = false, .tellsHost = false});
    return 0;
}

std::intptr_t openDocumentByKey(VX_INSTANCE& instance, int) {
    openDocumentOfRow(instance);
    return 0;
}

constexpr int keyF2 = keyF1 + 1;

// The keys of a report. An edit that has the focus gets them first, and `inEdit` says which of them it passes on.
constexpr struct {
    int key;
    KeyInEdit inEdit;
    std::intptr_t (*press)(VX_INSTANCE& instance, int key);  // null if only edits use the key
} reportKeys[] = {
    {keyTab, KeyInEdit::leaves, changeColumnByTab},
    {keyEnter, KeyInEdit::leavesUnlessItBreaksLines, enter},
    {keyUp, KeyInEdit::leavesFromEdgeLine, goUpOrDown},
    {keyDown, KeyInEdit::leavesFromEdgeLine, goUpOrDown},
    {keyLeft, KeyInEdit::stays, goAcross},
    {keyRight, KeyInEdit::stays, goAcross},
    {keyPageUp, KeyInEdit::leaves, goToOtherPage},
    {keyPageDown, KeyInEdit::leaves, goToOtherPage},
    {keyHome, KeyInEdit::leavesWithControl, goToEnd},
    {keyEnd, KeyInEdit::leavesWithControl, goToEnd},
    {keyEscape, KeyInEdit::leaves, takeBackTyped},
    {keyF2, KeyInEdit::leaves, openDocumentByKey},
    {keyF4, KeyInEdit::opensList, nullptr},
    {keyBackspace, KeyInEdit::changesText, nullptr},
    {keyDelete, KeyInEdit::changesText, nullptr},
    {keyInsert, KeyInEdit::changesText, nullptr},
};

std::intptr_t navigateByKey(VX_INSTANCE& instance, int key) {
    const bool shift = isKeyDown(keyShift), control = isKeyDown(keyControl), alt = isKeyDown(keyAlt);
    const bool isPage = key == keyPageUp || key == keyPageDown,
               isArrow = key == keyUp || key == keyDown || key == keyLeft || key == keyRight;
    if ((isPage && control && !shift && !alt) || (isArrow && alt && !shift && !control)) {
        showCurrentItem(instance);
        return 0;
    }
    for (const auto& row : reportKeys)
        if (row.key == key && row.press) return row.press(instance, key);
    return 0;
}

bool isSameLetter(char16_t a, char16_t b) {
    return a != 0 && lowerCase(Text(std::u16string_view(&a, 1))) == lowerCase(Text(std::u16string_view(&b, 1)));
}

int radioButtonFor(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, char16_t key) {
    const CodeTable* codes = as<RadioButtons>(column.edit) ? codeTableOf(instance, column.column) : nullptr;
    if (codes)
        for (std::size_t i = 0; i < codes->entries().size(); ++i)
            if (isSameLetter(readMnemonics(codes->entries()[i].shown).key(), key)) return static_cast<int>(i);
    return -1;
}

bool answersTo(VX_INSTANCE& instance, const VX_GOB& object, char16_t key) {
    if (const auto* column = as<VX_GOB_COLUMN>(&object)) {
        if (!column->accelerator.empty() && isSameLetter(column->accelerator.view()[0], key)) return true;
        const auto* box = as<CheckBox>(column->edit);
        return (box && isSameLetter(readMnemonics(box->text).key(), key)) ||
               radioButtonFor(instance, *column, key) >= 0;
    }
    const auto* button = as<VX_GOB_BUTTON>(&object);
    return button && isSameLetter(readMnemonics(vxEvalStringAttr(instance, button->text)).key(), key);
}

void markByKey(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, char16_t key) {
    vxCheckBoxClick(instance);
    const int button = radioButtonFor(instance, column, key);
    if (button >= 0) chooseRadioButton(instance, button);
}

// A letter without Alt only changes the current check box or radio buttons. The user may have typed it one field too
// early, so it must not press buttons that delete or save rows, nor change other columns. Those need Alt.
bool markByLetter(VX_INSTANCE& instance, char16_t letter) {
    const VX_GOB_COLUMN* const column = currentColumn(instance);
    if (!column || !as<MarkEdit>(currentEdit(instance)) || !answersTo(instance, *column, letter)) return false;
    showCurrentItem(instance);
    markByKey(instance, *column, letter);
    return true;
}

std::intptr_t character(VX_INSTANCE& instance, const Message& message) {
    const auto typed = static_cast<char16_t>(message.word);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (column && as<CheckBox>(currentEdit(instance)) && typed == u' ') {
        showCurrentItem(instance);
        vxCheckBoxClick(instance);
        return 0;
    }
    if (typed > u' ' && markByLetter(instance, typed)) return 1;
    // If no field has been current yet, the space bar counts as a click.
    if (typed == u' ' && currentOrLastStop(instance) < 0)
        vxNotifyHost(instance, VX_EVENT_CLICKED, {0, 0, currentRow(instance) + 1, objectReference(instance, nullptr)});
    return 0;
}

bool useColumnKey(VX_INSTANCE& instance, char16_t key) {
    const VX_GOB* const found = vxFindObject(instance, [&](VX_GOB& object) {
        return object.kind == ObjectKind::column && answersTo(instance, object, key);
    });
    const auto* column = as<VX_GOB_COLUMN>(found);
    if (!column) return false;
    // When the focus comes back from another report, beginAnew() selects the text of the current item. If the key goes
    // to another column, the text of the old one must not be selected. beginAnew() does nothing if `leftReportInStep`
    // is 0.
    if (column != currentColumn(instance)) editState(instance).leftReportInStep = 0;
    vxNavigate(instance, Navigation::column, column->column);
    checkPinned();
    editState(instance).key.isForReport = true;
    if (currentColumn(instance) == column) markByKey(instance, *column, key);
    return true;
}

// Whether the user can see the object, if necessary after scrolling. The accelerator of an invisible button must not
// press it, because the button may save or delete rows.
bool canBeSeen(VX_INSTANCE& instance, const VX_GOB& object) {
    if (!object.band) return true;
    using enum BandKind;
    const BandKind kind = kindOf(instance, *object.band);
    const bool comesWithRows = kind == detail || kind == groupHeader || kind == groupTrailer;
    if (comesWithRows && instance.rows.set->count() == 0) return false;
    const bool hasRoom =
        kind == background || kind == foreground || object.band->height > 0 || object.band->heightAutosize;
    const EvaluationRow scope(instance, std::max(0, currentRow(instance)));
    return hasRoom && isShown(instance, object);
}

bool useButtonKey(VX_INSTANCE& instance, char16_t key) {
    VX_GOB* const found = vxFindObject(instance, [&](VX_GOB& object) {
        return object.kind == ObjectKind::button && answersTo(instance, object, key) && canBeSeen(instance, object);
    });
    auto* button = as<VX_GOB_BUTTON>(found);
    if (!button) return false;
    // If the key is held down, it must not delete the next row, which the user has not seen yet.
    if (isKeyRepeated() && deletesRow(instance, *button)) return true;
    closeListForButton(instance);
    editState(instance).lastPressed = {button->name, std::max(0, currentRow(instance))};
    vxButtonAction(instance, *button, std::max(0, currentRow(instance)));
    return true;
}

std::intptr_t handleSystemCharacter(VX_INSTANCE& instance, const Message& message) {
    const auto isUsed = [&] {
        for (const char16_t key : {static_cast<char16_t>(message.word), latinLetterOfKey()}) {
            const bool isFound = vxOnSysChar(instance, key);
            checkPinned();
            if (isFound) return true;
        }
        return false;
    };
    const bool hasRows = instance.rows.set->count() > 0;
    if (hasRows && isUsed()) return 0;
    EditState& state = editState(instance);
    state.key.systemCharacter = static_cast<char16_t>(message.word);
    const int answer = vxNotifyHost(instance, VX_EVENT_SYSTEM_CHARACTER);
    state.key.systemCharacter = 0;
    state.key.isForReport = answer != 0;
    // If there are no rows, the program gets the event first, and the key works as an accelerator only if the program
    // has not used it.
    if (!hasRows && answer == 0 && isUsed()) return 0;
    return answer != 0 ? 0 : defaultProcedure(windowOf(instance), message.number, message.word, message.value);
}

void textHasChanged(VX_INSTANCE& instance, WindowHandle edit) {
    EditState& state = editState(instance);
    state.valueBeforeNewChoices.reset();
    state.pasted = Text();
    if (state.setsText || !state.editor || edit != state.editor->window) return;
    onTextTyped(instance);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (!column) return;
    const Text text = windowText(edit);
    if (std::exchange(state.replacesAll, false) || text.empty()) state.isTypedAnew = true;
    vxNotifyHost(instance, VX_EVENT_EDIT_CHANGED,
                 {currentRow(instance) + 1, objectReference(instance, column), text, column->column});
    if (column == currentColumn(instance) && hasList(instance) && state.editor)
        showTextInList(instance, windowText(state.editor->window));  // the program may have corrected it
}

// Whether an edit or a document has the focus. Such a window receives all keys first, so the report only gets those
// that the window has passed on.
bool typesInWindow(VX_INSTANCE& instance) {
    const EditState& state = editState(instance);
    const WindowHandle focus = focusWindow();
    const bool isInEdit = !state.isHidden && state.editor && focus == state.editor->window;
    return focus != 0 && (isInEdit || focus == inPlaceDocument(instance));
}

}  // namespace

std::optional<KeyInEdit> keyInEdit(int key) {
    for (const auto& row : reportKeys)
        if (row.key == key) return row.inEdit;
    return {};
}

bool vxOnSysChar(VX_INSTANCE& instance, char16_t key) {
    if (key == 0) return false;
    return (instance.rows.set->count() > 0 && useColumnKey(instance, key)) || useButtonKey(instance, key);
}

// Goes to the column, or presses the button, that has this accelerator. The program has asked for this, and no key was
// pressed. So `isForReport` is reset here. Otherwise the next key could not open a menu.
bool pressAccelerator(VX_INSTANCE& instance, char16_t key) {
    editState(instance).key.isForReport = false;  // may be left over from a key that moved the focus elsewhere
    const bool isFound = vxOnSysChar(instance, key);
    checkPinned();
    const bool isItem = std::exchange(editState(instance).key.isForReport, false);
    if (isItem && windowOf(instance))
        setFocus(windowOf(instance));
    else if (isFound && windowOf(instance))
        takeFocusIfFree(instance);
    return isFound;
}

char16_t systemCharacter(VX_INSTANCE& instance) { return editState(instance).key.systemCharacter; }

std::intptr_t command(VX_INSTANCE& instance, const Message& message) {
    constexpr int chosenNotice = 1;
    const auto child = static_cast<WindowHandle>(message.value);
    const int notice = highWord(message.word), id = lowWord(message.word);
    if (notice == VX_EVENT_LIST_SELECTION || (notice == chosenNotice && !reportIn(child))) {
        onListItemChosen(instance, child);
        return 0;
    }
    if (id < firstEditorId) return 0;
    if (notice == noticeChanged) textHasChanged(instance, child);
    // If the mask is full, go to the next field. If Backspace was pressed at the beginning of the mask, go to the
    // previous one. If there is no such field, goByKey() would select the text. This code does not, because the user
    // has not pressed a key to leave.
    if (notice == noticeMaskFull)
        return tellUnlessMoved(instance, vxNavigate(instance, Navigation::nextColumn), VX_EVENT_TAB_OUT);
    if (notice == noticeMaskBack)
        return tellUnlessMoved(instance, vxNavigate(instance, Navigation::previousColumn), VX_EVENT_TAB_OUT);
    return 0;
}

int tellKeyDown(VX_INSTANCE& instance, int key) {
    const int modifiers = (isKeyDown(keyShift) ? 1 : 0) + (isKeyDown(keyControl) ? 2 : 0);
    return vxNotifyHost(instance, VX_EVENT_KEY_DOWN, {key, modifiers});
}

std::optional<std::intptr_t> keyMessage(VX_INSTANCE& instance, const Message& message) {
    const auto way = typesInWindow(instance) ? std::optional<WindowHandle>(0) : routeKey(instance, message);
    if (!way) return 1;
    if (*way) return sendMessage(*way, message.number, message.word, message.value);
    switch (message.number) {
        case messageKeyDown: {
            const int key = static_cast<int>(message.word);
            if (tellKeyDown(instance, key) != 0) return 1;
            return navigateByKey(instance, key);
        }
        case messageCharacter:
            return character(instance, message);
        case messageSystemCharacter:
            return handleSystemCharacter(instance, message);
        case messageSystemCommand:
            if (std::exchange(editState(instance).key.isForReport, false)) return 0;
            return {};
        default:
            return {};
    }
}
