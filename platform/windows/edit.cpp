// The edit control: a text that the user can type, select, cut and paste, in one or several lines.
#include "platform/text/boundaries.h"
#include "platform/text/surrogates.h"
#include "platform/text/typing_rules.h"
#include "platform/text/unicode.h"
#include "platform/windows/edit_state.h"

#include <algorithm>
#include <utility>

namespace {

// Puts the caret at a place, limited to the text. Unless `selecting` is set, the anchor follows,
// which removes the selection. Resetting `lastChange` ends the run of changes that a single undo
// takes back.
void moveTo(Edit& edit, EditPlace place, bool selecting) {
    edit.caret = std::clamp(place.character, 0, edit.length());
    edit.isBehindLine = place.isBehindLine;
    if (!selecting) edit.anchor = edit.caret;
    edit.lastChange = Edit::Change::none;
    showCaret(edit);
}

bool isAllSelected(const Edit& edit) { return edit.length() > 0 && edit.selection() == TextRange{0, edit.length()}; }

// Selects the whole text. The caret is at the end afterwards, but the edit does not scroll there.
void selectAll(Edit& edit) {
    edit.anchor = 0;
    edit.caret = edit.length();
    edit.isBehindLine = false;
    edit.lastChange = Edit::Change::none;
    restartCaret();
    invalidate(edit.window);
}

// Replaces the selected text, as an action of the user: it can be undone, and the parent is notified.
void replaceSelection(Edit& edit, std::u16string_view added, Edit::Change change = Edit::Change::other) {
    // `selected` is a copy, because the text and the caret change below.
    const TextRange selected = edit.selection();
    const TypingRules rules = {.upperCase = edit.has(editUpperCase),
                               .lowerCase = edit.has(editLowerCase),
                               .hasLines = edit.has(editMultiline),
                               // Don't cut off a pasted text at the limit, because the user would not notice it.
                               .limit = change == Edit::Change::typed ? edit.limit : 0};
    // Only the text that stays is counted: if 3 of 10 units are selected, typeable gets 7.
    const std::u16string text =
        typeable(added, rules, edit.text.size() - static_cast<std::size_t>(selected.end - selected.start));
    // With a selection, an empty text goes on and deletes it. Without one there is nothing to do,
    // and the state for undo must stay as it is.
    if (text.empty() && selected.start == selected.end) return;
    // Saves a state only at the start of a run. If a, b and c are typed one after another, the
    // state from before the a is kept, and one undo removes all three. Change::other starts a new
    // run each time.
    if (!edit.canUndo || change == Edit::Change::other || change != edit.lastChange) {
        edit.undoText = edit.text;
        edit.undoAnchor = edit.anchor;
        edit.undoCaret = edit.caret;
        edit.canUndo = true;
    }
    edit.isUndone = false;
    edit.text.replace(static_cast<std::size_t>(selected.start), selected.end - selected.start, text);
    // These lines belong to the old text, so they must go before moveTo brings the caret into
    // view.
    edit.lines.clear();
    moveTo(edit, {selected.start + static_cast<int>(text.size())}, false);
    // Must follow moveTo, which resets it. Otherwise each typed letter would need its own undo.
    edit.lastChange = change;
    notifyParent(edit.window, noticeChanged);
}

// Erases the selection, or else the text before the caret if `by` is negative, and after it if
// positive. For this it moves the anchor, so that the text to erase becomes the selection. At the
// start of the text, Backspace leaves the anchor at the caret, and nothing is changed or reported.
void erase(Edit& edit, int by) {
    if (edit.anchor != edit.caret) return replaceSelection(edit, u"");
    const int caret = edit.caret;
    edit.anchor = erasesWord(by) ? wordBoundaryBeside(edit.text, caret, by) : endOfDeletion(edit.text, caret, by);
    if (edit.anchor != caret) replaceSelection(edit, u"", Edit::Change::deleted);
}

// The position that is this many lines below the caret, or above it if `lines` is negative
EditPlace placeOnLineBeside(const Edit& edit, int lines) {
    // Goes by pixels: the point that lies so many line heights from the caret is turned back into
    // a character, which keeps the horizontal position as far as the other line allows.
    const Point place = placeOfCaret(edit);
    return characterAtPlace(edit, {place.x, place.y + lines * edit.font->metrics().lineHeight()});
}

// Returns where a key moves the caret, or nothing if the key does not move it, so that keyPressed
// can try its other meanings.
std::optional<EditPlace> placeByKey(const Edit& edit, int key) {
    const bool goesFar = isKeyDown(keyControl);
    const TextRange line = shownLines(edit)[lineOfCaret(edit)];
    switch (key) {
        case keyLeft:
        case keyRight: {
            // The arrows follow the direction on the screen. Normally Right gives 1 and Left gives
            // -1; where caretRunsLeft is true, it is the reverse.
            const int way = (key == keyRight) == caretRunsLeft(edit) ? -1 : 1;
            const TextRange marked = edit.selection();
            // A plain arrow key only removes the selection, and puts the caret at its edge: if 3
            // to 7 is selected, `way` 1 leads to 7, not 8.
            if (marked.start < marked.end && !goesFar && !isKeyDown(keyShift))
                return way < 0 ? EditPlace{marked.start}
                               : EditPlace{marked.end, edit.caret < marked.end || edit.isBehindLine};
            return EditPlace{goesFar ? wordBoundaryBeside(edit.text, edit.caret, way)
                                     : caretPositionBeside(edit.text, edit.caret, way)};
        }
        case keyHome:
            return EditPlace{goesFar ? 0 : line.start};
        case keyEnd:
            // The end of a line can have the same number as the start of the next one. The flag
            // keeps the caret on this line.
            return EditPlace{goesFar ? edit.length() : line.end, true};
        case keyUp:
            return placeOnLineBeside(edit, -1);
        case keyDown:
            return placeOnLineBeside(edit, 1);
        case keyPageUp:
            return placeOnLineBeside(edit, -linesThatFit(edit));
        case keyPageDown:
            return placeOnLineBeside(edit, linesThatFit(edit));
        default:
            return {};
    }
}

}  // namespace

int caretPositionBeside(std::u16string_view text, int from, int by) {
    return by < 0 ? startOfCharacter(text, from) : endOfCharacter(text, from);
}

// Control alone is not enough: the key that erases in this direction must be down too.
bool erasesWord(int by) { return isKeyDown(keyControl) && isKeyDown(by < 0 ? keyBackspace : keyDelete); }

// Backwards this uses startOfTyped, but caretPositionBeside uses startOfCharacter, so Backspace
// may stop at another place than a caret key. Forwards both agree.
int endOfDeletion(std::u16string_view text, int from, int by) {
    return by < 0 ? startOfTyped(text, from) : endOfCharacter(text, from);
}

// Stops at the start of a word in both directions, or at an end of the text. In "one two  six", 5
// leads back to 4, and forward over the two blanks to 9. `from` must lie within the text.
int wordBoundaryBeside(std::u16string_view text, int from, int by) {
    const auto isBlankAt = [&](int i) { return isWhiteSpace(text[i]); };
    const int length = static_cast<int>(text.size());
    int at = from;
    if (by < 0) {
        while (at > 0 && isBlankAt(at - 1)) --at;
        while (at > 0 && !isBlankAt(at - 1)) --at;
    } else {
        while (at < length && !isBlankAt(at)) ++at;
        while (at < length && isBlankAt(at)) ++at;
    }
    return at;
}

// The window may already have a text. It is read with defaultProcedure, because the text of this
// control is still empty.
Edit::Edit(WindowHandle ofWindow) : WindowControl(ofWindow) {
    Text given;
    defaultProcedure(window, messageGetText, 0, reinterpret_cast<std::intptr_t>(&given));
    takeText(given);
}

constinit const WindowProcedure editProcedure = procedureOf<Edit>;

// Sets the text for the program, not the user: typing rules are not applied, the parent gets no
// notice from here, and undo is no longer possible. A first surrogate that still waits for its
// second is dropped too.
bool Edit::takeText(const Text& given) {
    text = given.view();
    lines.clear();
    anchor = caret = scrolledAcross = firstLine = 0;
    half = 0;
    canUndo = isUndone = false;
    if (has(styleVerticalScroll | styleHorizontalScroll)) showFirstLine(*this, 0);
    invalidate(window);
    return true;
}

void Edit::fontChanged() {
    lines.clear();
    sizeChanged();
}

void Edit::sizeChanged() {  // text that was scrolled out of view may fit now
    scrolledAcross = firstLine = 0;
    // If everything is selected, the caret may be at the end. As in selectAll, the edit should not
    // scroll there.
    isAllSelected(*this) ? showFirstLine(*this, 0) : showCaret(*this);
}

// Keys

int Edit::dialogKeys() const {
    if (menu.isOpen()) return wantsAllKeys;
    // Enter is claimed only where it can start a new line; elsewhere the dialog may use it.
    return wantsArrows | (has(editMultiline) && !has(editReadOnly) ? int{wantsEnter} : 0);
}

void Edit::focusLost() {
    menu.close();
    isKeyUsed = false;  // characters that arrive after this belong to other keys
    if (has(editTellsLeft)) notifyParent(window, noticeLeft);
    invalidate(window);
}

void Edit::keyPressed(int key) {
    // Must be read before menu.key, which may close the menu. It makes typed() ignore the
    // character of the same key, so that Enter in the menu does not also replace the selected
    // text.
    isKeyUsed = menu.isOpen();
    if (menu.key(key)) return;
    if (opensMenu(key)) {
        const Point caretPlace = placeOfCaret(*this);
        return openEditMenu(menu, window, {caretPlace.x, caretPlace.y + font->metrics().lineHeight()});
    }
    if (const auto place = placeByKey(*this, key)) return moveTo(*this, *place, isKeyDown(keyShift));
    if (key == keyDelete && !has(editReadOnly)) {
        // Cut, paste and copy are sent as messages, so that a procedure set with replaceProcedure
        // gets them too.
        if (isKeyDown(keyShift))
            sendMessage(window, messageCut);
        else
            erase(*this, 1);
    }
    if (key == keyInsert && isKeyDown(keyShift)) sendMessage(window, messagePaste);
    if (key == keyInsert && isKeyDown(keyControl)) sendMessage(window, messageCopy);
}

void Edit::typed(char16_t character) {
    // Control with a letter arrives as the number of the letter in the alphabet.
    constexpr char16_t controlA = 1, controlY = 25;
    if (std::exchange(isKeyUsed, false)) return;
    // undo() swaps two states, so calling it again after an undo brings the change back.
    if (character == controlY && isUndone) return undo();
    if (isEditCommand(window, character)) return;
    if (character == controlA) return selectAll(*this);
    if (has(editReadOnly)) return;
    // Characters beyond 16 bits arrive in two calls. For U+1F600, the first call stores D83D in
    // `half` and returns; the second gets DE00, so `units` holds both, and `half` is 0 again. If
    // another character follows instead, the stored half is dropped.
    const char16_t units[] = {std::exchange(half, isHighSurrogate(character) ? character : u'\0'), character};
    if (half) return;  // the second surrogate follows
    const bool isSurrogatePair = units[0] && isLowSurrogate(character);
    // Both halves of a pair are inserted together, so undo can't split them. A second half without
    // its first fails the last condition and is ignored, as are the remaining control characters.
    if (character == keyBackspace)
        erase(*this, -1);
    else if (character == keyEnter && has(editMultiline))
        replaceSelection(*this, u"\r\n", Change::typed);
    else if (character >= u' ' && isSurrogatePair == isLowSurrogate(character))
        replaceSelection(*this, {isSurrogatePair ? units : units + 1, isSurrogatePair ? 2u : 1u}, Change::typed);
}

// Copies the selected text. Returns false if there is none, or if it is a password.
bool Edit::copySelected() const {
    if (has(editPassword) || anchor == caret) return false;
    setClipboardText(part(selection()));
    return true;
}
// Erases only what has been copied, so a password stays. In a read-only edit the text is copied,
// but clear() leaves it in place.
void Edit::cut() {
    if (copySelected()) clear();
}
void Edit::clear() {
    if (!has(editReadOnly) && anchor != caret) replaceSelection(*this, u"");
}
void Edit::paste() {
    // An empty clipboard must not reach replaceSelection, which would delete the selected text.
    if (const Text text = clipboardText(); !text.empty() && !has(editReadOnly)) replaceSelection(*this, text);
}
void Edit::undo() {
    if (has(editReadOnly) || !canUndo) return;
    // The present state becomes the one for the next undo. If "ab" became "abc", the first call
    // shows "ab" and stores "abc", and the second shows "abc" again.
    std::swap(text, undoText);
    lines.clear();
    std::swap(anchor, undoAnchor);
    std::swap(caret, undoCaret);
    // Makes the next typed letter save a new state instead of continuing the old run.
    lastChange = Change::none;
    isUndone = !isUndone;
    showCaret(*this);
    notifyParent(window, noticeChanged);
}

// The mouse

void Edit::leftDown(Point at) {
    menu.close();
    setFocus(window);
    // The selection can then go on when the mouse leaves the window. leftUp releases the capture.
    setCapture(window);
    isSelecting = true;
    // Forgets the word of an earlier double click, to which mouseMoved would otherwise extend the
    // selection.
    word = {};
    moveTo(*this, characterAtPlace(*this, at), isKeyDown(keyShift));
}
void Edit::mouseMoved(Point at) {
    // The button may have been released without a message, for example in a window that the program has opened.
    if (!isLeftButtonDown()) leftUp(at);
    if (!isSelecting) return;
    EditPlace to = characterAtPlace(*this, at);
    // After a double click the word stays selected while the mouse extends the selection. For a
    // word from 4 to 7, moving to 2 selects from 7 back to 2, moving to 10 selects from 4 to 10,
    // and moving to 5 selects just the word.
    if (word.start < word.end) {
        // The user may move the mouse a little during a double click. If it moves by no more than this many pixels,
        // only the word is selected.
        constexpr int trembling = 4;
        const TextRange marked = selection();
        if (marked.start > word.start || marked.end < word.end) return;  // the user has begun to type over the word
        // The start of the word counts as inside it, so the next two lines select exactly the
        // word.
        if (std::abs(at.x - doubleAt.x) <= trembling && std::abs(at.y - doubleAt.y) <= trembling) to = {word.start};
        anchor = to.character < word.start ? word.end : word.start;
        if (to.character >= word.start && to.character < word.end) to = {word.end};
    }
    moveTo(*this, to, true);
}
void Edit::leftUp(Point) {
    // mouseMoved calls this whenever the button is up, so the capture is released only if a
    // selection was in progress.
    if (std::exchange(isSelecting, false)) releaseCapture();
}
void Edit::leftDouble(Point at) {
    // Searching backwards from the first letter of a word would find the word before it, so the
    // search starts one further. In "one two", position 4 becomes 5, which leads to the start 4
    // and the end 7. Blanks after a word are selected with it: position 0 gives 0 to 4.
    const int pointed = std::min(characterAtPlace(*this, at).character + 1, length());
    anchor = wordBoundaryBeside(text, pointed, -1);
    moveTo(*this, {wordBoundaryBeside(text, anchor, 1)}, true);
    setCapture(window);
    isSelecting = true;
    word = selection();
    doubleAt = at;
}

// Scrolls the text if it has more lines than fit. Otherwise the parent may scroll.
bool Edit::wheelTurned(int way) {
    // One notch of the wheel is 120: a `way` of 120 goes three lines up, and -120 three down.
    constexpr int step = 120, linesAStep = 3;
    if (static_cast<int>(shownLines(*this).size()) <= linesThatFit(*this)) return false;
    showFirstLine(*this, firstLine - way * linesAStep / step);
    return true;
}

TextRange editSelection(WindowHandle window) {
    // With a mask, the selection is kept by the MaskEditor and not by an Edit, so the mask is
    // asked first.
    if (const MaskEditor* mask = maskOf(window)) return {mask->selectionStart(), mask->selectionEnd()};
    const auto edit = controlIn<Edit>(window);
    return edit ? edit->selection() : TextRange();
}

int editCaret(WindowHandle window) {
    if (const MaskEditor* mask = maskOf(window)) return mask->caret();
    const auto edit = controlIn<Edit>(window);
    return edit ? edit->caret : 0;
}

TextRange editLineAtCaret(WindowHandle window) {
    const auto edit = maskOf(window) ? nullptr : controlIn<Edit>(window);
    return edit ? shownLines(*edit)[static_cast<std::size_t>(lineOfCaret(*edit))] : TextRange();
}

void selectInEdit(WindowHandle window, TextRange range) {
    if (MaskEditor* mask = maskOf(window)) {
        mask->select(range.start, range.end);
        return invalidate(window);
    }
    const auto edit = controlIn<Edit>(window);
    if (!edit) return;
    // A negative position, or one behind the text, means its end, so {0, -1} selects everything.
    const auto place = [&](int end) { return end < 0 || end > edit->length() ? edit->length() : end; };
    // selectAll does not scroll to the end, as moveTo would.
    if (range.start == 0 && place(range.end) == edit->length()) return selectAll(*edit);
    edit->anchor = place(range.start);
    moveTo(*edit, {place(range.end)}, true);
}

void replaceInEdit(WindowHandle window, std::u16string_view text) {
    if (MaskEditor* mask = maskOf(window)) {
        mask->paste(text);
        return maskChanged(window);
    }
    // Counts as a change by the user: it can be undone, and the parent is notified. The limit is
    // not applied, and read-only is not checked here.
    if (const auto edit = controlIn<Edit>(window)) replaceSelection(*edit, text);
}

void setEditLimit(WindowHandle window, int characters) {
    // 0 means no limit. Only typing obeys the limit; a text that is already longer is not cut.
    if (const auto edit = controlIn<Edit>(window)) edit->limit = std::max(0, characters);
}
bool canUndoEdit(WindowHandle window) {
    if (const MaskEditor* mask = maskOf(window)) return mask->canUndo();
    const auto edit = controlIn<Edit>(window);
    return edit && edit->canUndo;
}
void forgetEditUndo(WindowHandle window) {
    if (MaskEditor* mask = maskOf(window)) return mask->forgetUndo();
    // The stored text may stay, because undo() checks `canUndo` first and the next change
    // overwrites it.
    if (const auto edit = controlIn<Edit>(window)) edit->canUndo = false;
}
int editLineCount(WindowHandle window) {
    const auto edit = controlIn<Edit>(window);
    return edit ? static_cast<int>(shownLines(*edit).size()) : 0;
}
int editLineOf(WindowHandle window, int character) {
    const auto edit = controlIn<Edit>(window);
    // A negative `character` asks for the line of the caret.
    return edit ? lineOfCharacter(shownLines(*edit), character < 0 ? edit->caret : character) : 0;
}
Text editLine(WindowHandle window, int line) {
    const auto edit = controlIn<Edit>(window);
    // An edit with a mask has one line, so its whole text is returned for any number.
    if (!edit) return maskOf(window) ? windowText(window) : Text();
    const std::vector<TextRange>& lines = shownLines(*edit);
    const bool exists = line >= 0 && line < static_cast<int>(lines.size());
    return exists ? Text(edit->part(lines[line])) : Text(u"");
}
int scrollEditLines(WindowHandle window, int lines) {
    const auto edit = controlIn<Edit>(window);
    if (!edit) return 0;
    showFirstLine(*edit, edit->firstLine + lines);
    // Read again after scrolling, because showFirstLine decides which line is really the first.
    return edit->firstLine;
}
void setEditFont(WindowHandle window, FontHandle font) {
    // The address is that of the parameter, so the receiver must copy the handle before it
    // returns.
    sendMessage(window, messageSetFont, 0, reinterpret_cast<std::intptr_t>(&font));
}
