// What is seen of an edit: its lines, their places, the selection and the caret.
#include "platform/windows/edit_state.h"

#include <algorithm>

namespace {

Rect roomOf(const Edit& edit) { return textRoom(edit.window, edit.font, edit.has(editMultiline)); }

// How many characters of a text fit into a width. Of a long one only as much is measured as can matter.
int charactersThatFit(const Edit& edit, std::u16string_view text, int width) {
    for (std::size_t most = static_cast<std::size_t>(std::max(64, width));; most *= 2) {
        const auto edges = edit.font->edgesOf(text.substr(0, most));
        const auto fits = std::ranges::upper_bound(edges, static_cast<double>(width)) - edges.begin() - 1;
        if (most >= text.size() || static_cast<std::size_t>(fits) < most) return static_cast<int>(fits);
    }
}

std::u16string shownText(const Edit& edit, TextRange line) {
    std::u16string text(edit.part(line));
    if (edit.has(editPassword)) text.assign(text.size(), passwordMark);
    return text;
}

// x of a line's first character. A line that is too wide begins at the left, however it is aligned.
int lineStart(const Edit& edit, double width) {
    const Rect room = roomOf(edit);
    const int rest = room.width() - static_cast<int>(width) - 1;
    if (rest > 0 && edit.has(editRight)) return room.left + rest;
    if (rest > 0 && edit.has(editCenter)) return room.left + rest / 2;
    return room.left - edit.scrolledAcross;
}

void updateBars(const Edit& edit) {
    if (edit.has(styleVerticalScroll))
        setScrollBar(edit.window, ScrollDirection::vertical,
                     {.most = static_cast<int>(shownLines(edit).size()) - 1,
                      .page = linesThatFit(edit),
                      .position = edit.firstLine,
                      .visible = true});
    if (!edit.has(styleHorizontalScroll)) return;
    const auto& lines = shownLines(edit);
    const int room = roomOf(edit).width();
    double widest = edit.scrolledAcross + room;  // of those that are seen: measuring all would take long
    for (int i = 0; i < linesThatFit(edit); ++i) {
        const auto line = static_cast<std::size_t>(edit.firstLine + i);
        if (line < lines.size()) widest = std::max(widest, edit.font->edgesOf(shownText(edit, lines[line])).back());
    }
    setScrollBar(edit.window, ScrollDirection::horizontal,
                 {.most = static_cast<int>(widest), .page = room, .position = edit.scrolledAcross, .visible = true});
}

void paintLine(const Edit& edit, DeviceContext& device, TextRange line, int top) {
    const std::u16string text = shownText(edit, line);
    const auto edges = edit.font->edgesOf(text);
    const int left = lineStart(edit, edges.back());
    drawLine(device, {left, top}, text);
    const TextRange selected = edit.selection();
    const int from = std::clamp(selected.start, line.start, line.end),
              to = std::clamp(selected.end, line.start, line.end);
    if (from >= to || focusWindow() != edit.window) return;
    const Rect marked = {left + static_cast<int>(edges[from - line.start]), top,
                         left + static_cast<int>(edges[to - line.start]), top + edit.font->metrics().lineHeight()};
    const KeepState keep(device);
    device.setClip(Region(marked) & device.clip());
    device.fill(marked, systemColor(colorHighlight));
    device.setTextColor(systemColor(colorHighlightText));
    drawLine(device, {left, top}, text);
}

}  // namespace

const std::vector<TextRange>& shownLines(const Edit& edit) {
    const bool breaks = edit.has(editMultiline) && !edit.has(editScrollAcross);
    const int width = roomOf(edit).width();
    std::vector<TextRange>& lines = edit.lines;
    if (!lines.empty() && (!breaks || edit.linesWidth == width)) return lines;
    edit.linesWidth = width;
    lines.clear();
    const std::u16string_view text = edit.text;
    for (int start = 0;;) {
        const std::size_t found =
            edit.has(editMultiline) ? text.find(u'\n', static_cast<std::size_t>(start)) : text.npos;
        const bool isLast = found == text.npos;
        const int end = isLast ? edit.length() : static_cast<int>(found);
        const bool endsWithReturn = end > start && !isLast && text[end - 1] == u'\r';
        const int shownEnd = endsWithReturn ? end - 1 : end;
        while (breaks) {
            const auto rest = edit.part({start, shownEnd});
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

int lineOfCharacter(const std::vector<TextRange>& lines, int character) {
    const auto behind = std::ranges::upper_bound(lines, character, {}, &TextRange::start);
    return std::max(0, static_cast<int>(behind - lines.begin()) - 1);
}

int linesThatFit(const Edit& edit) {
    return std::max(1, roomOf(edit).height() / std::max(1, edit.font->metrics().lineHeight()));
}

Point placeOfCharacter(const Edit& edit, int character) {
    const auto& lines = shownLines(edit);
    const int line = lineOfCharacter(lines, character);
    const TextRange range = lines[line];
    const auto edges = edit.font->edgesOf(shownText(edit, range));
    const auto column = static_cast<std::size_t>(std::clamp(character, range.start, range.end) - range.start);
    return {lineStart(edit, edges.back()) + static_cast<int>(edges[column]),
            roomOf(edit).top + (line - edit.firstLine) * edit.font->metrics().lineHeight()};
}

int characterAtPlace(const Edit& edit, Point at) {
    const auto& lines = shownLines(edit);
    const int down = at.y - roomOf(edit).top, height = std::max(1, edit.font->metrics().lineHeight());
    const int row = edit.firstLine + (down < 0 ? -((height - 1 - down) / height) : down / height);
    const TextRange range = lines[std::clamp(row, 0, static_cast<int>(lines.size()) - 1)];
    const auto edges = edit.font->edgesOf(shownText(edit, range));
    const double x = at.x - lineStart(edit, edges.back());
    int column = 0;
    while (column < range.end - range.start && (edges[column] + edges[column + 1]) / 2 < x) ++column;
    return range.start + column;
}

void showCaret(Edit& edit) {
    const Rect room = roomOf(edit);
    const int x = placeOfCharacter(edit, edit.caret).x;
    if (x < room.left)
        edit.scrolledAcross = std::max(0, edit.scrolledAcross + x - room.left - room.width() / 4);
    else if (x >= room.right && room.width() > 0)
        edit.scrolledAcross += x - room.right + 1 + room.width() / 4;
    const auto& lines = shownLines(edit);
    const int line = lineOfCharacter(lines, edit.caret), seen = linesThatFit(edit);
    edit.firstLine = std::clamp(edit.firstLine, std::max(0, line - seen + 1), line);
    updateBars(edit);
    restartCaret();
    invalidate(edit.window);
}

void showFirstLine(Edit& edit, int line) {
    const int most = static_cast<int>(shownLines(edit).size()) - linesThatFit(edit);
    edit.firstLine = std::clamp(line, 0, std::max(0, most));
    updateBars(edit);
    invalidate(edit.window);
}

void Edit::scrolled(ScrollDirection direction, int code, int) {
    const bool isVertical = direction == ScrollDirection::vertical;
    const Rect room = roomOf(*this);
    const int line = isVertical ? 1 : std::max(1, font->metrics().averageWidth),
              page = isVertical ? linesThatFit(*this) : room.width();
    int position = isVertical ? firstLine : scrolledAcross;
    switch (code) {
        case scrollLineUp:
            position -= line;
            break;
        case scrollLineDown:
            position += line;
            break;
        case scrollPageUp:
            position -= page;
            break;
        case scrollPageDown:
            position += page;
            break;
        case scrollThumb:
        case scrollTrack:
            position = heldScrollPosition();
            break;
        default:
            return;
    }
    if (isVertical) return showFirstLine(*this, position);
    const ScrollBar bar = scrollBar(window, ScrollDirection::horizontal);
    scrolledAcross = std::clamp(position, 0, std::max(0, bar.most + 1 - page));
    updateBars(*this);
    invalidate(window);
}

void Edit::paint() {
    WindowPaint paint(window);
    const bool isReadOnly = has(editReadOnly);
    prepareControl(window, paint.device, isReadOnly ? messageStaticColors : messageEditColors,
                   isReadOnly && !has(styleBorder) ? colorButtonFace : colorWindow);
    paint.device.setFont(font);
    paint.device.setOpaque(false);
    const auto& lines = shownLines(*this);
    const int height = std::max(1, font->metrics().lineHeight());
    int top = roomOf(*this).top;
    for (int line = firstLine; line < static_cast<int>(lines.size()) && top < paint.area.bottom; ++line) {
        if (top + height > paint.area.top) paintLine(*this, paint.device, lines[line], top);
        top += height;
    }
    if (!hasFocus()) return;
    const Point place = placeOfCharacter(*this, caret);
    drawCaret(window, paint.device, rectAt(place, {1, font->metrics().height}));
}
