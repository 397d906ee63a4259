// Draws horizontal bars and vertical columns. The code is the same for both, because positions are given along the axis
// of the categories and along that of the values.
#include "engine/graph/data.h"
#include "engine/graph/painting.h"

#include <algorithm>
#include <cmath>

namespace {

// Turns the items of the series into polygons of the picture, as bars side by side, stacked bars
// or solid boxes in rows. A BarDrawer is made for one drawing and works out the ends of the value
// axis and the baseline once. Its drawing methods then go through series and positions, find a
// place along the category axis and a span along the value axis, and boxOf turns these into a
// rectangle for either direction. Each polygon carries a key counted from firstKey, and the steps
// between keys leave room for all the faces of one bar.
constexpr int firstKey = 75000;

// Two pixels on the value axis, where a bar starts and where it ends. They may be in either order,
// since boxOf sorts them.
struct Span {
    int from = 0, to = 0;
};

class BarDrawer {
public:
    // Bars start at the pixel of zero. If the axis has none, they start at the low end when the
    // maximum is at least 0, and otherwise at the high end: a maximum of 50 gives the low end, one
    // of -10 the high end.
    explicit BarDrawer(GraphPainting& painting)
        : painting_(painting),
          graph_(painting.graph),
          plot_(painting.layout.plot),
          values_(painting.graph.axis(GraphAxis::value)),
          lies_(painting.graph.valuesRunAcross()),
          widths_(painting.graph, plot_.size()),
          lowEnd_(lies_ ? plot_.left : plot_.bottom),
          highEnd_(lies_ ? plot_.right : plot_.top),
          baseline_(grAxisZeroPixel(values_, lowEnd_, highEnd_).value_or(values_.maximum >= 0 ? lowEnd_ : highEnd_)) {}

    void drawSideBySide() {
        int key = firstKey + 10;
        for (int number = graph_.seriesCount(); number > 0; --number) {
            const CgrSeries& series = *graph_.seriesAt(number);
            if (series.isOverlay) continue;
            // Overlays take no room among the bars. If series 2 is an overlay, series 3 moves
            // aside by one step, not two.
            const int aside = grCountWithoutOverlays(graph_, number - 1) * widths_.seriesStep;
            for (int position = 1; position <= series.itemCount(); ++position) {
                if (const CgrItem* item = series.shownItem(position))
                    drawBar(number, position, *item, placeOf(position) + aside, {baseline_, pixelOf(item->y)}, key);
                // Advances for items that are not shown too, so a gap in the data does not shift
                // the keys of later bars. With 3D objects a bar uses key to key + 2, hence the
                // step of 3.
                key += graph_.has3DObjects ? 3 : -3;
            }
        }
    }

    void drawStacked() {
        for (int position = 1; position <= grMaxItemCount(graph_); ++position) {
            // Negative and positive values grow away from the baseline in separate piles. For 3,
            // -2 and 4 the bars run from 0 to 3, from 0 to -2 and from 3 to 7. The keys move apart
            // as well: 75004, 75008 below and 74996, 74992 above.
            struct Pile {
                double sum;
                int edge, key, step;
            } below = {0, baseline_, firstKey, 4}, above = {0, baseline_, firstKey, -4};
            for (int number = 1; number <= graph_.seriesCount(); ++number) {
                const CgrSeries& series = *graph_.seriesAt(number);
                const CgrItem* item = series.isOverlay ? nullptr : series.shownItem(position);
                const double value = item ? grItemNumber(series, position) : 0;
                // Also skips overlays and items that are not shown, which count as 0, so item is
                // not null below. A logarithmic axis has no place for negative numbers.
                if (value == 0 || (value < 0 && values_.isLogarithmic())) continue;
                Pile& pile = value < 0 ? below : above;
                pile.sum += value;
                // The pixel comes from the sum, not from adding up bar lengths, so rounding errors
                // do not pile up and logarithmic axes work. The next bar starts at exactly this
                // pixel, which leaves no gap.
                const int edge = grAxisNumberPixel(values_, lowEnd_, highEnd_, pile.sum);
                drawBar(number, position, *item, placeOf(position), {pile.edge, edge}, pile.key += pile.step);
                pile.edge = edge;
            }
        }
    }

    // Draws the bars of a 3D chart. The last series is in the rearmost row.
    void drawSolid() {
        const double length = lies_ ? plot_.width() * graph_.depth : (plot_.width() - 2) * graph_.depth;
        // The rows get a length of at least 1, even if the graph's depth is 0.
        const SeriesRows rows(graph_, std::max(1.0, length));
        int front = rows.back, key = firstKey;
        // Depending on how the chart is turned, the categories are taken from the other end, which
        // reverses the order of their keys. With 5 items, the first one drawn is then at position
        // 5.
        const bool backwards = lies_ ? graph_.elevation < 0 : graph_.rotation > 0;
        for (int number = graph_.seriesCount(); number > 0; --number) {
            const CgrSeries& series = *graph_.seriesAt(number);
            if (series.isOverlay) continue;
            const int count = series.itemCount();
            for (int i = 1; i <= count; ++i) {
                const int position = backwards ? count + 1 - i : i;
                const CgrItem* item = series.shownItem(position);
                if (!item) continue;
                const Rect box = boxOf(placeOf(position), {baseline_, pixelOf(item->y)});
                drawBox(painterOf(GraphElement::item, number, position), key, colorsOf(series, *item), box, front,
                        std::max(1, rows.depth));
                // The six faces of a box use key to key + 5, so a smaller step would mix the keys
                // of neighbouring boxes.
                key -= 6;
            }
            // Reached only for series that are not overlays, so an overlay leaves no empty row.
            front -= rows.step;
        }
    }

private:
    int pixelOf(const Value& value) const { return grAxisValuePixel(values_, lowEnd_, highEnd_, value); }

    // The distance from the start of the category axis to the bars of a category
    double placeOf(int position) const { return widths_.gap + (position - 1) * widths_.pitch; }

    Rect boxOf(double place, Span values) const {
        // Rounds the start and then adds the width, so that all bars are equally wide. With a
        // width of 7, a place of 10.6 gives 11 to 18 and one of 20.2 gives 20 to 27.
        const int from = static_cast<int>(place + 0.5), to = from + widths_.bar;
        const auto [low, high] = std::minmax(values.from, values.to);
        // Horizontal bars count their categories upwards from the bottom of the plot, columns from
        // its left side.
        return lies_ ? Rect{low, plot_.bottom - to, high, plot_.bottom - from}
                     : Rect{plot_.left + from, low, plot_.left + to, high};
    }

    CgrColorSet colorsOf(const CgrSeries& series, const CgrItem& item) const {
        const CgrColorSet& colors = grColorsOf(series, item);
        if (!painting_.isNarrow(widths_.bar)) return colors;
        // The border of a narrow bar gets the colour of the bar. On horizontal 3D bars it gets the shade colour
        // instead, because otherwise the upper sides of all bars would look like one area.
        return grWithoutBorder(colors, graph_.is3D && lies_ ? ColorChoice::shade : ColorChoice::foreground);
    }

    // Draws the front and, with 3D objects, an upper and a right side. Callers must keep key + 1
    // and key + 2 free for these.
    void drawBar(int number, int position, const CgrItem& item, double place, Span values, int key) {
        const Rect box = boxOf(place, values);
        const CgrPainter painter = painterOf(GraphElement::item, number, position);
        const CgrColorSet colors = colorsOf(*graph_.seriesAt(number), item);
        CgrPicture& picture = painting_.picture;
        const int left = box.left, top = box.top, right = box.right, bottom = box.bottom;
        picture.polygon(painter, key, colors, ColorChoice::foreground,
                        {{left, top}, {right, top}, {right, bottom}, {left, bottom}});
        if (!graph_.has3DObjects) return;
        // How far the sides reach to the right and upwards. A bar 20 wide gives 14.1, cut to 14
        // and halved to 7.
        const int aside = static_cast<int>(std::sqrt(0.5) * widths_.bar) / 2;
        // The upper and the right side swap their keys between horizontal bars and columns.
        picture.polygon(painter, key + (lies_ ? 1 : 2), colors, ColorChoice::foreground,
                        {{left, top}, {left + aside, top - aside}, {right + aside, top - aside}, {right, top}});
        picture.polygon(painter, key + (lies_ ? 2 : 1), colors, ColorChoice::shade,
                        {{right, top}, {right + aside, top - aside}, {right + aside, bottom - aside}, {right, bottom}});
    }

    void drawBox(const CgrPainter& painter, int key, const CgrColorSet& colors, const Rect& box, int front, int depth) {
        const auto corner = [&](int x, int y, int z) { return painting_.seen(x, y, z); };
        const int left = box.left, top = box.top, right = box.right, bottom = box.bottom, back = front + depth;
        // Corners 0 to 3 are the front and 4 to 7 the back in the same order, so corner n + 4 lies
        // behind corner n. The table of faces depends on this numbering.
        const Point3 corners[] = {corner(left, top, front),    corner(right, top, front), corner(right, bottom, front),
                                  corner(left, bottom, front), corner(left, top, back),   corner(right, top, back),
                                  corner(right, bottom, back), corner(left, bottom, back)};
        // The right side, for example, is 1, 5, 6, 2: top front, top back, bottom back, bottom
        // front. The key offsets must remain different and below 6, the step in drawSolid.
        static constexpr struct {
            int corners[4];  // clockwise when seen from outside
            ColorChoice color;
            int key;
        } faces[] = {
            {{0, 1, 2, 3}, ColorChoice::foreground, 0}, {{5, 4, 7, 6}, ColorChoice::shade, 5},
            {{4, 0, 3, 7}, ColorChoice::foreground, 3}, {{1, 5, 6, 2}, ColorChoice::shade, 2},
            {{4, 5, 1, 0}, ColorChoice::foreground, 1}, {{3, 2, 6, 7}, ColorChoice::background, 4},
        };
        for (const auto& face : faces)
            painting_.picture.face(painter, key + face.key, colors, face.color,
                                   {corners[face.corners[0]], corners[face.corners[1]], corners[face.corners[2]],
                                    corners[face.corners[3]]});
    }

    // Members are initialised in this order: the widths need the plot, the ends need the plot and
    // the direction, and the baseline needs the axis and both ends. Moving one up could make it
    // read a member that is not set yet.
    GraphPainting& painting_;
    const CgrGraph& graph_;
    const Rect& plot_;
    const CgrAxis& values_;
    const bool lies_;
    const BarWidths widths_;
    const int lowEnd_, highEnd_, baseline_;  // on the axis of the values
};

}  // namespace

void grDrawBars(GraphPainting& painting) {
    BarDrawer bars(painting);
    painting.graph.isStacked ? bars.drawStacked() : bars.drawSideBySide();
}

// Stacking is not looked at here: in a 3D chart each series that is not an overlay has its own
// row.
void grDrawBars3D(GraphPainting& painting) { BarDrawer(painting).drawSolid(); }
