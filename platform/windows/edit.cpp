// The edit: a text that people type, select, cut and paste, in one line or several.
#include "platform/text/unicode.h"
#include "platform/windows/control_base.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

namespace {

struct Edit {
    static constexpr std::u16string_view propertyName = u"edit";

    std::u16string text;
    int anchor = 0, caret = 0;
    int limit = 0;
    FontHandle font = prepareFont({});
    int scrolledAcross = 0, firstLine = 0;
    bool isSelecting = false, canUndo = false;
    std::u16string undoText;
    int undoAnchor = 0, undoCaret = 0;

    mutable std::vector<TextRange> lines;  // as they are shown; none: to be found again
    mutable int linesWidth = 0;

    int length() const { return static_cast<int>(text.size()); }
    TextRange selection() const { return {std::min(anchor, caret), std::max(anchor, caret)}; }
};
using EditRef = std::shared_ptr<Edit>;

bool has(WindowHandle window, std::uint32_t style) { return (styleOf(window) & style) != 0; }

// How many characters of a text fit into a width. Of a long one only as much is measured as can matter.
int charactersThatFit(const Edit& edit, std::u16string_view text, int width) {
    for (std::size_t most = static_cast<std::size_t>(std::max(64, width));; most *= 2) {
        const auto edges = edit.font->edgesOf(text.substr(0, most));
        const auto fits = std::ranges::upper_bound(edges, static_cast<double>(width)) - edges.begin() - 1;
        if (most >= text.size() || static_cast<std::size_t>(fits) < most) return static_cast<int>(fits);
    }
}

// Lines as they are shown, without their ends.
const std::vector<TextRange>& linesOf(WindowHandle window, const Edit& edit) {
    const bool breaks = has(window, editMultiline) && !has(window, editScrollAcross);
    const int width = clientRect(window).width();
    std::vector<TextRange>& lines = edit.lines;
    if (!lines.empty() && (!breaks || edit.linesWidth == width)) return lines;
    edit.linesWidth = width;
    lines.clear();
    const std::u16string_view text = edit.text;
    for (int start = 0;;) {
        const std::size_t found =
            has(window, editMultiline) ? text.find(u'\n', static_cast<std::size_t>(start)) : text.npos;
        const bool isLast = found == text.npos;
        const int end = isLast ? edit.length() : static_cast<int>(found);
        const bool endsWithReturn = end > start && !isLast && text[static_cast<std::size_t>(end - 1)] == u'\r';
        const int shownEnd = endsWithReturn ? end - 1 : end;
        while (breaks) {
            const auto rest = text.substr(static_cast<std::size_t>(start), static_cast<std::size_t>(shownEnd - start));
            const int fits = charactersThatFit(edit, rest, width);
            if (fits >= shownEnd - start) break;
            const auto most = static_cast<std::size_t>(std::max(1, fits));
            const std::size_t blank = rest.substr(0, most + 1).rfind(u' ');
            const int next = start + static_cast<int>(blank == rest.npos ? most : blank + 1);
            lines.push_back({start, next});
            start = next;
        }
        lines.push_back({start, shownEnd});
        if (isLast) return lines;
        start = end + 1;
    }
}

int lineAt(const std::vector<TextRange>& lines, int character) {
    int line = 0;
    while (line + 1 < static_cast<int>(lines.size()) && lines[static_cast<std::size_t>(line) + 1].start <= character)
        ++line;
    return line;
}

std::u16string shownText(WindowHandle window, const Edit& edit, TextRange line) {
    std::u16string text =
        edit.text.substr(static_cast<std::size_t>(line.start), static_cast<std::size_t>(line.end - line.start));
    if (has(window, editPassword)) text.assign(text.size(), u'•');
    return text;
}

int lineStart(WindowHandle window, const Edit& edit, double width) {  // x of a line's first character
    const int room = clientRect(window).width();
    if (has(window, editRight)) return std::max(0, room - static_cast<int>(width) - 1);
    if (has(window, editCenter)) return std::max(0, (room - static_cast<int>(width)) / 2);
    return -edit.scrolledAcross;
}

Point placeOf(WindowHandle window, const Edit& edit, int character) {
    const auto& lines = linesOf(window, edit);
    const int line = lineAt(lines, character);
    const TextRange range = lines[static_cast<std::size_t>(line)];
    const auto edges = edit.font->edgesOf(shownText(window, edit, range));
    const auto column = static_cast<std::size_t>(std::clamp(character, range.start, range.end) - range.start);
    return {lineStart(window, edit, edges.back()) + static_cast<int>(edges[column]),
            (line - edit.firstLine) * edit.font->metrics().lineHeight()};
}

int characterAt(WindowHandle window, const Edit& edit, Point at) {
    const auto& lines = linesOf(window, edit);
    const int row = edit.firstLine + (at.y < 0 ? -1 : at.y / std::max(1, edit.font->metrics().lineHeight()));
    const TextRange range = lines[static_cast<std::size_t>(std::clamp(row, 0, static_cast<int>(lines.size()) - 1))];
    const auto edges = edit.font->edgesOf(shownText(window, edit, range));
    const double x = at.x - lineStart(window, edit, edges.back());
    int column = 0;
    while (column < range.end - range.start &&
           (edges[static_cast<std::size_t>(column)] + edges[static_cast<std::size_t>(column) + 1]) / 2 < x)
        ++column;
    return range.start + column;
}

void showCaret(WindowHandle window, Edit& edit) {
    const Rect room = clientRect(window);
    const Point place = placeOf(window, edit, edit.caret);
    if (!has(window, editRight | editCenter)) {
        if (place.x < 0)
            edit.scrolledAcross = std::max(0, edit.scrolledAcross + place.x - room.width() / 4);
        else if (place.x >= room.width())
            edit.scrolledAcross += place.x - room.width() + 1 + room.width() / 4;
    }
    const int height = std::max(1, edit.font->metrics().lineHeight());
    const int seen = std::max(1, room.height() / height);
    const int line = edit.firstLine + place.y / height;
    edit.firstLine = std::clamp(edit.firstLine, std::max(0, line - seen + 1), std::max(0, line));
    invalidate(window);
}

void moveTo(WindowHandle window, Edit& edit, int character, bool selecting) {
    edit.caret = std::clamp(character, 0, edit.length());
    if (!selecting) edit.anchor = edit.caret;
    showCaret(window, edit);
}

std::u16string allowed(WindowHandle window, const Edit& edit, std::u16string_view added) {
    std::u16string text(added);
    if (has(window, editUpperCase)) makeUpperCase(text);
    if (has(window, editLowerCase)) makeLowerCase(text);
    if (!has(window, editMultiline)) text = text.substr(0, text.find_first_of(u"\r\n"));
    const TextRange selected = edit.selection();
    const int room = edit.limit > 0 ? edit.limit - (edit.length() - (selected.end - selected.start))
                                    : edit.length() + static_cast<int>(text.size());
    return text.substr(0, static_cast<std::size_t>(std::max(0, room)));
}

// A change that a person makes: can be undone, and is told to the parent.
void replaceSelection(WindowHandle window, const EditRef& edit, std::u16string_view added) {
    const TextRange selected = edit->selection();
    const std::u16string text = allowed(window, *edit, added);
    if (text.empty() && selected.start == selected.end) return;
    edit->undoText = edit->text;
    edit->undoAnchor = edit->anchor;
    edit->undoCaret = edit->caret;
    edit->canUndo = true;
    edit->text.replace(static_cast<std::size_t>(selected.start),
                       static_cast<std::size_t>(selected.end - selected.start), text);
    edit->lines.clear();
    moveTo(window, *edit, selected.start + static_cast<int>(text.size()), false);
    notifyParent(window, noticeChanged);
}

void undo(WindowHandle window, const EditRef& edit) {
    if (!edit->canUndo) return;
    std::swap(edit->text, edit->undoText);
    edit->lines.clear();
    std::swap(edit->anchor, edit->undoAnchor);
    std::swap(edit->caret, edit->undoCaret);
    showCaret(window, *edit);
    notifyParent(window, noticeChanged);
}

void erase(WindowHandle window, const EditRef& edit, int by) {
    if (edit->anchor == edit->caret) {
        int end = std::clamp(edit->caret + by, 0, edit->length());
        const auto at = [&](int i) {
            return i >= 0 && i < edit->length() ? edit->text[static_cast<std::size_t>(i)] : u'\0';
        };
        const int first = std::min(end, edit->caret);  // a line end goes as a whole
        if (at(first) == u'\n' && at(first - 1) == u'\r' && by < 0) --end;
        if (at(first) == u'\r' && at(first + 1) == u'\n' && by > 0) ++end;
        edit->anchor = end;
    }
    replaceSelection(window, edit, u"");
}

void copy(const Edit& edit) {
    const TextRange selected = edit.selection();
    if (selected.start < selected.end)
        setClipboardText(std::u16string_view(edit.text).substr(
            static_cast<std::size_t>(selected.start), static_cast<std::size_t>(selected.end - selected.start)));
}

int wordFrom(const Edit& edit, int from, int by) {
    const auto isBlank = [&](int i) { return edit.text[static_cast<std::size_t>(i)] == u' '; };
    int at = from;
    if (by < 0) {
        while (at > 0 && isBlank(at - 1)) --at;
        while (at > 0 && !isBlank(at - 1)) --at;
    } else {
        while (at < edit.length() && !isBlank(at)) ++at;
        while (at < edit.length() && isBlank(at)) ++at;
    }
    return at;
}

bool moveByKey(WindowHandle window, Edit& edit, int key) {
    const bool selecting = isKeyDown(keyShift), byWord = isKeyDown(keyControl);
    const Point place = placeOf(window, edit, edit.caret);
    const int height = edit.font->metrics().lineHeight();
    const auto& lines = linesOf(window, edit);
    const TextRange line = lines[static_cast<std::size_t>(lineAt(lines, edit.caret))];
    switch (key) {
        case keyLeft:
            moveTo(window, edit, byWord ? wordFrom(edit, edit.caret, -1) : edit.caret - 1, selecting);
            return true;
        case keyRight:
            moveTo(window, edit, byWord ? wordFrom(edit, edit.caret, 1) : edit.caret + 1, selecting);
            return true;
        case keyHome:
            moveTo(window, edit, byWord ? 0 : line.start, selecting);
            return true;
        case keyEnd:
            moveTo(window, edit, byWord ? edit.length() : line.end, selecting);
            return true;
        case keyUp:
            moveTo(window, edit, characterAt(window, edit, {place.x, place.y - height}), selecting);
            return true;
        case keyDown:
            moveTo(window, edit, characterAt(window, edit, {place.x, place.y + height}), selecting);
            return true;
        default:
            return false;
    }
}

void pressKey(WindowHandle window, const EditRef& edit, int key) {
    if (moveByKey(window, *edit, key)) return;
    if (key == keyDelete && !has(window, editReadOnly)) {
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
    if (has(window, editReadOnly)) return;
    if (character == keyBackspace)
        erase(window, edit, -1);
    else if (character == keyEnter && has(window, editMultiline))
        replaceSelection(window, edit, u"\r\n");
    else if (character >= u' ')
        replaceSelection(window, edit, std::u16string_view(&character, 1));
}

void paintLine(WindowHandle window, const Edit& edit, DeviceContext& device, TextRange line, int top) {
    const std::u16string text = shownText(window, edit, line);
    const auto edges = edit.font->edgesOf(text);
    const int left = lineStart(window, edit, edges.back());
    drawLine(device, {left, top}, text);
    const TextRange selected = edit.selection();
    const int from = std::clamp(selected.start, line.start, line.end),
              to = std::clamp(selected.end, line.start, line.end);
    if (from >= to || focusWindow() != window) return;
    const Rect marked = {left + static_cast<int>(edges[static_cast<std::size_t>(from - line.start)]), top,
                         left + static_cast<int>(edges[static_cast<std::size_t>(to - line.start)]),
                         top + edit.font->metrics().lineHeight()};
    const KeepState keep(device);
    device.setClip(Region(marked) & device.clip());
    device.fill(marked, systemColor(colorHighlight));
    device.setTextColor(systemColor(colorHighlightText));
    drawLine(device, {left, top}, text);
}

void paint(WindowHandle window, const Edit& edit) {
    WindowPaint paint(window);
    prepareControl(window, paint.device, has(window, editReadOnly) ? messageStaticColors : messageEditColors,
                   colorWindow);
    paint.device.setFont(edit.font);
    paint.device.setOpaque(false);
    const auto& lines = linesOf(window, edit);
    const int height = edit.font->metrics().lineHeight();
    for (int line = edit.firstLine; line < static_cast<int>(lines.size()); ++line) {
        const int top = (line - edit.firstLine) * height;
        if (top >= clientRect(window).height()) break;
        paintLine(window, edit, paint.device, lines[static_cast<std::size_t>(line)], top);
    }
    if (focusWindow() != window) return;
    const Point caret = placeOf(window, edit, edit.caret);
    paint.device.fill({caret.x, caret.y, caret.x + 1, caret.y + edit.font->metrics().height},
                      systemColor(colorWindowText));
}

void mouse(WindowHandle window, Edit& edit, unsigned message, Point at) {
    if (message == messageLeftDown) {
        setFocus(window);
        setCapture(window);
        edit.isSelecting = true;
        moveTo(window, edit, characterAt(window, edit, at), isKeyDown(keyShift));
    } else if (message == messageMouseMove && edit.isSelecting) {
        moveTo(window, edit, characterAt(window, edit, at), true);
    } else if (message == messageLeftUp && std::exchange(edit.isSelecting, false)) {
        releaseCapture();
    } else if (message == messageLeftDouble) {
        edit.anchor = wordFrom(edit, characterAt(window, edit, at), -1);
        moveTo(window, edit, wordFrom(edit, edit.anchor, 1), true);
    }
}

void setText(WindowHandle window, Edit& edit, const Text& text) {
    edit.text = text.view();
    edit.lines.clear();
    edit.anchor = edit.caret = edit.scrolledAcross = edit.firstLine = 0;
    edit.canUndo = false;
    invalidate(window);
}

}  // namespace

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
            paint(window, *edit);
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
        case messageSetFocus:
        case messageKillFocus:
            invalidate(window);
            return 0;
        case messageDialogKeys:
            return wantsArrows | (has(window, editMultiline) ? int{wantsAllKeys} : 0);
        case messageKeyDown:
            pressKey(window, edit, static_cast<int>(word));
            return 0;
        case messageCharacter:
            typeCharacter(window, edit, static_cast<char16_t>(word));
            return 0;
        case messageCopy:
            copy(*edit);
            return 0;
        case messageCut:
            copy(*edit);
            [[fallthrough]];
        case messageClear:
            if (!has(window, editReadOnly) && edit->anchor != edit->caret) replaceSelection(window, edit, u"");
            return 0;
        case messagePaste:
            if (!has(window, editReadOnly)) replaceSelection(window, edit, clipboardText());
            return 0;
        case messageUndo:
            undo(window, edit);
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
    return edit ? static_cast<int>(linesOf(window, *edit).size()) : 0;
}
int editLineOf(WindowHandle window, int character) {
    const EditRef edit = controlState<Edit>(window);
    return edit ? lineAt(linesOf(window, *edit), character < 0 ? edit->caret : character) : 0;
}
Point editCaretPlace(WindowHandle window) {
    const EditRef edit = controlState<Edit>(window);
    return edit ? placeOf(window, *edit, edit->caret) : Point();
}
void setEditFont(WindowHandle window, FontHandle font) {
    sendMessage(window, messageSetFont, 0, reinterpret_cast<std::intptr_t>(&font));
    const EditRef edit = controlState<Edit>(window);
    if (!edit) return;
    edit->font = font;
    edit->lines.clear();
    invalidate(window);
}
