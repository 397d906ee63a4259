/*
 * Stores drawings as bytes, reads them back, and finds, erases and moves their strokes. inkBytes()
 * and readInk() must agree on the order and size of each field. Erasing with either function and
 * picking a stroke at a point share one hit test, isMet(), which measures from the line between
 * points and not only from the points. Selecting by a box compares outlines from boxOf() instead.
 * Strokes are addressed by their index, so indexes that were found earlier no longer fit after
 * strokes have been erased.
 */
#include "platform/ink/ink.h"

#include "platform/memory/bytes.h"

#include <algorithm>
#include <cmath>
#include <string_view>
#include <utility>

namespace {

constexpr std::string_view mark = "OrvexInk";
constexpr std::uint16_t version = 1;
// Two floats of 4 bytes and one byte of pressure, as readStroke() takes them for each point.
constexpr std::size_t pointSize = 9;
// These bits are stored in drawings, so changing a value would change the meaning of existing
// ones.
enum Flag : std::uint8_t { rectangular = 1, withoutPressure = 2, smoothEdges = 4 };

// NaN fails the first comparison and infinity the second, so neither passes.
bool isSize(float size) { return size > 0 && size < 1e6f; }

InkStroke readStroke(ByteReader& from) {
    InkStroke stroke;
    InkPen& pen = stroke.pen;
    pen.color = from.take<std::uint32_t>();
    pen.width = from.take<float>();
    pen.height = from.take<float>();
    const auto flags = from.take<std::uint8_t>();
    pen.isRectangular = flags & rectangular;
    pen.ignoresPressure = flags & withoutPressure;
    pen.hasSmoothEdges = flags & smoothEdges;
    pen.transparency = from.take<std::uint8_t>();
    const auto count = from.take<std::uint32_t>();
    // Checked before resize(), so that a damaged count can't request a huge amount of memory. With
    // 20 bytes left, for example, at most 2 points are accepted.
    mustHold(count > 0 && count <= from.left() / pointSize && isSize(pen.width) && isSize(pen.height));
    stroke.points.resize(count);
    for (InkPoint& point : stroke.points) {
        point.x = from.take<float>();
        point.y = from.take<float>();
        point.pressure = from.take<std::uint8_t>() / 255.0f;
        mustHold(std::isfinite(point.x) && std::isfinite(point.y));
    }
    return stroke;
}

// Returns the distance to the nearest place on the line between two points. Clamping keeps that
// place between the ends: from (0, 0) to (10, 0), a point at (13, 4) gives 1.3, which becomes 1,
// and so the distance is 5. If both ends are the same, a division by zero must be avoided.
float distance(InkPoint from, InkPoint to, InkPoint at) {
    const float across = to.x - from.x, down = to.y - from.y, length = across * across + down * down;
    const float part =
        length == 0 ? 0 : std::clamp(((at.x - from.x) * across + (at.y - from.y) * down) / length, 0.0f, 1.0f);
    return std::hypot(from.x + part * across - at.x, from.y + part * down - at.y);
}

// Half the eraser plus half the thinner side of the pen: 76.5 for an eraser of 100 and a pen of 53
// by 53.
float reachOf(const InkStroke& stroke, float size) {
    return (size + std::min(stroke.pen.width, stroke.pen.height)) / 2;
}

bool isMet(const InkStroke& stroke, InkPoint at, float size) {
    const std::vector<InkPoint>& points = stroke.points;
    // The first pass measures from the first point to itself, so a stroke with a single point can
    // be hit too.
    for (std::size_t i = 0; i < points.size(); ++i)
        if (distance(points[i == 0 ? 0 : i - 1], points[i], at) <= reachOf(stroke, size)) return true;
    return false;
}

// Returns the points of a stroke, with more of them in between, so that an eraser usually can't pass between two of
// them.
std::vector<InkPoint> finePoints(const InkStroke& stroke, float step) {
    constexpr float maxSteps = 1000;
    std::vector<InkPoint> fine;
    for (const InkPoint& to : stroke.points) {
        if (!fine.empty()) {
            // This is the previous point of the stroke, and a copy, because push_back() can move
            // the elements.
            const InkPoint from = fine.back();
            // Rounds down, so gaps can be longer than the step: a distance of 100 with a step of
            // 30 gives 3 parts, and thus 2 extra points.
            const int steps = static_cast<int>(std::min(maxSteps, std::hypot(to.x - from.x, to.y - from.y) / step));
            for (int i = 1; i < steps; ++i) {
                const float part = static_cast<float>(i) / static_cast<float>(steps);
                fine.push_back({from.x + (to.x - from.x) * part, from.y + (to.y - from.y) * part,
                                from.pressure + (to.pressure - from.pressure) * part});
            }
        }
        fine.push_back(to);
    }
    return fine;
}

}  // namespace

std::vector<std::byte> inkBytes(const Ink& ink) {
    ByteWriter to;
    to.put(mark);
    to.put(version, static_cast<std::uint32_t>(ink.size()));
    for (const auto& [pen, points] : ink) {
        const int flags = (pen.isRectangular ? rectangular : 0) | (pen.ignoresPressure ? withoutPressure : 0) |
                          (pen.hasSmoothEdges ? smoothEdges : 0);
        to.put(pen.color, pen.width, pen.height, static_cast<std::uint8_t>(flags), pen.transparency);
        to.put(static_cast<std::uint32_t>(points.size()));
        for (const InkPoint& point : points)
            to.put(point.x, point.y,
                   static_cast<std::uint8_t>(std::lround(std::clamp(point.pressure, 0.0f, 1.0f) * 255)));
    }
    // Without std::move, the member would be copied.
    return std::move(to.bytes);
}

std::optional<Ink> readInk(std::span<const std::byte> bytes) {
    try {
        ByteReader from(bytes);
        for (const char letter : mark) mustHold(from.take<char>() == letter);
        mustHold(from.take<std::uint16_t>() == version);
        Ink ink;
        // A count that is too high ends in BytesMissing, and the strokes read so far are dropped.
        for (auto count = from.take<std::uint32_t>(); count > 0; --count) ink.push_back(readStroke(from));
        return ink;
    } catch (const BytesMissing&) { return {}; }
}

bool eraseStrokes(Ink& ink, InkPoint at, float size) {
    return std::erase_if(ink, [&](const InkStroke& stroke) { return isMet(stroke, at, size); }) > 0;
}

bool eraseParts(Ink& ink, InkPoint at, float size) {
    Ink left;
    bool hasMet = false;
    for (InkStroke& stroke : ink) {
        if (!isMet(stroke, at, size)) {
            left.push_back(std::move(stroke));
            continue;
        }
        hasMet = true;
        const float reach = reachOf(stroke, size);
        InkStroke part = {stroke.pen, {}};
        const auto end = [&] {
            // Consecutive erased points call this repeatedly, and the check keeps strokes without
            // points out of the drawing. With points at x = 0, 30, 60, 90 and 120 and a reach of
            // 35 around 60, two strokes remain, with one point each.
            if (!part.points.empty()) left.push_back(std::exchange(part, {stroke.pen, {}}));
        };
        for (const InkPoint& point : finePoints(stroke, std::max(1.0f, reach / 2))) {
            if (std::hypot(point.x - at.x, point.y - at.y) <= reach)
                end();
            else
                part.points.push_back(point);
        }
        end();
    }
    ink = std::move(left);
    return hasMet;
}

// The stroke must have at least one point, because minmax() needs a range that isn't empty.
InkBox boxOf(const InkStroke& stroke) {
    const auto [left, right] = std::ranges::minmax(stroke.points, {}, &InkPoint::x);
    const auto [top, bottom] = std::ranges::minmax(stroke.points, {}, &InkPoint::y);
    const float across = stroke.pen.width / 2, down = stroke.pen.height / 2;
    return {left.x - across, top.y - down, right.x + across, bottom.y + down};
}

std::vector<std::size_t> strokeAt(const Ink& ink, InkPoint at, float size) {
    // Goes backwards, because later strokes lie on top.
    for (std::size_t i = ink.size(); i-- > 0;)
        if (isMet(ink[i], at, size)) return {i};
    return {};
}

std::vector<std::size_t> strokesWithin(const Ink& ink, const InkBox& box) {
    std::vector<std::size_t> found;
    for (std::size_t i = 0; i < ink.size(); ++i) {
        const InkBox stroke = boxOf(ink[i]);
        if (stroke.left >= box.left && stroke.top >= box.top && stroke.right <= box.right &&
            stroke.bottom <= box.bottom)
            found.push_back(i);
    }
    return found;
}

// The indexes must be valid for this drawing, and an index that is listed twice moves its stroke
// twice.
void moveStrokes(Ink& ink, const std::vector<std::size_t>& strokes, float across, float down) {
    for (const std::size_t stroke : strokes) {
        for (InkPoint& point : ink[stroke].points) {
            point.x += across;
            point.y += down;
        }
    }
}
