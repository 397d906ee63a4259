// The pictures of charts, also for unusual data.
#include "engine/graph/data.h"
#include "engine/graph/functions.h"
#include "engine/graph/paint.h"
#include "platform/text/unicode.h"
#include "tests/given_number.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <random>
#include <set>
#include <sstream>

namespace {

// The tests lay out nearly all charts at this size, and the expected numbers depend on it: one
// percent in a list of dataOf is 4 pixels across and 3 pixels down. A change here changes the
// expected lists and pixel counts below.
constexpr Size usualSize = {400, 300};

// Builds a chart from bare numbers, one inner list for each series. Series are named S1, S2 and so
// on. Numbers at the same position in different lists get the same category, so they belong
// together: the first is "A", the second "B". Scatter charts get 1, 2, 3 as x values instead.
// nullNumber becomes an empty Value, which stands for a missing item. The chart has no picture
// until grUpdateGraph has run.
CgrGraph chartOf(GraphType type, std::initializer_list<std::initializer_list<double>> series) {
    CgrGraph graph(usualSize);
    grSetGraphType(graph, type);
    for (const auto& numbers : series) {
        // The count is read before the series is added, so the first name is S1. The returned
        // number, not the loop position, is what seriesAt expects.
        const int number = grAddSeries(graph, fromUtf8("S" + std::to_string(graph.seriesCount() + 1)), 0);
        int position = 0;
        for (const double value : numbers) {
            // Both branches advance the position, but the scatter branch does so before its use,
            // so x values begin at 1, while letters begin at 'A' with position 0. Past 26 items
            // the letters run on into other characters.
            const Value category = type == GraphType::scatter
                                       ? Value(double(++position))
                                       : Value(fromUtf8(std::string(1, static_cast<char>('A' + position++))));
            grSetItemValues(graph, *graph.seriesAt(number), 0, category, value == nullNumber ? Value() : Value(value));
        }
    }
    return graph;
}

// Builds a chart with a title, axis labels and calculated data, for tests that need many items or
// much text. The same arguments give the same chart. The name begins the names of both series and
// categories, so its length decides how much room the texts need. Charts without categories get
// scale * item as their x value.
CgrGraph fullChart(GraphType type, int seriesCount, int itemCount, const std::string& name, double scale) {
    CgrGraph graph(usualSize);
    grSetGraphType(graph, type);
    graph.title = u"What the chart is about";
    for (CgrAxis& axis : graph.axes) axis.label = u"Label";
    for (int series = 1; series <= seriesCount; ++series) {
        const int number = grAddSeries(graph, fromUtf8(name + std::to_string(series)), 0);
        // The remainder is between 0 and 99, so values lie between -20 and 79 times the scale and
        // jump up and down. In series 1, item 1 gives 90 - 20 = 70, item 2 gives 127 % 100 - 20 =
        // 7, and item 4 gives 201 % 100 - 20 = -19. Both signs therefore occur once there are
        // enough items.
        for (int item = 1; item <= itemCount; ++item)
            grSetItemValues(graph, *graph.seriesAt(number), 0,
                            graph.hasCategories() ? Value(fromUtf8(name + std::to_string(item))) : Value(scale * item),
                            scale * ((item * 37 + series * 53) % 100 - 20));
    }
    return graph;
}

// Returns a list of the shapes that show the data, in the order of drawing. Each entry has the series, the item, and
// then left, top, width and height in percent of the chart.
std::string dataOf(CgrGraph& graph) {
    // The picture is brought up to date here, so callers may change the chart and then ask for the
    // list at once.
    grUpdateGraph(graph, usualSize);
    std::ostringstream list;
    for (const CgrPrimitive& part : graph.picture.parts()) {
        const CgrPainter& painter = part.painter;
        // Bars and slices belong to an item, lines and areas to a series, so both kinds count as
        // data. Axes, legend and title are left out, as are the texts on the data.
        const bool isData = painter.painter == GraphElement::item || painter.painter == GraphElement::series;
        if (!isData || painter.isHidden || part.kind == CgrPrimitive::Kind::text) continue;
        const Rect& box = part.bounds;
        list << painter.series << '.' << painter.item << ' ' << box.left * 100 / usualSize.width << ' '
             << box.top * 100 / usualSize.height << ' ' << box.width() * 100 / usualSize.width << ' '
             << box.height() * 100 / usualSize.height << '\n';
    }
    return list.str();
}

// Counts visible parts by the object that a click on them reports, which can differ from the
// element that painted them. It reads the picture as it is, so grUpdateGraph must have run after
// the last change.
int countOf(const CgrGraph& graph, GraphElement clicked) {
    return static_cast<int>(std::ranges::count_if(graph.picture.parts(), [&](const CgrPrimitive& part) {
        return part.painter.clicked == clicked && !part.painter.isHidden;
    }));
}

}  // namespace

TEST(Pictures, verticalBarsBeginAtTheZeroLine) {
    CgrGraph graph = chartOf(GraphType::column, {{10, -10}, {5, 20}});
    // Top plus height gives the zero line at about 49 percent for the positive bars, and the
    // negative bar 1.2 begins there. Heights follow the values: 20 is 35 percent high, 10 is 17 or
    // 18, and 5 is 9. Series 2 comes first in the list because it is drawn first.
    EXPECT_EQ(dataOf(graph),
              "2.1 37 40 11 9\n"
              "2.2 72 14 11 35\n"
              "1.1 26 31 11 17\n"
              "1.2 61 49 11 18\n");
}

TEST(Pictures, stackedColumnsGrowInBothDirections) {
    CgrGraph graph = chartOf(GraphType::stackedColumn, {{3}, {-2}, {5}, {0}});
    // Series 3 stands on series 1: its 18 percent begin at 21 and end where series 1 begins, near
    // 38. Series 2 is negative and hangs below the zero line at 49, so it doesn't shorten the
    // upper stack. Series 4 has the value 0 and therefore no shape.
    EXPECT_EQ(dataOf(graph),
              "2.1 40 49 27 7\n"
              "1.1 40 38 27 10\n"
              "3.1 40 21 27 18\n");
}

TEST(Pictures, overlaysDoNotMoveTheBars) {
    const auto barsOf = [](bool hasOverlay) {
        CgrGraph graph = chartOf(GraphType::column, {{10, 20}, {15, 5}});
        // Without sorting, the additional series can't change the order of the other two, so a
        // difference in the places comes from the room that the overlay takes.
        graph.seriesSort = GraphSort::none;
        if (hasOverlay) grSetItemValues(graph, *graph.seriesAt(grAddSeries(graph, u"@OVERLAY\tX", 2)), 1, u"A", 7.0);
        grUpdateGraph(graph, usualSize);
        std::vector<int> places;
        // The places are the left edges of the bars in drawing order. An overlay that was itself
        // drawn as a bar would add an entry, and the comparison would fail for that reason too.
        for (const CgrPrimitive& part : graph.picture.parts())
            if (part.painter.painter == GraphElement::item && part.kind == CgrPrimitive::Kind::polygon)
                places.push_back(part.bounds.left);
        return places;
    };
    EXPECT_EQ(barsOf(true), barsOf(false));
}

TEST(Pictures, overlaysAreNotStacked) {
    // Both stacks have the sum 25, as 10 + 15 = 20 + 5.
    CgrGraph graph = chartOf(GraphType::stackedColumn, {{10, 20}, {15, 5}});
    CgrSeries& total = *graph.seriesAt(grAddSeries(graph, u"@OVERLAY\tTotal", 0));
    grSetItemValues(graph, total, 1, {}, 25.0);
    grUpdateGraph(graph, usualSize);
    // The overlay has the same value as the stack under it. If it were stacked as well, the axis
    // would have to reach 50.
    EXPECT_EQ(graph.axis(GraphAxis::value).maximum, 25);
    grSetItemValues(graph, total, 1, {}, 70.0);
    grUpdateGraph(graph, usualSize);
    // The axis must still make room for an overlay that is higher than the stacks: 70 is the
    // overlay alone, while stacking would need 95.
    EXPECT_EQ(graph.axis(GraphAxis::value).maximum, 70);
}

TEST(Pictures, itemsOf3DLinesAndAreasHaveDropLinesAndCanBeClicked) {
    for (const GraphType type : {GraphType::area3D, GraphType::line3D}) {
        CgrGraph graph = chartOf(type, {{10, 30, 20}});
        grUpdateGraph(graph, usualSize);
        // Without drop lines no visible part reports an item. The clicks below must therefore be
        // resolved to items from a part that reports something else.
        EXPECT_EQ(countOf(graph, GraphElement::item), 0);
        std::set<int> clicked;
        // Trying all pixels makes the test independent of where the items are. The set must hold
        // exactly the items 1 to 3, so a hit with the item number 0 would fail as well.
        for (int y = 0; y < usualSize.height; ++y)
            for (int x = 0; x < usualSize.width; ++x)
                if (const ClickedObject hit = BGR_GetClickedObject(graph, {x, y}); hit.code == GraphElement::item)
                    clicked.insert(hit.item);
        EXPECT_EQ(clicked, (std::set{1, 2, 3}));
        BGR_SetAxisDropLines(graph, GraphAxis::category, int(GraphLine::dash));
        BGR_SetAxisDropLines(graph, GraphAxis::value, int(GraphLine::dash));
        grUpdateGraph(graph, usualSize);
        // Drop lines are now on for both axes, yet there is one visible part for each of the three
        // items, not one for each item and axis.
        EXPECT_EQ(countOf(graph, GraphElement::item), 3) << "not to the axes themselves";
    }
}

TEST(Pictures, showATriangleWhereA3DAreaGoesBelowTheOrigin) {
    // The values fall from 10 to -10, so the area crosses the origin between its two items.
    CgrGraph graph = chartOf(GraphType::area3D, {{10, -10}});
    grUpdateGraph(graph, usualSize);
    std::vector<Rect> fronts;
    for (const CgrPrimitive& part : graph.picture.parts())
        if (part.painter.clicked == GraphElement::series && part.points.size() == 3) fronts.push_back(part.bounds);
    ASSERT_EQ(fronts.size(), 1u) << "the part below the origin is a triangle";
}

// The legend shows all categories even if the size of its text is fixed. The labels of an axis can be aligned.
TEST(Pictures, legendAndLabelsFollowTheirTextSettings) {
    CgrGraph pie = chartOf(GraphType::pie, {{1, 2, 3}});
    pie.legend.text.autosize = false;
    grUpdateGraph(pie, usualSize);
    EXPECT_EQ(std::ranges::count_if(
                  pie.picture.parts(),
                  [](const CgrPrimitive& part) { return part.text && part.painter.clicked == GraphElement::category; }),
              3);

    CgrGraph graph = chartOf(GraphType::column, {{1}});
    // Returns a copy of the bounds, because the next call updates the same chart and its picture
    // again.
    const auto placeOfLabel = [&](GraphAlignment alignment) {
        graph.axis(GraphAxis::category).labelText.horizontal = alignment;
        // The alignment is written straight into the settings, so the chart has to be marked as
        // changed by hand before it is updated again.
        graph.changed = true;
        grUpdateGraph(graph, usualSize);
        return graph.picture.find(GraphElement::categoryLabel)->bounds;
    };
    const Rect left = placeOfLabel(GraphAlignment::left), right = placeOfLabel(GraphAlignment::right);
    // This reference points into the picture, so it is taken after the last update. The label must
    // fill the axis from end to end: its left edge is compared exactly, its right edge to within a
    // pixel.
    const Rect& values = graph.picture.find(GraphElement::categoryAxis)->bounds;
    EXPECT_EQ(left.left, values.left);
    EXPECT_NEAR(right.right, values.right, 1);
}

TEST(Pictures, labelAtTheOriginStaysIfLabelsAreSkipped) {
    CgrGraph graph = chartOf(GraphType::column, {{-20, 30}});
    BGR_SetAxisAutoScale(graph, GraphAxis::value, 0);
    // From -50 to 50 in 10 divisions gives a step of 10. Showing every third label counted from
    // the lower end would give -50, -20, 10 and 40, without the origin. Counted from the origin,
    // it gives -30, 0 and 30.
    BGR_SetAxisMinMaxVal(graph, GraphAxis::value, -50, 50);
    BGR_SetAxisMajorDivs(graph, GraphAxis::value, 10);
    BGR_SetAxisLabelEveryN(graph, GraphAxis::value, 3);
    grUpdateGraph(graph, usualSize);
    std::string labels;
    for (const CgrPrimitive& part : graph.picture.parts())
        if (part.text && part.painter.clicked == GraphElement::valueAxis) labels += toUtf8(part.text->text) + " ";
    EXPECT_EQ(labels, "-30 0 30 ");
}

TEST(Pictures, linesBreakAtMissingValues) {
    const struct {
        GraphType type;
        // The number of shapes if the line is broken at the missing value, and if it is not. A 3D line has one shape
        // between each two values.
        int broken, whole;
    } cases[] = {{GraphType::line, 2, 1}, {GraphType::line3D, 2, 3}};
    for (const auto& [type, broken, whole] : cases) {
        // The values 1, 2 and 3, 4 lie on either side of the gap. A flat line has one shape for
        // each unbroken piece: two pieces, or one if joined. The 3D line has the shapes 1-2 and
        // 3-4, and joining adds 2-3.
        CgrGraph graph = chartOf(type, {{1, 2, nullNumber, 3, 4}});
        // Each count updates the chart first, so the second one sees the changed option.
        const auto count = [&] {
            grUpdateGraph(graph, usualSize);
            return std::ranges::count_if(graph.picture.parts(), [](const CgrPrimitive& part) {
                return part.painter.painter == GraphElement::series && !part.text;
            });
        };
        EXPECT_EQ(count(), broken);
        BGR_SetNullDataPlotOption(graph, 1);
        EXPECT_EQ(count(), whole);
    }
}

TEST(Pictures, onlyValuesAboveZeroHavePieSlices) {
    CgrGraph graph = chartOf(GraphType::pie, {{1, -5, 0, 3, nullNumber}});
    grUpdateGraph(graph, usualSize);
    int slices = 0;
    for (const CgrPrimitive& part : graph.picture.parts())
        slices += part.kind == CgrPrimitive::Kind::polygon && part.painter.painter == GraphElement::item;
    // The slices belong to 1 and 3. The negative value, the zero and the missing value have none.
    EXPECT_EQ(slices, 2);
}

namespace {

// Lists the texts that an element painted, in drawing order. Unlike countOf it looks at the
// painting element, not at the one a click reports. The chart must have been updated before.
std::vector<std::string> textsOf(const CgrGraph& graph, GraphElement element) {
    std::vector<std::string> texts;
    for (const CgrPrimitive& part : graph.picture.parts())
        if (part.text && part.painter.painter == element) texts.push_back(toUtf8(part.text->text));
    return texts;
}

}  // namespace

TEST(Pictures, labelsOfSlicesShowTheirPercentage) {
    CgrGraph graph = chartOf(GraphType::pie, {{1, -5, 0, 3, nullNumber}});
    grUpdateGraph(graph, usualSize);
    // The percentages refer to the sum of the values above zero, 1 + 3 = 4. The -5 is not
    // subtracted from it.
    EXPECT_EQ(textsOf(graph, GraphElement::display), (std::vector<std::string>{"25.00%", "75.00%"}));
}

TEST(Pictures, legendsOfPiesHaveTheColoursOfTheSlices) {
    // Two pies share four categories. Series 1 has no slice at position 2, so the legend's colour
    // there is compared with the slice of series 2 alone.
    CgrGraph graph = chartOf(GraphType::pie, {{1, nullNumber, 2, 3}, {3, 2, 1, 1}});
    for (int position = 1; position <= 3; ++position)  // the last slice keeps its default colour
        for (int series = 1; series <= 2; ++series) BGR_SetItemColor(graph, series, position, 0x102030 * position);
    grUpdateGraph(graph, usualSize);
    // Collects the colours of legend samples and slices under their position. One colour in each
    // set means that the legend and both pies agree.
    std::map<int, std::set<Color>> colors;
    for (const CgrPrimitive& part : graph.picture.parts()) {
        const bool isSample = part.painter.clicked == GraphElement::category;
        if (part.kind == CgrPrimitive::Kind::polygon && (isSample || part.painter.painter == GraphElement::item))
            colors[part.painter.item].insert(part.color);
    }
    // Position 4 got no colour of its own but must be there too, with one default colour for all
    // its parts.
    EXPECT_EQ(colors.size(), 4);
    for (const auto& [position, all] : colors) EXPECT_EQ(all.size(), 1) << position;
}

TEST(Pictures, piesOf3DChartsStayBelowTheTitle) {
    CgrGraph graph = chartOf(GraphType::pie3D, {{1, 2, 3}, {3, 2, 1}});
    // Such a low chart leaves little height beside the title, so pies that kept their usual
    // proportions would run into it or leave the chart at the bottom.
    const Size flat = {600, 90};
    grUpdateGraph(graph, flat);
    Rect pie;
    // Joins the bounds of all 3D parts, so the check covers both pies and their sides.
    for (const CgrPrimitive& part : graph.picture.parts())
        if (part.is3D) pie = boundsOf(pie, part.bounds);
    const CgrPrimitive* title = graph.picture.find(GraphElement::title);
    ASSERT_TRUE(title && !pie.empty());
    // The pies may overlap the title's box by one pixel.
    EXPECT_GE(pie.top, title->bounds.bottom - 1);
    EXPECT_LE(pie.bottom, flat.height);
}

TEST(Pictures, categoriesWithLongNamesHaveLabels) {
    CgrGraph graph = chartOf(GraphType::column, {{1, 2, 3, 4, 5}});
    const char16_t* const names[] = {u"The quick brown fox jumps over the dog", u"Donaudampfschifffahrtsgesellschaft",
                                     u"Short", u"North Rhine-Westphalia and Hesse",
                                     u"Mills, Sons and Partners of York"};
    for (int position = 1; position <= 5; ++position) grSetCategory(graph, position, Text(names[position - 1]));
    grUpdateGraph(graph, usualSize);
    const std::vector<std::string> few = textsOf(graph, GraphElement::categoryAxis);
    EXPECT_EQ(few.size(), 5u);
    // A name that fits must appear unchanged and once. The long ones need a label each, but their
    // wording is left open.
    EXPECT_EQ(std::ranges::count(few, "Short"), 1);

    // 900 categories on a chart 400 pixels wide can't have a label or a mark each, so most must be
    // skipped, though not nearly all.
    CgrGraph crowded = fullChart(GraphType::line, 1, 900, "C", 1);
    grUpdateGraph(crowded, usualSize);
    EXPECT_GT(textsOf(crowded, GraphElement::categoryAxis).size(), 4u);
    EXPECT_LT(countOf(crowded, GraphElement::categoryAxis), 50) << "marks at the labels alone";
}

TEST(Pictures, labelsOfSlicesDoNotTouch) {
    const struct {
        std::initializer_list<double> values;
        // These minimums equal the number of values, so even the smallest slices need a label. In
        // the first case seven slices have 1 of 1207 each, less than 0.1 percent, and they lie
        // side by side.
        std::size_t labels;  // the minimum number of labels
    } cases[] = {{{500, 1, 1, 1, 1, 1, 1, 1, 400, 300}, 10}, {{1, 2, 3, 40, 30, 24}, 6}, {{45, 25, 15, 7, 4, 3, 1}, 7}};
    for (const GraphType type : {GraphType::pie, GraphType::pie3D}) {
        for (const auto& [values, labels] : cases) {
            CgrGraph graph = chartOf(type, {values});
            grUpdateGraph(graph, usualSize);
            std::vector<Rect> boxes;
            for (const CgrPrimitive& part : graph.picture.parts()) {
                if (part.painter.painter != GraphElement::display || !part.text) continue;
                const Rect box = grTextBox(*part.text);
                // Each new box is compared with all earlier ones, so each pair is checked once.
                for (const Rect& other : boxes) EXPECT_FALSE(meet(box, other));
                boxes.push_back(box);
            }
            EXPECT_GE(boxes.size(), labels) << int(type);
        }
    }
}

TEST(Pictures, narrowBarsHaveNoBordersOnPaper) {
    // 5 series with 30 items make 150 bars in at most 300 pixels of height, so a bar has less than
    // 2 pixels there, and borders would cover most of it.
    CgrGraph graph = fullChart(GraphType::bar, 5, 30, "C", 1);
    PixelSurface paper({usualSize.width * 6, usualSize.height * 6}, 600);
    DeviceContext device(paper);
    // The layout is made for the usual size and then drawn on a surface six times as wide and
    // high.
    grUpdateGraph(graph, usualSize);
    grDrawElsewhere(graph, device, paper.area());
    // The top byte of a pixel is not part of its colour, so it is masked out.
    const auto isBlack = [&](std::size_t at) { return (paper.bitmap().pixels[at] & 0xFFFFFF) == 0; };
    std::size_t black = 0;
    for (std::size_t at = 0; at < paper.bitmap().pixels.size(); ++at) black += isBlack(at);
    // Less than a twentieth of the paper may be black, which is 216,000 of its 4,320,000 pixels.
    // Texts and axes fit into that.
    EXPECT_LT(black * 20, paper.bitmap().pixels.size());
}

// There is nothing to compare here: the test passes if each type can be laid out and drawn without
// a crash or an endless loop.
TEST(Pictures, extremeDataCanBeDrawn) {
    // Two huge values add up to 3.4e308, and so does the distance from -huge to huge; both are
    // beyond the range of a double and become infinite. The tiny number is the smallest one above
    // zero, so dividing by it overflows too.
    constexpr double huge = 1.7e308, tiny = 5e-324;
    for (const GraphType type : allKinds<GraphType>) {
        for (const auto& series :
             std::initializer_list<std::initializer_list<std::initializer_list<double>>>{{},
                                                                                         {{}},
                                                                                         {{7}},
                                                                                         {{0, 0}},
                                                                                         {{nullNumber, nullNumber}},
                                                                                         {{-1, -2}, {-3}},
                                                                                         {{huge, -huge}, {huge, huge}},
                                                                                         {{NAN, HUGE_VAL, 1}},
                                                                                         {{tiny, 1}}}) {
            CgrGraph graph = chartOf(type, series);
            // The sizes include a chart with hardly any pixels and a very narrow, high one, where
            // the room left for the data may be nothing.
            for (const Size size : {usualSize, Size{3, 2}, Size{30, 2000}}) {
                PixelSurface surface(size);
                DeviceContext device(surface);
                grShowGraph(graph, device, rectAt({}, size));
            }
        }
    }
}

TEST(Pictures, clicksFindItemsAndAxes) {
    CgrGraph graph = chartOf(GraphType::column, {{10, 10}, {10, 10}});
    grUpdateGraph(graph, usualSize);
    const auto item = std::ranges::find_if(graph.picture.parts(), [](const CgrPrimitive& part) {
        return part.painter.series == 2 && part.painter.item == 1;
    });
    ASSERT_NE(item, graph.picture.parts().end());
    // The middle of the bounds lies within the shape because a bar is a rectangle.
    const Point middle = {(item->bounds.left + item->bounds.right) / 2, (item->bounds.top + item->bounds.bottom) / 2};
    const ClickedObject hit = BGR_GetClickedObject(graph, middle);
    EXPECT_EQ(hit.code, GraphElement::item);
    EXPECT_EQ(hit.series, 2);
    EXPECT_EQ(hit.item, 1);
    // Nothing is drawn in the corner, so the result has no code.
    EXPECT_FALSE(BGR_GetClickedObject(graph, {1, 1}).code);
    const CgrPrimitive* axis = graph.picture.find(GraphElement::valueAxis);
    ASSERT_TRUE(axis);
    EXPECT_EQ(BGR_GetClickedObject(graph, {axis->bounds.left, axis->bounds.top}).code, GraphElement::valueAxis);
}

TEST(Pictures, longLabelsKeepTheirBeginning) {
    for (const GraphType type : {GraphType::column, GraphType::bar}) {
        CgrGraph graph = chartOf(type, {{1}});
        grSetCategory(graph, 1, Text(u"Fresh Fields Cooperative of the Lower Valley and the Hills around it"));
        if (type == GraphType::column) graph.axis(GraphAxis::category).valueText.font.escapement = 900;
        grUpdateGraph(graph, usualSize);
        const auto& parts = graph.picture.parts();
        const auto label = std::ranges::find_if(parts, [](const CgrPrimitive& part) {
            return part.painter.clicked == GraphElement::category && part.kind == CgrPrimitive::Kind::text;
        });
        ASSERT_NE(label, parts.end());
        // A label that is too long must lose its end, not its beginning.
        EXPECT_EQ(toUtf8(label->text->text).substr(0, 9), "Fresh Fie");
        const Rect box = grTextBox(*label->text);
        // Left and bottom are the edges over which a long label of a bar or of a column would run.
        EXPECT_TRUE(box.left >= 0 && box.bottom <= usualSize.height) << box.left << " " << box.bottom;
    }
}

TEST(Pictures, longTitlesAreOnlyCutInNarrowCharts) {
    const Text title = u"What was sold of each kind of bread and cake in the four quarters of the year";
    // The same title must stay whole at a width of 300 and be shortened at 150.
    for (const auto& [width, isWhole] : {std::pair{300, true}, {150, false}}) {
        CgrGraph graph = chartOf(GraphType::column, {{1}});
        graph.title = title;
        grUpdateGraph(graph, {width, 200});
        const CgrPrimitive* const shown = graph.picture.find(GraphElement::title);
        ASSERT_TRUE(shown && shown->text);
        EXPECT_EQ(shown->text->text == title, isWhole) << toUtf8(shown->text->text);
    }
}

namespace {

// Expects that all texts are within the picture and don't overlap. Lines of text may be a little closer to each other
// than their fonts require.
void expectRoomForTexts(CgrGraph& graph, const std::string& what) {
    constexpr int close = 5;
    grUpdateGraph(graph, usualSize);
    // These pointers refer to texts inside the picture, so the chart must not be updated while the
    // loop runs.
    std::vector<const CgrShownText*> before;
    for (const CgrPrimitive& part : graph.picture.parts()) {
        if (!part.text) continue;
        // The width and height lost by cutting the box to the picture show how far it sticks out.
        // A box 50 wide that begins 3 pixels left of the picture keeps 47 and fails with 3.
        const Rect box = grTextBox(*part.text), inside = intersection(box, rectAt({}, usualSize));
        EXPECT_LE(box.width() - inside.width() + box.height() - inside.height(), 1) << toUtf8(part.text->text) << what;
        for (const CgrShownText* other : before) {
            const Rect shared = intersection(box, grTextBox(*other));
            // The smaller side of the shared area counts. Two lines of text that share a strip of
            // 100 by 4 pixels pass with 4, while an overlap of 12 by 9 fails with 9.
            EXPECT_LE(shared.empty() ? 0 : std::min(shared.width(), shared.height()), close)
                << toUtf8(part.text->text) << " and " << toUtf8(other->text) << what;
        }
        before.push_back(&*part.text);
    }
}

}  // namespace

TEST(Pictures, textsStayApartAndWithinThePicture) {
    for (const GraphType type : allKinds<GraphType>) {
        for (const int turn : {-60, -20, 50}) {
            for (const LegendPlace legend : {LegendPlace::left, LegendPlace::top, LegendPlace::bottom}) {
                // The three charts go from a single item to 9 series with long names. Their scales
                // make the numbers at the axes long in different ways, from tens of millions to
                // thousandths. The loop variable is a copy, so its settings can be changed freely.
                for (CgrGraph graph : {fullChart(type, 1, 1, "A", 1), fullChart(type, 3, 6, "Quarter ", 1e6),
                                       fullChart(type, 9, 14, "A rather long name ", 0.001)}) {
                    // The rotation matters to 3D charts alone, so flat ones are checked for one
                    // angle instead of three.
                    if (!graph.is3D && turn != -20) continue;
                    graph.rotation = turn;
                    graph.legend.place = legend;
                    const std::string what = " in type " + std::to_string(int(type)) + ", turned by " +
                                             std::to_string(turn) + ", legend " + std::to_string(int(legend));
                    // Copied before the first update, so both variants are laid out from the same
                    // settings and differ just in the automatic text sizes.
                    CgrGraph fixed = graph;
                    for (const GraphText code : ownTexts) grTextByCode(fixed, code)->autosize = false;
                    expectRoomForTexts(graph, what);
                    expectRoomForTexts(fixed, what + ", fixed heights");
                }
            }
        }
    }
}

TEST(Pictures, partsAreDrawnInTheOrderOfTheirKeys) {
    CgrPicture picture;
    // Adds the same square under different keys, so the order can be told by the item number and
    // all squares compete for the same click.
    const auto add = [&](int item, int key) {
        picture.polygon(painterOf(GraphElement::item, 1, item), key, {}, ColorChoice::foreground,
                        {{0, 0}, {9, 0}, {9, 9}, {0, 9}});
    };
    add(1, 25000);
    add(2, CgrPicture::noKey);
    add(3, 75010);
    add(4, 25000);
    // Has no key either, but the last argument sends it behind everything else, whereas the square
    // without a key comes in front.
    picture.lines(painterOf(GraphElement::item, 1, 5), CgrPicture::noKey, 0, GraphLine::solid, 0, {{0, 0}, {9, 9}},
                  true);
    picture.arrange(false, usualSize);
    std::string order;
    for (const CgrPrimitive& part : picture.parts()) order += std::to_string(part.painter.item);
    EXPECT_EQ(order, "53142");
    // The part drawn last lies on top and gets the click.
    EXPECT_EQ(picture.hitTest({5, 5})->item, 2);
    EXPECT_FALSE(picture.hitTest({50, 50}));
}

namespace {

// Compares two pictures. The edges may have slightly different shades.
void expectSame(const PixelSurface& found, const PixelSurface& expected) {
    const Bitmap &one = found.bitmap(), &other = expected.bitmap();
    for (int y = 0; y < other.height; ++y)
        for (int x = 0; x < other.width; ++x)
            for (const int shift : {0, 8, 16})
                ASSERT_NEAR(int(one.row(y)[x] >> shift & 0xFF), int(other.row(y)[x] >> shift & 0xFF), 3)
                    << x << ' ' << y;
}

}  // namespace

// Most parts of a chart that are hidden behind other parts are not drawn. The picture must look as if all parts were
// drawn, and clicks must find the same objects as in a complete picture.
TEST(Pictures, lookTheSameIfHiddenPartsAreLeftOut) {
    std::mt19937 random(givenNumber("ORVEX_SEED", 1));
    // Gives a number from 0 to end - 1, so end must be above zero. The remainder is used instead
    // of a standard distribution, whose results may differ between libraries; a seed thus gives
    // the same picture everywhere.
    const auto below = [&](int end) { return static_cast<int>(random() % static_cast<unsigned>(end)); };
    const Size size = {90, 60};
    enum Parts { symbols, bars, piecesOfAreas };
    for (const Parts parts : {symbols, bars, piecesOfAreas}) {
        CgrPicture whole;
        PixelSurface expected(size), found(size);
        DeviceContext onExpected(expected), onFound(found);
        // Holds each part in a picture of its own. These pictures are never arranged, so nothing
        // in them can be left out, and together they give the result to compare with.
        std::vector<CgrPicture> alone;
        for (int i = 0; i < 6000; ++i) {
            // This reference is valid until the next emplace_back, which may move the elements, so
            // it is used within this round alone.
            CgrPicture& one = alone.emplace_back();
            // The range goes a little beyond the 90 by 60 pixels, so some parts lie partly or
            // fully outside.
            const Point at = {below(92), below(62)};
            // A width of 0 is possible, so shapes without any extent occur as well. With just two
            // colours, many parts cover others of the same colour, and a mistake there shows up in
            // the clicks rather than in the pixels.
            const int bar = below(3), seriesAndColor = below(2);
            CgrColorSet colors{.foreground = seriesAndColor ? 0xFFu : 0xFF00u, .background = 0};
            if (parts == piecesOfAreas) colors.background = colors.foreground;
            // Both pictures get identical parts. All have the key 0, so arranging keeps the order
            // of adding, which is also the order in which the single pictures are drawn.
            for (CgrPicture* picture : {&whole, &one}) {
                const CgrPainter painter = painterOf(GraphElement::item, seriesAndColor + 1, i + 1);
                if (parts == piecesOfAreas)
                    picture->polygon(painter, 0, colors, ColorChoice::foreground,
                                     {{at.x, 50}, {at.x, at.y}, {at.x + bar / 2, at.y / 2}, {at.x + bar / 2, 50}});
                else if (parts == bars)
                    picture->polygon(painter, 0, colors, ColorChoice::foreground,
                                     {{at.x, at.y}, {at.x + bar, at.y}, {at.x + bar, 50}, {at.x, 50}});
                else
                    picture->symbol(painter, 0, colors.foreground, GraphSymbol{1 + seriesAndColor * 8}, at, {7, 7});
            }
        }
        whole.arrange(false, size);
        // At least 1501 of the 6000 parts must be gone. Otherwise the comparisons below would say
        // little about leaving parts out.
        EXPECT_LT(whole.parts().size(), 4500u);
        whole.draw(onFound);
        for (CgrPicture& one : alone) one.draw(onExpected);
        expectSame(found, expected);
        for (int y = 0; y < size.height; ++y) {
            for (int x = 0; x < size.width; ++x) {
                const CgrPainter* first = nullptr;
                // Goes from the last part drawn to the first, so the first hit is the topmost one.
                for (auto one = alone.rbegin(); one != alone.rend() && !first; ++one) first = one->hitTest({x, y});
                const CgrPainter* const clicked = whole.hitTest({x, y});
                // Items are numbered from 1, so 0 can stand for no hit.
                ASSERT_EQ(clicked ? clicked->item : 0, first ? first->item : 0) << x << ' ' << y;
            }
        }
    }
}

// If a line goes up and down many times within one column of pixels, the column is drawn only once, over its full
// height. The picture must look as if the whole line were drawn.
TEST(Pictures, linesWithManyPointsInAPixelColumnLookTheSame) {
    std::mt19937 random(givenNumber("ORVEX_SEED", 1));
    const Size size = {90, 60};
    std::vector<Point3> points;
    std::vector<Point> flat;
    for (int i = 0; i < 3000; ++i) {
        // About 33 points fall into each of the 90 columns. The first half, columns 0 to 44, uses
        // the full height, and the second half just the upper 9 rows, so tall and short columns
        // are both covered.
        points.push_back({i * size.width / 3000, static_cast<int>(random() % (i < 1500 ? 60 : 9))});
        flat.push_back({points.back().x, points.back().y});
    }
    CgrPicture picture;
    picture.lines(painterOf(GraphElement::series, 1), 0, 0xFF, GraphLine::solid, 0, points);
    // The picture has not been arranged, so the points must already be reduced when the line is
    // added. Fewer than 600 of 3000 means less than 7 for each column.
    EXPECT_LT(picture.parts()[0].points.size(), 600u);
    PixelSurface expected(size), found(size);
    DeviceContext onExpected(expected), onFound(found);
    picture.draw(onFound);
    onExpected.setPen({PenStyle::solid, 1, 0xFF});
    // Draws all 3000 points directly on the device, without the picture and its reduction.
    onExpected.lines(flat);
    expectSame(found, expected);
}

// Each item has its own colour, so the picture shows which item is visible at each pixel.
TEST(Pictures, clicksOnBarsFindTheVisibleItem) {
    for (const GraphType type : {GraphType::bar, GraphType::stackedBar, GraphType::column, GraphType::stackedColumn}) {
        for (const int items : {5, 90}) {
            CgrGraph graph = fullChart(type, 2, items, "A", 1);
            for (int number = 1; number <= 2; ++number)
                for (int position = 1; position <= items; ++position) {
                    // The series is in the third byte, the item in the second, and 0x80 in the
                    // lowest as a mark. Item numbers up to 90 fit into a byte. Item 5 of series 2
                    // gets 0x020580.
                    const auto color = static_cast<std::uint32_t>(0x80 + (number << 16) + (position << 8));
                    graph.seriesAt(number)->item(position)->colors = CgrColorSet{color, color, color, 0};
                }
            PixelSurface surface(usualSize);
            DeviceContext device(surface);
            grShowGraph(graph, device, rectAt({}, usualSize));
            int seen = 0;
            for (int y = 0; y < usualSize.height; ++y) {
                for (int x = 0; x < usualSize.width; ++x) {
                    const std::uint32_t pixel = surface.bitmap().row(y)[x];
                    // A pixel has its channels in the opposite order to the colour above: item 5
                    // of series 2 is read as 0x800502, so the series is now in the lowest byte.
                    const int series = int(pixel & 0xFF), item = int(pixel >> 8 & 0xFF);
                    // Skips pixels that don't carry the mark and a valid series and item, such as
                    // background, texts and axes.
                    if ((pixel >> 16 & 0xFF) != 0x80 || series < 1 || series > 2 || item < 1 || item > items) continue;
                    ++seen;
                    const ClickedObject hit = BGR_GetClickedObject(graph, {x, y});
                    ASSERT_TRUE(hit.series == series && hit.item == item)
                        << series << '.' << item << " is seen at " << x << ' ' << y << " in type " << int(type)
                        << ", found is " << hit.series << '.' << hit.item;
                }
            }
            // Makes sure that the loop really compared bars: more than 3000 of the 120,000 pixels
            // must have shown one.
            EXPECT_GT(seen, 3000) << int(type);
        }
    }
}
