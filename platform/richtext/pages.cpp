#include "platform/richtext/pages.h"

#include "platform/richtext/layout.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace {

int shownPlaceOf(const ParagraphLayout& paragraph, const ShownPlace& place) {
    return paragraph.shownPlace(place.place.character, place.isInField ? place.inField : 0);
}

ShownPlace placeOf(int paragraph, const ParagraphLayout::SourcePlace& source) {
    return {{paragraph, source.character}, source.isInField, source.inField};
}

int roomBefore(const ParagraphLayout& paragraph) { return paragraph.height() ? paragraph.source()->style.before : 0; }
int roomAfter(const ParagraphLayout& paragraph) { return paragraph.height() ? paragraph.source()->style.after : 0; }

}  // namespace

DocumentPages::DocumentPages(DocumentFields& fields) : fields_(fields) {
    for (Part& part : parts_) part.layout = std::make_unique<DocumentLayout>();
    layOut({}, {});
}
DocumentPages::~DocumentPages() = default;

void DocumentPages::layOut(const DocumentTexts& texts, const DocumentFormat& format, bool fieldsChanged) {
    format_ = format;
    // A layout makes all of its lines again if its format has changed. So `edited` must stay the same in this format
    // when the user edits another part.
    format_.edited = DocumentPart::body;
    for (const DocumentPart each : {DocumentPart::body, DocumentPart::header, DocumentPart::footer}) {
        part(each).isShown = each == DocumentPart::body ||
                             (format.hasHeaderAndFooter && (!texts[each].empty() || each == format.edited));
        part(each).layout->layOut(texts[each], format_.paper.room().width, format_, fieldsChanged);
    }
    // Fields may show the number of pages, which depends on what the fields show. So try again until the number stays
    // the same, but not forever.
    constexpr int maxAttempts = 3;
    for (int attempt = 0; attempt < maxAttempts; ++attempt) {
        breakPages();
        const int count = static_cast<int>(pageStarts_.size());
        if (std::exchange(count_, count) == count) return;
    }
}

// Returns the layout of a paragraph. The body was laid out when it was divided into pages. The header and the footer
// are laid out again if their fields show something else on this page.
const ParagraphLayout& DocumentPages::paragraph(DocumentPart of, int number, int page) {
    if (of == DocumentPart::body) return part(of).layout->paragraph(number);
    return part(of).layout->laidOut(std::clamp(number, 0, part(of).layout->count() - 1), fields_, {page + 1, count_});
}

int DocumentPages::heightOf(DocumentPart of, int page) {
    if (!part(of).isShown) return 0;
    const int room = format_.paper.room().height;  // the body needs some of this height
    return std::min(stacked(of, page).spot.top, of == DocumentPart::header ? room / 2 : room / 3);
}

Rect DocumentPages::areaOf(DocumentPart of, int page) {
    const DocumentPaper& paper = format_.paper;
    Rect area = rectAt({paper.margins.left, paper.margins.top}, paper.room());
    const int header = heightOf(DocumentPart::header, page), footer = heightOf(DocumentPart::footer, page);
    if (of == DocumentPart::header) area.bottom = area.top + header;
    if (of == DocumentPart::footer) area.top = area.bottom - footer;
    if (of == DocumentPart::body) area.top += header, area.bottom -= footer;
    return area;
}

// Placing lines on pages

DocumentPages::Spot DocumentPages::startOf(int page) {
    const Rect room = areaOf(DocumentPart::body, page);  // the area between the header and the footer of this page
    return {page, room.top, room};
}

const ParagraphLayout& DocumentPages::laidOut(const Flow& flow, int number) {
    return part(flow.part).layout->laidOut(number, fields_, {flow.spot.page + 1, count_});
}

// Places a line. If it does not fit on the page, it is divided, and continues on the next page. A line that cannot be
// divided begins on a new page, unless the current page is still empty.
void DocumentPages::placeLine(Flow& flow, const ParagraphLayout& layout, int paragraph, int number) {
    const LineLayout& line = layout.lines()[at(number)];
    Spot& spot = flow.spot;
    for (int start = 0; start < line.height;) {
        const bool fits = spot.top + line.height - start <= spot.room.bottom;
        int end = fits ? line.height : layout.breakWithin(line, start, start + spot.room.bottom - spot.top);
        if (end == 0 && !spot.isFirst) {
            spot = startOf(spot.page + 1);
            continue;
        }
        if (end == 0) end = line.height;
        flow.lines.push_back({paragraph, number, spot.page, spot.top - line.top - start, start, end});
        spot.top += end - start;
        spot.isFirst = false;
        start = end;
        if (start < line.height) spot = startOf(spot.page + 1);
    }
}

void DocumentPages::placeParagraph(Flow& flow, int number) {
    Spot& spot = flow.spot;
    const ParagraphLayout* each = &laidOut(flow, number);
    const bool isAtTop = flow.part == DocumentPart::body && spot.page > 0 && spot.top == spot.room.top;
    if (!isAtTop) spot.top += roomBefore(*each);
    const LineLayout& first = each->lines()[0];
    const bool begins =
        spot.top + first.height <= spot.room.bottom || each->breakWithin(first, 0, spot.room.bottom - spot.top) > 0;
    if (!begins && !spot.isFirst) spot = startOf(spot.page + 1);
    each = &laidOut(flow, number);  // its fields may show the number of the new page
    for (int line = 0; line < static_cast<int>(each->lines().size()); ++line) placeLine(flow, *each, number, line);
    spot.top += roomAfter(*each);
}

// Whether a table row is left out because all of its fields are empty, and one of them has removesLine. A row stays if
// a cell has several lines.
bool DocumentPages::isRowGone(Flow& flow, int first, int end) {
    const DocumentLayout& layout = *part(flow.part).layout;
    bool isAsked = false;
    for (int i = first; i < end; ++i) {
        const ParagraphLayout& each = laidOut(flow, i);
        const bool isSameCell = i > first && layout.source(i).cell == layout.source(i - 1).cell;
        if (each.showsField() || each.lines().size() > 1 || isSameCell) return false;
        isAsked |= each.isAskedToGo();
    }
    return isAsked;
}

// Places the cells of a row side by side. Returns false if the row does not fit on the page.
bool DocumentPages::placeCells(Flow& flow, int first, int end, const Spot& start) {
    const DocumentLayout& layout = *part(flow.part).layout;
    Spot last = start;
    last.isFirst = false;
    last.top += layout.source(first).cell.row->height;
    for (int i = first; i < end;) {
        const TableCell& cell = layout.source(i).cell;
        const Rect& padding = cell.row->cells[at(cell.number)].padding;
        flow.spot = start;
        flow.spot.top += padding.top;
        for (; i < end && layout.source(i).cell == cell; ++i) placeParagraph(flow, i);
        flow.spot.top += padding.bottom;
        if (std::pair(flow.spot.page, flow.spot.top) > std::pair(last.page, last.top)) last = flow.spot;
    }
    flow.spot = last;
    return last.page == start.page && last.top <= start.room.bottom;
}

// Places a table row. A row that does not fit on the page moves to the next one if it fits there. Otherwise, or if the
// page is still empty, the row is divided.
void DocumentPages::placeRow(Flow& flow, int first, int end) {
    if (isRowGone(flow, first, end)) return;
    const Spot start = flow.spot;
    const std::size_t before = flow.lines.size();
    if (placeCells(flow, first, end, start) || start.isFirst) return addRow(flow, first, start);
    const Spot next = startOf(start.page + 1);
    flow.lines.resize(before);
    if (placeCells(flow, first, end, next)) return addRow(flow, first, next);
    flow.lines.resize(before);
    placeCells(flow, first, end, start);
    addRow(flow, first, start);
}

void DocumentPages::addRow(Flow& flow, int first, const Spot& start) {
    for (int page = start.page; page <= flow.spot.page; ++page) {
        const Spot spot = page == start.page ? start : startOf(page);
        flow.rows.push_back({first, page, spot.top, page == flow.spot.page ? flow.spot.top : spot.room.bottom});
    }
}

void DocumentPages::place(Flow& flow) {
    const DocumentLayout& layout = *part(flow.part).layout;
    for (int i = 0; i < layout.count();) {
        const bool startsPage = flow.part == DocumentPart::body && layout.source(i).style.startsPage;
        if (startsPage && !flow.spot.isFirst) flow.spot = startOf(flow.spot.page + 1);
        const int end = layout.endOfRow(i);
        layout.source(i).cell.row ? placeRow(flow, i, end) : placeParagraph(flow, i);
        i = end;
    }
}

void DocumentPages::breakPages() {
    Flow flow = {.part = DocumentPart::body, .spot = startOf(0)};
    place(flow);
    lines_ = std::move(flow.lines);
    rows_ = std::move(flow.rows);
    // Sort the lines by page. If a table cell continues on the next page, the next cell of the row begins on the
    // previous page again.
    std::ranges::stable_sort(lines_, {}, &PlacedLine::page);
    pageStarts_.clear();
    for (int page = 0; page <= flow.spot.page; ++page)
        pageStarts_.push_back(
            static_cast<std::size_t>(std::ranges::lower_bound(lines_, page, {}, &PlacedLine::page) - lines_.begin()));
}

// Header and footer

// Places the lines of a header or footer as if the page was endless.
DocumentPages::Flow DocumentPages::stacked(DocumentPart of, int page) {
    constexpr int endless = 1 << 30;
    Flow flow = {.part = of, .spot = {.page = page, .room = {0, 0, 0, endless}}};
    if (part(of).isShown) place(flow);
    return flow;
}

// Places the lines of a header or footer in its area. What does not fit is cut off, so that the body has enough space.
void DocumentPages::stackLines(DocumentPart of, int page) {
    const Rect area = areaOf(of, page);
    Flow flow = stacked(of, page);
    stacked_ = std::move(flow.lines);
    stackedRows_ = std::move(flow.rows);
    for (PlacedRow& row : stackedRows_) {
        row.top = std::min(row.top + area.top, area.bottom);
        row.bottom = std::min(row.bottom + area.top, area.bottom);
    }
    const auto topOf = [&](const PlacedLine& each) {
        return each.top + part(of).layout->paragraph(each.paragraph).lines()[at(each.line)].top;
    };
    const auto isCut = [&](const PlacedLine& each) { return topOf(each) + each.end > area.height(); };
    // Keep the first line even if it does not fit, because it may be a large picture.
    const auto firstCut = stacked_.begin() + (!stacked_.empty() && isCut(stacked_[0]));
    stacked_.erase(std::remove_if(firstCut, stacked_.end(), isCut), stacked_.end());
    for (PlacedLine& each : stacked_) {
        each.end = std::min(each.end, area.height() - topOf(each));
        each.top += area.top;
    }
}

std::span<const DocumentPages::PlacedLine> DocumentPages::linesOf(DocumentPart of, int page) {
    if (of != DocumentPart::body) {
        stackLines(of, page);
        return stacked_;
    }
    const std::size_t start = pageStarts_[at(page)],
                      end = page + 1 < count_ ? pageStarts_[at(page + 1)] : lines_.size();
    return std::span(lines_).subspan(start, end - start);
}

// Returns where a line is on the pages. Some lines are on no page, for example if a table row is left out because its
// fields are empty. For such a line, returns the position of the nearest line before it, or of the first line if there
// is none. If no line is on any page, the paragraph of the result is -1.
DocumentPages::PlacedLine DocumentPages::lineAt(DocumentPart of, int paragraph, int line, int page, int within) {
    if (of != DocumentPart::body) stackLines(of, page);
    const std::vector<PlacedLine>& lines = of == DocumentPart::body ? lines_ : stacked_;
    if (lines.empty()) return {-1, 0, page, areaOf(of, page).top};
    const auto placeOf = [](const PlacedLine& each) { return std::tuple(each.paragraph, each.line, each.start); };
    const std::tuple wanted(paragraph, line, within);
    // Search all lines, because they are not in the order of the text if table cells continue on the next page.
    const PlacedLine* found = nullptr;
    for (const PlacedLine& each : lines)
        if (placeOf(each) <= wanted && (!found || placeOf(each) > placeOf(*found))) found = &each;
    return found ? *found : lines[0];
}

// Drawing

// Draws the borders of paragraphs and cells. Neighbouring paragraphs with the same borders share one box.
void DocumentPages::drawBorders(DeviceContext& device, DocumentPart of, int page, double scale) {
    const auto draw = [&](const Borders& borders, const Rect& around) {
        const auto pixel = [&](int twips) { return static_cast<int>(std::lround(twips * scale)); };
        const Rect box = {pixel(around.left), pixel(around.top), pixel(around.right), pixel(around.bottom)};
        // Draws a line in the middle of the edge, because two cells may share the edge.
        const auto drawSide = [&](int twips, Rect line) {
            if (twips <= 0) return;
            const int thickness = std::max(1, pixel(twips)), before = thickness / 2, after = thickness - before;
            device.fill({line.left - before, line.top - before, line.right + after, line.bottom + after},
                        borders.color);
        };
        drawSide(borders.width.top, {box.left, box.top, box.right, box.top});
        drawSide(borders.width.bottom, {box.left, box.bottom, box.right, box.bottom});
        drawSide(borders.width.left, {box.left, box.top, box.left, box.bottom});
        drawSide(borders.width.right, {box.right, box.top, box.right, box.bottom});
    };
    const DocumentLayout& layout = *part(of).layout;
    const std::span<const PlacedLine> lines = linesOf(of, page);
    // The distance between the text and a border beside it; half of it above and below the text.
    constexpr int distance = 60;
    for (std::size_t first = 0, end = 0; first < lines.size(); first = end) {
        const Paragraph& source = layout.source(lines[first].paragraph);
        const auto belongs = [&](const PlacedLine& each) {
            const Paragraph& other = layout.source(each.paragraph);
            return other.style.borders == source.style.borders && other.cell == source.cell;
        };
        while (end < lines.size() && belongs(lines[end])) ++end;
        if (source.style.borders == Borders()) continue;
        const auto edgeOf = [&](const PlacedLine& each, int within) {
            return each.top + layout.paragraph(each.paragraph).lines()[at(each.line)].top + within;
        };
        const ParagraphLayout& paragraph = layout.paragraph(lines[first].paragraph);
        const int left = leftOf(paragraph);
        draw(source.style.borders,
             {left + source.style.left - distance, edgeOf(lines[first], lines[first].start) - distance / 2,
              left + paragraph.width() - source.style.right + distance,
              edgeOf(lines[end - 1], lines[end - 1].end) + distance / 2});
    }
    for (const PlacedRow& placed : of == DocumentPart::body ? rows_ : stackedRows_) {
        if (placed.page != page) continue;
        const TableRow& row = *layout.source(placed.paragraph).cell.row;
        const int left = format_.paper.margins.left;
        const double narrower = scaleOf(row, format_.paper.room().width);
        for (const TableRow::Cell& cell : row.cells)
            draw(cell.borders, {left + rounded(cell.left * narrower), placed.top, left + rounded(cell.right * narrower),
                                placed.bottom});
    }
}

void DocumentPages::draw(DeviceContext& device, int page, Point corner, double pixelsPerInch,
                         const DocumentMarks& marks) {
    if (page < 0 || page >= count_) return;
    const double scale = pixelsPerInch / twipsPerInch;
    const KeepState keep(device);
    device.setOpaque(false);
    device.setOrigin({device.state().origin.x + corner.x, device.state().origin.y + corner.y});
    const Rect seen = device.reach();
    for (const DocumentPart of : {DocumentPart::header, DocumentPart::body, DocumentPart::footer}) {
        drawBorders(device, of, page, scale);
        for (const PlacedLine& placed : linesOf(of, page)) {
            const ParagraphLayout& each = paragraph(of, placed.paragraph, page);
            const LineLayout& line = each.lines()[at(placed.line)];
            const double top = placed.top + line.top;
            if ((top + line.height * 2) * scale < seen.top || (top - line.height) * scale > seen.bottom) continue;
            const KeepState whole(device);
            if (placed.start > 0 || placed.end < line.height) {
                const auto pixel = [&](int y) { return static_cast<int>(std::lround((top + y) * scale)); };
                device.setClip(
                    device.clip() &
                    Rect{seen.left, pixel(placed.start), seen.right, pixel(placed.end)}.movedBy(device.state().origin));
            }
            each.draw(device, line, leftOf(each), placed.top, scale, marks);
        }
    }
}

// Places

int DocumentPages::leftOf(const ParagraphLayout& paragraph) const {
    return format_.paper.margins.left + paragraph.left();
}

PaperArea DocumentPages::caretAt(DocumentPart of, const ShownPlace& place, int page) {
    const ParagraphLayout& each = paragraph(of, place.place.paragraph, page);
    const int number = each.lineOf(shownPlaceOf(each, place)), left = leftOf(each);
    const Rect caret = each.caretAt(place);
    const PlacedLine placed =
        lineAt(of, place.place.paragraph, number, page, std::max(0, caret.top - each.lines()[at(number)].top));
    if (placed.paragraph < 0) return {placed.page, {left, placed.top, left + 1, placed.top + twipsPerPoint * 10}};
    if (placed.paragraph == place.place.paragraph && placed.line == number)
        return {placed.page, caret.movedBy(left, placed.top)};
    const ParagraphLayout& shown = paragraph(of, placed.paragraph, placed.page);
    const LineLayout& line = shown.lines()[at(placed.line)];
    const int x = leftOf(shown) + static_cast<int>(std::lround(line.right())), top = placed.top + line.top;
    return {placed.page, {x, top, x + 1, top + line.height}};
}

std::vector<Rect> DocumentPages::areasOf(DocumentPart of, const ShownPlace& start, const ShownPlace& end, int page) {
    std::vector<Rect> areas;
    for (const PlacedLine& placed : linesOf(of, page)) {
        if (placed.paragraph < start.place.paragraph || placed.paragraph > end.place.paragraph) continue;
        const ParagraphLayout& each = paragraph(of, placed.paragraph, page);
        const bool starts = placed.paragraph == start.place.paragraph, ends = placed.paragraph == end.place.paragraph;
        const LineLayout& line = each.lines()[at(placed.line)];
        for (Rect area : each.markedOn(line, starts ? &start : nullptr, ends ? &end : nullptr)) {
            area.top = std::max(area.top, line.top + placed.start);
            area.bottom = std::min(area.bottom, line.top + placed.end);
            if (!area.empty()) areas.push_back(area.movedBy(leftOf(each), placed.top));
        }
    }
    return areas;
}

PointedPlace DocumentPages::placeAt(int page, Point onPaper) {
    page = std::clamp(page, 0, count_ - 1);
    DocumentPart of = DocumentPart::body;
    if (part(DocumentPart::header).isShown && onPaper.y < areaOf(DocumentPart::header, page).bottom)
        of = DocumentPart::header;
    if (part(DocumentPart::footer).isShown && onPaper.y >= areaOf(DocumentPart::footer, page).top)
        of = DocumentPart::footer;
    return nearestPlace(of, page, onPaper);
}

PointedPlace DocumentPages::nearestPlace(DocumentPart of, int page, Point onPaper) {
    const std::span<const PlacedLine> lines = linesOf(of, std::clamp(page, 0, count_ - 1));
    PointedPlace pointed = {.part = of};
    if (lines.empty()) return pointed;
    const PlacedLine* found = &lines[0];
    for (const PlacedLine& placed : lines) {
        const LineLayout& line = paragraph(of, placed.paragraph, page).lines()[at(placed.line)];
        if (placed.top + line.top + placed.start <= onPaper.y && isAcross(placed, of, onPaper.x)) found = &placed;
    }
    const ParagraphLayout& each = paragraph(of, found->paragraph, page);
    const LineLayout& line = each.lines()[at(found->line)];
    const Point inParagraph = {onPaper.x - leftOf(each), onPaper.y - found->top};
    pointed.place = placeOf(found->paragraph, each.pointedAt(line, inParagraph));
    pointed.isOnText = inParagraph.x >= line.left && inParagraph.x < line.right() && inParagraph.y >= line.top &&
                       inParagraph.y < line.top + line.height;
    return pointed;
}

// Whether this x belongs to the line. Outside tables, every x does. In a table, the cells of a row are side by side,
// and x belongs to only one of them.
bool DocumentPages::isAcross(const PlacedLine& line, DocumentPart of, int x) {
    const TableCell& cell = part(of).layout->source(line.paragraph).cell;
    if (!cell.row) return true;
    const ParagraphLayout& each = part(of).layout->paragraph(line.paragraph);
    const bool isFirst = cell.number == 0, isLast = at(cell.number) + 1 == cell.row->cells.size();
    return (isFirst || x >= leftOf(each)) && (isLast || x < leftOf(each) + each.width());
}

std::optional<ShownPlace> DocumentPages::placeOnNextLine(DocumentPart of, const ShownPlace& place, int by, int x,
                                                         int page) {
    const ParagraphLayout& from = paragraph(of, place.place.paragraph, page);
    if (const auto inField = from.placeOnNextLineInField(place, by, x - leftOf(from)))
        return ::placeOf(place.place.paragraph, *inField);
    const PlacedLine now = lineAt(of, place.place.paragraph, from.lineOf(shownPlaceOf(from, place)), page);
    const auto placeOf = [&](const PlacedLine& each) {
        const LineLayout& line = part(of).layout->paragraph(each.paragraph).lines()[at(each.line)];
        return std::pair(each.page, each.top + line.top + each.start);
    };
    if (now.paragraph < 0) return {};
    const PlacedLine* next = nullptr;
    for (const PlacedLine& each : of == DocumentPart::body ? lines_ : stacked_) {
        // A line that continues on other pages is in this list several times.
        const bool isSameLine = each.paragraph == now.paragraph && each.line == now.line;
        const bool isOnWay = by < 0 ? placeOf(each) < placeOf(now) : placeOf(each) > placeOf(now);
        const bool isNearer = !next || (by < 0 ? placeOf(each) >= placeOf(*next) : placeOf(each) < placeOf(*next));
        if (!isSameLine && isOnWay && isNearer && isAcross(each, of, x)) next = &each;
    }
    if (!next) return {};
    const ParagraphLayout& to = paragraph(of, next->paragraph, next->page);
    const LineLayout& line = to.lines()[at(next->line)];
    // A field with a fixed width can have several lines. Enter it in the line that is next to the old position.
    const int y = by < 0 ? line.top + line.height - 1 : line.top;
    return ::placeOf(next->paragraph, to.placeAt(line, {x - leftOf(to), y}));
}

ShownPlace DocumentPages::endOfLine(DocumentPart of, const ShownPlace& place, LineEnd end) {
    const ParagraphLayout& each = paragraph(of, place.place.paragraph, 0);
    const LineLayout& line = each.lines()[at(each.lineOf(shownPlaceOf(each, place)))];
    return placeOf(place.place.paragraph,
                   each.sourcePlace(end == LineEnd::start ? line.start : each.lastPlaceOn(line)));
}

int DocumentPages::widestLine() const {
    double widest = format_.paper.room().width;
    const DocumentLayout& body = *parts_[0].layout;
    for (int i = 0; i < body.count() && !format_.breaksLines; ++i)
        for (const LineLayout& line : body.paragraph(i).lines())
            widest = std::max(widest, body.paragraph(i).left() + line.right());
    return static_cast<int>(widest);
}
