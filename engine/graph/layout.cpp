// Divides the rectangle of a chart among its parts. Texts whose height follows the chart can become smaller if they do
// not fit.
#include "engine/graph/data.h"
#include "engine/graph/painting.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double smallestFont = 5, readableFont = 10, readableTitle = 8;

// The largest width and the largest height are found separately, so they can come from different
// texts. Without texts the result is a default Size.
template <class Texts, class TextOf>
Size largestOf(const FontDescription& font, const Texts& texts, TextOf textOf) {
    Size largest;
    for (const auto& each : texts) {
        const Size size = grTextExtent(font, textOf(each).text);
        largest = {std::max(largest.width, size.width), std::max(largest.height, size.height)};
    }
    return largest;
}

// Makes a text smaller until it fits, or until its font is about as high as `smallest`. Does not change a text with a
// fixed height. fits() is called at least once, because some callers also arrange their texts in it.
template <class Fits>
void shrinkUntil(CgrText& text, Fits fits, double smallest = smallestFont) {
    // Each step brings the height one unit closer to zero, whichever sign it has. With a limit of
    // 5, a height of 5 still becomes 4 before the loop stops. The last call of fits() always comes
    // after the last change, so sizes that a caller stores in fits() belong to the final font.
    while (!fits() && text.autosize && std::abs(text.font.height) >= smallest)
        text.font.height -= text.font.height > 0 ? 1 : -1;
}

// If a text is too long for one line, makes it smaller with shrinkUntil(). If it is still too long, cuts off its end,
// unless it has several lines.
void fitLine(CgrText& look, ShownText& shown, int room) {
    FontDescription& font = look.font;
    const auto isTooLong = [&] {
        const Size size = grTextExtent(font, shown.text);
        return (look.isTurned() ? size.height : size.width) > room;
    };
    shrinkUntil(
        look, [&] { return !isTooLong(); }, readableTitle);
    if (shown.text.view().find(u'\n') != std::u16string_view::npos || !isTooLong()) return;
    // The text is shortened with a copy of the font without its angle, since `room` is measured
    // along the line. The real font stays turned.
    FontDescription level = font;
    level.escapement = 0;
    shown.text = grFitted(level, shown.text, std::max(0, room));
}

// Leaves one and a half tick lengths between an axis and its texts: ticks of 5 give 7.
int clearOfTicks(const CgrAxis& axis) { return 3 * axis.majorTickLength / 2; }

// Measures texts, changes their fonts and shortens them in the painting itself, so that the
// drawing code uses the same fonts and texts as the layout. The title, the legend and the plot are
// placed in this order, because each takes its space from what the one before left over.
class Divider {
public:
    explicit Divider(GraphPainting& painting)
        : painting_(painting), graph_(painting.graph), layout_(painting.layout), margin_(painting.margin) {}

    void divide() {
        // Starts from an empty layout, so that a return before the plot is placed leaves no
        // rectangles from an earlier size of the chart.
        layout_ = {};
        placeTitle();
        placeLegend();
        if (graph_.has3DObjects) keepRoomForSolids();
        if (layout_.region.empty()) return;
        if (graph_.base == GraphBase::pie)
            placePie();
        else
            placeAxes();
    }

private:
    int x3() const { return margin_.width / 3; }
    int y3() const { return margin_.height / 3; }

    void placeTitle() {
        CgrText& text = graph_.titleText;
        const int width = graph_.size.width - 2 * margin_.width;
        fitLine(text, painting_.title, width);
        // Without a title, a strip of 0.8 of the margin height remains: 16 for a margin of 20.
        const int height = painting_.title.text.empty() ? static_cast<int>(0.8 * margin_.height)
                                                        : grTextExtent(text.font, painting_.title.text).height;
        layout_.title = rectAt({margin_.width, margin_.height / 5}, {width, height});
    }

    // The order of the LegendPlace values matters here, as a place outside left to bottom means no
    // legend. A pie has a legend from one entry on, other charts need at least two.
    bool hasLegend() const {
        if (graph_.legend.place < LegendPlace::left || graph_.legend.place > LegendPlace::bottom) return false;
        return graph_.base == GraphBase::pie ? !painting_.legend.empty() : painting_.legend.size() > 1;
    }

    Size legendText() const { return largestOf(graph_.legend.text.font, painting_.legend, std::identity()); }

    void placeLegend() {
        const int top = layout_.title.bottom + y3() + y3(), width = graph_.size.width;
        // The region is set before the check for a legend, because a chart without one uses it as
        // it is. The two functions below only narrow it.
        layout_.region = {x3(), top, width - x3(), graph_.size.height - 2 * y3()};
        if (!hasLegend()) return;
        const bool isAside = graph_.legend.place == LegendPlace::left || graph_.legend.place == LegendPlace::right;
        isAside ? placeLegendAside(top) : placeLegendAcross(top);
    }

    int legendCount() const { return static_cast<int>(painting_.legend.size()); }
    static int heightOfEntry(Size text) { return text.height + text.height / 10; }
    // Divides and rounds up: 7 entries in 3 columns need 3 rows. Callers also swap the roles, and
    // pass the number of rows to get the number of columns.
    static int rowsIn(int columns, int count) { return (count + columns - 1) / columns; }

    // Places the legend at the side: the entries are below each other, and in further columns if there are too many.
    void placeLegendAside(int top) {
        const int width = graph_.size.width, room = layout_.region.bottom - top, spare = 5 * y3();
        Size text;
        int& columns = layout_.legendColumns;
        const auto widthFor = [&] { return columns * (text.width + width / 35 + 3 * x3()) + x3(); };
        // Finds the columns for each font size. With a room of 300, a spare of 50 and entries 20
        // high, 12 entries fit below each other, so 30 entries need 3 columns. A single column is
        // accepted however wide it is, since smaller text could not reduce the number of columns
        // further. The assignments to `text` and `columns` are also what widthFor() uses
        // afterwards.
        shrinkUntil(graph_.legend.text, [&] {
            text = legendText();
            columns = rowsIn(std::max(1, (room - spare) / std::max(1, heightOfEntry(text))), legendCount());
            return columns == 1 || widthFor() <= width / 2;
        });
        const int wide = std::min(widthFor(), width / 2);
        const int high = std::min(spare + rowsIn(columns, legendCount()) * heightOfEntry(text), room);
        const int left = graph_.legend.place == LegendPlace::left ? x3() : width - 2 * x3() - wide;
        // The legend is centred on the height of the whole chart, but never begins above `top`,
        // where it would cover the title.
        layout_.legend = rectAt({left, std::max(top, (graph_.size.height - high) / 2)}, {wide, high});
        if (graph_.legend.place == LegendPlace::left)
            layout_.region.left = layout_.legend.right + x3();
        else
            layout_.region.right = left - x3();
    }

    // Places the legend above or below the chart. The entries are in one row if their texts fit or only have to become
    // a little smaller. Otherwise they are in several rows.
    void placeLegendAcross(int top) {
        const int width = graph_.size.width - 4 * x3(), height = graph_.size.height;
        CgrText& text = graph_.legend.text;
        const double whole = text.font.height, smallest = whole * 5 / 6;
        int& columns = layout_.legendColumns;
        // First tries to get one row, and gives up at five sixths of the font height. A height of
        // 12 is tried as 12, 11 and 10.
        shrinkUntil(text, [&] {
            columns = columnsAcross(width, legendText().width);
            return columns == legendCount() || text.font.height <= smallest;
        });
        // One row was not possible, so the smaller font has gained nothing. The next step starts
        // again from the full height.
        if (columns < legendCount()) text.font.height = whole;
        int entries = 0;
        // Now the height counts: the rows may take up a quarter of the chart. The columns are
        // counted again for each font, since smaller texts can allow more columns and so fewer
        // rows.
        shrinkUntil(text, [&] {
            const Size largest = legendText();
            columns = columnsAcross(width, largest.width);
            entries = rowsIn(columns, legendCount()) * heightOfEntry(largest);
            return entries <= height / 4;
        });
        const bool hasRows = columns < legendCount();
        // Several rows get some space in addition to their entries. A single row is at least 4 *
        // y3() high, even if its text is low.
        const int high =
            hasRows ? std::min(entries + 2 * y3(), height / 2) : std::max(std::min(entries, height / 2), 4 * y3());
        Rect& region = layout_.region;
        if (graph_.legend.place == LegendPlace::top) {
            layout_.legend = rectAt({2 * x3(), top}, {width, high});
            region = {x3(), layout_.legend.bottom + 3 * y3(), graph_.size.width - x3(), height - y3()};
        } else {
            layout_.legend = rectAt({2 * x3(), height - margin_.height - high}, {width, high});
            region.bottom = layout_.legend.top - y3();
        }
    }

    // Returns the number of columns for entries with texts of this width. The entries get as few rows as possible, and
    // only as many columns as these rows need.
    int columnsAcross(int width, int text) const {
        // Uses LegendEntries, as the drawing code does, so that both agree on the width left for a
        // text. The height of 0 does not matter, as only the width is read. If 7 entries fit in at
        // most 5 columns, they need 2 rows, and 2 rows need only 4 columns. One column is accepted
        // even if the text is too wide.
        int columns = legendCount();
        while (columns > 1 && LegendEntries(painting_, {width, 0}, columns).textWidth < text) --columns;
        return rowsIn(rowsIn(columns, legendCount()), legendCount());
    }

    void keepRoomForSolids() {
        // The plot is only provisional here, to give the offset a size to work with; placeAxes()
        // sets the real one. The depth of the solids extends upwards and to the right, so the
        // region loses the offset on these two sides.
        layout_.plot = layout_.region;
        const int offset = grSolidOffset(graph_, layout_.plot.size());
        layout_.region.top += offset;
        layout_.region.right -= offset;
    }

    Size valuesOf(const CgrAxis& axis) const {
        // An axis without a line reserves no space for its labels.
        if (axis.primaryLine == GraphLine::none) return {};
        return largestOf(axis.valueText.font, painting_.labels[axis.kind], [](const AxisLabel& l) { return l.shown; });
    }
    Size labelOf(const CgrAxis& axis) const {
        return grTextExtent(axis.labelText.font, painting_.axisTitles[axis.kind].text);
    }

    // Works out the widths first, then the heights. The labels of the horizontal axis can only be
    // wrapped when the width of the plot is known, and their height is only known when they are
    // wrapped. If no width or height is left, it returns before hasPlot is set.
    void placeAxes() {
        CgrAxis &across = graph_.horizontalAxis(), &up = graph_.verticalAxis(), &back = graph_.axis(GraphAxis::series);
        const Rect& region = layout_.region;
        const int width = graph_.size.width, height = graph_.size.height, x5 = margin_.width / 5;

        const int upValues = std::min(valuesOf(up).width, region.width() / 3) + clearOfTicks(up);
        const int upLabel = std::min(labelOf(up).width, width / 4);
        const int backValues =
            graph_.is3D ? std::min(valuesOf(back).width, region.width() / 3) + clearOfTicks(back) : 0;
        const int backLabel = graph_.is3D ? std::min(labelOf(back).width, width / 5) : 0;
        // On the right, the title and the labels of the series axis share one strip, so the wider
        // of the two decides.
        const int left = x5 + upLabel + upValues, right = std::max(clearOfTicks(back) + backLabel, backValues);
        const bool needsSpare = graph_.is3D || graph_.base != GraphBase::column;
        const int plotWidth = region.width() - left - right - (needsSpare ? x3() : 0);
        if (plotWidth < 1) return;

        // This can change both the lines and the font of the labels, so it has to come before they
        // are measured for acrossValues.
        wrapLabels(across, plotWidth);
        const int acrossValues = std::min(valuesOf(across).height, height / 3) + clearOfTicks(across);
        if (!across.labelText.isTurned()) fitLine(across.labelText, painting_.axisTitles[across.kind], plotWidth);
        const int acrossLabel = std::min(labelOf(across).height, height / 3);
        const int plotHeight = region.height() - acrossLabel - acrossValues;
        if (plotHeight < 1) return;
        if (isUpright(up.labelText)) fitLine(up.labelText, painting_.axisTitles[up.kind], plotHeight);

        // The labels are cut to the space that was reserved for them, without the part that
        // belongs to the ticks. For upright labels the height of the strip limits their length,
        // for level labels at the vertical axis it is the width.
        if (isUpright(across.valueText)) cutLabels(across, acrossValues - clearOfTicks(across));
        if (!up.valueText.isTurned()) cutLabels(up, upValues - clearOfTicks(up));

        const int x = region.left + left, bottom = region.top + plotHeight;
        layout_.plot = rectAt({x, region.top}, {plotWidth, plotHeight});
        layout_.horizontalValues = rectAt({x, bottom}, {plotWidth, acrossValues});
        layout_.horizontalLabel = rectAt({x, region.bottom - acrossLabel}, {plotWidth, acrossLabel});
        layout_.verticalLabel = rectAt({region.left, region.top}, {upLabel, plotHeight});
        layout_.verticalValues = rectAt({region.left + x5 + upLabel, region.top}, {upValues, plotHeight});
        if (graph_.is3D) {
            // Makes the same choice as `right` above. In both cases the title begins
            // clearOfTicks(back) to the right of the plot.
            const int aside = clearOfTicks(back) + backLabel > backValues ? backLabel : backValues - clearOfTicks(back);
            layout_.seriesValues = rectAt({x + plotWidth, region.top}, {backValues, plotHeight});
            layout_.seriesLabel = rectAt({region.right - x3() - aside, region.top}, {backLabel, plotHeight});
        }
        layout_.plotSize = std::min(plotWidth, plotHeight);
        layout_.center = {x + plotWidth / 2, region.top + plotHeight / 2};
        layout_.hasPlot = true;
    }

    // True for quarter turns such as 900 and 2700, but not for 0, 1800 or a slanted 450.
    static bool isUpright(const CgrText& text) {
        return text.font.escapement % 1800 != 0 && text.font.escapement % 900 == 0;
    }
    // Cuts off the ends of one-line labels that are longer than the space beside the axis. Otherwise a long label could
    // extend beyond the picture.
    void cutLabels(const CgrAxis& axis, int room) {
        FontDescription level = axis.valueText.font;
        level.escapement = 0;
        for (AxisLabel& label : painting_.labels[axis.kind])
            if (label.shown.text.view().find(u'\n') == std::u16string_view::npos)
                label.shown.text = grFitted(level, label.shown.text, std::max(0, room));
    }

    // Breaks long names of categories into up to three lines. If that is not enough, makes the names a little smaller,
    // unless there are many of them or their font height is fixed. Names that are still too long are cut off.
    //
    // But if the categories are too narrow for a word, nothing is cut off. Instead, each name gets the space of several
    // categories, so that only every n-th name fits.
    void wrapLabels(CgrAxis& axis, int width) {
        // The limits for making names smaller and for cutting them: names shrink only if there are
        // at most `few`, and are cut only if a place is at least `heightsOfAWord` font heights
        // wide.
        constexpr std::size_t few = 40;
        constexpr int maxLines = 3, heightsOfAWord = 4;
        std::vector<AxisLabel>& labels = painting_.labels[axis.kind];
        CgrText& text = axis.valueText;
        if (axis.dataType != GraphData::text || text.isTurned() || axis.labelEveryN > 1 || labels.empty()) return;
        // CategoryPlaces reads the plot, which has no rectangle yet. A provisional one with the
        // final width is enough for the distance between categories.
        layout_.plot = {0, 0, width, 1};
        const double step = CategoryPlaces(painting_).step, smallest = text.font.height * 5 / 6;
        // Each attempt starts from the complete names. Otherwise the line breaks of a larger font
        // would remain in the next one.
        const std::vector<AxisLabel> whole = labels;
        shrinkUntil(text, [&] {
            const int highest = maxLines * grTextExtent(text.font, u"x").height;
            const double letter = std::abs(text.font.height);
            // Each doubling stands for a name that uses the space of twice as many categories.
            // With a step of 20 and a font height of 16, at least 32 is wanted, so the place
            // becomes 40 and the room 36.
            double place = step > 0 ? step : width;
            while (place < std::min<double>(2 * letter, width)) place *= 2;  // enough for a few characters
            const auto room = [&] { return static_cast<int>(place - letter / 4); };
            const auto wrap = [&] {
                for (std::size_t i = 0; i < labels.size(); ++i)
                    labels[i].shown.text = grWrapped(text.font, whole[i].shown.text, room());
                return valuesOf(axis);
            };
            Size largest = wrap();
            if (largest.height <= highest && largest.width <= room()) return true;
            // Asks for a smaller font only if shrinkUntil() will really try again, as a last
            // attempt that returned false would leave the names too large. From a height of 12,
            // the names are tried at 12, 11 and 10, and at 10 the code goes on below.
            if (text.autosize && labels.size() <= few && letter > std::max(smallest, smallestFont)) return false;
            // With a font height of 12, a place of 48 or more is wide enough for a word, and the
            // names are cut to three lines. In a narrower place, the space is doubled until the
            // lines are few enough or the whole width is used.
            if (place >= heightsOfAWord * letter)
                for (std::size_t i = 0; i < labels.size(); ++i)
                    labels[i].shown.text = grFittedInLines(text.font, whole[i].shown.text, room(), maxLines);
            else
                for (; largest.height > highest && place < width; largest = wrap()) place *= 2;
            return true;
        });
    }

    // The pie gets what remains after the largest label is subtracted on each side. In a region of
    // 400 by 300, labels of 60 by 20 leave 280 by 260, and the smaller number determines plotSize.
    // If less than `smallest` remains, there is no plot.
    void placePie() {
        constexpr int smallest = 10;
        const Rect& region = layout_.region;
        const auto size = [&] { return largestOf(graph_.pieText.font, painting_.pieLabels, std::identity()); };
        const int widest = region.width() / 4;
        shrinkUntil(
            graph_.pieText, [&] { return size().width <= widest; }, readableFont);
        // The font stops shrinking while it is still readable, so labels can still be wider than a
        // quarter of the region. These are cut to two lines, and measured again below.
        if (size().width > widest)
            for (ShownText& label : painting_.pieLabels)
                label.text = grFittedInLines(graph_.pieText.font, label.text, widest, 2);
        const Size free = {region.width() - 2 * size().width, region.height() - 2 * size().height};
        if (free.width < smallest || free.height < smallest) return;
        layout_.plot = region;
        layout_.plotSize = static_cast<int>(std::min(free.width, free.height) / labelDistance);
        layout_.center = {region.left + region.width() / 2, region.top + region.height() / 2};
        layout_.hasPlot = true;
    }

    GraphPainting& painting_;
    CgrGraph& graph_;
    CgrLayout& layout_;
    const Size margin_;
};

Rect movedTo(const Rect& rect, int x, int y) { return rectAt({x, y}, rect.size()); }

}  // namespace

void grLayoutGraph(GraphPainting& painting) { Divider(painting).divide(); }

// If a 3D chart is seen from below or from the other side, moves the texts of the axes to where they can be read.
void grAdjust3DLayout(GraphPainting& painting) {
    // Needs the finished result of grLayoutGraph(), as it only moves rectangles and keeps their
    // sizes.
    CgrLayout& layout = painting.layout;
    if (!painting.graph.is3D || painting.graph.base == GraphBase::pie || !layout.hasPlot) return;
    // Stacks the title, the labels and the plot from the top down. With a plot top of 100, a title
    // 15 high and labels 20 high, the plot begins at 135. The parts beside the plot move with it.
    if (painting.categoriesAbove()) {
        const int top = layout.plot.top;
        layout.horizontalLabel = movedTo(layout.horizontalLabel, layout.horizontalLabel.left, top);
        layout.horizontalValues =
            movedTo(layout.horizontalValues, layout.horizontalValues.left, layout.horizontalLabel.bottom);
        const int plotTop = layout.horizontalValues.bottom;
        for (Rect* part :
             {&layout.plot, &layout.verticalLabel, &layout.seriesLabel, &layout.verticalValues, &layout.seriesValues})
            *part = movedTo(*part, part->left, plotTop);
    }
    if (painting.sidesSwapped()) {
        const int clear = clearOfTicks(painting.graph.axis(GraphAxis::series));
        const int left = layout.verticalLabel.left, wide = layout.seriesLabel.width(),
                  values = layout.seriesValues.width();
        // Keeps the title of the series axis at least `clear` away from the plot, which begins
        // where the labels end. With clear 6 and labels 40 wide, a title 20 wide goes from left +
        // 20 to left + 40, and the plot begins at left + 46. A title 50 wide begins at `left`, and
        // pushes the labels to left + 16 and the plot to left + 56.
        const int valuesLeft = left + clear + std::max(0, wide + clear <= values ? 0 : wide - values);
        const int labelLeft = wide + clear <= values ? valuesLeft + values - clear - wide : left;
        layout.seriesLabel = movedTo(layout.seriesLabel, labelLeft, layout.seriesLabel.top);
        layout.seriesValues = movedTo(layout.seriesValues, valuesLeft, layout.seriesValues.top);
        const int plotLeft = layout.seriesValues.right;
        for (Rect* part : {&layout.horizontalValues, &layout.horizontalLabel, &layout.plot})
            *part = movedTo(*part, plotLeft, part->top);
        // The plot has to be moved before this, because the vertical axis now follows its right
        // edge.
        layout.verticalValues = movedTo(layout.verticalValues, layout.plot.right, layout.verticalValues.top);
        layout.verticalLabel = movedTo(layout.verticalLabel, layout.verticalValues.right, layout.verticalLabel.top);
    }
    layout.center = {layout.plot.left + layout.plot.width() / 2, layout.plot.top + layout.plot.height() / 2};
}

// Bars

BarWidths::BarWidths(const CgrGraph& graph, Size plot) {
    // Only the side of the plot along which the categories are lined up matters. All sizes below
    // are measured along it.
    const int length = graph.valuesRunAcross() ? plot.height : plot.width;
    const int categories = std::max(1, grMaxItemCount(graph));
    const int series = std::max(1, grCountWithoutOverlays(graph, graph.seriesCount()));
    const bool standAlone = graph.is3D || graph.isStacked;
    const double overlap = graph.has3DObjects ? 0 : graph.overlap;
    // The width of a category, counted in bars. Three series with an overlap of 0.5 take 3 - 2 *
    // 0.5 = 2. In 3D and stacked charts, the series share the width of one bar.
    const double perCategory = standAlone ? 1 : series - (series - 1) * overlap;
    // The length is divided by all bars and gaps, with gaps also counted in bars. For a length of
    // 500, 4 categories of 2 bars and a gap of 0.4, this is 500 / (8 + 2) = 50.
    bar = static_cast<int>(length / (perCategory * categories + (categories + 1) * graph.gap));
    seriesStep = static_cast<int>(std::ceil((1 - overlap) * bar));

    const double group = standAlone ? bar : std::ceil((1 - overlap) * (series - 1) * bar) + bar;
    // The bar was rounded down, so the gaps are computed again from what is really left and the
    // categories fill the whole length. In the example, groups of 100 leave 100 for 5 gaps, which
    // gives a gap of 20 and a pitch of 120.
    const double rest = length - categories * group;
    gap = rest > 0.1 ? rest / (categories + 1) : 0;
    pitch = group + gap;
}

int grSolidOffset(const CgrGraph& graph, Size plot) {
    if (!graph.has3DObjects || (graph.base != GraphBase::column && graph.base != GraphBase::bar)) return 0;
    return static_cast<int>(std::sqrt(0.5) * BarWidths(graph, plot).bar) / 2;
}

SeriesRows::SeriesRows(const CgrGraph& graph, double length) {
    const int count = std::max(1, graph.seriesCount());
    // Divides the length into rows with a gap before, between and after them. For a length of 100,
    // 3 rows and a gap of 0.5, a row is 100 / 5 = 20 deep, the step is 30 and `back` is 68.
    const double row = length / ((count + 1) * graph.gap + count);
    depth = static_cast<int>(row);
    step = static_cast<int>((graph.gap + 1) * row + 0.5);
    back = static_cast<int>(length - 1 - (row * graph.gap + 0.5) - row);
}

CategoryPlaces::CategoryPlaces(const GraphPainting& painting) {
    const CgrGraph& graph = painting.graph;
    const Rect& plot = painting.layout.plot;
    const int count = std::max(1, grMaxItemCount(graph));
    if (graph.base == GraphBase::column || graph.base == GraphBase::bar) {
        const bool lies = graph.valuesRunAcross();
        const BarWidths widths(graph, plot.size());
        // Lying bars are counted from the bottom upwards, so their step is negative.
        step = lies ? -widths.pitch : widths.pitch;
        // The middle of the first group: (gap + pitch) / 2 is one gap and half a group. A gap of
        // 20 and a pitch of 120 give 70.
        first = (lies ? plot.bottom : plot.left) + (lies ? -1 : 1) * (widths.gap + widths.pitch) / 2;
    } else if (count == 1) {
        // A single point is in the middle. The formula below would divide by zero.
        first = plot.left + plot.width() / 2;
    } else {
        first = plot.left;
        // The first and last points lie on the edges of the plot: 4 categories in a width of 300
        // are 100 apart.
        step = double(plot.width()) / (count - 1);
    }
}

// Positions start at 1, which gives `first` itself.
int CategoryPlaces::at(int position) const { return static_cast<int>(std::lround(first + (position - 1) * step)); }
