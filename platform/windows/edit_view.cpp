// How an edit is drawn: its lines and their positions, the selection and the caret.
#include "platform/draw/paragraph.h"
#include "platform/text/boundaries.h"
#include "platform/text/direction.h"
#include "platform/text/unicode.h"
#include "platform/windows/edit_state.h"

#include <algorithm>

namespace {

std::size_t at(int character) { return static_cast<std::size_t>(character); }

Rect roomOf(const Edit& edit) { return textRoom(edit.window, edit.font, edit.has(editMultiline)); }

// The text that is needed to lay out a line: the whole paragraph if any text shown in it runs from right to left,
// otherwise only the line.
TextRange contextOf(const Edit& edit, TextRange line) {
    const std::u16string_view text = edit.text;
    TextRange paragraph = {0, edit.length()};
    if (edit.has(editMultiline)) {
        // If there is no earlier line end, rfind() gives npos, and adding 1 wraps it to 0, the
        // start of the text. In "ab\ncd" the line at 3 searches back from 2, finds the line end at
        // 2 and starts its paragraph at 3.
        if (line.start > 0) paragraph.start = static_cast<int>(text.rfind(u'\n', at(line.start - 1)) + 1);
        paragraph.end = static_cast<int>(std::min(text.find(u'\n', at(line.end)), text.size()));
    }
    const bool isMixed = directionOf(edit.part(paragraph), edit.has(editRightToLeft)).hasRightToLeft();
    // A password always gets the line alone, because LineView makes one mark for each character of
    // the line. With a longer context, its offsets would point beyond these marks.
    return isMixed && !edit.has(editPassword) ? paragraph : line;
}

// A line of the edit, as it is drawn
class LineView {
public:
    LineView(const Edit& edit, TextRange line)
        : edit_(edit),
          context_(contextOf(edit, line)),
          marks_(edit.has(editPassword) ? at(line.end - line.start) : 0, passwordMark),
          paragraph_(*edit.font, marks_.empty() ? edit.part(context_) : marks_, edit.has(editRightToLeft)),
          first_(at(line.start - context_.start)),
          end_(at(line.end - context_.start)),
          places_(paragraph_.placesOn(first_, end_)) {}

    // Whether the text runs from right to left. This depends on its letters, not on the style of the edit.
    bool runsLeft() const { return directionOf(paragraph_.text()).isRightToLeft; }
    double width() const { return places_.right(); }
    // Characters are indexes in the whole text outside this class, but offsets from context_.start
    // in paragraph_ and places_. xOf() and characterAt() convert between the two, and also between
    // positions in the client area and on the line.
    int xOf(int character) const { return left() + static_cast<int>(places_.caretAt(inParagraph(character))); }
    int characterAt(int x) const { return context_.start + static_cast<int>(places_.characterAt(x - left())); }
    void draw(DeviceContext& device, int top, TextRange selected) const {
        drawMarkedLine(device, paragraph_, first_, end_, {left(), top}, inParagraph(selected.start),
                       inParagraph(selected.end));
    }

private:
    // A selection can start before the context. It is cut to 0 here, since a negative offset would
    // become a huge number as std::size_t.
    std::size_t inParagraph(int character) const { return at(std::max(0, character - context_.start)); }
    // The left edge of the line. If the line is wider than the edit, the alignment has no effect.
    int left() const {
        const Rect room = roomOf(edit_);
        // One pixel is kept free for the caret behind the text. With a room of 100 and a text of
        // 60 pixels, rest is 39, so a right-aligned line ends at 99 and a caret there is still
        // visible.
        const int rest = room.width() - static_cast<int>(width()) - 1;
        if (rest > 0 && edit_.has(editRight)) return room.left + rest;
        if (rest > 0 && edit_.has(editCenter)) return room.left + rest / 2;
        // A line that runs left and is too wide begins at the right edge, and scrolling moves it
        // to the right. With a room of 100 and a width of 150, rest is -51: unscrolled, the line
        // covers -51 to 99, and scrolledAcross = 51 brings its left end into view.
        if (rest <= 0 && runsLeft()) return room.left + rest + edit_.scrolledAcross;
        return room.left - edit_.scrolledAcross;
    }

    const Edit& edit_;
    // The constructor initializes these fields in the order in which they are declared, and later
    // ones use earlier ones: marks_ and paragraph_ decide what is measured, and places_ needs
    // paragraph_, first_ and end_. Keep this order.
    const TextRange context_;
    const std::u16string marks_;
    const TextParagraph paragraph_;
    const std::size_t first_, end_;
    const PlacesOnLine places_;
};

// Has to be called after each change of firstLine or scrolledAcross, as the bars only show what
// was last set here. scrolled() also reads the horizontal range back as its limit.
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
    // Starting from the present position keeps that position within the range of the bar, even if
    // all visible lines are short.
    double widest = edit.scrolledAcross + room;  // of the visible lines; measuring all lines would take long
    for (int i = 0; i < linesThatFit(edit); ++i) {
        const auto line = static_cast<std::size_t>(edit.firstLine + i);
        if (line < lines.size()) widest = std::max(widest, LineView(edit, lines[line]).width());
    }
    setScrollBar(edit.window, ScrollDirection::horizontal,
                 {.most = static_cast<int>(widest), .page = room, .position = edit.scrolledAcross, .visible = true});
}

// The other edits show each paragraph as one line, whatever its width, and scroll sideways to
// reach the rest of it.
bool breaksLines(const Edit& edit) { return edit.has(editMultiline) && !edit.has(editScrollAcross); }

// Breaks a paragraph into lines, with the rules of TextParagraph::linesIn(). But a word that is too wide is broken,
// too, so that all of it can be edited.
void addBrokenLines(const Edit& edit, TextRange range, int width, std::vector<TextRange>& lines) {
    const TextParagraph paragraph(*edit.font, edit.part(range), edit.has(editRightToLeft));
    for (const TextParagraph::Line& line : paragraph.linesIn(width)) {
        std::size_t start = line.first;
        const auto add = [&](std::size_t end) {
            lines.push_back({range.start + static_cast<int>(start), range.start + static_cast<int>(end)});
            start = end;
        };
        // Spaces at the end of the line may extend beyond the edit.
        const std::size_t last = withoutTrailing(paragraph.text().substr(0, line.end)).size();
        // `rest` is the width that is not yet placed on a line, without the spaces at the end. A
        // word of 25 characters with 10 pixels each, in a width of 100, is cut at 10 and 20. Then
        // rest is 50, the loop ends, and the last five characters are added below.
        for (double rest = last > start ? paragraph.widthOf(start, last) : 0; rest > width;) {
            const auto first = static_cast<std::size_t>(endOfCharacter(paragraph.text(), static_cast<int>(start)));
            // Takes at least one character even if the edit is narrower than that. Otherwise
            // `start` would not advance and the loop would not end.
            const std::size_t end = std::max(first, start + paragraph.lengthIn(width, start));
            if (end >= last) break;
            rest -= paragraph.widthOf(start, end);
            add(end);
        }
        // Ends at the start of the next line, not at line.end, so the characters between them
        // belong to this line and the caret can be placed among them. It also gives both lines the
        // common index that `isBehindLine` tells apart.
        add(line.next);
    }
}

}  // namespace

// Lays out the whole text once and keeps the result in the edit. Only a change of width is noticed
// here, and only if lines are broken, so code that changes the text or the font must empty
// `lines`. The returned reference is to this stored list, and a new layout changes its contents.
const std::vector<TextRange>& shownLines(const Edit& edit) {
    const bool breaks = breaksLines(edit);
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
        // A return before the line end is not part of the shown line: "ab\r\ncd" gives the lines
        // {0, 2} and {4, 6}.
        const bool endsWithReturn = end > start && !isLast && text[end - 1] == u'\r';
        const TextRange paragraph = {start, endsWithReturn ? end - 1 : end};
        if (breaks)
            addBrokenLines(edit, paragraph, width, lines);
        else
            lines.push_back(paragraph);
        // The check comes after adding the paragraph, so a text that ends with a line end still
        // gets its empty last line. Without line breaking, "ab\n" gives {0, 2} and {3, 3}.
        if (isLast) return lines;
        start = end + 1;
    }
}

int lineOfCharacter(const std::vector<TextRange>& lines, int character) {
    // Finds the first line that starts behind the character, and steps back by one. An index
    // between two lines, such as 3 with {0, 2} and {4, 6}, belongs to the earlier line. The common
    // index of a broken line belongs to the later one, which lineOfCaret() corrects if needed.
    const auto behind = std::ranges::upper_bound(lines, character, {}, &TextRange::start);
    return std::max(0, static_cast<int>(behind - lines.begin()) - 1);
}

int linesThatFit(const Edit& edit) {
    // At least 1 even in a very low edit, so that scrolling by a page still moves and showCaret()
    // does not get a lower limit beyond the line of the caret.
    return std::max(1, roomOf(edit).height() / std::max(1, edit.font->metrics().lineHeight()));
}

int lineOfCaret(const Edit& edit) {
    const auto& lines = shownLines(edit);
    const int line = lineOfCharacter(lines, edit.caret);
    // With the lines {0, 5} and {5, 9} and the caret at 5, the result is 0 if `isBehindLine` is
    // set, otherwise 1. At the end of a paragraph the flag has no effect, because the next line
    // starts at a higher index.
    return edit.isBehindLine && line > 0 && lines[line - 1].end == edit.caret ? line - 1 : line;
}

Point placeOfCaret(const Edit& edit) {
    const int line = lineOfCaret(edit);
    const Rect room = roomOf(edit);
    int x = LineView(edit, shownLines(edit)[line]).xOf(edit.caret);
    // If the edit breaks lines, the spaces at the end of a line can be outside the edit. Keep the caret inside.
    // Otherwise the edit would scroll to the side, where there are only spaces.
    if (breaksLines(edit)) x = std::clamp(x, room.left, std::max(room.left, room.right - 1));
    // The position is above or below the edit if the line is scrolled out of view.
    return {x, room.top + (line - edit.firstLine) * edit.font->metrics().lineHeight()};
}

EditPlace characterAtPlace(const Edit& edit, Point at) {
    const auto& lines = shownLines(edit);
    const int down = at.y - roomOf(edit).top, height = std::max(1, edit.font->metrics().lineHeight());
    // Above the text, the row is rounded away from zero. With a height of 16, -1 to -16 give the
    // row before firstLine, and -17 the one before that. A plain division would give 0 for -1, and
    // dragging just above the edit would not reach the earlier lines.
    const int row = edit.firstLine + (down < 0 ? -((height - 1 - down) / height) : down / height);
    const TextRange line = lines[std::clamp(row, 0, static_cast<int>(lines.size()) - 1)];
    const int character = LineView(edit, line).characterAt(at.x);
    return {character, character == line.end};
}

bool caretRunsLeft(const Edit& edit) { return LineView(edit, shownLines(edit)[lineOfCaret(edit)]).runsLeft(); }

void showCaret(Edit& edit) {
    const Rect room = roomOf(edit);
    // In a line that runs left, a higher scrolledAcross moves the text to the right instead of the
    // left, so the distance counts the other way.
    const int x = placeOfCaret(edit).x, way = caretRunsLeft(edit) ? -1 : 1;
    // How far to scroll, so that the caret is a quarter of the width inside the visible part. 0 if it is visible
    // already.
    int beyond = 0;
    if (x < room.left) beyond = x - room.left - room.width() / 4;
    // With a room from 0 to 100 and the caret at 120, beyond is 46, which moves the caret to 74,
    // 25 pixels before the last visible one.
    if (x >= room.right && room.width() > 0) beyond = x - room.right + 1 + room.width() / 4;
    if (beyond != 0) edit.scrolledAcross = std::max(0, edit.scrolledAcross + way * beyond);
    const int line = lineOfCaret(edit), seen = linesThatFit(edit);
    edit.firstLine = std::clamp(edit.firstLine, std::max(0, line - seen + 1), line);
    updateBars(edit);
    restartCaret();
    invalidate(edit.window);
}

void showFirstLine(Edit& edit, int line) {
    // Keeps the last page filled: with 10 lines of which 4 fit, the highest first line is 6. If
    // all lines fit, it is 0.
    const int most = static_cast<int>(shownLines(edit).size()) - linesThatFit(edit);
    edit.firstLine = std::clamp(line, 0, std::max(0, most));
    updateBars(edit);
    invalidate(edit.window);
}

// The position that comes with the message is ignored. While the thumb is held,
// heldScrollPosition() supplies it.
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
    // Uses the width that updateBars() measured last, so no line is measured again here. With most
    // = 300 and a page of 100, the position can go up to 201.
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
        // Lines above the painted area are skipped, but still counted in `top`. LineView lays out
        // the text, so creating one only for lines in the area saves work. The selection is shown
        // only while the edit has the focus.
        if (top + height > paint.area.top)
            LineView(*this, lines[line]).draw(paint.device, top, hasFocus() ? selection() : TextRange());
        top += height;
    }
    if (!hasFocus()) return;
    drawCaret(window, paint.device, rectAt(placeOfCaret(*this), {1, font->metrics().height}));
}
