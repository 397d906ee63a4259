// Draws axes: the walls behind the data, then lines, grids, ticks and labels.
#include "engine/graph/data.h"
#include "engine/graph/painting.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int lineKey = 99999, overKey = -1, areaKey = 100000;

CgrPainter axisItself(const CgrAxis& axis, bool isHidden = false) {
    return painterOf(elementOf(axis.kind), 0, 0, isHidden);
}

// Draws one axis. Positions are given along the axis and across it, so that the code is the same for horizontal and
// vertical axes.
class AxisDrawer {
public:
    AxisDrawer(GraphPainting& painting, const CgrAxis& axis)
        : painting_(painting), graph_(painting.graph), axis_(axis), lies_(&axis == &painting.graph.horizontalAxis()) {
        const Rect& plot = painting.layout.plot;
        from_ = lies_ ? plot.left : plot.bottom;
        to_ = lies_ ? plot.right : plot.top;
        near_ = lies_ ? plot.bottom : plot.left;
        far_ = lies_ ? plot.top : plot.right;
        isOnFarSide_ = graph_.is3D && (lies_ ? painting.categoriesAbove() : painting.sidesSwapped());
        if (isOnFarSide_) std::swap(near_, far_);
        solid_ = grSolidOffset(graph_, plot.size());
        placeLabels();
    }

    void drawWall() {
        if (axis_.frame == GraphLine::none) return;
        const int depth = painting_.depth();
        const std::vector<Point3> corners = {at(from_, near_, 0), at(to_, near_, 0), at(to_, near_, depth),
                                             at(from_, near_, depth), at(from_, near_, 0)};
        if (axis_.shadeBackEdge)
            painting_.picture.polygon(axisItself(axis_), CgrPicture::noKey, axis_.colors, ColorChoice::shade, corners,
                                      true);
        line(CgrPicture::noKey, axis_.frame, corners);
    }

    void draw() {
        if (axis_.primaryLine == GraphLine::none) return;
        const std::vector<AxisLabel>& labels = painting_.labels[axis_.kind];
        labelStep_ = static_cast<std::size_t>(everyNth());
        firstLabel_ = originAmong(labels) % labelStep_;
        drawLines();
        drawGrid();
        drawTicks();
        drawOrigin();
        drawLabels();
    }

private:
    bool standsOnValues() const { return axis_.kind == GraphAxis::value || !graph_.hasCategories(); }

    Point3 at(int along, int across, int z) const {
        const Point place = lies_ ? Point{along, across} : Point{across, along};
        return graph_.is3D ? painting_.seen(place.x, place.y, z) : Point3{place.x, place.y, 0};
    }
    // The same point as at(along, across, 0). But if bars are drawn as 3D objects, the point is moved to the wall
    // behind them, which is a little higher and farther to the right.
    Point3 behind(int along, int across) const {
        Point3 point = at(along, across, 0);
        return {point.x + solid_, point.y - solid_, point.z};
    }
    void line(int key, GraphLine style, std::vector<Point3> points) {
        if (style != GraphLine::none)
            painting_.picture.lines(axisItself(axis_), key, axis_.colors.foreground, style, 0, std::move(points),
                                    graph_.is3D);
    }

    void placeLabels() {
        const std::vector<AxisLabel>& labels = painting_.labels[axis_.kind];
        const CategoryPlaces categories(painting_);
        places_.reserve(labels.size());
        for (const AxisLabel& label : labels)
            places_.push_back(standsOnValues() ? grAxisValuePixel(axis_, from_, to_, label.tick.value)
                                               : categories.at(label.tick.number));
    }

    void drawLines() {
        line(lineKey, axis_.primaryLine, {at(from_, near_, 0), at(to_, near_, 0)});
        if (solid_ > 0)
            line(lineKey, axis_.primaryLine, {at(from_, near_, 0), behind(from_, near_), behind(to_, near_)});
        line(lineKey, axis_.secondaryLine, {behind(from_, far_), behind(to_, far_)});
    }

    void drawGridLine(int place, GraphLine style) {
        const int depth = painting_.depth();
        if (graph_.is3D) {
            line(lineKey, style, {at(place, near_, depth), at(place, far_, depth)});
            if (axis_.frame != GraphLine::none) line(lineKey, style, {at(place, near_, 0), at(place, near_, depth)});
        } else {
            line(lineKey, style, {behind(place, near_), behind(place, far_)});
            if (solid_ > 0) line(lineKey, style, {at(place, near_, 0), behind(place, near_)});
        }
    }

    // Visits the minor ticks between each two major ones. Axes with categories and charts with horizontal bars have
    // none. If each major tick is ten times the one before it, the minor ones are at 2, 3 and so on up to 9 times the
    // lower of the two.
    template <class Use>
    void forEachMinorPlace(Use use) {
        const bool isDecade = axis_.scaleType == GraphScale::log10 && axis_.majorStep == 1;
        if (!standsOnValues() || graph_.valuesRunAcross() || axis_.minorDivisions < 1) return;
        for (std::size_t i = 0; i + 1 < places_.size(); ++i) {
            const int pixels = std::abs(places_[i + 1] - places_[i]);  // there is no use for more parts than pixels
            const int parts = isDecade ? 10 : std::min(axis_.minorDivisions, pixels);
            for (int part = isDecade ? 2 : 1; part < parts; ++part) {
                const double share = isDecade ? std::log10(part) : double(part) / parts;
                use(places_[i] + static_cast<int>(std::lround(share * (places_[i + 1] - places_[i]))));
            }
        }
    }

    // Visits the major ticks. If they are so close that their lines would become an area, visits only those with a
    // label.
    template <class Use>
    void forEachMajorPlace(Use use) {
        constexpr double closest = 3;
        const bool isCrowded = places_.size() > 1 && distance() < closest;
        for (std::size_t i = isCrowded ? firstLabel_ : 0; i < places_.size(); i += isCrowded ? labelStep_ : 1)
            use(places_[i]);
    }

    void drawGrid() {
        if (axis_.minorGridLine != GraphLine::none)
            forEachMinorPlace([&](int place) { drawGridLine(place, axis_.minorGridLine); });
        if (axis_.majorGridLine != GraphLine::none)
            forEachMajorPlace([&](int place) { drawGridLine(place, axis_.majorGridLine); });
    }

    void drawTick(int place, GraphTick tick, int length) {
        if (tick == GraphTick::none || length < 1) return;
        const bool growsOutside = lies_ != isOnFarSide_;  // whether the plot is to the left of the axis or above it
        const Extent extent = grTickExtent(tick, length, near_, growsOutside ? TickSide::behind : TickSide::before);
        line(lineKey, GraphLine::solid, {at(place, extent.from, 0), at(place, extent.to, 0)});
    }
    void drawTicks() {
        forEachMinorPlace([&](int place) { drawTick(place, axis_.minorTick, axis_.minorTickLength); });
        forEachMajorPlace([&](int place) { drawTick(place, axis_.majorTick, axis_.majorTickLength); });
    }

    void drawOrigin() {
        if (!standsOnValues() || axis_.dataType != GraphData::number) return;
        const std::optional<int> zero = grAxisZeroPixel(axis_, from_, to_);
        if (!zero || *zero == from_) return;
        if (graph_.is3D)
            drawGridLine(*zero, axis_.originLine);
        else
            line(overKey, axis_.originLine, {at(*zero, near_, 0), at(*zero, far_, 0)});
    }

    // Returns n if every n-th label is drawn. Unless the chart sets this number, it is usually large enough for labels
    // not to touch.
    int everyNth() const {
        if (axis_.labelEveryN > 0) return axis_.labelEveryN;
        if (places_.size() < 2) return 1;
        const int line = static_cast<int>(std::abs(axis_.valueText.font.height));
        int largest = 0;
        for (const AxisLabel& label : painting_.labels[axis_.kind]) {
            Size size = grTextExtent(axis_.valueText.font, label.shown.text);
            // A rotated text counts as at most one and a half lines wide and high. This is what vertical texts along a
            // horizontal axis need.
            if (axis_.valueText.isTurned()) {
                size = {std::min(size.width, 3 * line / 2), std::min(size.height, 3 * line / 2)};
            }
            largest = std::max(largest, lies_ ? size.width + line / 4 : size.height * 3 / 4);
        }
        const double room = distance();
        return room > 0 ? std::max(1, static_cast<int>(std::ceil(largest / room))) : static_cast<int>(places_.size());
    }
    // The distance between two ticks on the screen
    double distance() const {
        const Point3 first = at(places_.front(), near_, 0), last = at(places_.back(), near_, 0);
        return std::abs(lies_ ? double(last.x) - first.x : double(last.y) - first.y) /
               static_cast<double>(places_.size() - 1);
    }

    // Aligns a label with its tick, so that the nearest end or side of the text is at the tick.
    void hang(CgrShownText& text) const {
        const int turn = text.font.escapement;
        text.vertical = GraphVertical::middle;
        if (lies_) {
            if (turn == 0) {
                text.horizontal = GraphAlignment::center;
                text.vertical = isOnFarSide_ ? GraphVertical::bottom : GraphVertical::top;
            } else {
                text.horizontal = (turn < 1800) != isOnFarSide_ ? GraphAlignment::right : GraphAlignment::left;
            }
        } else if (turn == 900 || turn == 2700) {
            text.horizontal = GraphAlignment::center;
            text.vertical = (turn == 900) != isOnFarSide_ ? GraphVertical::bottom : GraphVertical::top;
        } else {
            text.horizontal =
                (turn > 900 && turn < 2700) != isOnFarSide_ ? GraphAlignment::left : GraphAlignment::right;
        }
    }

    // Moves a label of a horizontal axis into the picture. The last label can be too long, because its tick is at the
    // end of the plot.
    void keepInside(CgrShownText& text) const {
        if (!lies_) return;
        const Rect box = grTextBox(text);
        text.anchor.x += std::max(0, 2 - box.left) - std::max(0, box.right + 2 - graph_.size.width);
    }

    // The index of the label at the origin, or 0 if there is none. If only every n-th label is drawn, the labels are
    // counted from the origin, so that it always has one.
    std::size_t originAmong(const std::vector<AxisLabel>& labels) const {
        const auto isOrigin = [](const AxisLabel& label) { return grNumberOf(label.tick.value) == 0.0; };
        const auto found = standsOnValues() ? std::ranges::find_if(labels, isOrigin) : labels.end();
        return found == labels.end() ? 0 : static_cast<std::size_t>(found - labels.begin());
    }

    void drawLabels() {
        const std::vector<AxisLabel>& labels = painting_.labels[axis_.kind];
        const int clear = std::max(2, 3 * axis_.majorTickLength / 2) * (lies_ != isOnFarSide_ ? 1 : -1);
        for (std::size_t i = firstLabel_; i < labels.size(); i += labelStep_) {
            const Point3 place = at(places_[i], near_, 0);
            const Point anchor = lies_ ? Point{place.x, place.y + clear} : Point{place.x + clear, place.y};
            CgrShownText text = grShown(axis_.valueText, labels[i].shown, anchor);
            hang(text);
            keepInside(text);
            CgrPainter painter = axisItself(axis_);
            if (!standsOnValues()) painter.clicked = GraphElement::category;
            painter.item = labels[i].tick.number;
            painting_.picture.text(painter, overKey, std::move(text));
        }
    }

    GraphPainting& painting_;
    CgrGraph& graph_;
    const CgrAxis& axis_;
    const bool lies_;
    int from_, to_;   // along the axis
    int near_, far_;  // the sides of the plot; the axis is on the near one
    int solid_ = 0;
    bool isOnFarSide_ = false;
    std::vector<int> places_;  // positions of the labels, of which only some may be drawn
    std::size_t firstLabel_ = 0, labelStep_ = 1;
};

// Draws the series axis of a 3D chart, in which the series are one behind the other.
class SeriesAxisDrawer {
public:
    explicit SeriesAxisDrawer(GraphPainting& painting)
        : painting_(painting),
          axis_(painting.graph.axis(GraphAxis::series)),
          plot_(painting.layout.plot),
          rows_(painting.graph, rowLength(painting)),
          floor_(painting.categoriesAbove() ? plot_.top : plot_.bottom),
          side_(painting.sidesSwapped() ? plot_.left : plot_.right),
          otherSide_(painting.sidesSwapped() ? plot_.right : plot_.left) {}

    static double rowLength(const GraphPainting& painting) {
        return std::max(1, painting.layout.plot.width() - 2) * painting.graph.depth;
    }

    void drawWall() {
        const int depth = painting_.depth();
        if (axis_.frame != GraphLine::none) {
            const std::vector<Point3> corners = {
                seen(plot_.left, plot_.top, depth), seen(plot_.right, plot_.top, depth),
                seen(plot_.right, plot_.bottom, depth), seen(plot_.left, plot_.bottom, depth),
                seen(plot_.left, plot_.top, depth)};
            if (axis_.shadeBackEdge)
                painting_.picture.polygon(axisItself(axis_), CgrPicture::noKey, axis_.colors, ColorChoice::shade,
                                          corners, true);
            line(axis_.frame, corners, CgrPicture::noKey);
        }
        line(axis_.primaryLine, {seen(side_, floor_, 0), seen(side_, floor_, depth)});
        line(axis_.secondaryLine, {seen(otherSide_, floor_, 0), seen(otherSide_, floor_, depth)});
    }

    void drawGrid() {
        forEachRow([&](int middle, const AxisLabel&) {
            line(axis_.majorGridLine, {seen(side_, floor_, middle), seen(otherSide_, floor_, middle),
                                       seen(otherSide_, plot_.top + plot_.bottom - floor_, middle)});
        });
    }

    void draw() {
        if (axis_.primaryLine == GraphLine::none) return;
        const int way = painting_.sidesSwapped() ? -1 : 1, every = std::max(1, axis_.labelEveryN);
        int count = 0;
        std::optional<Rect> before;  // the rectangle of the last label that was drawn
        forEachRow([&](int middle, const AxisLabel& label) {
            const Point3 place = seen(side_, floor_, middle);
            if (axis_.majorTick != GraphTick::none)
                line(GraphLine::solid, {place, seen(side_ + way * axis_.majorTickLength, floor_, middle)});
            if (count++ % every != 0) return;
            CgrShownText text = grShown(axis_.valueText, label.shown,
                                        {place.x + way * std::max(2, 3 * axis_.majorTickLength / 2), place.y});
            text.horizontal = way > 0 ? GraphAlignment::left : GraphAlignment::right;
            text.vertical = GraphVertical::middle;
            text.text = grFitted(
                text.font, text.text,
                way > 0 ? painting_.layout.region.right - text.anchor.x : text.anchor.x - painting_.layout.region.left);
            Rect letters = grTextBox(text);
            letters.top += letters.height() / 8;
            letters.bottom -= letters.height() / 8;
            if (before && meet(*before, letters)) return;
            before = letters;
            painting_.picture.text({GraphElement::series, elementOf(axis_.kind), label.tick.number}, overKey,
                                   std::move(text));
        });
    }

private:
    Point3 seen(int x, int y, int z) const { return painting_.seen(x, y, z); }
    void line(GraphLine style, std::vector<Point3> points, int key = lineKey) {
        if (style != GraphLine::none)
            painting_.picture.lines(axisItself(axis_), key, axis_.colors.foreground, style, 0, std::move(points), true);
    }

    template <class Use>
    void forEachRow(Use use) {
        int front = rows_.back;
        for (int number = painting_.graph.seriesCount(); number > 0; --number) {
            if (painting_.graph.seriesAt(number)->isOverlay) continue;
            use(front + rows_.depth / 2, painting_.labels[GraphAxis::series][number - 1]);
            front -= rows_.step;
        }
    }

    GraphPainting& painting_;
    const CgrAxis& axis_;
    const Rect& plot_;
    const SeriesRows rows_;
    const int floor_, side_, otherSide_;
};

// Adds a hidden area, so that a click beside the labels also finds the axis.
void addArea(GraphPainting& painting, const CgrAxis& axis, const Rect& area) {
    if (!area.empty())
        painting.picture.polygon(
            axisItself(axis, true), areaKey, axis.colors, ColorChoice::background,
            {{area.left, area.top}, {area.right, area.top}, {area.right, area.bottom}, {area.left, area.bottom}});
}

}  // namespace

void grPaintAxesBefore(GraphPainting& painting) {
    CgrGraph& graph = painting.graph;
    addArea(painting, graph.horizontalAxis(), painting.layout.horizontalValues);
    addArea(painting, graph.verticalAxis(), painting.layout.verticalValues);
    addArea(painting, graph.axis(GraphAxis::series), painting.layout.seriesValues);
    if (!graph.is3D) return;
    SeriesAxisDrawer series(painting);
    series.drawWall();
    AxisDrawer(painting, graph.horizontalAxis()).drawWall();
    AxisDrawer(painting, graph.verticalAxis()).drawWall();
    series.drawGrid();
}

void grPaintAxesAfter(GraphPainting& painting) {
    if (painting.graph.is3D) SeriesAxisDrawer(painting).draw();
    AxisDrawer(painting, painting.graph.horizontalAxis()).draw();
    AxisDrawer(painting, painting.graph.verticalAxis()).draw();
}
