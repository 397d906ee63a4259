/*
 * Collects the shapes of a chart, brings them into the order of drawing, draws them on a device
 * and tells which of them is at a point. The functions that take shapes resolve their colours at
 * once and append them to one list, each with its bounds and depth. After the last shape,
 * arrange() sorts this list from back to front, with flat shapes behind none of the 3D ones, and
 * may drop covered shapes. Drawing then walks the list forwards and the hit test walks it
 * backwards, so both rely on that order. Pointers returned by hitTest() and find() lead into the
 * list and become invalid when it changes.
 */
#include "engine/graph/picture.h"

#include "engine/graph/covered.h"
#include "engine/graph/graph.h"
#include "engine/graph/symbols.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <tuple>
#include <utility>

// The width is meant for 96 dots per inch and is scaled to the device, rounded down. At 300 dots
// per inch, a width of 2 gives 2 * 300 / 96 = 6. Widths below 1 count as 1, and the result is at
// least 1, so a line can't vanish on a coarse device.
int grLineWidth(const DeviceContext& device, int width) {
    constexpr int screen = 96;
    return std::max(1, std::max(1, width) * device.traits().dotsPerInchDown / screen);
}

namespace {

// Cuts off the top byte, so that colours can be compared with white or with the palette.
Color resolved(std::uint32_t color) { return grResolveColor(color) & 0xFFFFFF; }

Color chosen(const CgrColorSet& colors, ColorChoice choice) {
    return resolved(choice == ColorChoice::foreground   ? colors.foreground
                    : choice == ColorChoice::background ? colors.background
                                                        : colors.shade);
}

constexpr int farthestAway = 1 << 24;  // larger than any picture, but can be added without an overflow

// Ordering

using Depth = std::pair<int, int>;

// Sorts the shapes of a 3D chart into the order of drawing. Shapes with a key are ordered by it, the highest first, and
// by their depth only if the keys are the same. Shapes without a key are ordered by their depth, the farthest first.
// Each of them is inserted before the first shape with a key that is nearer to the viewer.
class DepthOrder {
public:
    // Keeps a reference to the shapes, so they must stay in place until of() has returned.
    DepthOrder(const std::vector<CgrPrimitive>& parts, bool byNearest) : parts_(parts), byNearest_(byNearest) {}

    // Takes and returns indexes into the shapes. Example without byNearest: A has key 2 and depth
    // 5, B has key 1 and depth 9, C has no key and depth 7. The keys put A before B although B is
    // farther away. C is farther than A, so the result is C, A, B.
    std::vector<std::size_t> of(std::vector<std::size_t> solid) const {
        if (byNearest_) std::ranges::reverse(solid);  // of two shapes with the same depth, the later one comes first
        // The sorts and the partition must be stable: each keeps the order of the step before it
        // where its own criterion finds no difference.
        std::ranges::stable_sort(solid, std::greater(), [&](std::size_t part) { return depthOf(part); });
        const auto free = std::ranges::stable_partition(
            solid, [&](std::size_t part) { return parts_[part].key != CgrPicture::noKey; });
        const auto withKeys = std::span(solid).first(solid.size() - free.size());
        std::ranges::stable_sort(withKeys, std::greater(), [&](std::size_t part) { return parts_[part].key; });

        std::vector<std::size_t> order;
        auto next = free.begin();
        // The shapes without a key are sorted by depth, so the first one that isn't before this
        // shape ends the search for all that follow it.
        for (const std::size_t part : withKeys) {
            while (next != free.end() && isBefore(*next, part)) order.push_back(*next++);
            order.push_back(part);
        }
        // What is left comes before none of the shapes with keys. If there are no keys at all,
        // this is the whole list.
        order.insert(order.end(), next, free.end());
        return order;
    }

private:
    // The second number decides if the first is the same. Take a floor from z = 0 to 100 and a bar
    // from 40 to 60: by the farthest point, the floor is drawn first (100 against 60), by the
    // nearest point, the bar is (40 against 0).
    Depth depthOf(std::size_t part) const {
        const CgrPrimitive& each = parts_[part];
        return byNearest_ ? Depth(each.nearest, each.farthest) : Depth(each.farthest, each.nearest);
    }
    // With the same depth, a shape without a key is drawn before the one with a key if byNearest
    // is set, and after it otherwise.
    bool isBefore(std::size_t part, std::size_t other) const {
        return byNearest_ ? depthOf(part) >= depthOf(other) : depthOf(part) > depthOf(other);
    }

    const std::vector<CgrPrimitive>& parts_;
    const bool byNearest_;
};

// Twice the area of the outline. It is positive if the outline runs counter-clockwise.
long long twiceArea(std::span<const Point3> points) {
    long long sum = 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const Point3 &a = points[i], &b = points[(i + 1) % points.size()];
        // Since y grows downwards, the square (0,0), (10,0), (10,10), (0,10) runs clockwise on the
        // screen and gives (10 + 10) * (0 - 10) = -200. The sums are widened because the corners
        // aren't limited before add().
        sum += (static_cast<long long>(a.y) + b.y) * (static_cast<long long>(b.x) - a.x);
    }
    return sum;
}

// If a line goes up and down many times within one column of pixels, only its highest and its lowest point in this
// column can be seen. So the other points in the column are dropped, except the first two and the last two there. These
// decide the shape of the corners.
std::vector<Point3> withoutRepeats(std::vector<Point3> points) {
    // As many points as a longer run can keep, so shorter runs are left as they are.
    constexpr std::ptrdiff_t fewest = 6;
    const auto isSame = [](const Point3& a, const Point3& b) { return a.x == b.x && a.y == b.y && a.z == b.z; };
    // Equal neighbours must go first. Otherwise they could take the places of the first two or
    // last two points, which give the corners their direction.
    points.erase(std::unique(points.begin(), points.end(), isSame), points.end());
    auto kept = points.begin();
    // Each round handles one run of neighbouring points with the same x. If the line returns to
    // this column later, that is another run.
    for (auto first = points.begin(), end = first; first != points.end(); first = end) {
        end = std::find_if(first, points.end(), [&](const Point3& each) { return each.x != first->x; });
        if (end - first <= fewest) {
            // As long as nothing was dropped, the points are already in place, and a range must
            // not be moved onto itself.
            kept = kept == first ? end : std::move(first, end, kept);
            continue;
        }
        const auto [low, high] = std::ranges::minmax_element(first, end, {}, &Point3::y);
        // Sorting restores the order along the line, and a point chosen twice is written once. If
        // the y of a run are 5, 9, 1, 7, 3, 8, 4, 6, the places are 0, 1, 2, 1, 6, 7, and 5, 9, 1,
        // 4, 6 remain. No point is overwritten before it is read, because `kept` is never ahead of
        // the place.
        std::array places = {first, first + 1, low, high, end - 2, end - 1};
        std::ranges::sort(places);
        const auto last = std::unique(places.begin(), places.end());
        for (auto place = places.begin(); place != last; ++place) *kept++ = **place;
    }
    points.erase(kept, points.end());
    return points;
}

// Drawing

std::vector<Point> flat(std::span<const Point3> points) {
    std::vector<Point> result;
    result.reserve(points.size());
    for (const Point3& point : points) result.push_back({point.x, point.y});
    return result;
}

// The fill is an index into the table, so the order of the table matters. Zero and numbers outside
// it give a solid brush.
Brush brushOf(int fill, Color color) {
    static constexpr BrushStyle hatches[] = {
        BrushStyle::solid,          BrushStyle::horizontal, BrushStyle::vertical,     BrushStyle::fallingDiagonal,
        BrushStyle::risingDiagonal, BrushStyle::cross,      BrushStyle::diagonalCross};
    return {fill > 0 && fill < static_cast<int>(std::size(hatches)) ? hatches[fill] : BrushStyle::solid, color};
}

// Returns the hatch that replaces a colour on a device with only black and white. Neighbouring colours of the palette
// get different hatches.
int hatchFor(Color color) {
    constexpr int paletteColors = 16, hatches = 6;
    for (int i = 0; i < paletteColors; ++i)
        if (grSeriesPaletteColor(i) == color) return i % hatches + 1;
    // Other colours get hatch 1 or 2 by their lowest bit. The result is never 0, which would mean
    // a solid area.
    return static_cast<int>(color & 1) + 1;
}

// With more than two colours, a hatch has the colour of the outline on the colour of the area.
// With only two, a hatch stands for the colour itself: a fill that was set is kept, and other
// areas that aren't white get one from hatchFor().
void drawArea(DeviceContext& device, const CgrPrimitive& part) {
    if (device.traits().colors > 2) {
        device.setBackgroundColor(part.color);
        device.setBrush(brushOf(part.fill, part.fill ? part.outline : part.color));
    } else {
        device.setBackgroundColor(white);
        device.setBrush(part.color == white ? Brush{} : brushOf(part.fill ? part.fill : hatchFor(part.color), black));
    }
    device.setOpaque(true);
    device.setPen({PenStyle::solid, grLineWidth(device, 0), part.outline});
    if (part.isUpright())
        device.rectangle({part.bounds.left, part.bounds.top, part.bounds.right, part.bounds.bottom});
    else
        device.polygon(flat(part.points));
}

// The style is an index into the table, which must therefore follow the order of GraphLine. Values
// outside it, also negative ones, which become huge when converted, give a solid line.
void drawLines(DeviceContext& device, const CgrPrimitive& part) {
    static constexpr PenStyle styles[] = {PenStyle::solid,   PenStyle::dash,       PenStyle::dot,
                                          PenStyle::dashDot, PenStyle::dashDotDot, PenStyle::none};
    const auto style = static_cast<std::size_t>(part.style);
    device.setOpaque(false);
    device.setPen({style < std::size(styles) ? styles[style] : PenStyle::solid, grLineWidth(device, part.width),
                   device.traits().colors > 2 ? part.color : black});
    device.lines(flat(part.points));
}

// Draws a picture over another one.
void lay(const Bitmap& picture, Bitmap& onto, Point corner) {
    // Limits the copying to pixels that both pictures have. The corner may therefore be negative
    // or lie outside.
    const Rect covered = intersection(picture.area().movedBy(corner.x, corner.y), onto.area());
    for (int y = covered.top; y < covered.bottom; ++y) {
        const std::uint32_t* from = picture.row(y - corner.y) + covered.left - corner.x;
        std::uint32_t* to = onto.row(y) + covered.left;
        for (int x = covered.left; x < covered.right; ++x, ++from, ++to) {
            // The top byte of a pixel is its opacity. The colours of `picture` must already be
            // multiplied by it, otherwise the sum below could carry over into the next channel.
            const std::uint32_t through = 255 - (*from >> 24);
            if (through == 0) {
                *to = *from;
            } else if (through < 255) {
                // Multiplies two colour channels at a time by `through`, and divides the products by 255.
                const auto dimmed = [&](std::uint32_t two) {
                    // Each channel has 16 bits for its product, and 255 * 254 + 128 still fits.
                    // Example: 200 * 128 + 128 = 25728, plus its upper byte 100 is 25828, and the
                    // upper byte of this is 100, which is 200 * 128 / 255 rounded.
                    const std::uint32_t product = two * through + 0x800080;
                    return (product + ((product >> 8) & 0xFF00FF)) >> 8 & 0xFF00FF;
                };
                *to = *from + (dimmed(*to & 0xFF00FF) | dimmed(*to >> 8 & 0xFF00FF) << 8);
            }
        }
    }
}

// Drawing the shape of a symbol takes long. So if many symbols are drawn as pixels, copies of them are collected on a
// separate picture. A shape is drawn again only if the next symbol looks different.
class SignLayer {
public:
    // If there are few symbols, or no layer can be used, `layer_` stays empty and draw() sends
    // each symbol straight to the device.
    SignLayer(DeviceContext& device, const std::vector<CgrPrimitive>& parts) : device_(device) {
        constexpr std::ptrdiff_t many = 200;
        const auto isSign = [](const CgrPrimitive& part) { return part.kind == CgrPrimitive::Kind::symbol; };
        if (std::ranges::count_if(parts, isSign) < many) return;
        Rect area;
        for (const CgrPrimitive& part : parts)
            if (isSign(part)) area = boundsOf(area, part.bounds);
        // The picture of a symbol extends beyond its bounds by this margin, which draw() subtracts
        // again. Parts out of reach of the device need no pixels.
        area_ = intersection(area.grownBy(grAroundSymbol), device.reach());
        if (!area_.empty() && device.surface().compatible({1, 1})) layer_ = Bitmap(area_.width(), area_.height());
    }

    void draw(const CgrPrimitive& part) {
        const Icon* const sign = grSymbol(part.symbol);
        if (!sign) return;
        if (layer_.pixels.empty()) return device_.draw(*sign, part.bounds, part.color);
        const Size size = part.bounds.size();
        // Only the latest shape is remembered, which is enough for a series whose symbols follow
        // each other and look the same.
        if (copied_ != std::tuple(part.symbol, size.width, size.height, part.color)) {
            copied_ = {part.symbol, size.width, size.height, part.color};
            copy_ = grSymbolPicture(part.symbol, size, part.color);
        }
        const Point corner = {part.bounds.left - grAroundSymbol - area_.left,
                              part.bounds.top - grAroundSymbol - area_.top};
        lay(copy_, layer_, corner);
        isEmpty_ = false;
    }

    // Draws the symbols that were collected. Call this before anything else is drawn.
    void finish() {
        // Costs next to nothing if no symbol was collected, since it is called before every other
        // shape.
        if (std::exchange(isEmpty_, true)) return;
        device_.draw(layer_, Point{area_.left, area_.top});
        // The layer is used again for the next group of symbols. Without clearing it, the earlier
        // ones would be drawn a second time, over shapes that belong in front of them.
        std::ranges::fill(layer_.pixels, 0u);
    }

private:
    DeviceContext& device_;
    Rect area_;
    Bitmap layer_;
    std::tuple<GraphSymbol, int, int, Color> copied_;
    Bitmap copy_;
    bool isEmpty_ = true;
};

// Hit tests

bool isOnLine(Point point, const Point3& from, const Point3& to) {
    const double across = to.x - from.x, down = to.y - from.y;
    const double length = std::max(std::abs(across), std::abs(down));
    // Also prevents the division by zero below.
    if (length == 0) return point.x == from.x && point.y == from.y;
    // Where the point lies along the line: 0 is at its start, 1 at its end.
    const double part = ((point.x - from.x) * across + (point.y - from.y) * down) / (across * across + down * down);
    if (part < 0 || part > 1) return false;
    // Allows half a pixel, measured across the longer direction of the line. From (0,0) to (10,4),
    // the point (6,2) gives 6 * 4 - 2 * 10 = 4, at most 5, and is on it. The point (5,3) gives -10
    // and isn't.
    return std::abs((point.x - from.x) * down - (point.y - from.y) * across) <= length / 2;
}

// Whether a point is in an area or on its outline. A narrow area has nothing but its outline.
bool isOnArea(Point point, const CgrPrimitive& part) {
    // The caller has checked the bounds already, and an upright rectangle fills them.
    if (part.isUpright() || grIsInside(point, part.points)) return true;
    for (std::size_t i = 0; i < part.points.size(); ++i)
        if (isOnLine(point, part.points[i], part.points[(i + 1) % part.points.size()])) return true;
    return false;
}

bool isHit(const CgrPrimitive& part, Point point) {
    using Kind = CgrPrimitive::Kind;
    if (part.kind != Kind::lines) {
        if (!part.bounds.contains(point)) return false;
        return part.kind == Kind::text || part.kind == Kind::symbol || isOnArea(point, part);
    }
    // Lines aren't checked against their bounds, because grNearSegment() also accepts points
    // slightly outside them.
    for (std::size_t i = 0; i + 1 < part.points.size(); ++i) {
        const Point3 &from = part.points[i], &to = part.points[i + 1];
        if (grNearSegment(point, {from.x, from.y}, {to.x, to.y})) return true;
    }
    return false;
}

}  // namespace

// Counts the edges to the right of the point, those going down as +1 and those going up as -1. For
// the point (5,5) in the square (0,0), (10,0), (10,10), (0,10), only the right edge counts, so the
// sum is 1. Where an outline overlaps itself, a point is inside unless the sum is 0.
bool grIsInside(Point point, const std::vector<Point3>& corners) {
    int winding = 0;
    for (std::size_t i = 0; i < corners.size(); ++i) {
        const Point3 &a = corners[i], &b = corners[(i + 1) % corners.size()];
        const long long side = (static_cast<long long>(b.x) - a.x) * (point.y - a.y) -
                               (static_cast<long long>(point.x) - a.x) * (b.y - a.y);
        // One end of the edge is included and the other isn't, so a corner at the height of the
        // point isn't counted twice, and horizontal edges don't count.
        if (a.y <= point.y && b.y > point.y && side > 0) ++winding;
        if (a.y > point.y && b.y <= point.y && side < 0) --winding;
    }
    return winding != 0;
}

bool grNearSegment(Point point, Point from, Point to) {
    constexpr int near = 2;
    const auto [left, right] = std::minmax(from.x, to.x);
    const auto [top, bottom] = std::minmax(from.y, to.y);
    if (point.x < left - near || point.x > right + near || point.y < top - near || point.y > bottom + near)
        return false;
    // The check above has decided this case, and a vertical line has no slope to divide by.
    if (from.x == to.x) return true;
    const double slope = static_cast<double>(to.y - from.y) / (to.x - from.x);
    return std::abs(from.y + (point.x - from.x) * slope - point.y) <= near;
}

// The first edge must be horizontal. A rectangle that starts with a vertical edge doesn't count
// and is treated like any other polygon.
bool CgrPrimitive::isUpright() const {
    return points.size() == 4 && points[0].y == points[1].y && points[1].x == points[2].x &&
           points[2].y == points[3].y && points[3].x == points[0].x;
}

void CgrPicture::add(CgrPrimitive part) {
    if (part.points.empty()) return;
    // Keeps the additions to the bounds and the products in the hit tests from overflowing.
    for (Point3& point : part.points)
        for (int* place : {&point.x, &point.y, &point.z}) *place = std::clamp(*place, -farthestAway, farthestAway);
    const auto [left, right] = std::ranges::minmax(part.points, {}, &Point3::x);
    const auto [top, bottom] = std::ranges::minmax(part.points, {}, &Point3::y);
    const auto [nearest, farthest] = std::ranges::minmax(part.points, {}, &Point3::z);
    // The right and bottom edges are exclusive, so even a shape without any width has bounds of
    // one pixel.
    part.bounds = {left.x, top.y, right.x + 1, bottom.y + 1};
    part.nearest = nearest.z;
    part.farthest = farthest.z;
    parts_.push_back(std::move(part));
}

void CgrPicture::polygon(const CgrPainter& painter, int key, const CgrColorSet& colors, ColorChoice choice,
                         std::vector<Point3> corners, bool is3D) {
    CgrPrimitive part;
    part.is3D = is3D;
    part.key = key;
    part.painter = painter;
    part.points = std::move(corners);
    part.color = chosen(colors, choice);
    part.outline = resolved(colors.background);
    part.fill = colors.fill;
    add(std::move(part));
}

// Adds a side of a solid if its front is seen. The corners must be given so that they run
// clockwise on the screen in this case. Sides seen from behind have a positive area and sides seen
// edge-on have none, so both are left out.
void CgrPicture::face(const CgrPainter& painter, int key, const CgrColorSet& colors, ColorChoice choice,
                      std::vector<Point3> corners) {
    if (twiceArea(corners) < 0) polygon(painter, key, colors, choice, std::move(corners), true);
}

void CgrPicture::lines(const CgrPainter& painter, int key, std::uint32_t color, GraphLine style, int width,
                       std::vector<Point3> points, bool is3D) {
    CgrPrimitive part;
    part.kind = CgrPrimitive::Kind::lines;
    part.is3D = is3D;
    part.key = key;
    part.painter = painter;
    // Dashes depend on the length of the line, so dropping points would shift them. In 3D, dropped
    // points could change the depth by which the line is sorted.
    part.points = is3D || style != GraphLine::solid ? std::move(points) : withoutRepeats(std::move(points));
    part.color = resolved(color);
    part.style = style;
    part.width = width;
    add(std::move(part));
}

void CgrPicture::symbol(const CgrPainter& painter, int key, std::uint32_t color, GraphSymbol symbol, Point center,
                        Size size) {
    CgrPrimitive part;
    part.kind = CgrPrimitive::Kind::symbol;
    part.key = key;
    part.painter = painter;
    // A symbol has no points, so it bypasses add() and must limit its position here. With a centre
    // at 50 and a width of 8, it covers the pixels from 46 to 54.
    const Point corner = {std::clamp(center.x, -farthestAway, farthestAway) - size.width / 2,
                          std::clamp(center.y, -farthestAway, farthestAway) - size.height / 2};
    part.bounds = {corner.x, corner.y, corner.x + size.width + 1, corner.y + size.height + 1};
    part.color = resolved(color);
    part.symbol = symbol;
    parts_.push_back(std::move(part));
}

// A text with a depth is sorted among the 3D shapes. One without is flat and is drawn after all of
// them.
void CgrPicture::text(const CgrPainter& painter, int key, CgrShownText text, std::optional<int> depth) {
    if (text.text.empty()) return;
    CgrPrimitive part;
    part.kind = CgrPrimitive::Kind::text;
    part.is3D = depth.has_value();
    part.key = key;
    part.painter = painter;
    // Must be measured before the text is moved away below. Two opposite corners are enough for
    // add() to find the bounds.
    const Rect box = grTextBox(text);
    part.points = {{box.left, box.top, depth.value_or(0)}, {box.right, box.bottom, depth.value_or(0)}};
    part.text = std::make_shared<const CgrShownText>(std::move(text));
    add(std::move(part));
}

void CgrPicture::arrange(bool byNearest, Size size) {
    std::vector<std::size_t> solid, flat;
    for (std::size_t i = 0; i < parts_.size(); ++i) (parts_[i].is3D ? solid : flat).push_back(i);
    // The lowest key ends up in front. Flat shapes with the same key stay in the order in which
    // they were added.
    std::ranges::stable_sort(flat, std::greater(), [&](std::size_t part) { return parts_[part].key; });
    std::vector<std::size_t> order = DepthOrder(parts_, byNearest).of(solid);
    order.insert(order.end(), flat.begin(), flat.end());

    // Has to come before the shapes are moved, since it still reads them through their indexes.
    // Shapes dropped here are gone for hit tests too.
    dropUnseen(order, size);

    std::vector<CgrPrimitive> arranged;
    arranged.reserve(order.size());
    for (const std::size_t part : order) arranged.push_back(std::move(parts_[part]));
    parts_ = std::move(arranged);
}

// If there are thousands of shapes, drops simple ones that others cover. Goes from the front to the back, because
// shapes in front cover the others.
void CgrPicture::dropUnseen(std::vector<std::size_t>& order, Size size) const {
    constexpr std::size_t crowded = 2000;
    if (order.size() < crowded) return;
    CgrCoveredPixels covered(size);
    // The remaining indexes gather at the end of the list in their old order. `kept` never gets
    // ahead of `part`, so no index is overwritten before it is read.
    auto kept = order.end();
    for (auto part = order.end(); part != order.begin();)
        if (!covered.hides(parts_[*--part])) *--kept = *part;
    order.erase(order.begin(), kept);
}

void CgrPicture::draw(DeviceContext& device) const {
    const KeepState keep(device);
    SignLayer signs(device, parts_);
    for (const CgrPrimitive& part : parts_) {
        // Hidden shapes stay in the list, so hitTest() and find() can still return them.
        if (part.painter.isHidden) continue;
        if (part.kind == CgrPrimitive::Kind::symbol) {
            signs.draw(part);
            continue;
        }
        // Symbols collected so far lie behind this shape, so they must reach the device first.
        signs.finish();
        switch (part.kind) {
            case CgrPrimitive::Kind::polygon:
                drawArea(device, part);
                break;
            case CgrPrimitive::Kind::lines:
                drawLines(device, part);
                break;
            case CgrPrimitive::Kind::text:
                grDrawText(device, *part.text);
                break;
            case CgrPrimitive::Kind::symbol:
                break;
        }
    }
    // Symbols at the end of the list have no other shape after them that would cause them to be
    // drawn.
    signs.finish();
}

// Returns the part of the chart at a point. If a line of an axis runs across an item, such as a bar, returns the item.
const CgrPainter* CgrPicture::hitTest(Point point) const {
    // The frontmost line of an axis at the point, remembered until it is known what lies behind
    // it.
    const CgrPainter* axis = nullptr;
    for (auto part = parts_.rbegin(); part != parts_.rend(); ++part) {
        if (!isHit(*part, point)) continue;
        const GraphElement element = part->painter.clicked;
        if (part->kind == CgrPrimitive::Kind::lines && isAxisElement(element)) {
            if (!axis) axis = &part->painter;
            continue;
        }
        const bool isData = element == GraphElement::item || element == GraphElement::series;
        // Over a bar, the bar wins against the axis line. Over anything else, such as a
        // background, the axis line does.
        return axis && !isData ? axis : &part->painter;
    }
    return axis;
}

// Returns the first match in the list, which after arrange() is the one drawn first, or null if
// there is none.
const CgrPrimitive* CgrPicture::find(GraphElement clicked) const {
    const auto found =
        std::ranges::find(parts_, clicked, [](const CgrPrimitive& part) { return part.painter.clicked; });
    return found == parts_.end() ? nullptr : &*found;
}
