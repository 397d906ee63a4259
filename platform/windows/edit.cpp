// The edit: a text that people type, select, cut and paste, in one line or several.
#include "platform/text/unicode.h"
#include "platform/windows/edit_state.h"

#include <algorithm>
#include <utility>

namespace {

using EditRef = std::shared_ptr<Edit>;

constexpr bool isFirstHalf(char16_t unit) { return (unit & 0xFC00) == 0xD800; }
constexpr bool isSecondHalf(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }

void moveTo(WindowHandle window, Edit& edit, int character, bool selecting) {
    edit.caret = std::clamp(character, 0, edit.length());
    if (!selecting) edit.anchor = edit.caret;
    edit.lastChange = Edit::Change::none;
    showCaret(window, edit);
}

std::u16string allowed(WindowHandle window, const Edit& edit, std::u16string_view added) {
    std::u16string text(added);
    if (hasStyle(window, editUpperCase)) makeUpperCase(text);
    if (hasStyle(window, editLowerCase)) makeLowerCase(text);
    if (!hasStyle(window, editMultiline)) text = text.substr(0, text.find_first_of(u"\r\n"));
    const TextRange selected = edit.selection();
    const int room = edit.limit > 0 ? edit.limit - (edit.length() - (selected.end - selected.start))
                                    : edit.length() + static_cast<int>(text.size());
    text = text.substr(0, static_cast<std::size_t>(std::max(0, room)));
    if (!text.empty() && isFirstHalf(text.back())) text.pop_back();
    return text;
}

// A change that a person makes: can be undone, and is told to the parent.
void replaceSelection(WindowHandle window, const EditRef& edit, std::u16string_view added,
                      Edit::Change change = Edit::Change::other) {
    const TextRange selected = edit->selection();
    const std::u16string text = allowed(window, *edit, added);
    if (text.empty() && selected.start == selected.end) return;
    if (!edit->canUndo || change == Edit::Change::other || change != edit->lastChange) {
        edit->undoText = edit->text;
        edit->undoAnchor = edit->anchor;
        edit->undoCaret = edit->caret;
        edit->canUndo = true;
    }
    edit->text.replace(static_cast<std::size_t>(selected.start),
                       static_cast<std::size_t>(selected.end - selected.start), text);
    edit->lines.clear();
    moveTo(window, *edit, selected.start + static_cast<int>(text.size()), false);
    edit->lastChange = change;
    notifyParent(window, noticeChanged);
}

void undo(WindowHandle window, const EditRef& edit) {
    if (!edit->canUndo) return;
    std::swap(edit->text, edit->undoText);
    edit->lines.clear();
    std::swap(edit->anchor, edit->undoAnchor);
    std::swap(edit->caret, edit->undoCaret);
    edit->lastChange = Edit::Change::none;
    showCaret(window, *edit);
    notifyParent(window, noticeChanged);
}

void erase(WindowHandle window, const EditRef& edit, int by) {
    if (edit->anchor != edit->caret) return replaceSelection(window, edit, u"");
    const int caret = edit->caret;
    edit->anchor = placeBeside(edit->text, caret, by);
    if (edit->anchor != caret) replaceSelection(window, edit, u"", Edit::Change::deleted);
}

// What nobody shall read does not leave the edit.
bool copy(WindowHandle window, const Edit& edit) {
    if (hasStyle(window, editPassword) || edit.anchor == edit.caret) return false;
    setClipboardText(edit.part(edit.selection()));
    return true;
}

// The same place some lines above or below
int characterBeside(WindowHandle window, const Edit& edit, int lines) {
    const Point place = placeOfCharacter(window, edit, edit.caret);
    return characterAtPlace(window, edit, {place.x, place.y + lines * edit.font->metrics().lineHeight()});
}

int placeByKey(WindowHandle window, const Edit& edit, int key) {  // -1: the key moves nothing
    const bool goesFar = isKeyDown(keyControl);
    const auto& lines = shownLines(window, edit);
    const TextRange line = lines[static_cast<std::size_t>(lineOfCharacter(lines, edit.caret))];
    switch (key) {
        case keyLeft:
            return goesFar ? wordBeside(edit.text, edit.caret, -1) : placeBeside(edit.text, edit.caret, -1);
        case keyRight:
            return goesFar ? wordBeside(edit.text, edit.caret, 1) : placeBeside(edit.text, edit.caret, 1);
        case keyHome:
            return goesFar ? 0 : line.start;
        case keyEnd:
            return goesFar ? edit.length() : line.end;
        case keyUp:
            return characterBeside(window, edit, -1);
        case keyDown:
            return characterBeside(window, edit, 1);
        case keyPageUp:
            return characterBeside(window, edit, -linesThatFit(window, edit));
        case keyPageDown:
            return characterBeside(window, edit, linesThatFit(window, edit));
        default:
            return -1;
    }
}

void pressKey(WindowHandle window, const EditRef& edit, int key) {
    if (const int place = placeByKey(window, *edit, key); place >= 0)
        return moveTo(window, *edit, place, isKeyDown(keyShift));
    if (key == keyDelete && !hasStyle(window, editReadOnly)) {
        if (isKeyDown(keyShift))
            sendMessage(window, messageCut);
        else
            erase(window, edit, 1);
    }
    if (key == keyInsert && isKeyDown(keyShift)) sendMessage(window, messagePaste);
    if (key == keyInsert && isKeyDown(keyControl)) sendMessage(window, messageCopy);
}

void typeCharacter(WindowHandle window, const EditRef& edit, char16_t character) {
    constexpr char16_t selectAll = 1, copySign = 3, pasteSign = 22, cutSign = 24, undoSign = 26;
    switch (character) {
        case selectAll:
            edit->anchor = 0;
            moveTo(window, *edit, edit->length(), true);
            return;
        case copySign:
            sendMessage(window, messageCopy);
            return;
        case pasteSign:
            sendMessage(window, messagePaste);
            return;
        case cutSign:
            sendMessage(window, messageCut);
            return;
        case undoSign:
            sendMessage(window, messageUndo);
            return;
        default:
            break;
    }
    if (hasStyle(window, editReadOnly)) return;
    const char16_t typed[] = {std::exchange(edit->half, isFirstHalf(character) ? character : u'\0'), character};
    if (edit->half) return;  // the other one follows
    const bool isPair = typed[0] && isSecondHalf(character);
    if (character == keyBackspace)
        erase(window, edit, -1);
    else if (character == keyEnter && hasStyle(window, editMultiline))
        replaceSelection(window, edit, u"\r\n", Edit::Change::typed);
    else if (character >= u' ' && isPair == isSecondHalf(character))
        replaceSelection(window, edit, {isPair ? typed : typed + 1, isPair ? 2u : 1u}, Edit::Change::typed);
}

void mouse(WindowHandle window, Edit& edit, unsigned message, Point at) {
    if (message == messageLeftDown) {
        setFocus(window);
        setCapture(window);
        edit.isSelecting = true;
        moveTo(window, edit, characterAtPlace(window, edit, at), isKeyDown(keyShift));
    } else if (message == messageMouseMove && edit.isSelecting) {
        moveTo(window, edit, characterAtPlace(window, edit, at), true);
    } else if (message == messageLeftUp && std::exchange(edit.isSelecting, false)) {
        releaseCapture();
    } else if (message == messageLeftDouble) {
        const int pointed = std::min(characterAtPlace(window, edit, at) + 1, edit.length());
        edit.anchor = wordBeside(edit.text, pointed, -1);
        moveTo(window, edit, wordBeside(edit.text, edit.anchor, 1), true);
    }
}

void setText(WindowHandle window, Edit& edit, const Text& text) {
    edit.text = text.view();
    edit.lines.clear();
    edit.anchor = edit.caret = edit.scrolledAcross = edit.firstLine = 0;
    edit.canUndo = false;
    if (hasStyle(window, styleVerticalScroll | styleHorizontalScroll)) showFirstLine(window, edit, 0);
    invalidate(window);
}

// Lines turn with the wheel where there are more than can be seen; otherwise whatever is around the edit does.
bool turnWheel(WindowHandle window, Edit& edit, int way) {
    constexpr int step = 120, linesAStep = 3;
    if (static_cast<int>(shownLines(window, edit).size()) <= linesThatFit(window, edit)) return false;
    showFirstLine(window, edit, edit.firstLine - way * linesAStep / step);
    return true;
}

}  // namespace

int placeBeside(std::u16string_view text, int from, int by) {
    const int length = static_cast<int>(text.size()), to = std::clamp(from + by, 0, length);
    if (to == 0 || to == length) return to;
    const char16_t before = text[static_cast<std::size_t>(to) - 1], behind = text[static_cast<std::size_t>(to)];
    const bool isInside = (before == u'\r' && behind == u'\n') || (isFirstHalf(before) && isSecondHalf(behind));
    return isInside ? to + by : to;
}

int wordBeside(std::u16string_view text, int from, int by) {
    const auto isBlankAt = [&](int i) { return isWhiteSpace(text[static_cast<std::size_t>(i)]); };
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

std::intptr_t editProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (message == messageCreate) {
        Text given;
        defaultProcedure(window, messageGetText, 0, reinterpret_cast<std::intptr_t>(&given));
        keepState(window, std::make_shared<Edit>());
        setText(window, *controlState<Edit>(window), given);
        return 0;
    }
    const EditRef edit = controlState<Edit>(window);
    if (!edit) return defaultProcedure(window, message, word, value);
    switch (message) {
        case messageDestroy:
            dropState<Edit>(window);
            return 0;
        case messagePaint:
            paintEdit(window, *edit);
            return 0;
        case messageSize:  // what was scrolled away may have room now
            edit->scrolledAcross = edit->firstLine = 0;
            showCaret(window, *edit);
            return 0;
        case messageSetText:
            setText(window, *edit, *reinterpret_cast<const Text*>(value));
            return 1;
        case messageGetText:
            *reinterpret_cast<Text*>(value) = Text(edit->text);
            return 0;
        case messageGetTextLength:
            return edit->length();
        case messageKillFocus:
            if (hasStyle(window, editTellsLeft)) notifyParent(window, noticeLeft);
            [[fallthrough]];
        case messageSetFocus:
            invalidate(window);
            return 0;
        case messageDialogKeys:
            return wantsArrows |
                   (hasStyle(window, editMultiline) && !hasStyle(window, editReadOnly) ? int{wantsEnter} : 0);
        case messageKeyDown:
            pressKey(window, edit, static_cast<int>(word));
            return 0;
        case messageCharacter:
            typeCharacter(window, edit, static_cast<char16_t>(word));
            return 0;
        case messageCopy:
            copy(window, *edit);
            return 0;
        case messageCut:
            if (!copy(window, *edit)) return 0;
            [[fallthrough]];
        case messageClear:
            if (!hasStyle(window, editReadOnly) && edit->anchor != edit->caret) replaceSelection(window, edit, u"");
            return 0;
        case messagePaste:
            if (!hasStyle(window, editReadOnly)) replaceSelection(window, edit, clipboardText());
            return 0;
        case messageUndo:
            if (!hasStyle(window, editReadOnly)) undo(window, edit);
            return 0;
        case messageHorizontalScroll:
        case messageVerticalScroll:
            scrollEdit(window, *edit, message, lowHalf(static_cast<std::intptr_t>(word)));
            return 0;
        case messageMouseWheel:
            return turnWheel(window, *edit, highHalf(static_cast<std::intptr_t>(word)))
                       ? 1
                       : defaultProcedure(window, message, word, value);
        case messageCaptureLost:
            edit->isSelecting = false;
            return 0;
        case messageLeftDown:
        case messageLeftUp:
        case messageLeftDouble:
        case messageMouseMove:
            mouse(window, *edit, message, {lowHalf(value), highHalf(value)});
            return 0;
        default:
            return defaultProcedure(window, message, word, value);
    }
}

TextRange editSelection(WindowHandle window) {
    if (const MaskEditor* mask = maskOf(window)) return {mask->selectionStart(), mask->selectionEnd()};
    const EditRef edit = controlState<Edit>(window);
    return edit ? edit->selection() : TextRange();
}

void selectInEdit(WindowHandle window, TextRange range) {
    if (MaskEditor* mask = maskOf(window)) {
        mask->select(range.start, range.end);
        return invalidate(window);
    }
    const EditRef edit = controlState<Edit>(window);
    if (!edit) return;
    const auto place = [&](int end) { return end < 0 || end > edit->length() ? edit->length() : end; };
    edit->anchor = place(range.start);
    moveTo(window, *edit, place(range.end), true);
}

void replaceInEdit(WindowHandle window, std::u16string_view text) {
    if (MaskEditor* mask = maskOf(window)) {
        mask->paste(text);
        return maskChanged(window);
    }
    if (const EditRef edit = controlState<Edit>(window)) replaceSelection(window, edit, text);
}

void setEditLimit(WindowHandle window, int characters) {
    if (const EditRef edit = controlState<Edit>(window)) edit->limit = std::max(0, characters);
}
bool canUndoEdit(WindowHandle window) {
    if (const MaskEditor* mask = maskOf(window)) return mask->canUndo();
    const EditRef edit = controlState<Edit>(window);
    return edit && edit->canUndo;
}
void forgetEditUndo(WindowHandle window) {
    if (MaskEditor* mask = maskOf(window)) return mask->forgetUndo();
    if (const EditRef edit = controlState<Edit>(window)) edit->canUndo = false;
}
int editLineCount(WindowHandle window) {
    const EditRef edit = controlState<Edit>(window);
    return edit ? static_cast<int>(shownLines(window, *edit).size()) : 0;
}
int editLineOf(WindowHandle window, int character) {
    const EditRef edit = controlState<Edit>(window);
    return edit ? lineOfCharacter(shownLines(window, *edit), character < 0 ? edit->caret : character) : 0;
}
Text editLine(WindowHandle window, int line) {
    const EditRef edit = controlState<Edit>(window);
    if (!edit) return maskOf(window) ? windowText(window) : Text();
    const std::vector<TextRange>& lines = shownLines(window, *edit);
    const bool exists = line >= 0 && line < static_cast<int>(lines.size());
    return exists ? Text(edit->part(lines[static_cast<std::size_t>(line)])) : Text(u"");
}
int scrollEditLines(WindowHandle window, int lines) {
    const EditRef edit = controlState<Edit>(window);
    if (!edit) return 0;
    showFirstLine(window, *edit, edit->firstLine + lines);
    return edit->firstLine;
}
Point editCaretPlace(WindowHandle window) {
    const EditRef edit = controlState<Edit>(window);
    return edit ? placeOfCharacter(window, *edit, edit->caret) : Point();
}
void setEditFont(WindowHandle window, FontHandle font) {
    sendMessage(window, messageSetFont, 0, reinterpret_cast<std::intptr_t>(&font));
    const EditRef edit = controlState<Edit>(window);
    if (!edit) return;
    edit->font = font;
    edit->lines.clear();
    invalidate(window);
}
