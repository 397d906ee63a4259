// The view of a document: pages one below the other, the selection and the caret.
#include "platform/richtext/editor_state.h"
#include "platform/richtext/layout.h"
#include "platform/windows/control_base.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int edge = 8;       // the space around the text if its margins are not shown, in pixels
constexpr int sheetGap = 12;  // the space between the sheets of the preview

}  // namespace

BarsView DocumentEditor::State::barsView() const {
    return {.hasToolBar = !isPreview && options.toolBar,
            .hasRuler = !isPreview && options.ruler,
            .hasTabBar = !isPreview && options.tabBar,
            .isMetric = options.metric,
            .width = clientRect(window).width(),
            .textLeft = double(edge - scrolled.x),
            .pixelsPerTwip = pixelsPerTwip(),
            .textWidth = paper.room().width,
            .letters = letters(),
            .paragraph = paragraph()};
}

Rect DocumentEditor::State::room() const {
    Rect area = clientRect(window);
    area.top = std::min(area.bottom, EditorBars::height(barsView()));
    return area;
}

// The positions and sizes of pages, in pixels, before they are scrolled

Size DocumentEditor::State::pageSize() const {
    const Size twips = isPreview ? paper.size : paper.room();
    const int around = isPreview ? 0 : 2 * edge;
    return {rounded(twips.width * pixelsPerTwip()) + around, rounded(twips.height * pixelsPerTwip()) + around};
}

Rect DocumentEditor::State::pageArea(int number) const {
    const Size size = pageSize();
    const int gap = isPreview ? sheetGap : 1;
    const int left = isPreview ? std::max(gap, (room().width() - size.width) / 2) : 0;
    return rectAt({left, (isPreview ? gap : 0) + number * (size.height + gap)}, size);
}

Size DocumentEditor::State::contentSize() const {
    const Rect last = pageArea(pages.count() - 1);
    const int around = isPreview ? sheetGap : 0;
    int width = last.right + around;
    if (!options.wordWrap) width = std::max(width, rounded(pages.widestLine() * pixelsPerTwip()) + 2 * edge);
    return {width, last.bottom + around};
}

// Convert positions between the window and the paper

int DocumentEditor::State::pageAt(Point client) const {
    const int y = client.y - room().top + scrolled.y, height = pageArea(1).top - pageArea(0).top;
    return std::clamp(y / std::max(1, height), 0, pages.count() - 1);
}

Point DocumentEditor::State::paperCorner(int number) const {
    const Rect area = pageArea(number);
    Point corner = {area.left - scrolled.x, area.top - scrolled.y + room().top};
    if (isPreview) return corner;
    return {corner.x + edge - rounded(paper.margins.left * pixelsPerTwip()),
            corner.y + edge - rounded(paper.margins.top * pixelsPerTwip())};
}

Point DocumentEditor::State::onPaper(int number, Point client) const {
    const Point corner = paperCorner(number);
    return {rounded((client.x - corner.x) / pixelsPerTwip()), rounded((client.y - corner.y) / pixelsPerTwip())};
}

Rect DocumentEditor::State::inWindow(int number, const Rect& onPaper) const {
    const double scale = pixelsPerTwip();
    return Rect{rounded(onPaper.left * scale), rounded(onPaper.top * scale), rounded(onPaper.right * scale),
                rounded(onPaper.bottom * scale)}
        .movedBy(paperCorner(number));
}

Rect DocumentEditor::State::caretArea() {
    const PaperArea place = pages.caretAt(part, caret, page);
    Rect area = inWindow(place.page, place.area);
    area.right = area.left + 1;
    return area;
}

// Scrolling

void DocumentEditor::State::scrollTo(Point to) {
    const Size content = contentSize(), seen = room().size();
    scrolled = {std::clamp(to.x, 0, std::max(0, content.width - seen.width)),
                std::clamp(to.y, 0, std::max(0, content.height - seen.height))};
    updateBars();
    invalidate(window);
}

// Updates the scroll bars that the window has according to its style.
void DocumentEditor::State::updateBars() {
    const auto show = [&](ScrollDirection direction, int most, int page, int position) {
        setScrollBar(window, direction, {0, most - 1, page, position, most > page});
    };
    // Showing one scroll bar makes the visible area smaller, so the other scroll bar may become necessary.
    const std::uint32_t style = styleOf(window);
    if (style & styleVerticalScroll) show(ScrollDirection::vertical, contentSize().height, room().height(), scrolled.y);
    if (style & styleHorizontalScroll)
        show(ScrollDirection::horizontal, contentSize().width, room().width(), scrolled.x);
}

void DocumentEditor::State::scroll(unsigned message, int code) {
    const bool isVertical = message == messageVerticalScroll;
    const int line = rounded(pixelsPerInch() / 5);
    const int page = std::max(line, (isVertical ? room().height() : room().width()) - line);
    int Point::*const way = isVertical ? &Point::y : &Point::x;
    Point to = scrolled;
    const std::pair<int, int> steps[] = {
        {scrollLineUp, -line}, {scrollLineDown, line}, {scrollPageUp, -page}, {scrollPageDown, page}};
    for (const auto& [each, by] : steps)
        if (each == code) to.*way += by;
    if (code == scrollThumb || code == scrollTrack) to.*way = heldScrollPosition();
    if (code == scrollTop) to.*way = 0;
    if (code == scrollBottom) to.*way = isVertical ? contentSize().height : contentSize().width;
    scrollTo(to);
}

void DocumentEditor::State::turnWheel(int way) {
    constexpr int step = 120;
    scrollTo({scrolled.x, scrolled.y - rounded(way * pixelsPerInch() * 0.6 / step)});
}

void DocumentEditor::State::showCaret() {
    restartCaret();
    const Rect at = caretArea(), seen = room();
    Point to = scrolled;
    if (at.bottom > seen.bottom) to.y += at.bottom - seen.bottom + edge;
    if (at.top < seen.top || at.height() > seen.height()) to.y += at.top - seen.top - edge;
    if (at.right > seen.right) to.x += at.right - seen.right + seen.width() / 4;
    if (at.left < seen.left) to.x += at.left - seen.left - seen.width() / 4;
    scrollTo(to);
}

// Painting

DocumentMarks DocumentEditor::State::marks() const {
    if (isPreview) return {};
    return {.returns = options.returns,
            .tabs = options.tabs,
            .spaces = options.spaces,
            .pictureFrames = options.pictureFrames,
            .fieldBackground = options.fields ? std::optional(options.fieldBackground) : std::nullopt};
}

void DocumentEditor::State::paintSelection(DeviceContext& device, int number) {
    if (anchor == caret || isPreview || (part != DocumentPart::body && number != page)) return;
    const bool isForwards = typed ? anchor.inField <= caret.inField : anchor.place <= caret.place;
    Region selected;
    for (const Rect& area : pages.areasOf(part, isForwards ? anchor : caret, isForwards ? caret : anchor, number))
        selected |= Region(inWindow(number, area));
    if (selected.empty()) return;
    const KeepState keep(device);
    device.setClip(selected & device.clip());
    device.fill(selected, systemColor(colorHighlight));
    DocumentMarks look = marks();
    look.fieldBackground.reset();
    look.letterColor = systemColor(colorHighlightText);
    pages.draw(device, number, paperCorner(number), pixelsPerInch(), look);
}

void DocumentEditor::State::paint(DeviceContext& device) {
    const Rect seen = room();
    bars.paint(device, barsView());
    const KeepState keep(device);
    device.setClip(Region(seen) & device.clip());
    device.fill(seen, isPreview ? systemColor(colorWorkspace) : options.background);
    const int last = pageAt({0, seen.bottom});
    for (int number = pageAt({0, seen.top}); number <= last; ++number) {
        const Rect area = pageArea(number).movedBy(-scrolled.x, seen.top - scrolled.y);
        if (isPreview)
            device.fill(area, options.background);
        else if (number + 1 < pages.count())
            device.fill({seen.left, area.bottom, seen.right, area.bottom + 1}, systemColor(colorButtonShadow));
        pages.draw(device, number, paperCorner(number), pixelsPerInch(), marks());
        paintSelection(device, number);
    }
    if (focusWindow() == window && hasCaret() && !isPreview) drawCaret(window, device, caretArea());
}
