// What the steps of painting a chart share. Only this folder includes this header.
//
// First all texts are computed. Then the rectangle of the chart is divided among its parts. Then each part adds its
// shapes to the picture.
#pragma once

#include "engine/graph/anchor.h"
#include "engine/graph/scale.h"
#include "engine/graph/view.h"

// The rectangles of the parts of a chart, in pixels from its top left corner.
struct CgrLayout {
    Rect title, legend;
    int legendColumns = 1;
    Rect region;  // for the plot and the texts beside it
    Rect horizontalLabel, verticalLabel, seriesLabel;
    Rect horizontalValues, verticalValues, seriesValues;
    Rect plot;
    Point center;
    int plotSize = 0;  // the smaller side of the plot, or the diameter that a pie can have
    bool hasPlot = false;
};

using ShownText = CgrExpressionAnchor::Shown;

struct AxisLabel {
    CgrTick tick;
    ShownText shown;
};

struct GraphPainting {
    explicit GraphPainting(CgrGraph& ofGraph);

    CgrGraph& graph;
    CgrPicture& picture;
    Size margin;

    ShownText title;
    ByKind<GraphAxis, ShownText> axisTitles;
    ByKind<GraphAxis, std::vector<AxisLabel>> labels;
    std::vector<ShownText> legend;     // of the series, or the categories of a pie
    std::vector<ShownText> pieLabels;  // one for each item of a single series, otherwise one for each series

    CgrLayout layout;
    CgrViewTransform view;
    bool seenFromAbove = false, seenFromRight = false;

    int depth() const;  // of the 3D box, in pixels
    // Whether a part is so narrow that the lines around it would cover most of it. Then use grWithoutBorder().
    bool isNarrow(double size) const;
    // In a 3D chart: whether the horizontal axis is at the top, and whether the left and the right side are swapped.
    bool categoriesAbove() const { return graph.elevation < 0 && !seenFromAbove; }
    bool sidesSwapped() const { return graph.rotation > 0 && !seenFromRight; }
    Point3 seen(int x, int y, int z) const { return view.project({x, y, z}); }
};

// The entries of a legend: a sample and a text each, in rows and columns
struct LegendEntries {
    LegendEntries(const GraphPainting& painting, Size legend, int columns);
    int columns = 1, rows = 1;
    bool areBelowEachOther = false;  // the entries fill one column after the other
    Size entry, sample;
    int space = 0, textWidth = 0;
};

// The widths of bars along the axis of their categories
struct BarWidths {
    BarWidths(const CgrGraph& graph, Size plot);
    int bar = 0;                // whole pixels
    double gap = 0, pitch = 0;  // space between two categories, and distance from one to the next
    int seriesStep = 0;         // distance from one bar to the next if they are side by side
};
// If bars are drawn as 3D objects: how far their sides extend to the right of the front and above it.
int grSolidOffset(const CgrGraph& graph, Size plot);

// The rows of a 3D chart, in which the series are placed one behind the other
struct SeriesRows {
    SeriesRows(const CgrGraph& graph, double depth);
    int back = 0;  // how far the front of the rearmost row is behind the front of the chart, in pixels
    int step = 0, depth = 0;
};

// The steps
void grMakeTexts(GraphPainting& painting);
void grLayoutGraph(GraphPainting& painting);
void grAdjust3DLayout(GraphPainting& painting);

void grDrawLegend(GraphPainting& painting);
void grPaintAxesBefore(GraphPainting& painting);
void grPaintAxesAfter(GraphPainting& painting);

void grDrawBars(GraphPainting& painting);  // bars and columns, side by side or stacked
void grDrawBars3D(GraphPainting& painting);
void grDrawAreas(GraphPainting& painting);
void grDrawAreas3D(GraphPainting& painting);
void grDrawLines(GraphPainting& painting);
void grDrawLines3D(GraphPainting& painting);
void grDrawOverlays(GraphPainting& painting);  // series that are drawn as lines over areas, bars or columns
void grDrawOverlays3D(GraphPainting& painting);
void grDrawScatter(GraphPainting& painting);
// Draws the drop lines of an item, which lead from its point to the edges of the plot. The first item of a series has
// none. The last one lacks the drop line that the settings of the category axis ask for.
void grDrawDropLines3D(GraphPainting& painting, const CgrPainter& item, std::uint32_t color, Point at, int front);
constexpr double labelDistance = 1.1;  // least distance from the centre of a flat pie, as a multiple of its radius
void grDrawPie(GraphPainting& painting);
void grDrawPie3D(GraphPainting& painting);

// The positions of categories along their axis. If a category has several bars, its position is the middle of all of
// them.
struct CategoryPlaces {
    explicit CategoryPlaces(const GraphPainting& painting);
    int at(int position) const;
    double first = 0, step = 0;
};

CgrColorSet grWithoutBorder(CgrColorSet colors, ColorChoice choice);

CgrShownText grShown(const CgrText& look, const ShownText& text, Point anchor);
