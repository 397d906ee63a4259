// Draws line charts and scatter charts, and also the series that are lines over areas, bars and columns.
#include "engine/graph/data.h"
#include "engine/graph/painting.h"

#include <algorithm>
#include <cmath>

namespace {

// A primitive with a smaller key lies in front of one with a larger key. LineDrawer shows this: it
// counts its keys down towards the first series, whose line is in front. Overlay ribbons (from
// 25000 down) therefore lie before the ribbons of the chart itself (from 75000 down).
constexpr int solidKey = 75000, overlayKey = 25000, dropKey = 25000;

// An item either takes the whole look of its series or replaces all of it, the width included. The
// result still has the style ofSeries if the series itself has that style.
LineLook lineOf(const CgrSeries& series, const CgrItem& item) {
    return item.line.style == GraphLine::ofSeries ? series.line : item.line;
}

// Computes the position of a point that belongs to a category, and draws the symbol of a point and its lines to the
// axes.
class PointDrawer {
public:
    // The drawer keeps references to the painting, its graph and its layout, and computes the
    // category places right here. The layout must therefore be final before a drawer is made, and
    // the painting must outlive it.
    explicit PointDrawer(GraphPainting& painting)
        : painting_(painting),
          graph_(painting.graph),
          plot_(painting.layout.plot),
          values_(painting.graph.axis(GraphAxis::value)),
          categories_(painting.graph.axis(GraphAxis::category)),
          lies_(painting.graph.valuesRunAcross()),
          places_(painting) {
        // The symbol size is one percent of width plus height, so a chart of 600 by 400 pixels
        // gets symbols of 10 by 10.
        const int size = (graph_.size.width + graph_.size.height) / 100;
        symbol_ = {size, size};
    }

protected:
    // When the values run across, the value gives x and the category gives y; otherwise it is the
    // other way round. The upright case passes the bottom first, because pixel rows count
    // downwards while values grow upwards.
    Point pointOf(int position, const CgrItem& item) const {
        const int place = places_.at(position);
        if (lies_) return {grAxisValuePixel(values_, plot_.left, plot_.right, item.y), place};
        return {place, grAxisValuePixel(values_, plot_.bottom, plot_.top, item.y)};
    }

    // An item without a symbol of its own takes that of its series. The symbol belongs to the item
    // and not to the series, unlike the line through it.
    void drawSymbol(int number, int position, const CgrItem& item, Point at, int key) {
        const CgrSeries& series = *graph_.seriesAt(number);
        const GraphSymbol code = item.symbol == GraphSymbol::ofSeries ? series.symbol : item.symbol;
        if (code != GraphSymbol::none)
            painting_.picture.symbol(painterOf(GraphElement::item, number, position), key,
                                     grColorsOf(series, item).foreground, code, at, symbol_);
    }

    void drop(int number, int position, const CgrItem& item, GraphLine style, int key, Point from, Point to) {
        if (style != GraphLine::none)
            painting_.picture.lines(painterOf(GraphElement::item, number, position), key,
                                    grColorsOf(*graph_.seriesAt(number), item).foreground, style, 0,
                                    {{from.x, from.y}, {to.x, to.y}});
    }

    GraphPainting& painting_;
    const CgrGraph& graph_;
    const Rect& plot_;
    const CgrAxis &values_, &categories_;
    const bool lies_;
    const CategoryPlaces places_;
    Size symbol_;
};

// Draws the lines of flat charts, except scatter charts. The lines of the first series are in front of the other lines.
class LineDrawer : PointDrawer {
public:
    LineDrawer(GraphPainting& painting, bool overlays) : PointDrawer(painting), overlays_(overlays) {}

    // Going from the last series to the first while the key falls gives the first series the
    // smallest key. Series of the other kind are skipped and use up no key.
    void draw() {
        int key = -1;
        for (int number = graph_.seriesCount(); number > 0; --number)
            if (graph_.seriesAt(number)->isOverlay == overlays_) drawSeries(number, key--);
    }

private:
    // Successive pieces with the same style are drawn as one line.
    struct Run {
        std::vector<Point3> points;
        std::uint32_t color = 0;
        LineLook look;
    };

    // The look of an item applies to the piece that ends at it, so the look of the first item
    // draws no line. If B and C look alike and D differs, the items A to D give two lines: A-B-C
    // and C-D.
    void drawSeries(int number, int key) {
        const CgrSeries& series = *graph_.seriesAt(number);
        const CgrPainter painter = painterOf(GraphElement::series, number, -1);
        Run run;
        const auto finish = [&] {
            if (run.points.size() > 1)
                painting_.picture.lines(painter, key, run.color, run.look.style, run.look.width, run.points);
            run.points.clear();
        };
        std::optional<Point3> before;
        for (int position = 1; position <= series.itemCount(); ++position) {
            const CgrItem* item = series.shownItem(position);
            if (!item) {
                // With plotsNulls, `before` survives the missing item, and the next shown item is
                // joined to the last shown one. Without it, the line has a gap here.
                if (!graph_.plotsNulls) before.reset();
                continue;
            }
            const Point at = pointOf(position, *item);
            const LineLook look = lineOf(series, *item);
            if (before && look.style != GraphLine::none) {
                const std::uint32_t color = grLineColor(series, *item);
                // Equal looks are not enough. After a gap, or after a piece with the style none,
                // the run ends somewhere else than at `before`, and going on would draw a line
                // across the space that must stay empty.
                const bool goesOn = !run.points.empty() && run.points.back().x == before->x &&
                                    run.points.back().y == before->y && run.color == color && run.look == look;
                if (!goesOn) {
                    finish();
                    // The new run starts at the previous point, so that it joins the end of the
                    // run before it.
                    run = {{*before}, color, look};
                }
                run.points.push_back({at.x, at.y});
            }
            // This is also set when no piece was drawn, because the next item may have a visible
            // style and its piece starts here.
            before = Point3{at.x, at.y};
            // The distance of 100 puts the symbols in front of the lines, also in front of those
            // of the next series.
            drawSymbol(number, position, *item, at, key - 100);
            if (!overlays_ && position > 1) drawDropLines(number, position, *item, at, key);
        }
        // The last run has no successor that would draw it.
        finish();
    }

    // The first item never gets here, because drawSeries() asks for drop lines from position 2 on.
    // The last item gets no line to the category axis if that axis has a secondary line.
    void drawDropLines(int number, int position, const CgrItem& item, Point at, int key) {
        const bool isLast = position == graph_.seriesAt(number)->itemCount();
        if (!isLast || categories_.secondaryLine == GraphLine::none)
            drop(number, position, item, categories_.dropLines, dropKey, at, {at.x, plot_.bottom});
        drop(number, position, item, values_.dropLines, key - 50, {plot_.left, at.y}, {at.x + 1, at.y});
    }

    const bool overlays_;
};

// Places the points of scatter charts by their x and y values, using the category axis as a second
// scale of numbers. Unlike in LineDrawer, each piece of a line is a primitive of its own, and a
// missing item always interrupts the line, whatever plotsNulls says.
class ScatterDrawer : PointDrawer {
public:
    using PointDrawer::PointDrawer;

    void draw() {
        for (int number = graph_.seriesCount(); number > 0; --number) {
            const CgrSeries& series = *graph_.seriesAt(number);
            std::optional<Point> before;
            for (int position = 1; !series.isOverlay && position <= series.itemCount(); ++position) {
                const CgrItem* item = series.shownItem(position);
                const std::optional<Point> at = item ? std::optional(placeOf(*item, position)) : std::nullopt;
                if (at) drawItem(number, position, *item, *at, before);
                // For a missing item this stores nothing, so the next item starts a new line.
                before = at;
            }
        }
    }

private:
    Point placeOf(const CgrItem& item, int position) const {
        return {grAxisValuePixel(categories_, plot_.left, plot_.right, grItemX(item, position)),
                grAxisValuePixel(values_, plot_.bottom - 1, plot_.top, item.y)};
    }

    void drawItem(int number, int position, const CgrItem& item, Point at, const std::optional<Point>& before) {
        // All symbols share one key and all lines another, so that no line of any series covers a
        // symbol.
        constexpr int symbolKey = -1, lineKey = 50000;
        const CgrSeries& series = *graph_.seriesAt(number);
        drawSymbol(number, position, item, at, symbolKey);
        const LineLook look = lineOf(series, item);
        // The style can still be ofSeries if neither the item nor the series sets one. Then there
        // is nothing to draw.
        if (before && look.style != GraphLine::none && look.style != GraphLine::ofSeries)
            painting_.picture.lines(painterOf(GraphElement::series, number, -1), lineKey, grLineColor(series, item),
                                    look.style, look.width, {{before->x, before->y}, {at.x, at.y}});
        drop(number, position, item, categories_.dropLines, lineKey, at, {at.x, plot_.bottom - 1});
        drop(number, position, item, values_.dropLines, lineKey, {plot_.left, at.y}, {at.x + 1, at.y});
    }
};

// Draws the lines of 3D charts. Each series is a ribbon along its row.
class RibbonDrawer : PointDrawer {
public:
    // The depth that the rows share is a part of the plot's width, at least 1. A plot 402 wide
    // with a graph depth of 0.5 gives 200.
    RibbonDrawer(GraphPainting& painting, bool overlays)
        : PointDrawer(painting),
          overlays_(overlays),
          rows_(painting.graph, std::max(1.0, (plot_.width() - 2) * painting.graph.depth)) {}

    void draw() {
        // The last series gets the rear row, and each further one lies a step nearer to the
        // viewer. Overlays start in front of all rows of the other series: with three of those,
        // three steps before the rear row.
        int front = rows_.back, key = overlays_ ? overlayKey : solidKey;
        if (overlays_) front -= grCountWithoutOverlays(graph_, graph_.seriesCount()) * rows_.step;
        for (int number = graph_.seriesCount(); number > 0; --number) {
            if (graph_.seriesAt(number)->isOverlay != overlays_) continue;
            drawSeries(number, front, key);
            front -= rows_.step;
        }
    }

private:
    // The key is shared by all series and only falls, so a row in front covers the rows behind it.
    // Each band takes 4 keys, which leaves room for the lines of drawPlace() between this series
    // and the next.
    void drawSeries(int number, int front, int& key) {
        const CgrSeries& series = *graph_.seriesAt(number);
        const int count = series.itemCount();
        // The pieces drawn later have smaller keys and cover the earlier ones. The direction of
        // the view therefore decides at which end of the ribbon to begin.
        const bool backwards = lies_ ? graph_.elevation < 0 : graph_.rotation > 0;
        for (int i = 1; i <= count; ++i) {
            const int position = backwards ? count + 1 - i : i;
            const CgrItem* item = series.shownItem(position);
            if (!item) continue;
            const Point at = pointOf(position, *item);
            // Only the following neighbour is joined, so that each band is drawn once. The band
            // takes the colors of that neighbour. An item with no shown neighbour on either side
            // would leave no trace, so it gets a piece of its own.
            const int next = neighbourOf(series, position, 1);
            if (const CgrItem* other = series.shownItem(next))
                drawBand(painterOf(GraphElement::series, number, -1), key -= 4, series, *other, at,
                         pointOf(next, *other), front);
            else if (!series.shownItem(neighbourOf(series, position, -1)))
                drawAlone(number, position, key -= 4, *item, at, front);
        }
        // This runs after all bands, when `key` has its final value for the series. One less is in
        // front of every band here, but still behind the next series, which starts 4 lower.
        for (int position = 1; position <= count; ++position)
            if (const CgrItem* item = series.shownItem(position)) drawPlace(number, position, key - 1, *item, front);
    }

    // Without plotsNulls this is simply the adjacent position, whether it is shown or not. With
    // it, missing items are passed over. The result can be 0 or one past the last item, and
    // callers rely on shownItem() to give null there.
    int neighbourOf(const CgrSeries& series, int position, int way) const {
        position += way;
        while (graph_.plotsNulls && position > 0 && position <= series.itemCount() && !series.shownItem(position))
            position += way;
        return position;
    }

    void drawBand(const CgrPainter& painter, int key, const CgrSeries& series, const CgrItem& item, Point from,
                  Point to, int front) {
        const int back = front + std::max(1, rows_.depth);
        // Rows count downwards, so a smaller y at the start means that the ribbon falls towards
        // its end. Such pieces get the shade.
        const ColorChoice color = from.y < to.y ? ColorChoice::shade : ColorChoice::foreground;
        const bool isNarrow = painting_.isNarrow(std::abs(places_.step)) && places_.step != 0;
        const CgrColorSet& colors = grColorsOf(series, item);
        // The corners go around the band: front and back at the start, then back and front at the
        // end. Another order would make the sides cross.
        painting_.picture.polygon(painter, key, isNarrow ? grWithoutBorder(colors, color) : colors, color,
                                  {painting_.seen(from.x, from.y, front), painting_.seen(from.x, from.y, back),
                                   painting_.seen(to.x, to.y, back), painting_.seen(to.x, to.y, front)},
                                  true);
    }

    // A point without neighbours is drawn as a short piece of ribbon.
    void drawAlone(int number, int position, int key, const CgrItem& item, Point at, int front) {
        const int count = graph_.seriesAt(number)->itemCount();
        const int part = std::max(2, static_cast<int>(std::abs(places_.step) / 16 + 0.5));
        // The piece is always 2 * part long. With a step of 80, part is 5: an item in the middle
        // reaches 5 to both sides, the first of several 10 forwards only, and the last 10
        // backwards only. So the end pieces do not go beyond the outer items.
        const int before = position == 1 && count > 1 ? 0 : position == count && count > 1 ? 2 * part : part;
        const int behind = 2 * part - before;
        const Point from = lies_ ? Point{at.x, at.y + before} : Point{at.x - before, at.y};
        const Point to = lies_ ? Point{at.x, at.y - behind} : Point{at.x + behind, at.y};
        drawBand(painterOf(GraphElement::item, number, position), key, *graph_.seriesAt(number), item, from, to, front);
    }

    void drawPlace(int number, int position, int key, const CgrItem& item, int front) {
        const Point at = pointOf(position, item);
        const CgrPainter painter = painterOf(GraphElement::item, number, position);
        const std::uint32_t color = grColorsOf(*graph_.seriesAt(number), item).foreground;
        // Adds a hidden line across the ribbon, so that a click there finds the item.
        CgrPainter place = painter;
        // Only the copy is hidden. The drop lines below use the original painter and stay visible.
        place.isHidden = true;
        painting_.picture.lines(
            place, key, color, GraphLine::solid, 1,
            {painting_.seen(at.x, at.y, front - 1), painting_.seen(at.x, at.y, front + rows_.depth)}, true);
        grDrawDropLines3D(painting_, painter, color, at, front);
    }

    const bool overlays_;
    const SeriesRows rows_;
};

}  // namespace

// Reads the series and the item from the painter, which must therefore name an existing series.
// The first item gets no drop lines, and the last one gets none to the category axis.
void grDrawDropLines3D(GraphPainting& painting, const CgrPainter& painter, std::uint32_t color, Point at, int front) {
    const CgrGraph& graph = painting.graph;
    const Rect& plot = painting.layout.plot;
    const int side = painting.sidesSwapped() ? plot.right : plot.left;
    const auto drop = [&](const CgrAxis& axis, int z) {
        if (axis.dropLines == GraphLine::none) return;
        // The axes are compared by address. The line to the upright axis runs sideways to the wall
        // on which this axis stands, and the line to the other axis runs down to the floor. This
        // also holds when the values run across.
        const bool isAcross = &axis == &graph.verticalAxis();
        const Point from = isAcross ? Point{at.x + 1, at.y} : at,
                    to = isAcross ? Point{side, at.y} : Point{at.x, plot.bottom + 1};
        painting.picture.lines(painter, CgrPicture::noKey, color, axis.dropLines, 0,
                               {painting.seen(from.x, from.y, z), painting.seen(to.x, to.y, z)}, true);
    };
    if (painter.item == 1) return;
    if (painter.item < graph.seriesAt(painter.series)->itemCount()) drop(graph.axis(GraphAxis::category), front);
    drop(graph.axis(GraphAxis::value), front - 1);
}

// The flag splits the series between two calls: false draws those that are not overlays, true
// draws the others. A chart with both needs both calls.
void grDrawLines(GraphPainting& painting) { LineDrawer(painting, false).draw(); }
void grDrawLines3D(GraphPainting& painting) { RibbonDrawer(painting, false).draw(); }
void grDrawOverlays(GraphPainting& painting) { LineDrawer(painting, true).draw(); }
void grDrawOverlays3D(GraphPainting& painting) { RibbonDrawer(painting, true).draw(); }
void grDrawScatter(GraphPainting& painting) { ScatterDrawer(painting).draw(); }
