// Charts: what they are made of.
//
// A chart is plain data: series of items, the categories that the items belong to, three axes, and texts with their
// looks. Item n of every series belongs to category n; in a scatter chart each item has an x of its own instead. All
// positions count from 1, and 0 as a place to insert means the end. Painting (paint.h) makes a picture of it that is
// kept until something changes; whoever changes a chart marks it.
//
// Colours may name a colour of the system; they are resolved when the picture is made.
#pragma once

#include "engine/graph/codes.h"
#include "engine/graph/picture.h"
#include "engine/model/value.h"

#include <map>
#include <memory>
#include <optional>
#include <vector>

class CgrExpressionAnchor;

constexpr std::uint32_t transparentColor = 0x20000000;

// The same direction, as fonts of charts have it: from 0 to 3599 tenths of a degree.
constexpr int withinOneTurn(int escapement) { return (escapement % 3600 + 3600) % 3600; }

// Text with its look, and the expression that yields it.
struct CgrText {
    CgrColorSet colors;
    bool hasOwnColors = false;  // else they follow those of the chart
    GraphAlignment horizontal = GraphAlignment::left;
    GraphVertical vertical = GraphVertical::bottom;
    bool autosize = true;  // the height follows the size of the chart
    FontDescription font;
    GraphData dataType = GraphData::text;
    Text format = u"[General]";
    Text expression;

    bool isTurned() const { return font.escapement != 0; }
};

struct CgrAxis {
    GraphAxis kind = GraphAxis::category;
    CgrColorSet colors;
    Text label;
    CgrText labelText, valueText;

    // The scale. While it is automatic, every paint makes it from the data.
    bool autoScale = true;
    double minimum = 0, maximum = 0;      // of numbers
    Value minimumMoment, maximumMoment;   // of dates and times, as they were asked for
    Value firstMoment, lastMoment;        // the whole steps around them, which the axis shows
    double majorStep = 0, minorStep = 0;  // of dates and times: how many of stepUnit
    double roundTo = 0;                   // the step asked for
    GraphUnit roundToUnit = GraphUnit::byDefault, stepUnit = GraphUnit::byDefault;
    int majorDivisions = 0, minorDivisions = 0;  // asked for
    int divisions = 0;                           // in use
    GraphScale scaleType = GraphScale::linear;
    int valueType = 0;
    GraphData dataType = GraphData::text;

    // Its lines
    GraphLine frame = GraphLine::solid, primaryLine = GraphLine::solid, secondaryLine = GraphLine::none;
    GraphLine majorGridLine = GraphLine::none, minorGridLine = GraphLine::none, dropLines = GraphLine::none,
              originLine = GraphLine::none;
    GraphTick majorTick = GraphTick::outside, minorTick = GraphTick::none;
    int majorTickLength = 0, minorTickLength = 0;
    bool shadeBackEdge = false;
    int labelEveryN = 0;  // 0: as many as there is room for

    bool isLogarithmic() const { return scaleType == GraphScale::log10 || scaleType == GraphScale::logE; }
};

struct CgrLegend {
    LegendPlace place = LegendPlace::bottom;
    CgrText text;
};

struct LineLook {
    GraphLine style = GraphLine::solid;
    int width = 0;  // pixels of a screen; 0 is a thin line
    bool operator==(const LineLook&) const = default;
};

struct CgrItem {
    bool isNull = true;
    Value x, y;
    int explode = 0;  // how far a slice is pulled out, in percent
    GraphSymbol symbol = GraphSymbol::ofSeries;
    LineLook line = {GraphLine::ofSeries};
    std::optional<CgrColorSet> colors, lineColors;  // without them, those of the series
};

struct CgrSeries {
    Text name, label;
    CgrColorSet colors;
    std::optional<CgrColorSet> lineColors;
    GraphSymbol symbol = GraphSymbol::none;
    LineLook line = {GraphLine::none};
    bool isOverlay = false;  // a line over areas, bars or columns
    std::vector<std::optional<CgrItem>> items;

    CgrItem* item(int position) {
        return position >= 1 && position <= static_cast<int>(items.size()) && items[position - 1]
                   ? &*items[position - 1]
                   : nullptr;
    }
    const CgrItem* item(int position) const { return const_cast<CgrSeries*>(this)->item(position); }
    const CgrItem* shownItem(int position) const {  // one that has a value
        const CgrItem* found = item(position);
        return found && !found->isNull ? found : nullptr;
    }
    int itemCount() const { return static_cast<int>(items.size()); }
};

// Data that shows what a chart looks like before it has any of its own.
enum class SampleData : std::uint8_t { none, test, oneSeries, threeSeries };

struct CgrGraph;

// What is kept with one chart. A copy has none of it.
struct CgrOutside {
    CgrOutside() = default;
    CgrOutside(const CgrOutside&) {}
    CgrOutside& operator=(const CgrOutside&) = delete;
    ~CgrOutside();

    std::uintptr_t handle = 0;  // see life.h
    std::shared_ptr<CgrExpressionAnchor> anchor;
    bool anchorIsHeld = false;          // by the program, so that it stays when the type changes
    Text lent;                          // the last text that was made to be read outside
    std::shared_ptr<CgrGraph> printed;  // the same for paper and files, once it was drawn there
};

// Since the pictures of a chart were made: that in the window, and that on paper or in files.
struct ChangedChart {
    bool shown = true, printed = true;
    ChangedChart& operator=(bool changed) {
        shown = changed;
        printed |= changed;
        return *this;
    }
    operator bool() const { return shown; }
};

struct CgrGraph {
    explicit CgrGraph(Size ofSize, void* ofHost = nullptr);  // a column chart without data
    CgrGraph(const CgrGraph& other) = default;
    CgrGraph& operator=(const CgrGraph&) = delete;

    void* hostContext = nullptr;
    std::uintptr_t window = 0;  // that shows it, if it has one of its own
    CgrOutside outside;
    Size size;
    int lineWidth = 1;  // of thin lines, in pixels of what it is drawn on

    GraphType type = GraphType::column;
    GraphBase base = GraphBase::column;
    bool is3D = false, has3DObjects = false, isStacked = false;

    CgrColorSet colors;
    bool border = true;
    bool xIsText = false;                              // remembered for hosts
    double overlap = 0, gap = 1;                       // of bars, as parts of their width
    int elevation = 0, rotation = 0, perspective = 1;  // degrees; 1 to 100
    double depth = 1;                                  // as a part of the width of the plot

    Text title;
    CgrText text;  // what the other texts are copied from
    CgrText titleText, pieText;
    CgrLegend legend;
    ByKind<GraphAxis, CgrAxis> axes;

    GraphSort seriesSort = GraphSort::ascending, categorySort = GraphSort::ascending;
    std::vector<Value> categories;
    bool areCategoriesInOrder = false;  // in that of categorySort, so they can be found quickly
    std::vector<CgrSeries> series;
    int plotsNulls = 0;          // lines go on over missing values
    bool typesMayChange = true;  // remembered for hosts: the types of data
    SampleData sample = SampleData::none;

    CgrPicture picture;
    std::map<GraphElement, std::vector<Point3>> outlines;  // of the parts that can be selected, in that picture
    ChangedChart changed;

    CgrAxis& axis(GraphAxis kind) { return axes[kind]; }
    const CgrAxis& axis(GraphAxis kind) const { return axes[kind]; }
    CgrAxis& horizontalAxis() { return axes[graphBaseFacts(base).across]; }
    CgrAxis& verticalAxis() { return axes[graphBaseFacts(base).up]; }
    const CgrAxis& horizontalAxis() const { return const_cast<CgrGraph*>(this)->horizontalAxis(); }
    const CgrAxis& verticalAxis() const { return const_cast<CgrGraph*>(this)->verticalAxis(); }
    const std::vector<Point3>& outlineOf(GraphElement element) const {  // empty without one
        static const std::vector<Point3> none;
        const auto found = outlines.find(element);
        return found == outlines.end() ? none : found->second;
    }
    bool hasCategories() const { return graphBaseFacts(base).hasCategories; }
    bool valuesRunAcross() const { return horizontalAxis().kind == GraphAxis::value; }
    bool barsMayOverlap() const { return type == GraphType::bar || type == GraphType::column; }

    CgrSeries* seriesAt(int number) { return number >= 1 && number <= seriesCount() ? &series[number - 1] : nullptr; }
    const CgrSeries* seriesAt(int number) const { return const_cast<CgrGraph*>(this)->seriesAt(number); }
    int seriesCount() const { return static_cast<int>(series.size()); }
    int categoryCount() const { return static_cast<int>(categories.size()); }
};

// The type, with everything that follows from it: the view, the place of the legend, the looks of series and axes.
// False when it is the same.
bool grSetGraphType(CgrGraph& graph, GraphType type);
void grSetAxisTextDefaults(CgrGraph& graph, CgrAxis& axis);

CgrText* grTextByCode(CgrGraph& graph, GraphText code);  // null for a number that is no text
inline const CgrText* grTextByCode(const CgrGraph& graph, GraphText code) {
    return grTextByCode(const_cast<CgrGraph&>(graph), code);
}
std::u16string_view grDefaultExpression(const CgrGraph& graph, GraphText code);
void grResetDisplayExpressions(CgrGraph& graph);

// Colours
std::uint32_t grResolveColor(std::uint32_t color);  // those that name one of the system now have it, and keep the name
constexpr std::uint32_t grHalfColor(std::uint32_t color) { return (color >> 1 & 0x7F7F7F) | (color & 0xFF000000); }
std::uint32_t grSeriesPaletteColor(int position);
CgrColorSet grPaletteColors(const CgrGraph& graph, int position);  // of a series
const CgrColorSet& grColorsOf(const CgrSeries& series, const CgrItem& item);
CgrColorSet grSliceColors(const CgrSeries& series, const CgrItem& item, int position);  // of a pie
std::uint32_t grLineColor(const CgrSeries& series, const CgrItem& item);  // of the line that ends at the item
