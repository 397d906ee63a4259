/*
 * Turns drawing calls into calls on a Surface. Coordinates are moved by offset() on the way, and
 * the pen, brush, colours and clip come from state_, whose clip is already in the coordinates of
 * the surface. Straight lines and the frames of rectangles are cut into strips and end in fill();
 * other shapes are collected in a PaintedShape, which paint() completes with the current state.
 * Anything outside the clip is dropped before it reaches the surface. Functions that need another
 * pen or brush change state_ for a moment and put it back.
 */
#include "platform/draw/cairo_paint.h"
#include "platform/draw/primitives.h"

#include <array>
#include <numeric>

namespace {

// The resolution of a usual screen. On finer devices, patterns are drawn with larger dots and patterned lines are
// wider, because single pixels would hardly be visible.
constexpr int usualDotsPerInch = 96;

FontHandle systemFont(const DeviceTraits& traits) {
    const auto prepare = [](int dotsPerInch) {
        return prepareFont({.face = u"Tahoma", .height = heightOfPoints(8, dotsPerInch)}, dotsPerInch);
    };
    static const FontHandle usual = prepare(usualDotsPerInch);  // kept, because a device context is made for each paint
    return traits.dotsPerInchDown == usualDotsPerInch ? usual : prepare(traits.dotsPerInchDown);
}

}  // namespace

// Lengths alternate between drawn parts and gaps, beginning with a drawn part, and count pattern
// pixels. An empty result means that the pen has no pattern, which penWidth() and drawStrip()
// test. The arrays are static because the span only points to them.
std::span<const int> dashesOf(PenStyle style) {
    static constexpr int dash[] = {18, 6}, dot[] = {3, 3}, dashDot[] = {9, 6, 3, 6}, dashDotDot[] = {9, 3, 3, 3, 3, 3};
    switch (style) {
        case PenStyle::dash:
            return dash;
        case PenStyle::dot:
            return dot;
        case PenStyle::dashDot:
            return dashDot;
        case PenStyle::dashDotDot:
            return dashDotDot;
        default:
            return {};
    }
}

PaintedShape PaintedShape::movedBy(Point by) const {
    PaintedShape moved = *this;
    moved.box = box.movedBy(by);
    for (Point& point : moved.points) point = {point.x + by.x, point.y + by.y};
    for (CurvePoint& point : moved.curve) point = {point.x + by.x, point.y + by.y, point.width};
    // The pattern moves along with the shape, so its dots keep their places relative to the edges.
    moved.patternOrigin = {patternOrigin.x + by.x, patternOrigin.y + by.y};
    return moved;
}

DeviceContext::DeviceContext(Surface& surface) : DeviceContext(surface, {}, surface.area()) {}

// `visible` is in the coordinates of the surface and limits the clip for good: setClip()
// intersects each new region with it.
DeviceContext::DeviceContext(Surface& surface, Point corner, Region visible)
    : surface_(&surface), corner_(corner), visible_(std::move(visible)) {
    state_.font = systemFont(traits());
    state_.clip = visible_;
}

// A null font selects the system font, so text can be drawn at any time. Like the setters below,
// this returns the former value, with which the caller can restore it.
FontHandle DeviceContext::setFont(FontHandle font) {
    return std::exchange(state_.font, font ? std::move(font) : systemFont(traits()));
}
Pen DeviceContext::setPen(const Pen& pen) { return std::exchange(state_.pen, pen); }
Brush DeviceContext::setBrush(const Brush& brush) { return std::exchange(state_.brush, brush); }
Color DeviceContext::setTextColor(Color color) { return std::exchange(state_.textColor, color); }
Color DeviceContext::setBackgroundColor(Color color) { return std::exchange(state_.backgroundColor, color); }
bool DeviceContext::setOpaque(bool opaque) { return std::exchange(state_.opaque, opaque); }
Point DeviceContext::setOrigin(Point origin) { return std::exchange(state_.origin, origin); }

// Clip

void DeviceContext::setClip(const Region& region) { state_.clip = region.movedBy(corner_) & visible_; }
// Undoes only the shift by corner_, as setClip() applies only that one. So setOrigin() moves
// drawings but not the clip.
Region DeviceContext::clip() const { return state_.clip.movedBy({-corner_.x, -corner_.y}); }
bool DeviceContext::reaches(const Rect& area) const { return state_.clip.meets(area.movedBy(offset())); }

// Areas

void DeviceContext::fill(const Rect& area, Color color) {
    const Rect place = area.movedBy(offset());
    if (meet(place, state_.clip.bounds())) surface_->fill(state_.clip, place, color);
}

void DeviceContext::fill(const Rect& area) {
    if (area.empty() || state_.brush.style == BrushStyle::none) return;
    if (state_.brush.style == BrushStyle::solid) return fill(area, state_.brush.color);
    // The pattern starts at the corner of the area, so two adjacent areas don't necessarily
    // continue each other's pattern.
    fillWithPattern(area, {area.left, area.top});
}

// paint() takes the pen from state_, so the pen is taken away meanwhile; otherwise the area would
// get an outline.
void DeviceContext::fillWithPattern(const Rect& area, Point origin) {
    const Pen pen = std::exchange(state_.pen, noPen);
    paint({.box = area, .patternOrigin = origin});
    state_.pen = pen;
}

void DeviceContext::fill(const Region& region, Color color) {
    for (const Rect& area : region.rects()) fill(area, color);
}

// Shapes

int DeviceContext::patternPixel() const {
    // Rounded to the nearest whole number, but at least 1: 300 dots per inch give 348 / 96 = 3,
    // and 600 give 6.
    return std::max(1, (traits().dotsPerInchDown + usualDotsPerInch / 2) / usualDotsPerInch);
}

// A patterned pen ignores its own width and is one pattern pixel wide. Other pens are at least 1
// pixel wide, so a width of 0 still draws.
int DeviceContext::penWidth() const {
    return dashesOf(state_.pen.style).empty() ? std::max(1, state_.pen.width) : patternPixel();
}

void DeviceContext::paint(PaintedShape shape) {
    // Points further away than this are never visible, but sums with their coordinates could overflow.
    constexpr int farthest = 1 << 28;
    // This must come before the shape is moved, since the sums arise there.
    for (Point& point : shape.points)
        point = {std::clamp(point.x, -farthest, farthest), std::clamp(point.y, -farthest, farthest)};
    shape = shape.movedBy(offset());
    shape.pen = state_.pen;
    shape.pen.width = penWidth();
    shape.brush = state_.brush;
    shape.opaque = state_.opaque;
    shape.backgroundColor = state_.backgroundColor;
    shape.patternPixel = patternPixel();
    // boundsOf() has to see the finished shape, because the width of the pen can make it larger
    // than its box.
    if (state_.clip.meets(boundsOf(shape))) surface_->paint(state_.clip, shape);
}

// Fills a straight line with the colour and pattern of the pen. `across` is true if the line is horizontal.
void DeviceContext::drawStrip(const Rect& strip, bool across) {
    const Pen& pen = state_.pen;
    const std::span<const int> dashes = dashesOf(pen.style);
    if (dashes.empty()) return fill(strip, pen.color);
    // The gaps show the background colour only in opaque mode; otherwise what was there before
    // remains.
    if (state_.opaque) fill(strip, state_.backgroundColor);
    const int total = std::accumulate(dashes.begin(), dashes.end(), 0) * patternPixel();

    // Only the visible part is divided into dashes, so a very long line costs no more than a short
    // one.
    const Rect seen = intersection(strip.movedBy(offset()), state_.clip.bounds()).movedBy(-offset().x, -offset().y);
    const int begin = across ? strip.left : strip.top, end = across ? seen.right : seen.bottom;
    const int hidden = seen.empty() ? 0 : (across ? seen.left : seen.top) - begin;
    // Skips whole repetitions of the pattern, so the dashes stay in place whatever the clip is. If
    // a pattern of 24 pixels has 100 hidden ones, drawing begins at 100 / 24 * 24 = 96, where a
    // dash starts.
    int place = begin + hidden / total * total;
    for (std::size_t i = 0; place < end; i = (i + 1) % dashes.size()) {
        const int next = std::min(end, place + dashes[i] * patternPixel());
        if (i % 2 == 0)
            fill(across ? Rect{place, strip.top, next, strip.bottom} : Rect{strip.left, place, strip.right, next},
                 pen.color);
        place = next;
    }
}

// The upper and lower strips include the corners, and the side strips fit between them, so no
// pixel is covered by two strips. A dash pattern begins anew on each side.
void DeviceContext::drawFrame(const Rect& outside, const Rect& inside) {
    drawStrip({outside.left, outside.top, outside.right, inside.top}, true);
    drawStrip({outside.left, inside.bottom, outside.right, outside.bottom}, true);
    drawStrip({outside.left, inside.top, inside.left, inside.bottom}, false);
    drawStrip({inside.right, inside.top, outside.right, inside.bottom}, false);
}

void DeviceContext::rectangle(const Rect& box) {
    if (box.empty()) return;
    // Without a pen, the last column and row stay empty: a box of 10 by 10 fills 9 by 9 pixels.
    if (state_.pen.style == PenStyle::none) return fill({box.left, box.top, box.right - 1, box.bottom - 1});
    const int width = penWidth();
    // An insideFrame pen stays within the box. Other pens straddle its edge: of a width of 3, one
    // pixel lies outside and two inside.
    const Rect outside = state_.pen.style == PenStyle::insideFrame ? box : box.grownBy(width / 2);
    Rect inside = outside.grownBy(-width);
    // The pen is so thick that it covers the whole box. An empty `inside` makes the next fill() do
    // nothing, and one strip along the longer side replaces the frame.
    if (inside.empty()) inside = {outside.left, outside.top, outside.left, outside.top};
    fill(inside);
    if (inside.empty()) return drawStrip(outside, outside.width() >= outside.height());
    drawFrame(outside, inside);
}

void DeviceContext::roundRectangle(const Rect& box, Size cornerEllipse) {
    if (box.empty()) return;
    // Without a usable corner ellipse, the corners are square.
    if (cornerEllipse.width <= 0 || cornerEllipse.height <= 0) return rectangle(box);
    paint({.kind = PaintedShape::Kind::roundRectangle,
           .box = box,
           .cornerEllipse = cornerEllipse,
           .patternOrigin = {box.left, box.top}});
}

void DeviceContext::ellipse(const Rect& box) {
    if (!box.empty()) paint({.kind = PaintedShape::Kind::ellipse, .box = box, .patternOrigin = {box.left, box.top}});
}

void DeviceContext::polygon(std::span<const Point> corners) {
    if (corners.size() < 2) return;
    paint({.kind = PaintedShape::Kind::polygon,
           .points = {corners.begin(), corners.end()},
           .patternOrigin = corners.front()});
}

// The end point is not drawn. From x = 5 to 10 the pixels 5 to 9 are drawn; from 10 to 5 it is 10
// down to 6, hence the + 1 below.
void DeviceContext::line(Point from, Point to) {
    if (from == to || state_.pen.style == PenStyle::none) return;
    // lines() finds this pair slanted and paints it, so the two functions don't call each other
    // endlessly.
    if (from.x != to.x && from.y != to.y) return lines(std::array{from, to});
    // An even width has its extra pixel above or to the left: with 4, the rows from y - 2 to y + 1
    // are drawn.
    const int width = penWidth(), before = width / 2;
    if (from.y == to.y) {
        const auto [left, right] = from.x < to.x ? std::pair(from.x, to.x) : std::pair(to.x + 1, from.x + 1);
        drawStrip({left, from.y - before, right, from.y - before + width}, true);
    } else {
        const auto [top, bottom] = from.y < to.y ? std::pair(from.y, to.y) : std::pair(to.y + 1, from.y + 1);
        drawStrip({from.x - before, top, from.x - before + width, bottom}, false);
    }
}

void DeviceContext::lines(std::span<const Point> points) {
    if (points.size() < 2 || state_.pen.style == PenStyle::none) return;
    // One slanted segment is enough to paint the whole line as a shape. Otherwise each segment
    // goes through line(): it leaves out its end, which the next segment draws as its start, so
    // only the last point of all is missing.
    const bool slanted = std::ranges::adjacent_find(points, [](const Point& a, const Point& b) {
                             return a.x != b.x && a.y != b.y;
                         }) != points.end();
    if (!slanted) {
        for (std::size_t i = 1; i < points.size(); ++i) line(points[i - 1], points[i]);
        return;
    }
    paint({.kind = PaintedShape::Kind::lines, .points = {points.begin(), points.end()}});
}

void DeviceContext::focusRectangle(const Rect& box) {
    if (box.empty()) return;
    const KeepState keep(*this);
    state_.brush = {BrushStyle::dots, systemColor(colorWindowText)};
    state_.opaque = false;
    // What remains of the box after its inside is cut out is a frame one pattern pixel thick. Its
    // sides share one pattern origin, so that the dots continue around the corners.
    const Region frame = Region(box) - Region(box.grownBy(-patternPixel()));
    for (const Rect& side : frame.rects()) fillWithPattern(side, {box.left, box.top});
}

void DeviceContext::draw(const Icon& sign, const Rect& box, Color color) {
    const KeepState keep(*this);
    state_.pen = noPen;
    state_.brush = {BrushStyle::solid, color};
    paint({.kind = PaintedShape::Kind::sign, .box = box, .sign = sign});
}

// Pictures

void DeviceContext::draw(const Bitmap& bitmap, Point corner) {
    draw(bitmap, bitmap.area(), rectAt(corner, bitmap.area().size()));
}

void DeviceContext::draw(const Bitmap& bitmap, const Rect& to) { draw(bitmap, bitmap.area(), to); }

void DeviceContext::draw(const Bitmap& bitmap, const Rect& from, const Rect& to) {
    if (from.empty() || to.empty() || !reaches(to)) return;
    // `from` counts pixels of the bitmap, so only the target is moved.
    surface_->place(state_.clip, bitmap, from, to.movedBy(offset()));
}

// Returns the area that the caller must draw again.
Region DeviceContext::scroll(const Rect& area, Point by) {
    const Region seen = state_.clip & area.movedBy(offset());
    // Only pixels whose source is visible too can be moved. If rows 0 to 100 are seen and move up
    // by 20, rows 0 to 80 are filled this way and 80 to 100 are returned.
    const Region moved = seen & seen.movedBy(by);
    Region uncovered = seen;
    // If the surface can't move its pixels, nothing is subtracted and the whole visible area is
    // returned.
    if (moved.empty() || surface_->move(moved, by)) uncovered -= moved;
    return uncovered.movedBy({-offset().x, -offset().y});
}
