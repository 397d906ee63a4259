// Where a key goes. People type at their speed. Meanwhile programs sort, save, add and delete rows, and the view is
// turned elsewhere: a key belongs to the item that was seen when it was pressed, or to none.
#include "engine/data/data.h"
#include "engine/edit/report_keys.h"
#include "engine/edit/state.h"

#include <algorithm>

namespace {

bool isHeldWithOthers(int key) { return key == keyShift || key == keyControl || key == keyAlt; }

// Which keys mean something in a field. Letters come as characters.
bool isForField(const Message& message) {
    const int key = static_cast<int>(message.word);
    const auto inEdit = keyInEdit(key);
    if (inEdit == KeyInEdit::opensList) return true;
    if (message.number == messageSystemKeyDown) return key == keyUp || key == keyDown;
    return inEdit && *inEdit != KeyInEdit::leaves &&
           (*inEdit != KeyInEdit::leavesWithControl || !isKeyDown(keyControl));
}

// Of a letter, whose window gets all of them
bool staysInField(const Message& message) {
    const int key = static_cast<int>(message.word);
    if (message.number == messageCharacter) return key >= ' ';
    const KeyInEdit inEdit = keyInEdit(key).value_or(KeyInEdit::stays);
    return message.number == messageKeyDown && key < keyF1 && !isKeyDown(keyControl) &&
           (inEdit == KeyInEdit::stays || inEdit == KeyInEdit::changesText);
}

bool isSeen(VX_INSTANCE& instance) {
    const EditState& state = editState(instance);
    if (state.hasMoved && state.seenAt) return true;  // the view follows it when it is painted
    bringViewUpToDate(instance);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    const Pane pane = state.isInRightPane ? Pane::right : Pane::left;
    const auto area = column ? vxItemEditRect(instance, itemNow(instance), pane, true) : std::nullopt;
    checkPinned();
    return area && meet(*area, bandArea(instance, instance.detail));
}

// Into view and to its place, where painting would bring it a moment later. 0: there is none to type into.
WindowHandle placedEdit(VX_INSTANCE& instance) {
    const EditState& state = editState(instance);
    const auto place = [&] {
        bringViewUpToDate(instance);
        placeEdit(instance);
        checkPinned();
    };
    place();
    // What is open below the item would close when the view moves.
    const bool isOpen = state.editor && (isListOpen(instance) || calendarOf(state.editor->window));
    if ((state.isHidden || state.isCut) && !isOpen) {
        showCurrentItem(instance);
        checkPinned();
        if (!state.editor || focusWindow() != state.editor->window) setFocus(windowOf(instance));
        place();
    }
    return !state.isHidden && state.editor && focusWindow() == state.editor->window ? state.editor->window : 0;
}

// Alt or Ctrl with a letter, and F keys: they save, or open something. What Ctrl pastes comes as a character.
bool isCommand(const Message& message) {
    constexpr int functionKeys = 24;
    const int key = static_cast<int>(message.word);
    if (message.number == messageKeyDown)
        return (key >= keyF1 && key < keyF1 + functionKeys) || (isKeyDown(keyControl) && !keyInEdit(key));
    return message.number == messageSystemCharacter || (message.number == messageSystemKeyDown && !isForField(message));
}

constexpr int longestPause = 1000;  // of people who go on without looking

// Not where she may be choosing: arrows go through the entries of a list, and Enter closes it.
bool leavesField(VX_INSTANCE& instance, const Message& message) {
    using enum KeyInEdit;
    const int key = static_cast<int>(message.word);
    if (message.number != messageKeyDown || key == keyEscape || !currentColumn(instance)) return false;
    const KeyInEdit inEdit = keyInEdit(key).value_or(stays);
    const bool isArrow = inEdit == leavesFromEdgeLine && !spins(instance),
               isEnter = inEdit == leavesUnlessItBreaksLines;
    return inEdit == leaves || ((isArrow || isEnter) && !hasList(instance) && !breaksLines(instance));
}

bool isOfLostText(VX_INSTANCE& instance, const Message& message) {
    LostText& lost = editState(instance).lostTextAt;
    if (lost.at == 0 || isCommand(message)) return false;
    const std::int64_t now = tickCount();
    const bool isThere = lost.isItemThere, goesOn = now - lost.at < longestPause;
    lost = goesOn && !(isThere && leavesField(instance, message)) ? now : 0;  // it may be the first letter of a text
    lost.isItemThere = isThere;
    return lost.at != 0;
}

// What is written in the place of an object may be out of sight.
WindowHandle placedNote(VX_INSTANCE& instance) {
    if (!placedDocument(instance)) return 0;
    showPlacedDocument(instance);
    checkPinned();
    const WindowHandle note = placedDocument(instance);
    if (note) setFocus(note);
    return focusWindow() == note ? note : 0;
}

}  // namespace

bool isHers(VX_INSTANCE& instance) {
    return editState(instance).wasEntered || isBeingTyped(instance) || placedDocument(instance);
}

bool isTakenBack(VX_INSTANCE& instance) {
    const EditState& state = editState(instance);
    return state.worksForButton && personDoes() == PersonDoes::acts && state.isModified && !state.tellsItemChanged;
}

void itemIsLost(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    if (personDoes() != PersonDoes::nothing) return;                // she goes on in the next one
    const bool isInTheMiddle = state.hasBegun || state.chosenFrom;  // of a text, or among the entries of a list
    if (isInTheMiddle && state.hasFocus) state.lostTextAt = tickCount();
    state.wasEntered = state.hasBegun = false;
}

void goesOnWhereLed(VX_INSTANCE& instance) {
    LostText& lost = editState(instance).lostTextAt;
    if (lost.endsWhereLed) lost = 0;
}

void leaveToComeBack(VX_INSTANCE& instance, const std::shared_ptr<RowSet>& rows) {
    EditState& state = editState(instance);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    const bool isHere = isHers(instance);
    const bool works = isHere || std::ranges::any_of(rows->shownBy, [](VX_INSTANCE* shows) {
                           return isHers(*shows) || (editState(*shows).left && editState(*shows).left->isHers);
                       });
    if (!works || state.row == 0) return itemIsLost(instance);
    const int place = rows->positionOf(state.row, RowBuffer::primary),
              beside = place + 1 < rows->count() ? place + 1 : place - 1;
    state.left = LeftItem{.row = KeyedRow(instance, rows, state.row),
                          .isHers = isHere,
                          .isHerDoing = personDoes() == PersonDoes::acts,
                          .isDone = state.isDone,
                          .lostTextAt = state.lostTextAt,
                          .column = column};
    if (beside >= 0) {
        state.left->beside = KeyedRow(instance, rows, rows->rows()[beside]);
        state.left->first = KeyedRow(instance, rows, rows->rows()[0]);
    }
    if (!column) return;
    state.left->number = column->column;
    if (isTakenBack(instance)) return;
    state.left->before = rows->valueBefore(state.row, column->column);
    state.left->calendarDay = calendarDay(instance);
    const bool isToBeStored = state.isModified && (!state.isGiven || state.tellsItemChanged);
    (state.hasBegun || isToBeStored ? state.left->edit : state.left->seen) = keepEdit(instance);
    state.left->chosenFrom = state.chosenFrom;
    if (state.chosenFrom) state.left->chosen = state.text;
}

bool isDeletedInList(VX_INSTANCE& instance, const LeftItem& gone) {
    const RowSet& rows = *instance.rows.set;
    if (gone.beside.id() == 0 || rows.count() == 0 || rows.marks(rows.rows()[0]).isNew) return false;
    return !gone.beside.hasKey() || gone.beside.in(rows) != 0 || gone.first.in(rows) != 0;
}

// Somebody else has deleted the row, and she was in the middle of a text or has just come there. Not so where the
// program shows other rows because she wants them, or has emptied the form and added a row, nor when she has been in
// another report since.
bool isMeantForIt(VX_INSTANCE& instance, const LeftItem& gone) {
    if (!editState(instance).wasEntered) return false;
    const RowSet& rows = *instance.rows.set;
    if (isDeletedInList(instance, gone))
        return gone.edit || (gone.column && tickCount() - editState(instance).cameAt < longestPause);
    return gone.edit && !gone.isHerDoing && (!rows.marks(rows.rows()[0]).isNew || rows.count() > 1);
}

void letterIsClicked(VX_INSTANCE& instance) {
    itemOrFirst(instance);
    checkPinned();
    EditState& state = editState(instance);
    state.wasEntered = !hasStyle(instance, styleDropDown);
    state.cameAt = tickCount();
    state.lostTextAt = 0;
}

std::optional<WindowHandle> wayOfKey(VX_INSTANCE& instance, const Message& message) {
    if (message.number != messageKeyDown && message.number != messageCharacter &&
        message.number != messageSystemKeyDown && message.number != messageSystemCharacter)
        return 0;
    const bool isCharacter = message.number == messageCharacter || message.number == messageSystemCharacter;
    const int key = static_cast<int>(message.word);
    if (!isCharacter && isHeldWithOthers(key)) return 0;
    editState(instance).lastPress.reset();
    if (!staysInField(message)) editState(instance).cameAt = 0;
    itemOrFirst(instance);
    movePlacedDocument(instance);  // its row may have gone
    checkPinned();
    if (isOfLostText(instance, message)) return {};
    if (const WindowHandle note = placedNote(instance)) return note;
    if (placedDocument(instance) && (isCharacter || isForField(message))) return {};  // nobody sees it now

    EditState& state = editState(instance);
    const bool isInText = currentColumn(instance) && (instance.richTextView || takesText(currentEdit(instance)));
    if (isInText && staysInField(message)) onlyTypes();  // also where the field is out of view
    const bool wasHers = std::exchange(state.wasEntered, !hasStyle(instance, styleDropDown));
    const WindowHandle edit = currentColumn(instance) && state.editor ? state.editor->window : 0;
    if (!edit || instance.print.preview || message.number == messageSystemCharacter) return 0;
    if (isCharacter) {
        if (key == keyTab || key == keyEnter || key == keyEscape) return 0;
        if (state.hasLeftItems && !isSeen(instance)) return {};
        const WindowHandle placed = placedEdit(instance);
        return placed ? std::optional(placed) : std::nullopt;
    }
    const bool hasKeys = focusWindow() == windowOf(instance) || focusWindow() == edit;
    const bool isForText = keyInEdit(key) == KeyInEdit::leavesWithControl && breaksLines(instance);
    return hasKeys && (isForField(message) || isForText) && (wasHers || isSeen(instance)) ? placedEdit(instance) : 0;
}
