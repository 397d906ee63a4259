// Draws the legend, with a sample of each series, or of each category of a pie.
#include "engine/graph/painting.h"

#include <algorithm>

namespace {

constexpr int backgroundKey = 99999, textKey = -1;

class LegendDrawer {
public:
    // The entries are centred as a block in the height of the box. For a top of 100, a height of
    // 90 and 3 rows of 20, start_.y is 125, the middle of the first row.
    explicit LegendDrawer(GraphPainting& painting)
        : painting_(painting),
          graph_(painting.graph),
          box_(painting.layout.legend),
          sizes_(painting, painting.layout.legend.size(), painting.layout.legendColumns),
          start_{box_.left + sizes_.space,
                 box_.top + (box_.height() - sizes_.rows * sizes_.entry.height + sizes_.entry.height) / 2} {}

    void draw() {
        drawBackground();
        if (graph_.base == GraphBase::pie) {
            for (int position = 1; position <= graph_.categoryCount(); ++position) drawCategory(position);
            return;
        }
        // Overlays come first. The place of an entry follows from this order of drawing, not from
        // the number of its series.
        for (const bool overlays : {true, false})
            for (int number = 1; number <= graph_.seriesCount(); ++number)
                if (graph_.seriesAt(number)->isOverlay == overlays) drawSeries(number);
    }

private:
    void drawBackground() {
        const CgrColorSet& text = graph_.legend.text.colors;
        CgrColorSet colors = text;
        // drawBox() fills with the foreground colour, so the two colours of the text change
        // places. A transparent background takes the colour of the chart.
        colors.foreground = text.background & transparentColor ? graph_.colors.background : text.background;
        colors.background = text.foreground;
        drawBox(painterOf(GraphElement::legend), backgroundKey, colors, box_);
    }

    void drawBox(const CgrPainter& painter, int key, const CgrColorSet& colors, const Rect& box) {
        painting_.picture.polygon(
            painter, key, colors, ColorChoice::foreground,
            {{box.left, box.top}, {box.right, box.top}, {box.right, box.bottom}, {box.left, box.bottom}});
    }

    // Adds the text of the next entry, and returns the rectangle for its sample.
    Rect begin(const CgrPainter& painter, const ShownText& text) {
        // At the side, the entries fill one column after the other, otherwise one row after the
        // other. With 3 rows, the fifth entry is at row 1, column 1; with 4 columns above or below
        // the chart, it is at row 1, column 0.
        const int row = sizes_.areBelowEachOther ? drawn_ % sizes_.rows : drawn_ / sizes_.columns;
        const int column = sizes_.areBelowEachOther ? drawn_ / sizes_.rows : drawn_ % sizes_.columns;
        const Point place = {start_.x + column * sizes_.entry.width, start_.y + row * sizes_.entry.height};
        // Moves on to the next place, so this function must be called exactly once for each entry.
        ++drawn_;
        CgrShownText shown = grShown(graph_.legend.text, text, {place.x + sizes_.sample.width + sizes_.space, place.y});
        shown.horizontal = GraphAlignment::left;
        shown.vertical = GraphVertical::middle;
        shown.background.reset();
        shown.text = grFitted(shown.font, shown.text, sizes_.textWidth);
        painting_.picture.text(painter, textKey, std::move(shown));
        return rectAt({place.x, place.y - sizes_.sample.height / 2}, sizes_.sample);
    }

    void drawSeries(int number) {
        const CgrSeries& series = *graph_.seriesAt(number);
        const CgrPainter painter = {GraphElement::series, GraphElement::legend, number};
        const Rect sample = begin(painter, painting_.legend[number - 1]);
        const Point middle = {(sample.left + sample.right) / 2, (sample.top + sample.bottom) / 2};
        // Only series drawn as points or lines get such a sample. The others get a filled box.
        const bool isLine = series.isOverlay || graphBaseFacts(graph_.base).hasPoints;
        const bool hasSymbol = isLine && series.symbol != GraphSymbol::none,
                   hasLine = isLine && series.line.style != GraphLine::none;
        if (hasLine)
            painting_.picture.lines(
                painter, textKey, (series.lineColors ? *series.lineColors : series.colors).foreground,
                series.line.style, series.line.width, {{sample.left, middle.y}, {sample.right, middle.y}});
        if (hasSymbol) {
            const int size = std::min(sizes_.sample.width, sizes_.sample.height);
            painting_.picture.symbol(painter, textKey, series.colors.foreground, series.symbol, middle, {size, size});
        }
        // A series with neither a line nor a symbol also gets the box, so that no entry is without
        // a sample.
        if (!hasLine && !hasSymbol) drawBox(painter, CgrPicture::noKey, series.colors, sample);
    }

    void drawCategory(int position) {
        const CgrPainter painter = {GraphElement::category, GraphElement::legend, 0, position};
        const Rect sample = begin(painter, painting_.legend[position - 1]);
        CgrColorSet colors = graph_.legend.text.colors;
        colors.foreground = colorOfSlice(position);
        colors.background = graph_.legend.text.colors.foreground;
        drawBox(painter, CgrPicture::noKey, colors, sample);
    }

    // The colour of a category, taken from the first ring that has a value there
    std::uint32_t colorOfSlice(int position) const {
        // The first round skips null values, the second accepts them. If the first ring is null
        // here but the second is not, the colour of the second is used. If no ring has an item,
        // the palette decides.
        for (const bool mayBeNull : {false, true})
            for (int number = 1; number <= graph_.seriesCount(); ++number) {
                const CgrSeries& series = *graph_.seriesAt(number);
                const CgrItem* const item = series.item(position);
                if (item && (mayBeNull || !item->isNull)) return grSliceColors(series, *item, position).foreground;
            }
        return grSeriesPaletteColor(position);
    }

    GraphPainting& painting_;
    const CgrGraph& graph_;
    const Rect& box_;
    // Has to stay after box_ and before start_, as start_ is computed from both while the fields
    // are initialized in this order.
    const LegendEntries sizes_;
    const Point start_;  // where the first sample begins, in the middle of its height
    int drawn_ = 0;
};

}  // namespace

// Used both for trying out columns in the layout and for drawing, so a change here affects both.
// The number of columns must be at least 1, because it is a divisor.
LegendEntries::LegendEntries(const GraphPainting& painting, Size legend, int columnCount)
    : columns(columnCount), space(painting.margin.width / 3) {
    const CgrGraph& graph = painting.graph;
    const int count = std::max(1, static_cast<int>(painting.legend.size()));
    rows = (count + columns - 1) / columns;
    areBelowEachOther = graph.legend.place == LegendPlace::left || graph.legend.place == LegendPlace::right;
    // Space above and below the entries, which a single row across does not need. A height of 100
    // gives 8 / 2 * 3 = 12.
    const int spare = areBelowEachOther || rows > 1 ? static_cast<int>(legend.height * 0.08 + 0.5) / 2 * 3 : 0;
    // Across, the width of three spaces is kept free: a legend 460 wide with spaces of 20 gives 4
    // columns of 100.
    entry = {(legend.width - (areBelowEachOther ? 1 : 3) * space) / columns, (legend.height - spare) / rows};
    sample = {graph.size.width / 25, graph.size.height / 25};
    if (!graph.hasCategories() || graph.type == GraphType::line) sample = {sample.width * 7 / 8, sample.height * 7 / 8};
    // Keeps the samples of neighbouring rows apart. During the layout the height can be 0, and
    // then the sample keeps its height.
    if (entry.height > 0) sample.height = std::min(sample.height, entry.height * 7 / 8);
    // What the sample and one and a half spaces leave of an entry: 100 - 32 - 20 - 10 = 38.
    textWidth = std::max(0, entry.width - sample.width - space - space / 2);
}

void grDrawLegend(GraphPainting& painting) {
    if (!painting.layout.legend.empty()) LegendDrawer(painting).draw();
}
