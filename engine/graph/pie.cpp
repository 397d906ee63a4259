// Draws pies. Each series is a ring, with the first series inside. Each item with a value above 0 is a slice. If there
// is only one series, its slices have labels; otherwise each ring has one.
#include "engine/graph/data.h"
#include "engine/graph/painting.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Angles are in radians, as placeAt() counts them from the left, so the first slice of a ring
// starts at half of pi, which is straight up.
constexpr double fullTurn = 2 * std::numbers::pi, top = std::numbers::pi / 2;
// Flat shapes with a higher key are drawn earlier. So the slices of a flat pie come first, and the
// lines and texts of the labels, which have the key -1, are drawn over them.
constexpr int sliceKey = 99999, lineKey = -1;

// The point at an angle and a distance from the centre. Angles begin on the left and run clockwise, so a quarter turn
// points up.
Point placeAt(Point center, double angle, double distance) {
    return {center.x - static_cast<int>(std::lround(std::cos(angle) * distance)),
            center.y - static_cast<int>(std::lround(std::sin(angle) * distance))};
}

// One item of a ring, already moved to its place. Angles are in radians and distances in pixels
// from `center`, which is not the centre of the pie if the slice is pulled out. `inner` only helps
// to place the label: the shapes reach to `center`, and inner rings cover the rest.
struct Slice {
    CgrPainter painter;
    Point center;
    double from = 0, to = 0;
    double inner = 0, outer = 0;
    CgrColorSet colors;

    double middle() const { return (from + to) / 2; }
    std::vector<Point> arc() const {  // a corner for every five pixels
        // For a quarter turn at a radius of 100, the arc is 157 pixels long, which gives 31 steps
        // and 32 points. A tiny slice still gets one step, so there are at least two points.
        const int steps = std::max(1, static_cast<int>((to - from) * outer * 0.2 + 0.5));
        std::vector<Point> points;
        for (int i = 0; i <= steps; ++i) points.push_back(placeAt(center, from + (to - from) * i / steps, outer));
        return points;
    }
};

// Use an object for one drawing only, because labels_ collects the labels as they are placed, and
// each new label has to avoid the earlier ones.
class PieDrawer {
public:
    explicit PieDrawer(GraphPainting& painting)
        : painting_(painting), graph_(painting.graph), radius_(painting.layout.plotSize / 2), fitted_(fittedRadius()) {}

    void draw() {
        // The outermost ring is added first. Its slices are full sectors down to the centre, so
        // the rings inside have to be drawn over them.
        for (int number = graph_.seriesCount(); number > 0; --number) {
            const double inner = double(number - 1) / graph_.seriesCount(),
                         outer = double(number) / graph_.seriesCount();
            for (const Slice& slice : slicesOf(number, inner * fitted_, outer * fitted_)) {
                std::vector<Point3> corners = {{slice.center.x, slice.center.y}};
                for (const Point& point : slice.arc()) corners.push_back({point.x, point.y});
                painting_.picture.polygon(slice.painter, sliceKey, slice.colors, ColorChoice::foreground,
                                          std::move(corners));
                if (graph_.seriesCount() == 1) drawLabel(slice);
            }
            if (graph_.seriesCount() > 1) drawRingLabel(number, (inner + outer) / 2 * fitted_);
        }
    }

    // Draws a 3D pie. Each series is a ring. The rings have equal areas, and are placed one behind the other.
    void drawSolid() {
        const SeriesRows rows(graph_, std::max(1.0, 2 * fitted_ * graph_.depth));
        int front = rows.back;
        for (int number = graph_.seriesCount(); number > 0; --number) {
            // The square root gives the rings equal areas. With four series, the innermost ring
            // ends at 0.5 of the radius and the next one at about 0.71.
            const double inner = std::sqrt(double(number - 1) / graph_.seriesCount());
            const double outer = std::sqrt(double(number) / graph_.seriesCount());
            for (const Slice& slice : slicesOf(number, inner * fitted_, outer * fitted_)) {
                drawSolidSlice(slice, front, std::max(1, rows.depth));
                if (graph_.seriesCount() == 1) drawLabel(slice, front);
            }
            if (graph_.seriesCount() > 1) drawRingLabel(number, (inner + outer) / 2 * fitted_, front);
            // z grows into the picture, so each ring further inside is placed nearer to the viewer
            // than the one around it.
            front -= rows.step;
        }
    }

private:
    // The radius that leaves enough space for slices that are pulled out.
    double fittedRadius() const {
        // The farthest shift of a slice at the full radius. The square root is the outer edge of a
        // ring in a 3D pie. In a flat pie the edge is at most as far out, so the space is
        // sufficient there, too.
        double farthest = 0;
        for (int number = 1; number <= graph_.seriesCount(); ++number) {
            int percent = 0;
            for (const auto& item : graph_.seriesAt(number)->items)
                if (item) percent = std::max(percent, item->explode);
            farthest = std::max(farthest, std::sqrt(double(number) / graph_.seriesCount()) * radius_ * percent / 100);
        }
        // With a radius of 100 and a slice pulled out by 25 percent, `farthest` is 25 and the
        // result is 80. The slice then moves by 20 and just reaches 100. Without any space the
        // radius is 1, which avoids a division by 0.
        return radius_ > 0 ? radius_ * radius_ / (radius_ + farthest) : 1;
    }

    std::vector<Slice> slicesOf(int number, double inner, double outer) const {
        const CgrSeries& series = *graph_.seriesAt(number);
        std::vector<Slice> slices;
        const double all = grRingSum(series);
        double done = 0;
        for (int position = 1; position <= series.itemCount(); ++position) {
            const CgrItem* item = series.shownItem(position);
            const double value = item ? grItemNumber(series, position) : 0;
            // Written this way, the test also skips a value that is not a number. As `done` stays
            // unchanged, a skipped item leaves no gap in the ring.
            if (!(value > 0)) continue;
            Slice slice = {painterOf(GraphElement::item, number, position)};
            // If the values are 1 and 3 and their sum is 4, the first slice runs from the top to
            // the right, and the second one takes the other three quarters. Each slice begins at
            // exactly the angle where the last one ended, because both are calculated from the
            // same `done`.
            slice.from = top + done / all * fullTurn;
            done += value;
            slice.to = top + done / all * fullTurn;
            slice.inner = inner;
            slice.outer = outer;
            // Pulls the slice out along its middle, by a percentage of the outer radius of its
            // ring.
            slice.center = placeAt(painting_.layout.center, slice.middle(), outer * item->explode / 100);
            slice.colors = grSliceColors(series, *item, position);
            if (painting_.isNarrow((slice.to - slice.from) * outer))
                slice.colors = grWithoutBorder(slice.colors, ColorChoice::foreground);
            slices.push_back(slice);
        }
        return slices;
    }

    // Adds the front and the walls of one slice. Corners must run clockwise when seen from
    // outside, because face() leaves out sides that face away. The outline follows the arc
    // clockwise and returns through the centre, and the corners of each wall follow from that.
    void drawSolidSlice(const Slice& slice, int front, int depth) {
        const auto seen = [&](Point point, int z) { return painting_.seen(point.x, point.y, z); };
        CgrColorSet wall = slice.colors;
        // A hatch is drawn in the background colour, so the walls get the shade for both.
        wall.background = wall.shade;
        const std::vector<Point> arc = slice.arc();
        std::vector<Point> outline = arc;
        outline.push_back(slice.center);
        std::vector<Point3> face;
        for (const Point& point : outline) face.push_back(seen(point, front));
        painting_.picture.face(slice.painter, front, slice.colors, ColorChoice::foreground, std::move(face));
        for (std::size_t i = 0; i < outline.size(); ++i) {
            const Point from = outline[i], to = outline[(i + 1) % outline.size()];
            // Walls along the arc have a key one higher than the front, so the front is drawn
            // after them. The last two sides, from the arc to the centre and back, have no key and
            // are ordered by their depth.
            const int key = i + 1 < arc.size() ? front + 1 : CgrPicture::noKey;
            painting_.picture.face(
                slice.painter, key, wall, ColorChoice::shade,
                {seen(from, front), seen(from, front + depth), seen(to, front + depth), seen(to, front)});
        }
    }

    Point seenFrom(Point point, std::optional<int> front) const {
        if (!front) return point;
        const Point3 seen = painting_.seen(point.x, point.y, *front);
        return {seen.x, seen.y};
    }

    // The line starts halfway between the inner and outer edge of the slice. In a flat pie it ends
    // at a distance from the centre of the whole pie, so pulling a slice out does not move its
    // text. In a 3D pie it ends at the edge of the slice.
    void drawLabel(const Slice& slice, std::optional<int> front = {}) {
        const double middle = slice.middle();
        const Point from = seenFrom(placeAt(slice.center, middle, (slice.inner + slice.outer) / 2), front);
        const Point to = front ? placeAt(slice.center, middle, slice.outer)
                               : placeAt(painting_.layout.center, middle, labelDistance * radius_);
        drawText(slice.painter, painting_.pieLabels[slice.painter.item - 1], from, to);
    }

    void drawRingLabel(int number, double distance, std::optional<int> front = {}) {
        // Spreads the labels of the rings over the right half. With two series, they are 60 and
        // 120 degrees clockwise from the top.
        const double angle = double(number) / (graph_.seriesCount() + 1) * std::numbers::pi + top;
        const Point center = painting_.layout.center;
        drawText(painterOf(GraphElement::series, number), painting_.pieLabels[number - 1],
                 seenFrom(placeAt(center, angle, distance), front),
                 placeAt(center, angle, (front ? 1 : labelDistance) * radius_));
    }

    // A text with the line that leads to it
    struct Label {
        CgrShownText text;
        Rect box;
        Point from, to;

        bool crosses(const Rect& other) const {
            // Tests 41 points on the line, including both ends. On a line of 400 pixels, they are
            // 10 pixels apart.
            constexpr int steps = 40;
            for (int i = 0; i <= steps; ++i)
                if (other.contains(Point{from.x + (to.x - from.x) * i / steps, from.y + (to.y - from.y) * i / steps}))
                    return true;
            return false;
        }
        bool crosses(const Label& other) const {
            const auto side = [](const Label& line, Point point) {
                const int way = (line.to.x - line.from.x) * (point.y - line.from.y) -
                                (line.to.y - line.from.y) * (point.x - line.from.x);
                return (way > 0) - (way < 0);
            };
            // Two lines cross if the ends of each lie on different sides of the other. A line that
            // only touches the other with an end gives 0 and does not count.
            return side(*this, other.from) * side(*this, other.to) < 0 && side(other, from) * side(other, to) < 0;
        }
    };

    Label labelAt(const ShownText& text, Point from, Point to, bool goesRight) const {
        CgrShownText shown = grShown(graph_.pieText, text, to);
        shown.horizontal = goesRight ? GraphAlignment::left : GraphAlignment::right;
        // The text grows away from the pie: upwards in the upper half, downwards in the lower one.
        shown.vertical = to.y < painting_.layout.center.y ? GraphVertical::bottom : GraphVertical::top;
        shown.anchor.x += goesRight ? 2 : -2;
        // Measure the box only after the alignment and the anchor are final, and before `shown` is
        // moved away.
        const Rect box = grTextBox(shown);
        return {std::move(shown), box, from, to};
    }

    // Finds a position for a label at which it touches no other label. A line joins the label to its slice or ring. If
    // there is no space right beside the pie, these positions are tried, too:
    // - above and below the pie, the other side of the line
    // - farther out
    // - for the first few labels, all around the pie; if necessary, their lines may cross other labels and lines
    //
    // Returns std::nullopt if no position is free. The label is then left out.
    std::optional<Label> placeLabel(const ShownText& text, Point from, Point to) const {
        // The legend is also in labels_, so the size is 12 when the twelfth label is placed. One
        // step is 5 degrees, and 18 steps are a quarter turn to each side.
        constexpr std::size_t few = 12;
        constexpr int stepsAround = 72, maxSteps = 18;
        const Point center = painting_.layout.center, aside = {to.x - center.x, to.y - center.y};
        // True if the line is within about 18 degrees of the vertical. Only there can the text
        // change to the other side of its line without lying over the pie.
        const bool isUpright = 3 * std::abs(aside.x) < std::abs(aside.y);
        struct Try {
            double farther = 1;
            bool isTurned = false;
            int steps = 0;  // around the pie, clockwise
        };
        std::vector<Try> tries = {{1}, {1, true}, {1.15}, {1.3}, {1.45}};
        if (labels_.size() <= few)
            for (int steps = 1; steps <= maxSteps; ++steps)
                for (const double farther : {1.0, 1.15})
                    for (const int way : {steps, -steps}) tries.push_back({farther, false, way});
        // The second round tries the same positions again, but then only the boxes of the texts
        // have to stay apart.
        for (const bool mayCross : {false, true}) {
            if (mayCross && labels_.size() > few) break;
            for (const auto& [farther, isTurned, steps] : tries) {
                if (isTurned && !isUpright) continue;
                const double turn = steps * fullTurn / stepsAround;
                // As y grows downwards, a positive turn moves the label clockwise.
                const double x = farther * (aside.x * std::cos(turn) - aside.y * std::sin(turn)),
                             y = farther * (aside.x * std::sin(turn) + aside.y * std::cos(turn));
                Label label = labelAt(text, from, {center.x + static_cast<int>(x), center.y + static_cast<int>(y)},
                                      (x > 0) != isTurned);
                const bool isInside = intersection(label.box, painting_.layout.region) == label.box;
                const auto touches = [&](const Label& other) {
                    return meet(label.box, other.box) ||
                           (!mayCross &&
                            (label.crosses(other.box) || other.crosses(label.box) || label.crosses(other)));
                };
                // At the usual distance and angle, a label is accepted even if it extends beyond
                // the region. Every other position must be completely inside.
                if (((farther == 1 && steps == 0) || isInside) && std::ranges::none_of(labels_, touches)) return label;
            }
        }
        return {};
    }

    void drawText(CgrPainter painter, const ShownText& text, Point from, Point to) {
        if (text.text.empty()) return;
        const std::optional<Label> label = placeLabel(text, from, to);
        if (!label) return;
        // A label that found no place is not recorded, so it takes no space from later ones.
        labels_.push_back(*label);
        painting_.picture.lines(painter, lineKey, graph_.colors.foreground, GraphLine::solid, 0,
                                {{label->from.x, label->from.y}, {label->to.x, label->to.y}});
        // Changes only the painter of the text, after the line has been added. A click on the text
        // still finds the slice or ring.
        painter.painter = GraphElement::display;
        painting_.picture.text(painter, lineKey, label->text);
    }

    GraphPainting& painting_;
    const CgrGraph& graph_;
    // Keep this order of the members: fittedRadius() needs graph_ and radius_, and labels_ needs
    // painting_. `radius_` is the space for the pie, and `fitted_` is the radius with which it is
    // drawn.
    const double radius_, fitted_;
    // The labels that are drawn already, which new labels must not cover. The first one is the legend.
    std::vector<Label> labels_ = {{{}, painting_.layout.legend, {}, {}}};
};

}  // namespace

// The layout and pieLabels must be complete before this call, because the constructor already
// reads the plot size and the legend.
void grDrawPie(GraphPainting& painting) { PieDrawer(painting).draw(); }
void grDrawPie3D(GraphPainting& painting) { PieDrawer(painting).drawSolid(); }
