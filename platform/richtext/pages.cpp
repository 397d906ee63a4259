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
    format_.edited = DocumentPart::body;  // lines are the same whoever writes
    for (const DocumentPart each : {DocumentPart::body, DocumentPart::header, DocumentPart::footer}) {
        part(each).isShown = each == DocumentPart::body ||
                             (format.hasHeaderAndFooter && (!texts[each].empty() || each == format.edited));
        part(each).layout->layOut(texts[each], format_.paper.room().width, format_, fieldsChanged);
    }
    // Fields may show how many pages there are, which depends on what they show.
    constexpr int mostAttempts = 3;
    for (int attempt = 0; attempt < mostAttempts; ++attempt) {
        breakPages();
        const int count = static_cast<int>(pageStarts_.size());
        if (std::exchange(count_, count) == count) return;
    }
}

// The body is laid out with its pages, header and footer whenever another page is looked at.
const ParagraphLayout& DocumentPages::paragraph(DocumentPart of, int number, int page) {
    if (of == DocumentPart::body) return part(of).layout->paragraph(number);
    return part(of).layout->laidOut(std::clamp(number, 0, part(of).layout->count() - 1), fields_, {page + 1, count_});
}

int DocumentPages::heightOf(DocumentPart of, int page) {
    if (!part(of).isShown) return 0;
    int height = 0;
    for (int i = 0; i < part(of).layout->count(); ++i) {
        const ParagraphLayout& each = paragraph(of, i, page);
        height += roomBefore(each) + each.height() + roomAfter(each);
    }
    const int room = format_.paper.room().height;  // the body needs some of it
    return std::min(height, of == DocumentPart::header ? room / 2 : room / 3);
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

// A line that is higher than a page, and has nothing in it that could go on on the next one, has a page of its own.
void DocumentPages::placeLine(int paragraph, int number, int& top, int bottom, const std::function<void()>& startPage) {
    const ParagraphLayout& layout = part(DocumentPart::body).layout->paragraph(paragraph);
    const LineLayout& line = layout.lines()[at(number)];
    for (int start = 0; start < line.height;) {
        const bool isFirst = lines_.size() == pageStarts_.back(), fits = top + line.height - start <= bottom;
        int end = fits ? line.height : layout.breakWithin(line, start, start + bottom - top);
        if (end == 0 && !isFirst) {
            startPage();
            continue;
        }
        if (end == 0) end = line.height;
        const int page = static_cast<int>(pageStarts_.size()) - 1;
        lines_.push_back({paragraph, number, page, top - line.top - start, start, end});
        top += end - start;
        start = end;
        if (start < line.height) startPage();
    }
}

void DocumentPages::breakPages() {
    lines_.clear();
    pageStarts_.assign(1, 0);
    const Rect room = areaOf(DocumentPart::body, 0);
    int top = room.top;
    const auto startPage = [&] {
        pageStarts_.push_back(lines_.size());
        top = room.top;
    };
    const auto page = [&] { return PageNumber{static_cast<int>(pageStarts_.size()), count_}; };
    DocumentLayout& body = *part(DocumentPart::body).layout;
    for (int i = 0; i < body.count(); ++i) {
        const ParagraphLayout* each = &body.laidOut(i, fields_, page());
        if (each->source()->style.startsPage && lines_.size() > pageStarts_.back()) startPage();
        if (page().page == 1 || top > room.top) top += roomBefore(*each);
        const LineLayout& first = each->lines()[0];
        const bool begins = top + first.height <= room.bottom || each->breakWithin(first, 0, room.bottom - top) > 0;
        if (!begins && lines_.size() > pageStarts_.back()) startPage();
        each = &body.laidOut(i, fields_, page());  // its fields may tell the page
        for (int line = 0; line < static_cast<int>(each->lines().size()); ++line)
            placeLine(i, line, top, room.bottom, startPage);
        top += roomAfter(*each);
    }
}

// Header and footer

// What its area has no room for is cut off: the letter can be read.
void DocumentPages::stackLines(DocumentPart of, int page) {
    stacked_.clear();
    if (!part(of).isShown) return;
    const Rect area = areaOf(of, page);
    int top = area.top;
    for (int i = 0; i < part(of).layout->count(); ++i) {
        const ParagraphLayout& each = paragraph(of, i, page);
        top += roomBefore(each);
        for (int line = 0; line < static_cast<int>(each.lines().size()); ++line) {
            const LineLayout& placed = each.lines()[at(line)];
            const int room = area.bottom - top - placed.top;
            const bool isSeen = placed.height <= room || stacked_.empty();  // a picture may need more than there is
            if (!placed.isGone() && isSeen) stacked_.push_back({i, line, page, top, 0, std::min(placed.height, room)});
        }
        top += each.height() + roomAfter(each);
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

// A line that is left out is where the one before it ends.
DocumentPages::PlacedLine DocumentPages::lineAt(DocumentPart of, int paragraph, int line, int page, int within) {
    if (of != DocumentPart::body) stackLines(of, page);
    const std::vector<PlacedLine>& lines = of == DocumentPart::body ? lines_ : stacked_;
    const auto placeOf = [](const PlacedLine& each) { return std::tuple(each.paragraph, each.line, each.start); };
    const auto behind = std::ranges::upper_bound(lines, std::tuple(paragraph, line, within), {}, placeOf);
    if (behind != lines.begin()) return behind[-1];
    return lines.empty() ? PlacedLine{-1, 0, page, areaOf(of, page).top} : lines[0];
}

// Drawing

void DocumentPages::draw(DeviceContext& device, int page, Point corner, double pixelsPerInch,
                         const DocumentMarks& marks) {
    if (page < 0 || page >= count_) return;
    const double scale = pixelsPerInch / twipsPerInch;
    const KeepState keep(device);
    device.setOpaque(false);
    device.setOrigin({device.state().origin.x + corner.x, device.state().origin.y + corner.y});
    const Rect seen = device.reach();
    for (const DocumentPart of : {DocumentPart::header, DocumentPart::body, DocumentPart::footer}) {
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
            each.draw(device, line, format_.paper.margins.left, placed.top, scale, marks);
        }
    }
}

// Places

PaperArea DocumentPages::caretAt(DocumentPart of, const ShownPlace& place, int page) {
    const ParagraphLayout& each = paragraph(of, place.place.paragraph, page);
    const int number = each.lineOf(shownPlaceOf(each, place)), left = format_.paper.margins.left;
    const Rect caret = each.caretAt(place);
    const PlacedLine placed =
        lineAt(of, place.place.paragraph, number, page, std::max(0, caret.top - each.lines()[at(number)].top));
    if (placed.paragraph < 0) return {placed.page, {left, placed.top, left + 1, placed.top + twipsPerPoint * 10}};
    if (placed.paragraph == place.place.paragraph && placed.line == number)
        return {placed.page, caret.movedBy(left, placed.top)};
    const LineLayout& line = paragraph(of, placed.paragraph, placed.page).lines()[at(placed.line)];
    const int x = left + static_cast<int>(std::lround(line.right())), top = placed.top + line.top;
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
            if (!area.empty()) areas.push_back(area.movedBy(format_.paper.margins.left, placed.top));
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
        if (placed.top + line.top + placed.start <= onPaper.y) found = &placed;
    }
    const ParagraphLayout& each = paragraph(of, found->paragraph, page);
    const LineLayout& line = each.lines()[at(found->line)];
    const Point inParagraph = {onPaper.x - format_.paper.margins.left, onPaper.y - found->top};
    pointed.place = placeOf(found->paragraph, each.pointedAt(line, inParagraph));
    pointed.isOnText = inParagraph.x >= line.left && inParagraph.x < line.right() && inParagraph.y >= line.top &&
                       inParagraph.y < line.top + line.height;
    return pointed;
}

std::optional<ShownPlace> DocumentPages::placeOnNextLine(DocumentPart of, const ShownPlace& place, int by, int x,
                                                         int page) {
    const ParagraphLayout& from = paragraph(of, place.place.paragraph, page);
    const PlacedLine now = lineAt(of, place.place.paragraph, from.lineOf(shownPlaceOf(from, place)), page);
    const std::vector<PlacedLine>& lines = of == DocumentPart::body ? lines_ : stacked_;
    const auto found = std::ranges::find_if(
        lines, [&](const PlacedLine& each) { return each.paragraph == now.paragraph && each.line == now.line; });
    auto number = found - lines.begin() + by;
    while (by > 0 && number < std::ssize(lines) && lines[number].start > 0) ++number;  // the same line on other pages
    if (found == lines.end() || number < 0 || number >= std::ssize(lines)) return {};
    const PlacedLine& next = lines[number];
    const ParagraphLayout& to = paragraph(of, next.paragraph, next.page);
    const LineLayout& line = to.lines()[at(next.line)];
    return placeOf(next.paragraph, to.placeAt(line, {x - format_.paper.margins.left, line.top}));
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
        for (const LineLayout& line : body.paragraph(i).lines()) widest = std::max(widest, line.right());
    return static_cast<int>(widest);
}
