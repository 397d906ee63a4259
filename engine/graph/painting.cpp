/*
 * Builds the stored picture of a chart and draws it on a device. grShowGraph() calls
 * grUpdateGraph(), which runs paintGraph() only if something has changed, and then draws the
 * stored parts. paintGraph() passes one GraphPainting through all steps: texts, layout, 3D view,
 * title, legend, plot and outlines. Each step reads what the earlier ones left there, so their
 * order matters. For other devices, grDrawElsewhere() does the same with a copy of the chart.
 */
#include "engine/graph/painting.h"

#include "engine/graph/paint.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int titleKey = -1;

int eightPercent(int length) { return static_cast<int>(length * 0.08 + 0.5); }

// Sets the lengths of ticks, and the automatic font heights. The font heights depend on the smaller side of the chart.
void sizeFonts(CgrGraph& graph) {
    // A chart of 600 by 400 gives a font height of 20, and 30 for the title. Very small charts
    // still get a height of 1.
    const int height = std::min(graph.size.width, graph.size.height) / 20;
    const auto set = [&](CgrText& text, double share = 1) {
        if (text.autosize) text.font.height = std::max(1.0, std::trunc(height * share));
    };
    set(graph.text);
    set(graph.titleText, 1.5);
    set(graph.pieText);
    set(graph.legend.text);
    for (CgrAxis& axis : graph.axes) {
        set(axis.labelText);
        set(axis.valueText);
        // Unlike the fonts, the tick lengths are always set anew, and they depend on the height
        // alone: 8 and 4 for a height of 600.
        axis.majorTickLength = graph.size.height / 75;
        axis.minorTickLength = graph.size.height / 150;
    }
}

// The fonts follow only a third of the view's scaling: a scale of 0.7 gives a factor of 0.9. This
// multiplies the height that sizeFonts() has just set. Without that reset, the fonts would change
// further with each painting.
void scaleAxisFonts(GraphPainting& painting) {
    const double factor = (painting.view.scale() + 2) / 3;
    for (CgrAxis& axis : painting.graph.axes)
        if (axis.valueText.autosize) axis.valueText.font.height = std::trunc(axis.valueText.font.height * factor + 0.5);
}

Point middleOf(const Rect& box) { return {(box.left + box.right) / 2, (box.top + box.bottom) / 2}; }

// Places a text in a rectangle. A rotated text is centred.
CgrShownText shownIn(const Rect& box, const CgrText& look, const ShownText& text) {
    CgrShownText shown = grShown(look, text, middleOf(box));
    // This must come before the anchor is moved, so that a turned text stays in the middle of its
    // box.
    if (look.isTurned()) shown.horizontal = GraphAlignment::center;
    if (shown.horizontal != GraphAlignment::center)
        shown.anchor.x = shown.horizontal == GraphAlignment::left ? box.left : box.right;
    shown.vertical = GraphVertical::middle;
    return shown;
}

void addTitle(GraphPainting& painting) {
    painting.picture.text(painterOf(GraphElement::title), titleKey,
                          shownIn(painting.layout.title, painting.graph.titleText, painting.title));
}

// If there is space, moves the title of an axis so that it does not cover the labels of this axis. In a 3D chart, the
// positions of these labels depend on the view.
void keepClearOfLabels(const GraphPainting& painting, const CgrAxis& axis, CgrShownText& title) {
    const bool isUpright = axis.kind == painting.graph.verticalAxis().kind;
    for (const CgrPrimitive& part : painting.picture.parts()) {
        if (!part.text || part.painter.painter != elementOf(axis.kind)) continue;
        // The title may have been moved by an earlier label, so its box is computed again for each
        // one.
        const Rect box = grTextBox(title), label = grTextBox(*part.text);
        if (!meet(box, label)) continue;
        // The title moves away on the side where it already lies, just as far as the label
        // reaches. If it begins right of the label's left edge, it goes to the right of the label,
        // otherwise to the left.
        if (isUpright)
            title.anchor.x += box.left > label.left ? label.right - box.left : label.left - box.right;
        else
            title.anchor.y += box.top > label.top ? label.bottom - box.top : label.top - box.bottom;
    }
    const Rect box = grTextBox(title);
    // Staying inside the picture is more important than staying clear of the labels, so this comes
    // last and may bring back an overlap.
    title.anchor.x += std::max(0, -box.left) - std::max(0, box.right - painting.graph.size.width);
    title.anchor.y -= std::max(0, box.bottom - painting.graph.size.height);
}

// Adds the title of an axis. In a 3D chart, the axis is moved by the view, and its title moves with it.
void addAxisTitle(GraphPainting& painting, const CgrAxis& axis, const Rect& box, Point edge, int depth) {
    const GraphElement code = labelElementOf(axis.kind);
    CgrShownText shown = shownIn(box, axis.labelText, painting.axisTitles[axis.kind]);
    if (painting.graph.is3D) {
        // `edge` is a point on the axis in the flat layout. The title is moved by the same
        // distance as the view moves this point.
        const Point3 seen = painting.seen(edge.x, edge.y, depth);
        shown.anchor.x += seen.x - edge.x;
        shown.anchor.y += seen.y - edge.y;
        keepClearOfLabels(painting, axis, shown);
    }
    painting.picture.text(painterOf(code), titleKey, std::move(shown));
}

void addAxisTitles(GraphPainting& painting) {
    CgrGraph& graph = painting.graph;
    const CgrLayout& layout = painting.layout;
    const Rect &across = layout.horizontalValues, &up = layout.verticalValues, &back = layout.seriesValues;
    addAxisTitle(painting, graph.horizontalAxis(), layout.horizontalLabel,
                 {middleOf(across).x, painting.categoriesAbove() ? across.bottom : across.top}, 0);
    addAxisTitle(painting, graph.verticalAxis(), layout.verticalLabel,
                 {painting.sidesSwapped() ? up.left : up.right, middleOf(up).y}, 0);
    // The series axis stands at the rear, on the side opposite the upright axis, so its title is
    // moved with the full depth. Flat charts have no such axis.
    if (graph.is3D)
        addAxisTitle(painting, graph.axis(GraphAxis::series), layout.seriesLabel,
                     {painting.sidesSwapped() ? back.right : back.left, middleOf(back).y}, painting.depth());
}

void drawPlot(GraphPainting& painting) {
    const GraphBaseFacts& base = graphBaseFacts(painting.graph.base);
    const bool isSolid = painting.graph.is3D;
    // The axes come before their titles, because keepClearOfLabels() searches the picture for the
    // labels that are already there.
    if (base.hasAxes) {
        grPaintAxesBefore(painting);
        grPaintAxesAfter(painting);
        addAxisTitles(painting);
    }
    (isSolid ? base.drawSolid : base.drawFlat)(painting);
    if (base.takesOverlays) isSolid ? grDrawOverlays3D(painting) : grDrawOverlays(painting);
}

// Stores the outlines of the title, the legend, the axes and their labels.
void outlineParts(GraphPainting& painting) {
    CgrGraph& graph = painting.graph;
    const CgrLayout& layout = painting.layout;
    graph.outlines.clear();
    const auto outline = [&](GraphElement element, const Rect& box) {
        if (!box.empty())
            graph.outlines[element] = {
                {box.left, box.top}, {box.right, box.top}, {box.right, box.bottom}, {box.left, box.bottom}};
    };
    outline(GraphElement::title, layout.title);
    outline(GraphElement::legend, layout.legend);
    // Without a plot or axes, the title and the legend are the only parts with an outline.
    if (!graphBaseFacts(graph.base).hasAxes || !layout.hasPlot) return;
    const CgrAxis &across = graph.horizontalAxis(), &up = graph.verticalAxis();
    if (!graph.is3D) {
        outline(labelElementOf(across.kind), layout.horizontalLabel);
        outline(labelElementOf(up.kind), layout.verticalLabel);
        outline(elementOf(across.kind), layout.horizontalValues);
        outline(elementOf(up.kind), layout.verticalValues);
        return;
    }
    // The view has moved the titles away from their boxes in the layout, so the bounds come from
    // the picture. A title that was not drawn gets no outline.
    for (const CgrAxis& axis : graph.axes)
        if (const CgrPrimitive* label = painting.picture.find(labelElementOf(axis.kind)))
            outline(labelElementOf(axis.kind), label->bounds);
    const Rect& plot = layout.plot;
    const int depth = painting.depth() - 2, floor = painting.categoriesAbove() ? plot.top : plot.bottom;
    // `other` is the side opposite the upright axis. With a plot from 50 to 450 and the axis at
    // 50, it is 50 + 450 - 50 = 450.
    const int side = painting.sidesSwapped() ? plot.right : plot.left, other = plot.left + plot.right - side;
    const auto seen = [&](int x, int y, int z) { return painting.seen(x, y, z); };
    // In 3D, an axis is represented by a whole face of the box: the floor or ceiling for the
    // horizontal axis, and the two side walls for the upright axis and the series axis.
    graph.outlines[elementOf(across.kind)] = {seen(plot.left, floor, 0), seen(plot.right, floor, 0),
                                              seen(plot.right, floor, depth), seen(plot.left, floor, depth)};
    graph.outlines[elementOf(up.kind)] = {seen(side, plot.top, 0), seen(side, plot.bottom, 0),
                                          seen(side, plot.bottom, depth), seen(side, plot.top, depth)};
    graph.outlines[GraphElement::seriesAxis] = {seen(other, plot.top, 0), seen(other, plot.bottom, 0),
                                                seen(other, plot.bottom, depth), seen(other, plot.top, depth)};
}

void paintGraph(CgrGraph& graph) {
    graph.outside.anchor.reset();
    graph.outside.anchorIsHeld = false;
    // The ranges come first, since grMakeTexts() makes a label for each tick of an axis. The old
    // parts must be gone before new ones are added.
    grComputeAxisRanges(graph);
    sizeFonts(graph);
    graph.picture.clear();
    GraphPainting painting(graph);
    grMakeTexts(painting);
    grLayoutGraph(painting);
    if (graph.is3D && painting.layout.hasPlot) {
        // The view needs the region, the centre and the depth, which are known only after the
        // layout.
        painting.view = {graph, {painting.layout.region.size(), painting.layout.center, painting.depth()}};
        const auto difference = [&](int x, int y) {
            const Point3 front = painting.seen(x, y, 0), back = painting.seen(x, y, painting.depth() - 2);
            return Point{back.x - front.x, back.y - front.y};
        };
        // Compares where the same point appears at the front and at the back. If the back lies
        // higher in the picture, the chart is seen from above; if it lies further right, from the
        // right. The later steps use these two answers, so they are found before the layout is
        // adjusted.
        painting.seenFromAbove = difference(graph.size.width / 2, painting.margin.height).y < 0;
        painting.seenFromRight = difference(graph.size.width - painting.margin.width, graph.size.height / 2).x > 0;
        grAdjust3DLayout(painting);
        scaleAxisFonts(painting);
    }
    addTitle(painting);
    grDrawLegend(painting);
    if (painting.layout.hasPlot) drawPlot(painting);
    outlineParts(painting);
    // This needs the complete picture, so nothing may be added after it.
    graph.picture.arrange(graph.base == GraphBase::pie, graph.size);
}

}  // namespace

// The margins are computed from the size of the graph, so the size must be set before. The picture
// is a reference: everything drawn goes straight into the graph.
GraphPainting::GraphPainting(CgrGraph& ofGraph)
    : graph(ofGraph),
      picture(ofGraph.picture),
      margin{eightPercent(ofGraph.size.width), eightPercent(ofGraph.size.height)} {}

bool GraphPainting::isNarrow(double size) const {
    constexpr int lines = 4;
    // With a line width of 1, anything below 4 pixels is narrow.
    return size < lines * graph.lineWidth;
}

int GraphPainting::depth() const {
    const int width = graph.base == GraphBase::pie ? layout.plotSize : layout.plot.width();
    return static_cast<int>(width * graph.depth + 0.5);
}

namespace {

void drawBackground(const CgrGraph& graph, DeviceContext& device) {
    const Rect all = {0, 0, graph.size.width, graph.size.height};
    const auto color = [](std::uint32_t stored) { return grResolveColor(stored) & 0xFFFFFF; };
    // The flag for transparency is part of the stored color, so it is tested before color() cuts
    // it off.
    if (!(graph.colors.background & transparentColor)) device.fill(all, color(graph.colors.background));
    if (!graph.border) return;
    device.setPen({PenStyle::insideFrame, 1, color(graph.colors.foreground)});
    device.setBrush(noBrush);
    device.rectangle(all);
}

}  // namespace

void grUpdateGraph(CgrGraph& graph, Size size) {
    // The size alone does not decide. A chart of the same size is painted again if it was marked
    // as changed.
    if (size == graph.size && !graph.changed) return;
    graph.size = size;
    // The mark is removed only at the end. If painting throws, it remains, and the next call tries
    // again although the size is already stored.
    graph.changed.shown = true;
    // An empty size paints nothing and leaves the old picture as it is. The next real size differs
    // from it and causes a new painting.
    if (size.width > 0 && size.height > 0) paintGraph(graph);
    graph.changed = false;
}

void grShowGraph(CgrGraph& graph, DeviceContext& device, const Rect& place) {
    const int lineWidth = grLineWidth(device, 1);
    // The line width influences what is painted, for example through isNarrow(), so another width
    // makes the stored picture invalid.
    if (std::exchange(graph.lineWidth, lineWidth) != lineWidth) graph.changed.shown = true;
    grUpdateGraph(graph, place.size());
    const KeepState keep(device);
    // The picture is stored relative to the chart's own corner. The new origin is added to the
    // current one, and `keep` restores the state of the device at the end.
    const Point origin = device.state().origin;
    device.setOrigin({origin.x + place.left, origin.y + place.top});
    drawBackground(graph, device);
    graph.picture.draw(device);
}

void grDrawElsewhere(CgrGraph& graph, DeviceContext& device, const Rect& place) {
    // The copy is reused until the chart changes. It has its own size, line width and picture, so
    // a printer with thick lines does not force the window to paint again.
    if (!graph.outside.printed || graph.changed.printed) {
        graph.outside.printed.reset();
        graph.outside.printed = std::make_shared<CgrGraph>(graph);
        graph.changed.printed = false;
    }
    grShowGraph(*graph.outside.printed, device, place);
}

// Texts

void grMakeTexts(GraphPainting& painting) {
    const CgrGraph& graph = painting.graph;
    // The anchor tells the expressions which series, item, category or value they are evaluated
    // for. Each use...() call must therefore come directly before the show() calls that depend on
    // it.
    CgrExpressionAnchor anchor(graph);
    painting.title = anchor.show(GraphText::title);
    for (const CgrAxis& axis : graph.axes) painting.axisTitles[axis.kind] = anchor.show(labelTextOf(axis.kind));

    const bool isPie = graph.base == GraphBase::pie;
    // The legend of a pie lists the categories, and that of other charts lists the series. A pie
    // with a single series has a label for each item, but with several series it has one for each
    // series.
    for (int number = 1; number <= graph.seriesCount(); ++number) {
        anchor.useSeries(number);
        if (!isPie) painting.legend.push_back(anchor.show(GraphText::legend));
        painting.labels[GraphAxis::series].push_back(
            {{graph.seriesAt(number)->label, number}, anchor.show(GraphText::series)});
        if (!isPie) continue;
        if (graph.seriesCount() > 1) painting.pieLabels.push_back(anchor.show(GraphText::pie));
        for (int item = 1; graph.seriesCount() == 1 && item <= graph.seriesAt(number)->itemCount(); ++item) {
            anchor.useItem(number, item);
            painting.pieLabels.push_back(anchor.show(GraphText::pie));
        }
    }
    for (int position = 1; position <= graph.categoryCount(); ++position) {
        anchor.useCategory(position);
        if (isPie) painting.legend.push_back(anchor.show(GraphText::legend));
        if (!isPie && graph.hasCategories())
            painting.labels[GraphAxis::category].push_back(
                {{graph.categories[position - 1], position}, anchor.show(GraphText::categories)});
    }
    // These labels belong to ticks and not to categories. The category axis gets them only if the
    // chart has no categories.
    for (const GraphAxis kind : {GraphAxis::category, GraphAxis::value}) {
        if (isPie || (kind == GraphAxis::category && graph.hasCategories())) continue;
        for (CgrTick& tick : grTicks(graph.axis(kind))) {
            // The value is read before the tick is moved into the list.
            anchor.useValue(kind, tick.value);
            painting.labels[kind].push_back({std::move(tick), anchor.show(valueTextOf(kind))});
        }
    }
}

// The background takes the color of the chosen fill, so that a border in the background color
// merges with it. On a narrow shape, such a border would hide most of the fill.
CgrColorSet grWithoutBorder(CgrColorSet colors, ColorChoice choice) {
    if (choice != ColorChoice::background)
        colors.background = choice == ColorChoice::shade ? colors.shade : colors.foreground;
    return colors;
}

CgrShownText grShown(const CgrText& look, const ShownText& text, Point anchor) {
    CgrShownText shown;
    shown.text = text.text;
    shown.font = look.font;
    // A color that came with the text has priority over the color of the look.
    shown.color = text.color.value_or(grResolveColor(look.colors.foreground) & 0xFFFFFF);
    if (!(look.colors.background & transparentColor))
        shown.background = grResolveColor(look.colors.background) & 0xFFFFFF;
    constexpr int farthest = 1 << 24;  // larger than any picture, but can be added without an overflow
    shown.anchor = {std::clamp(anchor.x, -farthest, farthest), std::clamp(anchor.y, -farthest, farthest)};
    shown.horizontal = look.horizontal;
    shown.vertical = look.vertical;
    return shown;
}
