/*
 * Turns shapes, icons and patterns into cairo paths and paints them, and also gives callers the
 * polygons of an icon and the bounds of a shape. paintShape() passes curves to paintCurve() and
 * icons to paintSign(). Other shapes go through fillInside() and then drawOutline(), so that the
 * pen covers the edge of the filling. Both build the same path with addOutline() and the same
 * inset. A pattern uses that path as a clip, and draws its lines or dots over the visible
 * rectangle. The functions share one cairo context, whose path, colour and dashes last from one
 * step to the next, so each step sets what it needs before it paints.
 */
#include "platform/draw/cairo_paint.h"

#include <cairo.h>

#include <charconv>
#include <cmath>
#include <cstring>
#include <numbers>

namespace {

// Adds a unit circle under a stretched matrix. With left 10 and width 40, the centre is at 30 and
// the radius across is 20. The matrix is put back before anything is stroked, because the pen
// would otherwise be stretched too. An empty box adds nothing, since cairo can't work with a scale
// of 0.
void addEllipse(cairo_t* context, double left, double top, double width, double height) {
    if (width <= 0 || height <= 0) return;
    cairo_matrix_t matrix;
    cairo_get_matrix(context, &matrix);
    cairo_translate(context, left + width / 2, top + height / 2);
    cairo_scale(context, width / 2, height / 2);
    // Without a new sub-path, cairo_arc() would draw a line from the current point to the start of
    // the circle.
    cairo_new_sub_path(context);
    cairo_arc(context, 0, 0, 1, 0, 2 * std::numbers::pi);
    cairo_close_path(context);
    cairo_set_matrix(context, &matrix);
}

// `ellipse` is the full size of the ellipse that the four corners form together, so its halves are
// the radii. They are limited by the box: with a width of 10 and an ellipse 16 wide, the radius
// across is 5 and the opposite corners meet. If either radius is 0, the corners are square.
void addRoundRectangle(cairo_t* context, double left, double top, double width, double height, Size ellipse) {
    const double across = std::min<double>(ellipse.width, width) / 2,
                 down = std::min<double>(ellipse.height, height) / 2;
    if (across <= 0 || down <= 0) {
        cairo_rectangle(context, left, top, width, height);
        return;
    }
    // The centres of the corners, clockwise from the upper right, with the start angle of each
    // quarter as a multiple of pi. Because y grows downwards, -0.5 points up and 0 points right.
    // The order matters: cairo_arc() connects each quarter with the previous one, which draws the
    // straight sides.
    const struct {
        double x, y, angle;
    } corners[] = {{left + width - across, top + down, -0.5},
                   {left + width - across, top + height - down, 0},
                   {left + across, top + height - down, 0.5},
                   {left + across, top + down, 1}};
    cairo_new_sub_path(context);
    for (const auto& corner : corners) {
        cairo_matrix_t matrix;
        cairo_get_matrix(context, &matrix);
        cairo_translate(context, corner.x, corner.y);
        cairo_scale(context, across, down);
        cairo_arc(context, 0, 0, 1, corner.angle * std::numbers::pi, (corner.angle + 0.5) * std::numbers::pi);
        // Each corner starts again from the original matrix. Otherwise the shifts and scales would
        // add up.
        cairo_set_matrix(context, &matrix);
    }
    cairo_close_path(context);
}

// Adds the outline of a shape to the path. `inset` is the distance from the edge of the box to the middle of the pen.
void addOutline(cairo_t* context, const PaintedShape& shape, double inset) {
    // With left 10, width 20 and an inset of 0.5, the path runs from 10.5 to 29.5. A pen of width
    // 1 then covers exactly the outermost pixels of the box, 10 and 29.
    const double left = shape.box.left + inset, top = shape.box.top + inset;
    const double width = shape.box.width() - 2 * inset, height = shape.box.height() - 2 * inset;
    switch (shape.kind) {
        case PaintedShape::Kind::rectangle:
            cairo_rectangle(context, left, top, width, height);
            break;
        case PaintedShape::Kind::ellipse:
            addEllipse(context, left, top, width, height);
            break;
        case PaintedShape::Kind::roundRectangle:
            addRoundRectangle(context, left, top, width, height, shape.cornerEllipse);
            break;
        default:
            // The points name pixels, so 0.5 leads to their centres, and the inset doesn't apply.
            // The first cairo_line_to() acts as a move only if there is no current point, so the
            // path must be empty before.
            for (const Point& point : shape.points) cairo_line_to(context, point.x + 0.5, point.y + 0.5);
            if (shape.kind == PaintedShape::Kind::polygon) cairo_close_path(context);
    }
}

// Adds the path of an icon. Stops at the first character that it doesn't understand.
void addPath(cairo_t* context, const char* path) {
    double numbers[6];
    while (true) {
        while (*path == ' ') ++path;
        const char command = *path;
        if (!command) return;
        ++path;
        // How many numbers follow the letter. Unknown letters also count as 2, but they end the
        // path in the switch below. "M2 3L10 3Z" reads two numbers, two numbers and none.
        const int count = command == 'C' ? 6 : command == 'O' ? 3 : command == 'Z' ? 0 : 2;
        for (int i = 0; i < count; ++i) {
            while (*path == ' ') ++path;
            // std::from_chars() doesn't skip spaces, hence the loop before it, and it ignores the
            // locale, so the decimal separator is always a point. If no number can be read, the
            // steps added so far stay in the path.
            const auto [end, error] = std::from_chars(path, path + std::strlen(path), numbers[i]);
            if (error != std::errc()) return;
            path = end;
        }
        switch (command) {
            case 'M':
                cairo_move_to(context, numbers[0], numbers[1]);
                break;
            case 'L':
                cairo_line_to(context, numbers[0], numbers[1]);
                break;
            case 'C':
                cairo_curve_to(context, numbers[0], numbers[1], numbers[2], numbers[3], numbers[4], numbers[5]);
                break;
            case 'O':
                cairo_new_sub_path(context);
                cairo_arc(context, numbers[0], numbers[1], numbers[2], 0, 2 * std::numbers::pi);
                cairo_close_path(context);
                break;
            case 'Z':
                cairo_close_path(context);
                break;
            default:
                return;
        }
    }
}

// Works in units of the 16 by 16 grid. Unlike in addEllipse(), the scale stays in force while the
// line is stroked, so its width grows with the icon: a stroke of 1.5 in a box of 32 by 32 is 3
// pixels wide. The box must not be empty, which paintShape() checks.
void paintSign(PathPainter& painter, const PaintedShape& shape) {
    constexpr double squares = 16;
    cairo_t* const context = painter.context;
    // Saving also covers the round line caps and the fill rule. drawOutline() and hatchBox() don't
    // set these, so they would otherwise take them over from the icon.
    cairo_save(context);
    cairo_translate(context, shape.box.left, shape.box.top);
    cairo_scale(context, shape.box.width() / squares, shape.box.height() / squares);
    cairo_new_path(context);
    addPath(context, shape.sign.path);
    setCairoColor(context, shape.brush.color);
    if (shape.sign.stroke > 0) {
        cairo_set_line_width(context, shape.sign.stroke);
        cairo_set_line_cap(context, CAIRO_LINE_CAP_ROUND);
        cairo_set_line_join(context, CAIRO_LINE_JOIN_ROUND);
        cairo_set_dash(context, nullptr, 0, 0);
        painter.stroke();
    } else {
        // With this rule, an outline within another one leaves a hole, whichever way the two run.
        cairo_set_fill_rule(context, CAIRO_FILL_RULE_EVEN_ODD);
        painter.fill();
    }
    cairo_restore(context);
}

// The directions of the lines in a hatch. The two crosses set two of them, and styles that are not
// hatches set none.
struct Hatch {
    bool across, down, rising, falling;
};

Hatch hatchOf(BrushStyle style) {
    const bool cross = style == BrushStyle::cross, diagonalCross = style == BrushStyle::diagonalCross;
    return {cross || style == BrushStyle::horizontal, cross || style == BrushStyle::vertical,
            diagonalCross || style == BrushStyle::risingDiagonal,
            diagonalCross || style == BrushStyle::fallingDiagonal};
}

// The last position up to `from` that is a multiple of `step` away from `origin`.
double firstOf(double from, double origin, double step) { return origin + std::floor((from - origin) / step) * step; }

// Lines are 8 pattern pixels apart and counted from the origin of the pattern, not from the box,
// so that areas painted separately fit together. With origin 3, a step of 8 and a box from 20, the
// first vertical line is at 19, and the clip hides what lies outside.
void hatchBox(PathPainter& painter, const PaintedShape& shape, const Rect& box) {
    cairo_t* const context = painter.context;
    const int pixel = shape.patternPixel;
    const double step = 8.0 * pixel;
    const Hatch hatch = hatchOf(shape.brush.style);
    if (hatch.across)
        for (double y = firstOf(box.top, shape.patternOrigin.y, step); y < box.bottom; y += step)
            cairo_rectangle(context, box.left, y, box.width(), pixel);
    if (hatch.down)
        for (double x = firstOf(box.left, shape.patternOrigin.x, step); x < box.right; x += step)
            cairo_rectangle(context, x, box.top, pixel, box.height());
    painter.fill();

    // Slanted lines cross the whole box, and end outside of it, where their ends are not visible. Their positions
    // depend only on the origin of the pattern.
    const double height = box.height(), down = box.top - shape.patternOrigin.y;
    // `x` is where a line crosses the upper edge of the box. A falling line moves right by one
    // pixel per row, so lines from as far as the height of the box to the left can still reach its
    // lower left corner. With origin 0, 0 and a box that begins at 0, 4 and is 16 high, the first
    // is at -20.
    const double falling = firstOf(box.left - height, shape.patternOrigin.x + down, step);
    for (double x = falling; hatch.falling && x < box.right + step; x += step) {
        cairo_move_to(context, x - step, box.top - step);
        cairo_line_to(context, x + height + step, box.bottom + step);
    }
    // Rising lines move left on the way down, so here the extra range, as wide as the box is high,
    // lies on the right.
    const double rising = firstOf(box.left, shape.patternOrigin.x - down, step);
    for (double x = rising; hatch.rising && x < box.right + height + step; x += step) {
        cairo_move_to(context, x + step, box.top - step);
        cairo_line_to(context, x - height - step, box.bottom + step);
    }
    cairo_set_line_width(context, pixel);
    cairo_set_dash(context, nullptr, 0, 0);
    painter.stroke();
}

// Sets the squares of a chessboard for which column plus row is even, counted from the origin of
// the pattern. With a pixel of 2, origin 0 and a box from 5, row 1 starts at column 2, which is
// odd in sum, so the first dot is in column 3, at 6.
void dotBox(PathPainter& painter, const PaintedShape& shape, const Rect& box) {
    const int pixel = shape.patternPixel;
    const Point origin = shape.patternOrigin;
    // Rounds down instead of towards zero, so that boxes before the origin are covered from their
    // edge: -3 / 2 has to give -2, not -1.
    int row = static_cast<int>(std::floor(double(box.top - origin.y) / pixel));
    for (; origin.y + row * pixel < box.bottom; ++row) {
        int column = static_cast<int>(std::floor(double(box.left - origin.x) / pixel));
        if ((column + row) & 1) ++column;
        for (; origin.x + column * pixel < box.right; column += 2) {
            const Rect dot =
                intersection(box, rectAt({origin.x + column * pixel, origin.y + row * pixel}, {pixel, pixel}));
            cairo_rectangle(painter.context, dot.left, dot.top, dot.width(), dot.height());
        }
    }
    painter.fill();
}

// Draws a pattern. The shape can be much larger than the surface, so only the part on the surface is drawn.
void fillWithPattern(PathPainter& painter, const PaintedShape& shape) {
    cairo_t* const context = painter.context;
    // The path that fillInside() has just added becomes the clip. It has to be current at this
    // point, and endClip() must follow even if nothing is visible.
    painter.beginClip();
    double left, top, right, bottom;
    cairo_clip_extents(context, &left, &top, &right, &bottom);
    // Rounded outwards, so that pixels which the shape covers only partly get their share: 3.2 to
    // 9.5 becomes 3 to 10.
    const Rect box = {static_cast<int>(std::floor(left)), static_cast<int>(std::floor(top)),
                      static_cast<int>(std::ceil(right)), static_cast<int>(std::ceil(bottom))};
    if (!box.empty()) {
        if (shape.opaque) {
            setCairoColor(context, shape.backgroundColor);
            cairo_rectangle(context, box.left, box.top, box.width(), box.height());
            painter.fill();
        }
        setCairoColor(context, shape.brush.color);
        shape.brush.style == BrushStyle::dots ? dotBox(painter, shape, box) : hatchBox(painter, shape, box);
    }
    painter.endClip();
}

// Expects the same inset as drawOutline(), so the filling ends under the middle of the pen. Open
// lines have no inside and are skipped.
void fillInside(PathPainter& painter, const PaintedShape& shape, double inset) {
    if (shape.brush.style == BrushStyle::none || shape.kind == PaintedShape::Kind::lines) return;
    cairo_new_path(painter.context);
    addOutline(painter.context, shape, inset);
    if (shape.brush.style != BrushStyle::solid) return fillWithPattern(painter, shape);
    setCairoColor(painter.context, shape.brush.color);
    painter.fill();
}

void drawOutline(PathPainter& painter, const PaintedShape& shape, double inset) {
    if (shape.pen.style == PenStyle::none) return;
    cairo_t* const context = painter.context;
    cairo_new_path(context);
    addOutline(context, shape, inset);
    cairo_set_line_width(context, shape.pen.width);
    cairo_set_line_join(context, CAIRO_LINE_JOIN_MITER);
    cairo_set_dash(context, nullptr, 0, 0);
    const std::span<const int> pattern = dashesOf(shape.pen.style);
    if (!pattern.empty()) {
        // The gaps get their colour from an unbroken line in the background colour beneath the
        // dashes. The outline is then added again, because stroking uses up the path.
        if (shape.opaque) {
            setCairoColor(context, shape.backgroundColor);
            painter.stroke();
            addOutline(context, shape, inset);
        }
        // Room for the longest pattern. A style with more than six lengths in dashesOf() needs a
        // larger array. The lengths are in pattern pixels, so a 3 becomes 6 if `patternPixel` is
        // 2.
        double lengths[6];
        std::ranges::transform(pattern, lengths, [&](int length) { return length * shape.patternPixel; });
        cairo_set_dash(context, lengths, static_cast<int>(pattern.size()), 0);
    }
    setCairoColor(context, shape.pen.color);
    painter.stroke();
}

// Converts a line of this width to polygons, one for each of its segments.
void addStroke(std::vector<std::vector<Point>>& to, const std::vector<std::pair<double, double>>& line, double width) {
    const auto whole = [](double x, double y) {
        return Point{static_cast<int>(std::lround(x)), static_cast<int>(std::lround(y))};
    };
    for (std::size_t i = 1; i < line.size(); ++i) {
        const auto [x, y] = line[i - 1];
        const double across = line[i].first - x, down = line[i].second - y, length = std::hypot(across, down);
        // Two equal points have no direction, and the next line would divide by 0.
        if (length == 0) continue;
        // A vector at right angles to the segment, half the width long. From 0, 0 to 10, 0 with
        // width 4 it is 0, 2, so the polygon reaches from -2 to 2 in y.
        const double sideX = -down / length * width / 2, sideY = across / length * width / 2;
        to.push_back({whole(x + sideX, y + sideY), whole(x + across + sideX, y + down + sideY),
                      whole(x + across - sideX, y + down - sideY), whole(x - sideX, y - sideY)});
    }
}

// Returns the distance from the edge of the box to the middle of the line that the pen draws. With the style
// `insideFrame`, the whole line is inside the box. Otherwise its middle is on the outermost pixels of the box, which is
// half a pixel from the edge, and about half of a wide line is outside.
double insetOf(const PaintedShape& shape) {
    // Without a pen, the filling has to reach the edge of the box itself.
    if (shape.pen.style == PenStyle::none) return 0;
    return shape.pen.style == PenStyle::insideFrame ? shape.pen.width / 2.0 : 0.5;
}

}  // namespace

void paintShape(PathPainter& painter, const PaintedShape& shape) {
    if (shape.kind == PaintedShape::Kind::curve) return paintCurve(painter, shape);
    if (shape.kind == PaintedShape::Kind::sign) {
        if (!shape.box.empty()) paintSign(painter, shape);
        return;
    }
    const double inset = insetOf(shape);
    fillInside(painter, shape, inset);
    drawOutline(painter, shape, inset);
}

// Lets cairo interpret the path of the icon and turn its curves into short lines, then scales the
// points to the box. The bitmap only provides a context; nothing is painted on it. Filled icons
// give one polygon per outline, stroked ones give one per segment.
std::vector<std::vector<Point>> outlinesOf(const PaintedShape& sign) {
    constexpr double squares = 16;
    Bitmap nothing(1, 1);
    std::vector<std::vector<std::pair<double, double>>> lines;
    drawOnPixels(nothing, nothing.area(), nothing.area(), [&](cairo_t* context) {
        addPath(context, sign.sign.path);
        cairo_path_t* const path = cairo_copy_path_flat(context);
        // Each step is a header followed by its points, and `length` counts both. Closing has no
        // points, so step[1] must not be read for it.
        for (int i = 0; i < path->num_data; i += path->data[i].header.length) {
            const cairo_path_data_t* const step = path->data + i;
            if (step->header.type == CAIRO_PATH_MOVE_TO) lines.emplace_back();
            if (step->header.type == CAIRO_PATH_CLOSE_PATH) {
                // Repeats the first point, so that addStroke() also gets the closing side.
                lines.back().push_back(lines.back().front());
                continue;
            }
            lines.back().emplace_back(sign.box.left + step[1].point.x * sign.box.width() / squares,
                                      sign.box.top + step[1].point.y * sign.box.height() / squares);
        }
        cairo_path_destroy(path);
    });
    std::vector<std::vector<Point>> outlines;
    for (const auto& line : lines) {
        // After closing an outline, cairo puts a move into the path, which leaves a line with a
        // single point here.
        if (line.size() < 2) continue;
        if (sign.sign.stroke > 0) {
            // Thin lines of small icons stay at least one pixel wide: a stroke of 1.5 in a box 8
            // wide would be 0.75.
            addStroke(outlines, line, std::max(1.0, sign.sign.stroke * sign.box.width() / squares));
            continue;
        }
        auto& outline = outlines.emplace_back();
        for (const auto& [x, y] : line)
            outline.push_back({static_cast<int>(std::lround(x)), static_cast<int>(std::lround(y))});
    }
    return outlines;
}

Rect boundsOf(const PaintedShape& shape) {
    Rect bounds = shape.box;
    for (const Point& point : shape.points) bounds = boundsOf(bounds, {point.x, point.y, point.x + 1, point.y + 1});
    // Cairo's default miter limit of 10 lets a sharp corner reach up to five pen widths beyond its
    // point, so six are enough. A pen of width 3 adds 18 pixels on each side of a polygon, but
    // only 3 around a box.
    const int outside = shape.pen.style == PenStyle::none ? 0 : shape.pen.width;
    // At the corners of slanted lines, the pen extends further than half its width.
    return bounds.grownBy(shape.points.empty() ? outside : outside * 6);
}
