/*
 * Turns the few points of a pen stroke into a smooth line and draws it with a round or rectangular
 * tip. drawCurve() packs the points into a shape, moves it to the coordinates of the surface and
 * hands it to the surface. paintCurve() draws such a shape with cairo, while pixelsOf() reduces it
 * to whole pixels. Both get their points from smoothed(), so the two results follow the same
 * course.
 */
#include "platform/draw/curve.h"

#include "platform/draw/cairo_paint.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>

namespace {

// One coordinate of a smooth curve through four points. `part` is 0 at `from` and 1 at `to`.
double between(double before, double from, double to, double after, double part) {
    // A Catmull-Rom spline: the curve passes through `from` and `to`, and its slope at `from` is
    // half the way from `before` to `to`. Neighbouring pieces therefore join without a kink.
    return 0.5 * (2 * from + (to - before) * part + (2 * before - 5 * from + 4 * to - after) * part * part +
                  (3 * from - before - 3 * to + after) * part * part * part);
}

// Each piece adds its start but not its end, which the next piece adds, so no joint appears twice;
// the very last point is added after the loop. At both ends the missing neighbour is replaced by
// the end point itself. A single point comes back unchanged, and an empty list stays empty.
std::vector<CurvePoint> smoothed(const std::vector<CurvePoint>& points) {
    constexpr double step = 2;  // pixels
    constexpr int maxSteps = 64;
    std::vector<CurvePoint> line;
    for (std::size_t i = 0; i + 1 < points.size(); ++i) {
        const CurvePoint &from = points[i], &to = points[i + 1], &before = points[i == 0 ? 0 : i - 1],
                         &after = points[std::min(i + 2, points.size() - 1)];
        const double length = std::hypot(to.x - from.x, to.y - from.y);
        // A distance of 10 pixels gives 5 steps and one of 1000 gives 64. Two equal points still
        // give 1 step, which also avoids a division by zero below.
        const int steps = static_cast<int>(std::clamp(std::ceil(length / step), 1.0, double{maxSteps}));
        for (int at = 0; at < steps; ++at) {
            const double part = double(at) / steps;
            line.push_back({between(before.x, from.x, to.x, after.x, part),
                            between(before.y, from.y, to.y, after.y, part),
                            from.width + (to.width - from.width) * part});
        }
    }
    if (!points.empty()) line.push_back(points.back());
    return line;
}

// Adds the area that a rectangular tip covers on its way between two points.
void addNib(cairo_t* context, CurvePoint from, CurvePoint to, double flattening) {
    // With `from` on the left, only rising and falling movements remain to be told apart. The six
    // corners then run clockwise on the screen in both cases, which the winding rule in
    // paintCurve() relies on.
    if (to.x < from.x) std::swap(from, to);
    const double across = to.width / 2, down = to.width * flattening / 2;
    const bool isFalling = to.y >= from.y;
    const CurvePoint &upper = isFalling ? from : to, &lower = isFalling ? to : from;
    cairo_move_to(context, from.x - across, from.y - down);
    cairo_line_to(context, upper.x + (isFalling ? across : -across), upper.y - down);
    cairo_line_to(context, to.x + across, to.y - down);
    cairo_line_to(context, to.x + across, to.y + down);
    cairo_line_to(context, lower.x + (isFalling ? -across : across), lower.y + down);
    cairo_line_to(context, from.x - across, from.y + down);
    cairo_close_path(context);
}

void drawRound(PathPainter& painter, const std::vector<CurvePoint>& line, double flattening) {
    cairo_t* const context = painter.context;
    cairo_set_line_cap(context, CAIRO_LINE_CAP_ROUND);
    cairo_set_line_join(context, CAIRO_LINE_JOIN_ROUND);
    cairo_set_dash(context, nullptr, 0, 0);
    // The scale flattens the round pen into an ellipse. Dividing each y by the same factor keeps
    // the points in place: at 0.5, y = 30 is passed as 60 and lands on 30 again. The scale lasts
    // until paintCurve() restores the context, and `flattening` must not be 0.
    cairo_scale(context, 1, flattening);
    const auto isAsWide = [&](const CurvePoint& point) { return point.width == line.front().width; };
    // A stroke has one width, so only a line of even width can be drawn in one go. Otherwise each
    // piece is stroked by itself, and the round caps hide the joints.
    const bool isEven = std::ranges::all_of(line, isAsWide);
    cairo_move_to(context, line.front().x, line.front().y / flattening);
    cairo_line_to(context, line.front().x, line.front().y / flattening);  // so that a single point is drawn, as a dot
    for (std::size_t i = 1; i < line.size(); ++i) {
        cairo_line_to(context, line[i].x, line[i].y / flattening);
        if (isEven) continue;
        cairo_set_line_width(context, line[i].width);
        painter.stroke();
        // stroke() has cleared the path, so the next piece needs a new start.
        cairo_move_to(context, line[i].x, line[i].y / flattening);
    }
    cairo_set_line_width(context, line.back().width);
    painter.stroke();
}

}  // namespace

void paintCurve(PathPainter& painter, const PaintedShape& shape) {
    cairo_t* const context = painter.context;
    const CurveLook& look = shape.curveLook;
    const std::vector<CurvePoint> line = smoothed(shape.curve);
    if (line.empty()) return;
    cairo_save(context);
    // cairo_save() doesn't cover the path, so remains of an earlier one would be drawn too.
    cairo_new_path(context);
    if (look.opacity < 1) painter.beginLayer();  // otherwise the line would be darker where its parts overlap
    setCairoColor(context, look.color);
    if (!look.hasSmoothEdges) cairo_set_antialias(context, CAIRO_ANTIALIAS_NONE);
    if (look.hasSquareTip) {
        // The first nib goes from the first point to itself, so that a single point still leaves
        // the mark of the tip.
        for (std::size_t i = 0; i < line.size(); ++i)
            addNib(context, line[i == 0 ? 0 : i - 1], line[i], look.flattening);
        // Neighbouring nibs overlap. By the even-odd rule, the overlaps would become holes.
        cairo_set_fill_rule(context, CAIRO_FILL_RULE_WINDING);
        painter.fill();
    } else {
        drawRound(painter, line, look.flattening);
    }
    if (look.opacity < 1) painter.endLayer(look.opacity);
    cairo_restore(context);
}

std::vector<Point> pixelsOf(const PaintedShape& curve) {
    std::vector<Point> pixels;
    for (const CurvePoint& point : smoothed(curve.curve)) {
        const Point pixel = {static_cast<int>(std::lround(point.x)), static_cast<int>(std::lround(point.y))};
        // Points are at most about 2 pixels apart on short pieces, so several can round to the
        // same pixel.
        if (pixels.empty() || pixels.back() != pixel) pixels.push_back(pixel);
    }
    // A dot gets a second pixel beside it, because a line needs two different points.
    if (pixels.size() == 1) pixels.push_back({pixels[0].x + 1, pixels[0].y});
    return pixels;
}

void drawCurve(DeviceContext& device, const std::vector<CurvePoint>& points, const CurveLook& look) {
    const Rect clip = device.state().clip.bounds(), reach = device.reach();
    if (points.empty() || clip.empty()) return;
    PaintedShape shape;
    shape.kind = PaintedShape::Kind::curve;
    shape.curveLook = look;
    const auto [left, right] = std::ranges::minmax(points, {}, &CurvePoint::x);
    const auto [top, bottom] = std::ranges::minmax(points, {}, &CurvePoint::y);
    const double widest = std::ranges::max(points, {}, &CurvePoint::width).width * std::max(1.0, look.flattening);
    constexpr double farthest = 1 << 28;  // in pixels; curves that reach further are not drawn
    // Keeps the conversions to int below in range. The condition is negated as a whole so that a
    // comparison with NaN, which is false, also ends the function.
    if (!(left.x > -farthest && right.x < farthest && top.y > -farthest && bottom.y < farthest && widest < farthest))
        return;
    // Between its points, a smooth curve can leave the rectangle around them. So the rectangle gets a margin.
    const double swing = widest + std::min(right.x - left.x, bottom.y - top.y) / 4 + 2;
    shape.box = {static_cast<int>(left.x - swing), static_cast<int>(top.y - swing),
                 static_cast<int>(right.x + swing) + 1, static_cast<int>(bottom.y + swing) + 1};
    shape.curve = points;
    // Convert the coordinates of the device to those of the surface.
    shape = shape.movedBy({clip.left - reach.left, clip.top - reach.top});
    if (device.state().clip.meets(shape.box)) device.surface().paint(device.state().clip, shape);
}
