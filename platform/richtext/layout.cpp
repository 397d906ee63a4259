/*
 * Divides paragraphs into lines, measures them in twips, and converts between places in a document
 * and points on its lines. Each paragraph goes through fixed stages: its runs become pieces of
 * shown text, the pieces are measured, the text is broken into lines of stretches, and the lines
 * get their heights. Stretches point into the list of pieces, so this list must not change once
 * there are lines. Two ways of counting run side by side: source places, where a field is one
 * character, and shown places, which count the characters on display. DocumentLayout keeps
 * finished paragraphs between changes and lays out a new one when it is first asked for.
 */
#include "platform/richtext/layout.h"

#include "platform/draw/face_font.h"
#include "platform/draw/primitives.h"
#include "platform/text/boundaries.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace {

// A tolerance for sums of fractional widths. Text that ends at 719.995 counts as having reached a
// tab at 720, so the next tab is taken, and a word that exceeds the line by a rounding error still
// fits.
constexpr double hairsbreadth = 0.01;
constexpr int usualTab = twipsPerInch / 2;

// The text between two tabs, and its position. The tab before it decides whether the text begins or ends at the
// position of the tab, or has its centre or its decimal point there.
struct Column {
    double from = 0;  // the end of the previous column
    TabStop tab;
    // `beforePoint` follows `width` until the first point or comma and then stays. If each
    // character of "12.50" is 100 wide, `width` becomes 500 and `beforePoint` 200.
    double width = 0, beforePoint = 0;
    bool hasPoint = false;

    void add(char16_t character, double advance) {
        hasPoint = hasPoint || character == u'.' || character == u',';
        width += advance;
        if (!hasPoint) beforePoint = width;
    }
    double left() const {
        const double back = tab.kind == TabStop::Kind::right     ? width
                            : tab.kind == TabStop::Kind::center  ? width / 2
                            : tab.kind == TabStop::Kind::decimal ? beforePoint
                                                                 : 0;
        // The text gives way to the right rather than overlap the previous column. With a right
        // tab at 2000 and `from` at 1000, text 500 wide begins at 1500, but text 1200 wide begins
        // at 1000 instead of 800.
        return std::max(from, tab.at - back);
    }
    double right() const { return left() + width; }
};

// Makes a picture smaller if there is too little space, and keeps its proportions.
Size fitted(Size size, Size room) {
    // The 1.0 prevents enlargement, and the lower bounds of 1 prevent a division by zero and a
    // picture without any extent. A picture of 4000 x 2000 in a room of 1000 x 3000 gets the scale
    // 0.25 and becomes 1000 x 500.
    const double scale =
        std::min({1.0, double(room.width) / std::max(1, size.width), double(room.height) / std::max(1, size.height)});
    return {std::max(1, rounded(size.width * scale)), std::max(1, rounded(size.height * scale))};
}

// Returns where the text of a cell begins, and its width.
std::pair<int, int> roomOf(const TableCell& place, int width) {
    const TableRow::Cell& cell = place.row->cells[at(place.number)];
    // The edges and the padding of the cell shrink by the same factor as the whole row, so cells
    // of one row stay next to each other. Padding wider than the cell still leaves a width of 1.
    const double scale = scaleOf(*place.row, width);
    const int left = rounded((cell.left + cell.padding.left) * scale),
              right = rounded((cell.right - cell.padding.right) * scale);
    return {left, std::max(1, right - left)};
}

}  // namespace

// Returns the factor that makes a row fit into the width. A row may stick out by up to 300 before
// it shrinks: at a width of 9000, a row that ends at 9200 keeps its size, and one that ends at
// 12000 is scaled by 0.75. The row must have at least one cell.
double scaleOf(const TableRow& row, int width) {
    constexpr int overhang = 300;
    const int end = row.cells.back().right;
    return end > width + overhang ? double(width) / end : 1;
}

// Turns the text of a field into what can stand within a paragraph. A pair of carriage return and
// line feed counts as one line end, so "a\r\nb" becomes "a\nb" if the field has lines, or else "a
// b". Other control characters become spaces. A tab in a field therefore can't start a new column.
std::u16string fieldText(const FieldLook& look) {
    std::u16string text;
    if (!look.visible) return text;
    const std::u16string_view given = look.text;
    for (std::size_t i = 0; i < given.size(); ++i) {
        const bool isEnd = given[i] == u'\n' || given[i] == u'\r';
        if (given.substr(i, 2) == u"\r\n") ++i;
        text += isEnd ? (look.hasLines ? u'\n' : u' ') : given[i] < u' ' ? u' ' : given[i];
    }
    return text;
}

FieldLook lookOfRun(const Run& run, const DocumentFormat& format, DocumentFields& fields, PageNumber page) {
    if (run.field.given()) {
        const FieldLook look = fields.lookOf(run.field, page);
        // The name replaces the text, but whether the user can type there still comes from the
        // real look. The width isn't copied from that look either.
        return format.showsFieldNames ? FieldLook{.text = run.field, .canBeTyped = look.canBeTyped} : look;
    }
    std::u16string number;
    appendNumber(number, run.counts == PageCount::page ? page.page : page.count);
    return {.text = Text(number)};
}

// Passing twipsPerInch as the resolution gives a font measured in twips: 12 points become a height
// of -240. Raised and lowered text uses 0.62 of the size.
FontHandle fontFor(const CharacterStyle& style, double pixelsPerInch) {
    constexpr double smaller = 0.62;
    const double points = style.points * (style.script == Script::normal ? 1 : smaller);
    return prepareFont({.face = style.face,
                        .height = -points * pixelsPerInch / 72,
                        .weight = style.bold ? 700 : 400,
                        .italic = style.italic,
                        .underline = style.underline,
                        .strikeOut = style.strikeOut});
}

// Returns how far the text is raised, in twips; a negative result lowers it. The shift depends on
// the full size, not on the reduced one that fontFor uses: at 12 points it is 79 upwards or 34
// downwards.
int baselineShiftOf(const CharacterStyle& style) {
    constexpr double above = 0.33, below = -0.14;
    if (style.script == Script::normal) return 0;
    return rounded(style.points * twipsPerPoint * (style.script == Script::above ? above : below));
}

ParagraphLayout::ParagraphLayout(ParagraphRef paragraph, int width, const DocumentFormat& format,
                                 DocumentFields& fields, PageNumber page)
    : source_(std::move(paragraph)), width_(std::max(1, width)), format_(format), page_(page) {
    // In a table, the room of the cell replaces the given width. This must come first, because
    // pictures and fields are limited to `width_` when the pieces are added. Each later step needs
    // the results of the one before it: the shown text, the advances, and the lines.
    if (source_->cell.row) std::tie(left_, width_) = roomOf(source_->cell, width_);
    addPieces(fields);
    measurePieces();
    breakLines();
    measureHeights();
}

std::u16string_view ParagraphLayout::text(int start, int end) const {
    return std::u16string_view(text_).substr(at(start), at(end - start));
}

// What is shown

void ParagraphLayout::addPieces(DocumentFields& fields) {
    pieces_.reserve(source_->runs.size());
    // `source` counts characters of the document, while `start` in a piece counts shown
    // characters. In "Dear ", a field that shows "friend", and a comma, the comma has the source
    // place 6 but the shown place 11.
    int source = 0;
    for (const Run& run : source_->runs) {
        ShownPiece piece = {.run = &run, .source = source};
        source += run.length;
        piece.font = fontFor(run.style, twipsPerInch);
        if (piece.isField() || piece.isCount()) {
            FieldLook look = lookOfRun(run, format_, fields, page_);
            // An index, because `looks_` may still move in memory as it grows. The looks are
            // stored in the order of their runs, and holdsFor relies on this order.
            piece.look = static_cast<int>(looks_.size());
            // The box must be made before `look` is moved into `looks_`. A field with a box takes
            // up a single object character in the shown text, so the line treats it like a picture
            // and doesn't break within it.
            if (look.width > 0 && look.visible) makeBox(piece, look, fields);
            const std::u16string shown = piece.box ? std::u16string(1, objectCharacter) : fieldText(look);
            looks_.push_back(std::move(look));
            addPiece(std::move(piece), shown);
        } else {
            // The height is limited by the room on the paper, so that a picture isn't taller than
            // a page's text area.
            if (run.picture) piece.size = fitted(run.picture->size, {width_, format_.paper.room().height});
            addPiece(std::move(piece),
                     std::u16string_view(source_->text).substr(at(source - run.length), at(run.length)));
        }
    }
}

void ParagraphLayout::addPiece(ShownPiece piece, std::u16string_view text) {
    piece.start = static_cast<int>(text_.size());
    piece.length = static_cast<int>(text.size());
    text_ += text;
    // Capitals are made in place, after the length has been set. The number of characters stays
    // the same, so places in the shown text still match those in the source.
    if (piece.run->style.capitals) makeUpperCase(std::span(text_).subspan(at(piece.start)));
    pieces_.push_back(std::move(piece));
}

void ParagraphLayout::measurePieces() {
    // The direction is found for the whole text and then cut up for the pieces, because the order
    // of letters can depend on text in neighbouring runs.
    direction_ = directionOf(text_, source_->style.order);
    // Without line breaking, `breaks_` stays empty, and only line ends in the text begin a new
    // line.
    if (format_.breaksLines) breaks_ = breaksWithoutBlanks(text_);
    advances_.reserve(text_.size());
    for (ShownPiece& piece : pieces_) {
        // `advances_` needs one entry for each character of `text_`, since both are read with the
        // same index. A picture or a box is one character and contributes its entire width.
        if (piece.isWhole()) {
            advances_.push_back(piece.size.width);
            continue;
        }
        TextDirection direction = {.isRightToLeft = direction_.isRightToLeft};
        if (!direction_.levels.empty())
            direction.levels.assign(direction_.levels.begin() + piece.start, direction_.levels.begin() + piece.end());
        piece.letters.emplace(*piece.font, text(piece.start, piece.end()), direction);
        const std::vector<double> advances = piece.letters->advances();
        advances_.insert(advances_.end(), advances.begin(), advances.end());
    }
}

// Makes the small paragraph that shows a field with a width of its own.
void ParagraphLayout::makeBox(ShownPiece& piece, const FieldLook& look, DocumentFields& fields) {
    Paragraph inside = {.style = {.alignment = look.alignment}, .end = piece.run->style};
    appendRun(inside, fieldText(look), piece.run->style);
    DocumentFormat format = format_;
    // A field without lines keeps its text on one line, even if this is wider than the box. The
    // inner paragraph consists of plain text without fields, so boxes are nested one level deep at
    // most.
    format.breaksLines = look.hasLines;
    piece.size.width = std::min(look.width, width_);
    piece.box = std::make_unique<ParagraphLayout>(std::make_shared<Paragraph>(std::move(inside)), piece.size.width,
                                                  format, fields, page_);
    piece.size.height = piece.box->height();
}

// Asks for the looks again and compares them with those that were laid out. If they are equal, the
// layout can stay although the page is another one. The page is stored first, so that the same
// question isn't asked again for this page. After a false result, the layout no longer matches its
// page, and laidOut replaces it.
bool ParagraphLayout::holdsFor(DocumentFields& fields, PageNumber page) {
    page_ = page;
    std::size_t number = 0;
    return std::ranges::all_of(source_->runs, [&](const Run& run) {
        // Skips the runs for which addPieces has stored no look. Otherwise `number` would get out
        // of step with `looks_`.
        if (!run.isObject() || run.picture) return true;
        const FieldLook& look = looks_[number++];
        return lookOfRun(run, format_, fields, page) == look;
    });
}

// Lines

TabStop ParagraphLayout::tabStopAfter(double x) const {
    const ParagraphStyle& style = source_->style;
    // Takes the first match, so the tabs of the style must be in ascending order.
    const auto given = std::ranges::find_if(style.tabs, [&](const TabStop& tab) { return tab.at > x + hairsbreadth; });
    // A hanging indent is a tab, too: in lists, the number is before it, and the text after it.
    const bool hangsOut = style.firstLine < 0 && style.left > x + hairsbreadth;
    // A given tab wins if it is at or before the hanging indent. Next comes the indent itself, and
    // then the next multiple of half an inch: from 700 to 720, but from 720 to 1440. The result is
    // always to the right of `x`, so each tab moves the text on.
    if (given != style.tabs.end() && (!hangsOut || given->at <= style.left)) return *given;
    if (hangsOut) return {style.left};
    return {static_cast<int>(std::floor((x + hairsbreadth) / usualTab) + 1) * usualTab};
}

void ParagraphLayout::breakLines() {
    const ParagraphStyle& style = source_->style;
    const int length = static_cast<int>(text_.size());
    // Even an empty text gets one line, so that the caret has a place and `lines_` isn't empty. A
    // text that ends with a line end gets another, empty line after it.
    for (int start = 0;;) {
        // Both limits keep at least one twip for the text, even if the indents exceed the width.
        // With `left` 360 and `firstLine` -360, the first line begins at 0 and the others at 360.
        const double from = std::clamp(style.left + (start == 0 ? style.firstLine : 0), 0, width_ - 1);
        const double room = std::max(from + 1, double(width_ - std::max(0, style.right)));
        LineLayout line = {.start = start, .end = endOfLine(start, from, room)};
        const bool endsByHand = line.end > start && text_[at(line.end - 1)] == u'\n';
        line.isBroken = line.end < length && !endsByHand;
        placeStretches(line, from, room);
        align(line, room);
        start = line.end;
        lines_.push_back(std::move(line));
        if (start == length && !endsByHand) return;
    }
}

// Walks through the text while adding up the same columns as placeStretches, and returns where the
// next line begins. Unless the text is empty from `start` on, the result is greater than `start`;
// otherwise breakLines would not end.
int ParagraphLayout::endOfLine(int start, double from, double room) const {
    const int length = static_cast<int>(text_.size());
    Column column = {.from = from};
    int chance = start;  // the last position at which the next line can begin
    auto nextBreak = std::ranges::upper_bound(breaks_, at(start));
    for (int i = start; i < length; ++i) {
        const char16_t character = text_[at(i)];
        if (character == u'\n') return i + 1;
        if (!format_.breaksLines) continue;
        if (character == u'\t') {
            const double end = column.right();
            const TabStop tab = tabStopAfter(end);
            // A tab beyond the right margin goes to the next line together with the text after it.
            // If nothing with a width is before it, the tab stays, since the next line would have
            // no more space; placeStretches then moves its position back to the margin.
            if (tab.at > room + hairsbreadth && i > start && end > from) return i;
            column = {.from = end, .tab = tab};
            chance = i + 1;
            continue;
        }
        const bool isBreak = nextBreak != breaks_.end() && *nextBreak == at(i);
        if (isBreak) ++nextBreak;
        // A line can be broken before an object, or after one unless a space follows, which then
        // stays on the same line. At other break positions, a hyphen that would become visible
        // must also fit, or else an earlier chance is used.
        if (i > start && ((isBreak && column.right() + hyphenBefore(i) <= room + hairsbreadth) ||
                          character == objectCharacter || (text_[at(i - 1)] == objectCharacter && character != u' ')))
            chance = i;
        // Don't check whether a space fits: at the end of a line, spaces may reach into the right margin.
        if (character == u' ') {
            column.add(character, advances_[at(i)]);
            chance = i + 1;
            continue;
        }
        column.add(character, advances_[at(i)]);
        if (column.right() <= room + hairsbreadth) continue;
        if (chance > start) return chance;
        // `whole` is the beginning of the character that didn't fit, so a surrogate pair isn't
        // divided. If this is the first character of the line, the loop goes on: a line takes at
        // least one character, however narrow it is.
        const int whole = startOfCharacter(text_, i + 1);
        if (whole > start) return whole;  // break a word that is too long for the line
    }
    return length;
}

// Returns the width of the hyphen that is shown if the next line begins here.
double ParagraphLayout::hyphenBefore(int shown) const {
    if (shown == 0 || text_[at(shown - 1)] != softHyphen) return 0;
    const ShownPiece* const piece = pieceAt(shown - 1);
    return piece->letters ? piece->letters->hyphen().width : 0;
}

// Adds the text between two tabs to the line, from left to right as it is shown. Returns its width.
double ParagraphLayout::addStretches(LineLayout& line, int start, int end) const {
    double width = 0;
    for (const DirectedPart& part : partsOfLine(text_, direction_, at(start), at(end))) {
        const int partStart = static_cast<int>(part.first), partEnd = static_cast<int>(part.end);
        // Finds the pieces that overlap this part: the first one that ends after `partStart`, up
        // to the first one that begins at or after `partEnd`. Empty pieces can be among them and
        // are skipped by `add`.
        const auto first = std::ranges::lower_bound(pieces_, partStart + 1, {}, &ShownPiece::end);
        const auto behind = std::ranges::lower_bound(pieces_, partEnd, {}, &ShownPiece::start);
        const auto add = [&](const ShownPiece& piece) {
            const int from = std::max(partStart, piece.start), to = std::min(partEnd, piece.end());
            if (from >= to) return;
            Stretch stretch = {.piece = &piece, .start = from, .end = to, .left = width};
            stretch.width = piece.isWhole() ? piece.size.width
                                            : piece.letters->widthOf(at(from - piece.start), at(to - piece.start));
            stretch.isRightToLeft = part.isRightToLeft;
            line.stretches.push_back(stretch);
            width += stretch.width;
        };
        // In a right-to-left part, the last piece is the leftmost one. Going backwards lets
        // `width` grow from left to right in both cases. The positions are relative to the column
        // until placeStretches moves them.
        if (part.isRightToLeft)
            std::for_each(std::reverse_iterator(behind), std::reverse_iterator(first), add);
        else
            std::for_each(first, behind, add);
    }
    return width;
}

// Divides the line into its stretches, the parts that are drawn one by one, and sets their positions. The text after a
// tab is measured first, because the tab can be where this text ends, or where its centre or its decimal point is.
void ParagraphLayout::placeStretches(LineLayout& line, double from, double room) {
    const bool endsByHand = line.end > line.start && text_[at(line.end - 1)] == u'\n';
    // The line end gets no stretch, because nothing is drawn for it.
    const int lineEnd = line.end - endsByHand;
    Column column = {.from = from};
    for (int start = line.start;;) {
        const std::size_t tab = text(start, lineEnd).find(u'\t');
        const int stop = tab == std::u16string::npos ? lineEnd : start + static_cast<int>(tab);
        const std::size_t first = line.stretches.size();
        const double width = addStretches(line, start, stop);
        // The advances are added up to find the decimal point. The total width then comes from the
        // stretches, which are what is drawn. Without a point, a decimal tab acts like a right
        // tab.
        for (int i = start; i < stop; ++i) column.add(text_[at(i)], advances_[at(i)]);
        column.width = width;
        if (!column.hasPoint) column.beforePoint = width;

        const double moved = column.left();
        // The stretch before the column is the tab, whose width is known only now. If the text
        // before it ends at 300, and text 500 wide must end at 2000, the text begins at 1500 and
        // the tab becomes 1200 wide.
        if (first > 0) line.stretches[first - 1].width = moved - line.stretches[first - 1].left;
        for (std::size_t i = first; i < line.stretches.size(); ++i) line.stretches[i].left += moved;
        if (stop == lineEnd) break;

        const double right = column.right();
        // The place `stop + 1` is needed because pieceAt returns the earlier piece at a border
        // between two pieces. This finds the piece that contains the tab character itself.
        line.stretches.push_back(
            {.piece = pieceAt(stop + 1), .start = stop, .end = stop + 1, .left = right, .isTab = true});
        column = {.from = right, .tab = tabStopAfter(right)};
        // Keeps a tab position from lying beyond the right margin. With a right tab at 9000 and
        // `room` at 8000, the text ends at 8000 if it fits there.
        column.tab.at = std::min(column.tab.at, rounded(room));
        start = stop + 1;
    }
    // In right-to-left text, spaces at the end of a line are on its left. They may reach into the left margin.
    if (direction_.isRightToLeft) moveBy(line, -blanksAtEnd(line).width);
    line.left = line.stretches.empty() ? from : line.stretches[0].left;
}

void ParagraphLayout::moveBy(LineLayout& line, double twips) {
    line.left += twips;
    for (Stretch& stretch : line.stretches) stretch.left += twips;
}

ParagraphLayout::Blanks ParagraphLayout::blanksAtEnd(const LineLayout& line) const {
    Blanks blanks = {line.end, 0};
    // A line end is passed over without a width, so spaces before it are counted as well.
    while (blanks.start > line.start && (text_[at(blanks.start - 1)] == u' ' || text_[at(blanks.start - 1)] == u'\n'))
        if (text_[at(--blanks.start)] == u' ') blanks.width += advances_[at(blanks.start)];
    return blanks;
}

void ParagraphLayout::align(LineLayout& line, double room) const {
    const Alignment alignment = source_->style.alignment;
    const auto [end, blankWidth] = blanksAtEnd(line);
    // The free space without the spaces at the end. If the line ends at 950 of 1000 and its last
    // 50 are a space, `rest` is 100. Right-to-left lines have already been moved by these spaces
    // in placeStretches, so they aren't added again.
    const double rest = room - line.right() + (direction_.isRightToLeft ? 0 : blankWidth);
    if (alignment == Alignment::left || rest <= 0) return;
    if (alignment != Alignment::justified) return moveBy(line, alignment == Alignment::center ? rest / 2 : rest);
    // Justify only the text after the last tab, so that columns stay where they are.
    const auto lastTab =
        std::find_if(line.stretches.rbegin(), line.stretches.rend(), [](const Stretch& s) { return s.isTab; });
    const int start = lastTab == line.stretches.rend() ? line.start : lastTab->end;
    const auto blanks = std::ranges::count(text(start, std::max(start, end)), u' ');
    // The last line of a paragraph and a line that ends by hand keep their normal spacing.
    if (!line.isBroken || blanks == 0) return;
    double moved = 0;
    // Each stretch moves by what the earlier ones have gained. With a `rest` of 120 and 4 spaces,
    // each space grows by 30, so a stretch with 3 of them becomes 90 wider and the next one begins
    // 90 further right. Without a tab, `lastTab.base()` is the first stretch.
    for (auto stretch = lastTab.base(); stretch != line.stretches.end(); ++stretch) {
        stretch->left += moved;
        stretch->blankSpacing = rest / static_cast<double>(blanks);
        const double more =
            stretch->blankSpacing * static_cast<double>(std::ranges::count(text(stretch->start, stretch->end), u' '));
        stretch->width += more;
        moved += more;
    }
    // The spaces at the end were widened, too, and are on the left here. Moving the line back puts
    // its right edge on the margin again.
    if (direction_.isRightToLeft) moveBy(line, room - line.right());
}

bool ParagraphLayout::showsField() const {
    return std::ranges::any_of(pieces_, [&](const ShownPiece& piece) {
        return piece.isField() && looks_[at(piece.look)].visible && !looks_[at(piece.look)].text.empty();
    });
}
// Judges the paragraph as a whole, while emptyLines decides for its lines one by one.
bool ParagraphLayout::isAskedToGo() const {
    return !showsField() && std::ranges::any_of(looks_, &FieldLook::removesLine);
}

// Finds the lines that are left out: all of their fields are empty, and one of them has removesLine. If a text was
// broken because it was too long for a line, all of its lines stay, because each contains only a part of a sentence.
std::vector<bool> ParagraphLayout::emptyLines() const {
    std::vector<bool> isEmpty(lines_.size());
    if (std::ranges::none_of(looks_, &FieldLook::removesLine)) return isEmpty;
    for (const ShownPiece& piece : pieces_)
        if (piece.isField() && looks_[at(piece.look)].removesLine) isEmpty[at(lineOf(piece.start))] = true;
    // This second pass must follow the first: a field with text keeps its line even if another
    // field on that line has asked to remove it.
    for (const ShownPiece& piece : pieces_) {
        if (!piece.isField() || !looks_[at(piece.look)].visible || looks_[at(piece.look)].text.empty()) continue;
        // The text of the field can have several lines.
        for (int line = lineOf(piece.start); line <= lineOf(piece.end() - 1); ++line) isEmpty[at(line)] = false;
    }
    // The last line of a broken text isn't marked as broken itself, so the line before it is
    // checked as well.
    for (std::size_t i = 0; i < lines_.size(); ++i)
        if (lines_[i].isBroken || (i > 0 && lines_[i - 1].isBroken)) isEmpty[i] = false;
    return isEmpty;
}

void ParagraphLayout::measureHeights() {
    const ParagraphStyle& style = source_->style;
    const std::vector<bool> isEmpty = emptyLines();
    std::size_t number = 0;
    for (LineLayout& line : lines_) {
        line.top = height_;
        // A line that is left out keeps its position but adds nothing to `height_`, so the next
        // line begins at the same place.
        if (isEmpty[number++]) continue;
        int ascent = 0, descent = 0, letters = 0;
        const auto include = [&](int above, int below) {
            ascent = std::max(ascent, above);
            descent = std::max(descent, below);
        };
        const auto includeFont = [&](const PreparedFont& font, int raise) {
            const int above = font.metrics().ascent;
            // Raising moves height from below the baseline to above it. With an ascent of 180, a
            // line height of 240 and a raise of 79, the text needs 259 above and nothing below.
            include(above + raise, font.metrics().lineHeight() - above - raise);
            letters = std::max(letters, font.metrics().lineHeight());
        };
        for (const Stretch& stretch : line.stretches) {
            const ShownPiece& piece = *stretch.piece;
            // The first line of a box shares its baseline with the text around it. cornerOf and
            // breakWithin calculate the position of the box from the same rule. A picture stands
            // on the baseline.
            if (piece.box)
                include(piece.box->lines_[0].ascent, piece.size.height - piece.box->lines_[0].ascent);
            else if (piece.run->picture)
                include(piece.size.height, 0);
            else
                includeFont(*piece.font, baselineShiftOf(piece.run->style));
        }
        // A line without stretches still needs a height. It comes from the piece at this place, or
        // from the style of the paragraph's end if there are no pieces.
        if (line.stretches.empty()) {
            const ShownPiece* piece = pieceAt(line.start);
            includeFont(*(piece ? piece->font : fontFor(source_->end, twipsPerInch)), 0);
        }
        // The line spacing can make the line taller or less tall than its text. The difference is then above the text.
        int height = ascent + descent + rounded(letters * (std::clamp(style.lineSpacing, 0.1, 100.0) - 1));
        if (style.lineHeight > 0) height = std::max(height, style.lineHeight);
        if (style.lineHeight < 0) height = -style.lineHeight;
        line.height = std::max(1, height);
        line.ascent = line.height - descent;
        height_ += line.height;
    }
}

int ParagraphLayout::breakWithin(const LineLayout& line, int start, int end) const {
    int found = 0;
    // Visits the lines within all fields that have a fixed width. `visit` gets the top and the bottom of each of these
    // lines, as distances from the top of `line`.
    const auto linesOf = [&](auto visit) {
        for (const Stretch& stretch : line.stretches) {
            const ParagraphLayout* const box = stretch.piece->box.get();
            const int top = box ? line.ascent - box->lines_[0].ascent : 0;
            for (const LineLayout& inside : box ? std::span(box->lines_) : std::span<const LineLayout>())
                visit(top + inside.top, top + inside.top + inside.height);
        }
    };
    linesOf([&](int top, int) {
        if (top <= std::max(start, found) || top > end) return;
        bool isCut = false;
        linesOf([&](int otherTop, int bottom) { isCut |= otherTop < top && top < bottom; });
        if (!isCut) found = top;
    });
    return found;
}

// Places

const ShownPiece* ParagraphLayout::pieceAt(int shown) const {
    // At a border, this is the piece that ends there, not the one that begins there. For pieces
    // from 0 to 5 and from 5 to 9, place 5 gives the first and 6 the second. Places beyond the
    // text give the last piece.
    const auto piece = std::ranges::lower_bound(pieces_, shown, {}, &ShownPiece::end);
    if (piece != pieces_.end()) return &*piece;
    return pieces_.empty() ? nullptr : &pieces_.back();
}

int ParagraphLayout::shownPlace(int character, int inField) const {
    // Unlike pieceAt, this takes the later piece at a border: the last one whose source begins at
    // or before `character`. An `inField` that is too large is cut to the length of the piece, so
    // callers can pass a huge number for the end of a field.
    const auto behind = std::ranges::upper_bound(pieces_, character, {}, &ShownPiece::source);
    if (behind == pieces_.begin()) return 0;
    const ShownPiece& piece = behind[-1];
    const int within = character - piece.source;
    if (piece.run->isObject()) return within > 0 ? piece.end() : piece.start + std::min(inField, piece.length);
    return piece.start + std::min(within, piece.length);
}

ParagraphLayout::SourcePlace ParagraphLayout::sourcePlace(int shown) const {
    const ShownPiece* piece = pieceAt(shown);
    if (!piece) return {};
    const int within = std::clamp(shown - piece->start, 0, piece->length);
    if (!piece->run->isObject()) return {piece->source + within};
    // A field with a fixed width is a single character of the shown text. The position after it is the end of its text,
    // but at least 1, so that it differs from the position before an empty field.
    if (piece->box)
        return {piece->source, true, within > 0 ? std::max(1, static_cast<int>(piece->box->text_.size())) : 0};
    // A page number can't contain the caret, so a place within it becomes the place after it. In a
    // field, the position is kept. At the border before a field, pieceAt has chosen the earlier
    // piece, so the result is in the text; pointedAt corrects this for clicks.
    return {piece->source + (!piece->isField() && within > 0), piece->isField(), within};
}

const ShownPiece* ParagraphLayout::boxAt(const ShownPlace& place) const {
    if (!place.isInField) return nullptr;
    // A place in a field names the field by its exact source position. The result is also null for
    // a field without a width of its own, whose text is part of the shown text.
    const auto piece = std::ranges::lower_bound(pieces_, place.place.character, {}, &ShownPiece::source);
    return piece != pieces_.end() && piece->box ? &*piece : nullptr;
}

Point ParagraphLayout::cornerOf(const ShownPiece& box) const {
    const LineLayout& line = lines_[at(lineOf(box.start))];
    // Compares addresses, so `box` must be the element of `pieces_` itself and not a copy.
    const auto stretch = std::ranges::find(line.stretches, &box, &Stretch::piece);
    const double left = stretch == line.stretches.end() ? line.left : stretch->left;
    return {rounded(left), line.top + line.ascent - box.box->lines_[0].ascent};
}

Rect ParagraphLayout::caretAt(const ShownPlace& place) const {
    if (const ShownPiece* box = boxAt(place)) {
        const Rect inside = box->box->caretAt({{0, place.inField}});
        // Text on a single line can be wider than its box. The caret then stays at the edge of the
        // box instead of appearing outside it.
        const int x = std::clamp(inside.left, 0, box->size.width - 1);
        return Rect{x, inside.top, x + 1, inside.bottom}.movedBy(cornerOf(*box));
    }
    const int shown = shownPlace(place.place.character, place.isInField ? place.inField : 0);
    const LineLayout& line = lines_[at(lineOf(shown))];
    const int x = rounded(line.stretches.empty() ? line.left : placesOn(line).caretAt(at(shown)));
    return {x, line.top, x + 1, line.top + line.height};
}

// Collects what is needed to convert between characters and horizontal positions. The added
// spacing of justified spaces is passed on, so that the caret and the selection match the drawn
// text.
PlacesOnLine ParagraphLayout::placesOn(const LineLayout& line) const {
    std::vector<PlacedPart> parts;
    for (const Stretch& stretch : line.stretches)
        parts.push_back({at(stretch.start), at(stretch.end), stretch.left, stretch.width, stretch.isRightToLeft,
                         stretch.blankSpacing});
    return {text_,
            at(line.start),
            {advances_.begin() + line.start, advances_.begin() + line.end},
            std::move(parts),
            direction_.isRightToLeft};
}

std::vector<Rect> ParagraphLayout::markedBetween(const LineLayout& line, int from, int to) const {
    std::vector<Rect> areas;
    if (from > line.end || to < line.start || from >= to) return areas;
    const auto add = [&](double left, double right) {
        if (right > left) areas.push_back({rounded(left), line.top, rounded(right), line.top + line.height});
    };
    for (const auto& [left, right] : placesOn(line).areasOf(at(from), at(to))) add(left, right);
    // If the selection goes on behind this line, a small area after its text shows this. It is on
    // the left in right-to-left text. If the last area already reaches that point, it is made
    // wider instead, so that the two don't appear as separate areas.
    if (to <= line.end) return areas;
    constexpr int markedEnd = 60;  // the selected end of a paragraph is about as wide as a space
    const double end = direction_.isRightToLeft ? line.left - markedEnd : line.right();
    if (!areas.empty() && areas.back().right == rounded(end))
        areas.back().right = rounded(end + markedEnd);
    else
        add(end, end + markedEnd);
    return areas;
}

// Returns the selected areas of a line. Without `start`, the selection begins before this paragraph; without `end`, it
// continues after it.
std::vector<Rect> ParagraphLayout::markedOn(const LineLayout& line, const ShownPlace* start,
                                            const ShownPlace* end) const {
    std::vector<Rect> areas;
    if (const ShownPiece* box = start && end ? boxAt(*start) : nullptr) {
        // A selection within a box marks nothing on the other lines of the paragraph.
        if (&lines_[at(lineOf(box->start))] != &line) return areas;
        for (const LineLayout& inside : box->box->lines_)
            for (const Rect& area : box->box->markedBetween(inside, start->inField, end->inField))
                areas.push_back(area.movedBy(cornerOf(*box)));
        return areas;
    }
    const auto shown = [&](const ShownPlace& place) {
        return shownPlace(place.place.character, place.isInField ? place.inField : 0);
    };
    const int last = static_cast<int>(text_.size());
    // `last + 1` is beyond the end of the last line, so markedBetween also marks the end of the
    // paragraph if the selection continues after it.
    return markedBetween(line, start ? shown(*start) : 0, end ? shown(*end) : last + 1);
}

ParagraphLayout::SourcePlace ParagraphLayout::placeAt(const LineLayout& line, Point point) const {
    for (const Stretch& stretch : line.stretches) {
        const ShownPiece& piece = *stretch.piece;
        const int left = rounded(stretch.left), right = rounded(stretch.left + stretch.width);
        if (!piece.box || point.x < left || point.x >= right) continue;
        const Point corner = cornerOf(piece);
        // A point above the box goes to its first line and one below it to its last, since only
        // the horizontal position decides whether the box is meant.
        const LineLayout* pointed = &piece.box->lines_[0];
        for (const LineLayout& inside : piece.box->lines_)
            if (corner.y + inside.top <= point.y) pointed = &inside;
        return {piece.source, true, piece.box->placeIn(*pointed, point.x - corner.x)};
    }
    return sourcePlace(placeIn(line, point.x));
}

std::optional<ParagraphLayout::SourcePlace> ParagraphLayout::placeOnNextLineInField(const ShownPlace& from, int by,
                                                                                    int x) const {
    const ShownPiece* const field = boxAt(from);
    if (!field) return {};
    const ParagraphLayout& box = *field->box;
    const int next = box.lineOf(from.inField) + by;
    // At the first or last line of the field there is no result, which tells the caller that the
    // caret has to leave these lines. The same goes for places that aren't in a box.
    if (next < 0 || next >= static_cast<int>(box.lines_.size())) return {};
    return SourcePlace{field->source, true, box.placeIn(box.lines_[at(next)], x - cornerOf(*field).x)};
}

ParagraphLayout::SourcePlace ParagraphLayout::pointedAt(const LineLayout& line, Point point) const {
    const SourcePlace nearest = placeAt(line, point);
    const auto under = std::ranges::find_if(line.stretches, [&](const Stretch& stretch) {
        return point.x >= stretch.left && point.x < stretch.left + stretch.width;
    });
    if (under == line.stretches.end() || !under->piece->isField()) return nearest;
    const ShownPiece& field = *under->piece;
    // If two fields touch, the nearest place can be the end of the first one, although the point is on the second one.
    // Keep this place if the user cannot type in the second one. Otherwise the caret would go to the text between them.
    if (nearest.isInField && (nearest.character == field.source || !looks_[at(field.look)].canBeTyped)) return nearest;
    // Puts the caret at the near end of the field under the point. For a field at 5, a nearest
    // place of 6 gives the end of the field, and the place 5 in the text before it gives its
    // beginning.
    return {field.source, true, nearest.character > field.source ? field.length : 0};
}

int ParagraphLayout::lineOf(int shown) const {
    // The place between two lines belongs to the second one: with lines from 0 to 10 and from 10
    // to 20, place 10 is on the second.
    const auto behind = std::ranges::upper_bound(lines_, shown, {}, &LineLayout::start);
    return std::max(0, static_cast<int>(behind - lines_.begin()) - 1);
}

// Because lineOf assigns the end of a broken line to the next line, the last place on such a line
// is before its last character. Without this limit, a click at the right of a line would put the
// caret on the line below.
int ParagraphLayout::lastPlaceOn(const LineLayout& line) const {
    if (line.end == line.start) return line.end;
    const char16_t last = text_[at(line.end - 1)];
    return last == u'\n' || line.isBroken ? startOfCharacter(text_, line.end) : line.end;
}

int ParagraphLayout::placeIn(const LineLayout& line, double x) const {
    return std::min(static_cast<int>(placesOn(line).characterAt(x)), lastPlaceOn(line));
}

// Documents

void DocumentLayout::layOut(const Document& document, int width, const DocumentFormat& format, bool fieldsChanged) {
    const std::vector<ParagraphRef>& wanted = document.paragraphs();
    // Every line depends on the width and the format, so a change of either discards all layouts.
    if (width != width_ || !(format == format_)) paragraphs_.clear();
    width_ = width;
    format_ = format;
    // Keep the unchanged paragraphs at the beginning and at the end. Only those between them are new.
    const auto isSame = [](const Kept& kept, const ParagraphRef& paragraph) { return kept.source == paragraph; };
    // Paragraphs are compared by identity, so a changed paragraph must be a new object. If A B C D
    // becomes A X C D, the search from the front stops at B and the one from the back at X, and B
    // alone is replaced. The second search ends at `keptFirst`, so no paragraph is counted twice.
    const auto [keptFirst, firstNew] =
        std::mismatch(paragraphs_.begin(), paragraphs_.end(), wanted.begin(), wanted.end(), isSame);
    const auto [keptLast, lastNew] = std::mismatch(paragraphs_.rbegin(), std::make_reverse_iterator(keptFirst),
                                                   wanted.rbegin(), std::make_reverse_iterator(firstNew), isSame);
    std::vector<Kept> added;
    for (auto paragraph = firstNew; paragraph != lastNew.base(); ++paragraph) added.push_back({*paragraph});
    const auto place = paragraphs_.erase(keptFirst, keptLast.base());
    paragraphs_.insert(place, std::make_move_iterator(added.begin()), std::make_move_iterator(added.end()));
    if (fieldsChanged)
        for (Kept& kept : paragraphs_) kept.areFieldsOld = true;
}

const ParagraphLayout& DocumentLayout::laidOut(int number, DocumentFields& fields, PageNumber page) {
    Kept& kept = paragraphs_[at(number)];
    // A layout is checked again if it has fields and these may have changed, or if it was made for
    // another page. Even then it is replaced only if holdsFor finds a difference, because asking
    // for looks is less work than a new layout. A replacement invalidates references that were
    // returned earlier for this paragraph.
    const bool mayDiffer =
        kept.layout && kept.layout->hasFields() && (kept.areFieldsOld || kept.layout->page() != page);
    kept.areFieldsOld = false;
    if (!kept.layout || (mayDiffer && !kept.layout->holdsFor(fields, page)))
        kept.layout = std::make_unique<ParagraphLayout>(kept.source, width_, format_, fields, page);
    return *kept.layout;
}

const ParagraphLayout& DocumentLayout::paragraph(int number) const {
    // There must be at least one paragraph, and laidOut must have been called for this one,
    // because layOut adds new paragraphs without a layout.
    return *paragraphs_[at(std::clamp(number, 0, count() - 1))].layout;
}

int DocumentLayout::endOfRow(int number) const {
    // Returns the number after the last paragraph of the same table row. If paragraphs 3 to 5
    // share a row, 3 gives 6; a paragraph outside a table gives the next number.
    const auto& row = source(number).cell.row;
    do ++number;
    while (row && number < count() && source(number).cell.row == row);
    return number;
}
