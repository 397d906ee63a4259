#include "platform/richtext/pages.h"

#include "platform/richtext/layout.h"

#include <algorithm>
#include <cmath>

namespace {

std::size_t at(int number) { return static_cast<std::size_t>(number); }

int shownPlaceOf(const ParagraphLayout& paragraph, const ShownPlace& place) {
    return paragraph.shownPlace(place.place.character, place.isInField ? place.inField : 0);
}

ShownPlace placeOf(const ParagraphLayout& paragraph, int number, int shown) {
    const ParagraphLayout::SourcePlace source = paragraph.sourcePlace(shown);
    return {{number, source.character}, source.isInField, source.inField};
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
    for (const DocumentPart each : {DocumentPart::body, DocumentPart::header, DocumentPart::footer}) {
        part(each).isShown = each == DocumentPart::body || (format.hasHeaderAndFooter && !texts[each].empty());
        part(each).layout->layOut(texts[each], format.paper.room().width, format, fieldsChanged);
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
    return std::min(height, format_.paper.room().height / 3);  // the body needs its room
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

// A line that is higher than a page has one of its own.
void DocumentPages::breakPages() {
    lines_.clear();
    pageStarts_.assign(1, 0);
    const Rect room = areaOf(DocumentPart::body, 0);
    int page = 0, top = room.top;
    const auto startPage = [&] {
        pageStarts_.push_back(lines_.size());
        ++page;
        top = room.top;
    };
    DocumentLayout& body = *part(DocumentPart::body).layout;
    for (int i = 0; i < body.count(); ++i) {
        const ParagraphLayout* each = &body.laidOut(i, fields_, {page + 1, count_});
        if (each->source()->style.startsPage && lines_.size() > pageStarts_.back()) startPage();
        if (page == 0 || top > room.top) top += roomBefore(*each);
        if (top + each->lines()[0].height > room.bottom && lines_.size() > pageStarts_.back()) startPage();
        each = &body.laidOut(i, fields_, {page + 1, count_});  // its fields may tell the page
        for (int line = 0; line < static_cast<int>(each->lines().size()); ++line) {
            const LineLayout& lineLayout = each->lines()[at(line)];
            if (lineLayout.isGone()) continue;
            if (top + lineLayout.height > room.bottom && lines_.size() > pageStarts_.back()) startPage();
            lines_.push_back({i, line, page, top - lineLayout.top});
            top += lineLayout.height;
        }
        top += roomAfter(*each);
    }
}

// Header and footer

void DocumentPages::stackLines(DocumentPart of, int page) {
    stacked_.clear();
    if (!part(of).isShown) return;
    int top = areaOf(of, page).top;
    for (int i = 0; i < part(of).layout->count(); ++i) {
        const ParagraphLayout& each = paragraph(of, i, page);
        top += roomBefore(each);
        for (int line = 0; line < static_cast<int>(each.lines().size()); ++line)
            if (!each.lines()[at(line)].isGone()) stacked_.push_back({i, line, page, top});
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
DocumentPages::PlacedLine DocumentPages::lineAt(DocumentPart of, int paragraph, int line, int page) {
    if (of != DocumentPart::body) stackLines(of, page);
    const std::vector<PlacedLine>& lines = of == DocumentPart::body ? lines_ : stacked_;
    const auto behind = std::ranges::upper_bound(lines, std::pair(paragraph, line), {}, [](const PlacedLine& each) {
        return std::pair(each.paragraph, each.line);
    });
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
            each.draw(device, line, format_.paper.margins.left, placed.top, scale, marks);
        }
    }
}

// Places

PagePlace DocumentPages::caretAt(DocumentPart of, const ShownPlace& place, int page) {
    const ParagraphLayout& each = paragraph(of, place.place.paragraph, page);
    const int shown = shownPlaceOf(each, place), number = each.lineOf(shown);
    const PlacedLine placed = lineAt(of, place.place.paragraph, number, page);
    const int left = format_.paper.margins.left;
    if (placed.paragraph < 0) return {placed.page, {left, placed.top, left + 1, placed.top + twipsPerPoint * 10}};
    const bool isItself = placed.paragraph == place.place.paragraph && placed.line == number;
    const ParagraphLayout& found = paragraph(of, placed.paragraph, placed.page);
    const LineLayout& line = found.lines()[at(placed.line)];
    const int x = left + static_cast<int>(std::lround(isItself ? found.edgeIn(line, shown) : line.right()));
    return {placed.page, {x, placed.top + line.top, x + 1, placed.top + line.top + line.height}};
}

std::vector<Rect> DocumentPages::areasOf(DocumentPart of, const ShownPlace& start, const ShownPlace& end, int page) {
    std::vector<Rect> areas;
    for (const PlacedLine& placed : linesOf(of, page)) {
        if (placed.paragraph < start.place.paragraph || placed.paragraph > end.place.paragraph) continue;
        const ParagraphLayout& each = paragraph(of, placed.paragraph, page);
        const LineLayout& line = each.lines()[at(placed.line)];
        const int from = placed.paragraph == start.place.paragraph ? shownPlaceOf(each, start) : 0;
        const int to = placed.paragraph == end.place.paragraph ? shownPlaceOf(each, end) : line.end + 1;
        if (from > line.end || to < line.start || from == to) continue;
        const double left = from <= line.start ? line.left : each.edgeIn(line, from);
        // An end of a paragraph that is marked with it is seen as a blank.
        const double right = to > line.end ? line.right() + 60 : each.edgeIn(line, to);
        const int margin = format_.paper.margins.left, top = placed.top + line.top;
        if (right > left)
            areas.push_back(
                {margin + static_cast<int>(left), top, margin + static_cast<int>(right), top + line.height});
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
    const std::span<const PlacedLine> lines = linesOf(of, page);
    PointedPlace pointed = {.part = of};
    if (lines.empty()) return pointed;
    const PlacedLine* found = &lines[0];
    for (const PlacedLine& placed : lines) {
        const LineLayout& line = paragraph(of, placed.paragraph, page).lines()[at(placed.line)];
        if (placed.top + line.top <= onPaper.y) found = &placed;
    }
    const ParagraphLayout& each = paragraph(of, found->paragraph, page);
    const LineLayout& line = each.lines()[at(found->line)];
    const double x = onPaper.x - format_.paper.margins.left;
    pointed.place = placeOf(each, found->paragraph, each.placeIn(line, x));
    pointed.isOnText = x >= line.left && x < line.right() && onPaper.y >= found->top + line.top &&
                       onPaper.y < found->top + line.top + line.height;
    return pointed;
}

ShownPlace DocumentPages::endOfLine(DocumentPart of, const ShownPlace& place, LineEnd end) {
    const ParagraphLayout& each = paragraph(of, place.place.paragraph, 0);
    const LineLayout& line = each.lines()[at(each.lineOf(shownPlaceOf(each, place)))];
    return placeOf(each, place.place.paragraph, end == LineEnd::start ? line.start : each.lastPlaceOn(line));
}
