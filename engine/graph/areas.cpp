// Draws areas between the values of a series and the base line.
#include "engine/graph/painting.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int firstKey = 75000, overKey = -1;

// Adds up twice the signed area, with the last point joined to the first. As y grows downwards,
// clockwise is positive: (0, 0), (10, 0), (10, 10), (0, 10) gives 200. The wider type keeps
// products of large coordinates from overflowing. An outline without area counts as clockwise.
bool runsClockwise(const std::vector<Point>& outline) {
    long long area = 0;
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const Point &from = outline[i], &to = outline[(i + 1) % outline.size()];
        area += static_cast<long long>(from.x) * to.y - static_cast<long long>(to.x) * from.y;
    }
    return area >= 0;
}

class AreaDrawer {
public:
    // The base line is at the pixel of 0. If the axis has no such pixel, the base line is at the
    // bottom when the maximum is 0 or more, and otherwise at the top, so that negative values hang
    // down from it.
    explicit AreaDrawer(GraphPainting& painting)
        : painting_(painting),
          graph_(painting.graph),
          plot_(painting.layout.plot),
          values_(painting.graph.axis(GraphAxis::value)),
          categories_(painting.graph.axis(GraphAxis::category)),
          places_(painting),
          baseline_(grAxisZeroPixel(values_, plot_.bottom - 1, plot_.top + 1)
                        .value_or(values_.maximum >= 0 ? plot_.bottom - 1 : plot_.top + 1)) {}

    void draw() {
        int key = firstKey;
        // Runs from the last series to the first, so a series with a lower number gets a lower
        // key. Overlay series use up no key.
        for (int number = graph_.seriesCount(); number > 0; --number)
            if (!graph_.seriesAt(number)->isOverlay) drawSeries(number, key--);
    }

    void drawSolid() {
        const SeriesRows rows(graph_, std::max(1.0, (plot_.width() - 2) * graph_.depth));
        // The last series gets the rear row, and each step leads one row forward. Overlay series
        // are skipped before the step, so they leave no empty row.
        int front = rows.back, key = firstKey;
        for (int number = graph_.seriesCount(); number > 0; --number) {
            const CgrSeries& series = *graph_.seriesAt(number);
            if (series.isOverlay) continue;
            // A prism uses its key and the next one, and the items use key - 1 and key. So an
            // outline with 74996 needs 74995 to 74997, and the step of 4 keeps the next one, at
            // 74992, clear of them.
            for (const std::vector<Point>& outline : outlinesOf(series))
                drawPrism(painterOf(GraphElement::series, number, 0), key -= 4, series.colors, outline, front,
                          std::max(1, rows.depth));
            for (int position = 1; position <= series.itemCount(); ++position)
                if (const CgrItem* item = series.shownItem(position))
                    drawPlace(number, position, *item, key - 1, front, rows.depth);
            front -= rows.step;
        }
    }

private:
    Point pointOf(int position, const CgrItem& item) const {
        return {places_.at(position), grAxisValuePixel(values_, plot_.bottom - 1, plot_.top + 1, item.y)};
    }

    void drawSeries(int number, int key) {
        const CgrSeries& series = *graph_.seriesAt(number);
        for (int position = 1; position <= series.itemCount(); ++position) {
            const CgrItem* item = series.shownItem(position);
            if (!item) continue;
            const Point at = pointOf(position, *item);
            // A piece joins two neighbours that are both shown, so a missing item leaves a gap. It
            // has the colours of the later item.
            if (const CgrItem* before = series.shownItem(position - 1)) {
                const Point from = pointOf(position - 1, *before);
                fill(number, key, *item, {{from.x, baseline_}, {from.x, from.y}, {at.x, at.y}, {at.x, baseline_}});
            } else if (!series.shownItem(position + 1)) {
                // An item without shown neighbours gets a strip two pixels wide. At x = 50 it runs
                // from 49 to 51, but from 50 to 52 at the first position, so that it does not
                // start left of its place.
                const int left = at.x - (position == 1 ? 0 : 1), right = left + 2;
                fill(number, key, *item, {{left, at.y}, {right, at.y}, {right, baseline_}, {left, baseline_}});
            }
            drawPlace(number, position, *item, at);
        }
    }

    // Fills one piece of an area. There is no border between the pieces.
    void fill(int number, int key, const CgrItem& item, std::vector<Point3> corners) {
        const CgrColorSet colors = grWithoutBorder(grColorsOf(*graph_.seriesAt(number), item), ColorChoice::foreground);
        painting_.picture.polygon(painterOf(GraphElement::series, number, 0), key, colors, ColorChoice::foreground,
                                  std::move(corners));
    }

    // Adds a hidden line between a point and the base line, so that a click there finds the item. Also draws the drop
    // lines of the item, if it has any.
    void drawPlace(int number, int position, const CgrItem& item, Point at) {
        CgrPainter painter = painterOf(GraphElement::item, number, position, true);
        const std::uint32_t color = grColorsOf(*graph_.seriesAt(number), item).foreground;
        painting_.picture.lines(painter, overKey, color, GraphLine::solid, 1, {{at.x, baseline_}, {at.x, at.y}});
        painter.isHidden = false;
        if (categories_.dropLines != GraphLine::none && position > 1 && position < graph_.seriesAt(number)->itemCount())
            painting_.picture.lines(painter, overKey, values_.colors.foreground, categories_.dropLines, 0,
                                    {{at.x, at.y}, {at.x, baseline_ + 1}});
        if (values_.dropLines != GraphLine::none && position > 1)
            painting_.picture.lines(painter, overKey, values_.colors.foreground, values_.dropLines, 0,
                                    {{plot_.left, at.y}, {at.x + 1, at.y}});
    }

    void drawPlace(int number, int position, const CgrItem& item, int key, int front, int depth) {
        const Point at = pointOf(position, item);
        CgrPainter painter = painterOf(GraphElement::item, number, position, true);
        // With a step of 50, the hidden prism is 20 wide, 10 on each side. The minimum of 1 gives
        // it a width even if the step is 0.
        const int aside = std::max(1, static_cast<int>(places_.step * 0.2));
        drawPrism(painter, key, values_.colors,
                  {{at.x - aside, baseline_}, {at.x - aside, at.y}, {at.x + aside, at.y}, {at.x + aside, baseline_}},
                  front - 1, std::max(1, depth));
        painter.isHidden = false;
        grDrawDropLines3D(painting_, painter, values_.colors.foreground, at, front - 1);
    }

    // The outline for a single item. There is no next item to which the area could extend, so it is as wide as a
    // category, or as the plot if there is only one category.
    std::vector<Point> blockOf(const CgrItem& only) const {
        const bool isAlone = places_.step == 0;
        const int left = isAlone ? plot_.left : places_.at(1), right = isAlone ? plot_.right : places_.at(2);
        const int top = pointOf(1, only).y;
        return {{left, baseline_}, {left, top}, {right, top}, {right, baseline_}};
    }

    // The outlines run from the base line along the values and back. Where the values cross the base line, one outline
    // ends and another one begins.
    std::vector<std::vector<Point>> outlinesOf(const CgrSeries& series) const {
        std::vector<std::vector<Point>> outlines;
        if (series.itemCount() == 1) {
            if (const CgrItem* only = series.shownItem(1)) outlines.push_back(blockOf(*only));
            return outlines;
        }
        std::vector<Point> open;
        const auto close = [&](int x) {
            // The point on the base line and the value have the same x, so the outline would have
            // no width. This also happens to a first value directly before a crossing, not only to
            // one between gaps.
            if (open.size() == 2 && open[0].x == open[1].x)  // a single value
                open = {{open[0].x - 1, baseline_}, {open[0].x - 1, open[1].y}, {open[1].x + 1, open[1].y}};
            if (open.size() > 1) {
                // After the widening above, the last point can lie to the right of `x`. A value at
                // 50 ends at 51, so the outline must close there and not at 50.
                open.push_back({std::max(x, open.back().x), baseline_});
                outlines.push_back(std::move(open));
            }
            open.clear();
        };
        for (int position = 1; position <= series.itemCount(); ++position) {
            const CgrItem* item = series.shownItem(position);
            if (!item) {
                if (!open.empty()) close(open.back().x);
                continue;
            }
            const Point at = pointOf(position, *item);
            if (!open.empty()) {
                const Point last = open.back();
                // A value exactly on the base line is no crossing, and the outline goes on through
                // it. As the two points are on opposite sides, their y differ, and the division
                // cannot be by 0.
                if ((last.y < baseline_ && at.y > baseline_) || (last.y > baseline_ && at.y < baseline_)) {
                    const double part = double(baseline_ - last.y) / (at.y - last.y);
                    // With the base line at 100, the way from (20, 80) to (60, 110) gives part =
                    // 20 / 30. That is 26.7 pixels, so the crossing is at 20 + 27 = 47.
                    const int crossing = last.x + static_cast<int>(part * (at.x - last.x) + 0.5);
                    close(crossing);
                    open = {{crossing, baseline_}};
                }
            } else {
                open = {{at.x, baseline_}};
            }
            open.push_back(at);
        }
        if (!open.empty()) close(open.back().x);
        return outlines;
    }

    void drawPrism(const CgrPainter& painter, int key, const CgrColorSet& colors, std::vector<Point> outline, int front,
                   int depth) {
        // The colours below are chosen by the direction of each edge, so all outlines must run the
        // same way.
        if (!runsClockwise(outline)) std::ranges::reverse(outline);  // an area below the base line runs the other way
        const auto seen = [&](Point point, int z) { return painting_.seen(point.x, point.y, z); };
        std::vector<Point3> face;
        for (const Point& point : outline) face.push_back(seen(point, front));
        painting_.picture.face(painter, key, colors, ColorChoice::foreground, face);
        for (std::size_t i = 0; i < outline.size(); ++i) {
            const Point from = outline[i], to = outline[(i + 1) % outline.size()];
            // In a clockwise outline, an edge to the left is the underside. For a block, the left
            // side and the top get the foreground, the right side the shade and the bottom the
            // background. A top edge that falls to the right is shaded too.
            const ColorChoice color = to.x < from.x   ? ColorChoice::background
                                      : to.y > from.y ? ColorChoice::shade
                                                      : ColorChoice::foreground;
            // An edge that touches the base line keeps its border, however narrow it is.
            const bool isNarrow =
                painting_.isNarrow(std::abs(to.x - from.x)) && from.y != baseline_ && to.y != baseline_;
            painting_.picture.face(
                painter, key + 1, isNarrow ? grWithoutBorder(colors, color) : colors, color,
                {seen(from, front), seen(from, front + depth), seen(to, front + depth), seen(to, front)});
        }
    }

    GraphPainting& painting_;
    const CgrGraph& graph_;
    const Rect& plot_;
    const CgrAxis &values_, &categories_;
    const CategoryPlaces places_;
    // Must stay after plot_ and values_, because members are initialized in the order of their
    // declaration and the base line is computed from both.
    const int baseline_;
};

}  // namespace

void grDrawAreas(GraphPainting& painting) { AreaDrawer(painting).draw(); }
void grDrawAreas3D(GraphPainting& painting) { AreaDrawer(painting).drawSolid(); }
