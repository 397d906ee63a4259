// How the editor of documents handles keys, the mouse and the clipboard.
#include "platform/richtext/character_toggles.h"
#include "platform/richtext/editor_state.h"
#include "platform/richtext/layout.h"
#include "platform/richtext/rtf.h"
#include "platform/text/direction.h"
#include "platform/text/surrogates.h"
#include "platform/text/unicode.h"
#include "platform/windows/control_base.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int anyNumber = 1 << 30;  // stands for the end of the text in a field, however long the text is

// The characters that Ctrl types together with a letter: 1 for Ctrl+A, 3 for Ctrl+C, and so on.
enum ControlCharacter : char16_t {
    selectAllSign = 1,
    copySign = 3,
    pasteSign = 22,
    cutSign = 24,
    redoSign = 25,
    undoSign = 26
};

}  // namespace

// Places

// Moves the caret. A selection that begins in a field stays within it. One that begins in the text contains only whole
// fields. Returns false if the owner has refused the text of the field that the user is leaving. Also returns false if
// the user can no longer type in the new field after that, for example because the owner has set another text.
bool DocumentEditor::State::moveTo(ShownPlace to, bool selecting) {
    to.place = text().nearest(to.place);
    if (typed && selecting && !isTyping(to)) to = {typed->place, true, to.place <= typed->place ? 0 : typed->length()};
    if (to.isInField && !isTyping(to)) {
        if (!selecting && canType(to.place)) {
            if (!leaveField()) return false;
            startTyping(text().nearest(to.place));
            if (!typed) return false;  // the user can no longer type there
            to.place = typed->place;
        } else {
            const Run* run = runAt(text(), to.place);
            const int length = run ? static_cast<int>(lookAt(*run).text.size()) : 0;
            to = {{to.place.paragraph, to.place.character + (to.inField >= length - to.inField)}};
        }
    }
    if (typed && !isTyping(to) && !leaveField()) return false;
    chosen = {};
    caret = {text().nearest(to.place), to.isInField, to.isInField ? to.inField : 0};
    if (typed) caret.inField = std::clamp(to.inField, 0, typed->length());
    if (!selecting) anchor = caret;
    nextLetters.reset();
    mergesTyping = false;
    tellCurrentField();
    showCaret();
    return true;
}

// Returns the next or previous place in the text, also across the ends of paragraphs.
DocumentPlace DocumentEditor::State::textPlaceBeside(DocumentPlace place, int by) {
    const Paragraph& paragraph = text().paragraph(place.paragraph);
    const bool isAtEnd = place.character == (by < 0 ? 0 : paragraph.length());
    if (!isAtEnd) return {place.paragraph, ::caretPositionBeside(paragraph.text, place.character, by)};
    const int next = place.paragraph + by;
    if (next < 0 || next > text().lastParagraph()) return place;
    return {next, by > 0 ? 0 : text().paragraph(next).length()};
}

// Returns the next or previous position of the caret. The caret also enters fields in which the user can type.
ShownPlace DocumentEditor::State::caretPositionBeside(const ShownPlace& from, int by) {
    const DocumentPlace place = from.place;
    if (isTyping(from)) {
        const bool leaves = from.inField == (by < 0 ? 0 : typed->length());
        if (!leaves || options.readOnly) return {place, true, ::caretPositionBeside(typed->text, from.inField, by)};
        return {{place.paragraph, place.character + (by > 0)}};
    }
    const DocumentPlace next = textPlaceBeside(place, by), passed = std::min(place, next);
    if (next.paragraph == place.paragraph && next != place && canType(passed))
        return {passed, true, by > 0 ? 0 : anyNumber};
    return {next};
}

ShownPlace DocumentEditor::State::wordBoundaryBeside(const ShownPlace& from, int by) {
    if (isTyping(from)) return {from.place, true, ::wordBoundaryBeside(typed->text, from.inField, by)};
    const Paragraph& paragraph = text().paragraph(from.place.paragraph);
    const bool isAtEnd = from.place.character == (by < 0 ? 0 : paragraph.length());
    if (isAtEnd) return caretPositionBeside(from, by);
    return {{from.place.paragraph, ::wordBoundaryBeside(paragraph.text, from.place.character, by)}};
}

std::optional<ShownPlace> DocumentEditor::State::placeByKey(int key) {
    const bool goesFar = isKeyDown(keyControl);
    const bool isTypedNow = isTyping(caret);
    switch (key) {
        case keyLeft:
        case keyRight: {
            const std::u16string& letters = isTypedNow ? typed->text : text().paragraph(caret.place.paragraph).text;
            const int way = (key == keyRight) == directionOf(letters).isRightToLeft ? -1 : 1;
            if (anchor != caret && !goesFar && !isKeyDown(keyShift)) {
                const auto order = [](const ShownPlace& at) { return std::pair(at.place, at.inField); };
                return (order(anchor) < order(caret)) == (way < 0) ? anchor : caret;
            }
            return goesFar ? wordBoundaryBeside(caret, way) : caretPositionBeside(caret, way);
        }
        case keyHome:
            if (isTypedNow) return ShownPlace{caret.place, true, 0};
            return goesFar ? ShownPlace() : pages.endOfLine(part, caret, DocumentPages::LineEnd::start);
        case keyEnd:
            if (isTypedNow) return ShownPlace{caret.place, true, anyNumber};
            return goesFar ? ShownPlace{text().end()} : pages.endOfLine(part, caret, DocumentPages::LineEnd::end);
        case keyUp:
        case keyDown: {
            const int wanted = column.value_or(pages.caretAt(part, caret, page).area.left);
            const auto place = pages.placeOnNextLine(part, caret, key == keyUp ? -1 : 1, wanted, page);
            return place ? place : caret;
        }
        default:
            return {};
    }
}

// Keys

// Scrolls up or down with a key such as Page Down or End. Called if there is no caret, and for Page Up and Page Down in
// a field.
bool DocumentEditor::State::scrollByKey(int key) {
    const int line = static_cast<int>(pixelsPerInch() / 5), height = room().height() - line;
    const std::pair<int, int> ways[] = {{keyUp, -line}, {keyDown, line}, {keyPageUp, -height}, {keyPageDown, height}};
    if (key == keyHome || key == keyEnd) {
        scrollTo({scrolled.x, key == keyHome ? 0 : contentSize().height});
        return true;
    }
    for (const auto& [each, way] : ways) {
        if (each != key) continue;
        const int before = scrolled.y;
        scrollTo({scrolled.x, before + way});
        const bool isPage = key == keyPageUp || key == keyPageDown;
        if (scrolled.y == before && isPage) goOn(way > 0, typed || isClosed ? Arrival::field : Arrival::text);
        return true;
    }
    return false;
}

void DocumentEditor::State::turnPage(int way) {
    const Rect at = caretArea();
    const int height = std::max(1, room().height() - at.height()), before = scrolled.y;
    scrollTo({scrolled.x, before + way * height});
    const Point wanted = {at.left, at.top + way * height + before - scrolled.y};
    const int pointed = pageAt(wanted);
    const PointedPlace place = pages.nearestPlace(part, pointed, onPaper(pointed, wanted));
    if (place.place != caret)
        moveTo(place.place, isKeyDown(keyShift));
    else
        goOn(way > 0, Arrival::text);
}

bool DocumentEditor::State::pressKey(int key) {
    const bool goesToField = key == keyTab && (typed || !canChangeText());
    isKeyUsed = choices.isOpen() || goesToField;
    if (choices.key(key)) return true;
    if (opensMenu(key) && options.popMenu && !isPreview) {
        const Rect at = caretArea();
        openMenu({at.left, at.bottom});
        return true;
    }
    if (goesToField) {
        goToNextField(!isKeyDown(keyShift));
        return true;
    }
    const bool isPage = key == keyPageUp || key == keyPageDown;
    if (!hasCaret() || (typed && isPage)) return scrollByKey(key);
    if (isPage) {
        turnPage(key == keyPageUp ? -1 : 1);
        return true;
    }
    if (const std::optional<ShownPlace> place = placeByKey(key)) {
        const bool isVertical = key == keyUp || key == keyDown;
        if (isVertical && options.readOnly && !isTyping(*place)) {
            goToNextField(key == keyDown);
            return true;
        }
        const int wanted = column.value_or(pages.caretAt(part, caret, page).area.left);
        moveTo(*place, isKeyDown(keyShift));
        if (key == keyHome && isKeyDown(keyControl)) {  // scroll up to the header, too
            scrollTo({scrolled.x, 0});
            showCaret();
        }
        column = isVertical ? std::optional(wanted) : std::nullopt;
        return true;
    }
    if (key == keyEscape && typed) {
        anchor.inField = 0;
        caret.inField = anyNumber;
        startTyping(typed->place);
        return true;
    }
    if (key == keyDelete) isKeyDown(keyShift) ? cut() : erase(1);
    if (key == keyInsert && isKeyDown(keyShift)) paste();
    if (key == keyInsert && isKeyDown(keyControl)) copy();
    return key == keyDelete || key == keyInsert;
}

void DocumentEditor::State::useSign(char16_t sign) {
    for (const CharacterToggle& toggle : characterToggles)
        if (toggle.key == sign) {
            const bool wanted = !(letters().*toggle.style);
            return changeCharacterStyle([&](CharacterStyle& style) { style.*toggle.style = wanted; });
        }
    switch (sign) {
        case selectAllSign:
            return selectAll();
        case copySign:
            copy();
            return;
        case cutSign:
            return cut();
        case pasteSign:
            return paste();
        case undoSign:
            return undo(true);
        case redoSign:
            return undo(false);
        default:
            return;
    }
}

void DocumentEditor::State::typeCharacter(char16_t character) {
    if (isKeyUsed) return;
    const bool isTabKey = character == keyTab && !isKeyDown(keyControl);
    if (character == keyBackspace) return erase(-1);
    if (character == keyEnter) return pressEnter();
    if (isTabKey) return insertText(u"\t", ChangeKind::typed);
    if (character < u' ') return useSign(character);
    const char16_t pair[] = {std::exchange(half, isHighSurrogate(character) ? character : u'\0'), character};
    if (half) return;  // the second unit follows
    const bool isSurrogatePair = pair[0] && isLowSurrogate(character);
    if (isSurrogatePair == isLowSurrogate(character))
        insertText({isSurrogatePair ? pair : pair + 1, isSurrogatePair ? 2u : 1u}, ChangeKind::typed);
}

void DocumentEditor::State::pressEnter() {
    if (typed && !typed->hasLines) {
        goToNextField(true);
        return;
    }
    insertText(isKeyDown(keyShift) && !typed ? u"\v" : u"\r\n", ChangeKind::other);
}

// Inserts text into the field in which the user is typing, or else into the document, in the style that letters()
// returns. In the document, a vertical tab alone begins a new line in the same paragraph.
void DocumentEditor::State::insertText(std::u16string_view added, ChangeKind kind) {
    if (typed) return addToTyped(added, kind);
    if (!canChangeText()) return;
    const ParagraphStyle& style = text().paragraph(selectedRange().start.paragraph).style;
    const CharacterStyle look = letters();
    if (added != u"\v") return replace(Document(added, look, style), kind);
    Paragraph line = {.style = style, .end = look};
    appendRun(line, u"\n", look);
    replace(Document({std::make_shared<Paragraph>(std::move(line))}), kind);
}

// Deletes the selection, or the character or word beside the caret. An object beside the caret, such as a field, is
// only selected: pressing a key once too often must not remove it.
void DocumentEditor::State::erase(int by) {
    if (!typed && !canChangeText()) return;
    if (anchor == caret) {
        const auto placeIn = [&](std::u16string_view letters, int from) {
            return erasesWord(by) ? ::wordBoundaryBeside(letters, from, by) : endOfDeletion(letters, from, by);
        };
        ShownPlace other = typed ? ShownPlace{caret.place, true, placeIn(typed->text, caret.inField)}
                                 : ShownPlace{textPlaceBeside(caret.place, by)};
        if (!typed && other.place.paragraph == caret.place.paragraph)
            other.place.character = placeIn(text().paragraph(caret.place.paragraph).text, caret.place.character);
        const auto cellAt = [&](const ShownPlace& place) { return text().paragraph(place.place.paragraph).cell; };
        if (other == caret || cellAt(other) != cellAt(caret)) return;  // text is never moved to another cell
        if (!typed && other.place.paragraph == caret.place.paragraph) {
            const auto [from, to] = std::minmax(other.place.character, caret.place.character);
            const std::u16string_view letters = text().paragraph(caret.place.paragraph).text;
            if (letters.substr(at(from), at(to - from)).find(objectCharacter) != letters.npos) {
                anchor = other;
                return showCaret();
            }
        }
        anchor = other;
    }
    if (typed) return replaceTyped({}, ChangeKind::deleted);
    replace(text().textLike(selectedRange().start, {}), ChangeKind::deleted);
}

void DocumentEditor::State::selectAll() {
    anchor = typed ? ShownPlace{typed->place, true, 0} : ShownPlace();
    caret = typed ? ShownPlace{typed->place, true, typed->length()} : ShownPlace{text().end()};
    showCaret();
}

// The clipboard

std::u16string DocumentEditor::State::selectedText() {
    if (typed) {
        const auto [start, end] = std::minmax(anchor.inField, caret.inField);
        return typed->part(start, end);
    }
    return text().plainText(selectedRange(), [&](const Text& name) {
        return lookOf(name, {page + 1, pages.count()}).text;
    });
}

bool DocumentEditor::State::copy() {
    if (anchor == caret || (typed && typed->isSecret)) return false;
    const std::u16string plain = selectedText();
    const auto shown = [&](const Text& field) { return fieldText(lookOf(field, {page + 1, pages.count()})); };
    setClipboardText(plain, typed ? Text() : fromUtf8(writeRtf(text().part(selectedRange()), shown)));
    return true;
}

void DocumentEditor::State::cut() {
    if ((typed || canChangeText()) && copy()) erase(1);
}

void DocumentEditor::State::paste() {
    const Text rich = clipboardRichText(), plain = clipboardText();
    if (typed || !canChangeText() || !(rich.given() || isRtf(plain))) {
        if (!plain.empty()) insertText(plain, ChangeKind::other);
        return;
    }
    const ReadTexts pasted = readTexts(rich.given() ? rich : plain);
    replace(pasted.body);
    if (owner && !pasted.leftOut.empty()) owner->leftOut(pasted.leftOut);
}

void DocumentEditor::State::undo(bool back) {
    if (typed && !(back ? typed->undo : typed->redo).empty())
        return back ? stepTyped(typed->undo, typed->redo) : stepTyped(typed->redo, typed->undo);
    back ? step(undoSteps, redoSteps, true) : step(redoSteps, undoSteps, false);
}

// The mouse

// Returns the part that the user begins with a double click at this point: an empty header above the text area of the
// page, or an empty footer below this area.
std::optional<DocumentPart> DocumentEditor::State::emptyPartAt(Point onPaper) const {
    if (!canChangeText() || !options.headerAndFooter) return {};
    const Rect text = rectAt({paper.margins.left, paper.margins.top}, paper.room());
    if (onPaper.y < text.top && texts.header.empty()) return DocumentPart::header;
    if (onPaper.y >= text.bottom && texts.footer.empty()) return DocumentPart::footer;
    return {};
}

bool DocumentEditor::State::press(unsigned message, Point point) {
    choices.close();
    const int pointedPage = pageAt(point);
    const Point paperPoint = onPaper(pointedPage, point);
    setFocus(window);
    isClosed = false;
    if (const auto other = message == messageLeftDouble ? emptyPartAt(paperPoint) : std::nullopt)
        return goToPart(*other, pointedPage) || true;
    const PointedPlace pointed = pages.placeAt(pointedPage, paperPoint);
    if (message == messageRightDown && isSelected(pointed)) return true;
    if (pointed.part != part && !goToPart(pointed.part, pointedPage)) return true;
    page = pointedPage;
    column.reset();
    const bool extends = message == messageLeftDown && isKeyDown(keyShift);
    if (!moveTo(placeFor(pointed), extends) || message == messageRightDown) return true;
    if (message == messageLeftDouble && pointed.isOnText) selectWord();  // there is no word after the end of a line
    isSelecting = message == messageLeftDown;
    if (isSelecting) setCapture(window);
    return true;
}

void DocumentEditor::State::grant(const EditorBars::Wish& wish) {
    if (!canChangeText()) return;
    if (wish.letters) changeCharacterStyle(wish.letters);
    if (wish.paragraph) changeParagraphs(wish.paragraph);
    if (wish.choice != EditorBars::Choice::none) openChoice(wish.choice, wish.below);
}

bool DocumentEditor::State::mouse(unsigned message, Point point) {
    const bool isPress = message == messageLeftDown || message == messageLeftDouble || message == messageRightDown;
    if (isPress && point.y < room().top) {
        choices.close();
        const auto wish = message == messageRightDown ? std::nullopt : bars.press(point, barsView());
        if (bars.isHeld()) setCapture(window);
        if (wish) grant(*wish);
        invalidate(window);
        return true;
    }
    if (isPress) return press(message, point);
    if (bars.isHeld()) {
        if (message == messageMouseMove) bars.drag(point, barsView());
        if (message == messageLeftUp) {
            const EditorBars::Wish wish = bars.letGo(point, barsView());
            releaseCapture();
            grant(wish);
        }
        invalidate(window);
        return true;
    }
    if (message == messageMouseMove && isSelecting) {
        const int pointedPage = pageAt(point);
        return moveTo(placeFor(pages.nearestPlace(part, pointedPage, onPaper(pointedPage, point))), true);
    }
    if (message == messageLeftUp && std::exchange(isSelecting, false)) {
        releaseCapture();
        return true;
    }
    if (message != messageRightUp || !options.popMenu || isPreview || point.y < room().top) return false;
    openMenu(point);
    return true;
}

// Returns where a click puts the caret. A click to the left or right of a line goes to the text, even if the line
// begins or ends with a field, unless the text is read-only. But a click beside an empty field goes into the field.
// Otherwise the user, who cannot see where this field is, would type into the text around it. That text may be used for
// other documents, too.
ShownPlace DocumentEditor::State::placeFor(const PointedPlace& pointed) {
    const ShownPlace& place = pointed.place;
    if (place.isInField && (pointed.isOnText || options.readOnly)) return place;
    const auto isEmptyField = [&](DocumentPlace at) {
        return pointed.part == part && canType(at) && lookAt(*runAt(text(), at)).text.empty();
    };
    // To the right of a field with a fixed width, `inField` is 1 even if the field is empty.
    const bool isBehind = place.isInField && place.inField > 0 && !isEmptyField(place.place);
    const DocumentPlace beside = {place.place.paragraph, place.place.character + isBehind};
    return isEmptyField(beside) ? ShownPlace{beside, true} : ShownPlace{beside};
}

bool DocumentEditor::State::isSelected(const PointedPlace& pointed) const {
    if (pointed.part != part || anchor == caret) return false;
    if (typed) return isTyping(pointed.place);
    const DocumentRange range = selectedRange();
    return pointed.place.place >= range.start && pointed.place.place <= range.end;
}

void DocumentEditor::State::selectWord() {
    const ShownPlace pointed = caretPositionBeside(caret, 1);
    anchor = wordBoundaryBeside(pointed.isInField == caret.isInField ? pointed : caret, -1);
    caret = wordBoundaryBeside(anchor, 1);
    showCaret();
}

// Messages

std::optional<std::intptr_t> DocumentEditor::handle(unsigned message, std::uintptr_t word, std::intptr_t value) {
    const std::shared_ptr<State> state = state_;  // the owner may destroy the editor during this call
    const auto taken = [](bool isTaken) { return isTaken ? std::optional<std::intptr_t>(0) : std::nullopt; };
    switch (message) {
        case messagePaint: {
            WindowPaint painting(state->window);
            state->paint(painting.device);
            return 0;
        }
        case messageSize:
            state->layOut(false);
            return 0;
        case messageSetFocus:
        case messageKillFocus:
            if (message == messageKillFocus) state->choices.close();
            invalidate(state->window);
            return 0;
        case messageDialogKeys:
            return wantsArrows | wantsTab | wantsEnter;
        case messageKeyUp:
            state->isKeyUsed = false;
            return {};
        case messageKeyDown:
            return taken(state->pressKey(static_cast<int>(word)));
        case messageCharacter:
            state->typeCharacter(static_cast<char16_t>(word));
            return 0;
        case messageCopy:
            state->copy();
            return 0;
        case messageCut:
            state->cut();
            return 0;
        case messageClear:
            if (state->anchor != state->caret) state->erase(1);
            return 0;
        case messagePaste:
            state->paste();
            return 0;
        case messageUndo:
            state->undo(true);
            return 0;
        case messageHorizontalScroll:
        case messageVerticalScroll:
            state->scroll(message, lowHalf(static_cast<std::intptr_t>(word)));
            return 0;
        case messageMouseWheel:
            state->turnWheel(highHalf(static_cast<std::intptr_t>(word)));
            return 0;
        case messageCaptureLost:
            state->isSelecting = false;
            state->bars = {};
            return 0;
        case messageCommand:
            return taken(state->choices.chosenIn(static_cast<WindowHandle>(value)));
        case messageSetCursor: {
            const bool isOnText = state->room().contains(toClient(state->window, cursorPosition()));
            setCursor(isOnText && !state->isPreview ? CursorShape::text : CursorShape::arrow);
            return 1;
        }
        case messageLeftDown:
        case messageLeftDouble:
        case messageLeftUp:
        case messageRightDown:
        case messageRightUp:
        case messageMouseMove:
            return taken(state->mouse(message, {lowHalf(value), highHalf(value)}));
        default:
            return {};
    }
}
