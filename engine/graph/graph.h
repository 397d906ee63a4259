// The data of a chart, and its settings.
//
// A chart consists of series of items, the categories to which the items belong, three axes, and texts with their
// formats. Item n of every series belongs to category n. In a scatter chart, each item has its own x instead. Positions
// count from 1; to insert something at the end, pass 0. But if a chart sorts its series or categories, it chooses the
// positions of new ones itself. A chart keeps its picture (paint.h). So code that changes a chart sets `changed`, and
// the picture is made again.
//
// A colour can stand for a system colour. grResolveColor() looks it up.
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

// Converts an angle to the range from 0 to 3599 tenths of a degree, which the fonts of charts use.
constexpr int withinOneTurn(int escapement) { return (escapement % 3600 + 3600) % 3600; }

// The format of a text, and the expression that computes it.
struct CgrText {
    CgrColorSet colors;
    bool hasOwnColors = false;  // otherwise the colours can change with those of the chart
    GraphAlignment horizontal = GraphAlignment::left;
    GraphVertical vertical = GraphVertical::bottom;
    bool autosize = true;  // the font height follows the size of the chart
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

    // The scale. If it is automatic, it is computed from the data each time the picture is made.
    bool autoScale = true;
    double minimum = 0, maximum = 0;     // the ends of the scale if the data are numbers
    Value minimumMoment, maximumMoment;  // the ends of the scale if the data are dates or times
    // The ends of the scale as it is drawn if the data are dates or times. To fit the steps, it can begin earlier than
    // minimumMoment and end later than maximumMoment.
    Value firstMoment, lastMoment;
    double majorStep = 0, minorStep = 0;  // for dates and times, counted in stepUnit
    double roundTo = 0;                   // how coarsely the ends are rounded, in roundToUnit; 0: automatic
    GraphUnit roundToUnit = GraphUnit::byDefault, stepUnit = GraphUnit::byDefault;
    // The numbers that were set. 0 means an automatic number of major divisions, and no minor ones.
    int majorDivisions = 0, minorDivisions = 0;
    int divisions = 0;  // for numbers: the major divisions in use; 0 stands for 5 if autoScale is false
    GraphScale scaleType = GraphScale::linear;
    int valueType = 0;
    GraphData dataType = GraphData::text;

    GraphLine frame = GraphLine::solid, primaryLine = GraphLine::solid, secondaryLine = GraphLine::none;
    GraphLine majorGridLine = GraphLine::none, minorGridLine = GraphLine::none, dropLines = GraphLine::none,
              originLine = GraphLine::none;
    GraphTick majorTick = GraphTick::outside, minorTick = GraphTick::none;
    int majorTickLength = 0, minorTickLength = 0;
    bool shadeBackEdge = false;
    int labelEveryN = 0;  // every n-th tick has a label; 0 for as many labels as fit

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
    int explode = 0;  // how far a slice is pulled out, in percent of the radius
    GraphSymbol symbol = GraphSymbol::ofSeries;
    LineLook line = {GraphLine::ofSeries};
    std::optional<CgrColorSet> colors, lineColors;  // see grColorsOf() and grLineColor() for their defaults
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
    const CgrItem* shownItem(int position) const {  // null if the item has no value
        const CgrItem* found = item(position);
        return found && !found->isNull ? found : nullptr;
    }
    int itemCount() const { return static_cast<int>(items.size()); }
};

// Sample data, which a chart can show instead of its own data.
enum class SampleData : std::uint8_t { none, test, oneSeries, threeSeries };

struct CgrGraph;

// State that belongs to one chart and is not copied with it.
struct CgrOutside {
    CgrOutside() = default;
    CgrOutside(const CgrOutside&) {}
    CgrOutside& operator=(const CgrOutside&) = delete;
    ~CgrOutside();

    std::uintptr_t handle = 0;  // see life.h
    std::shared_ptr<CgrExpressionAnchor> anchor;
    // The program uses the anchor, so it is kept when the chart gets another type or a text gets another format. But it
    // is destroyed when the picture is made again.
    bool anchorIsHeld = false;
    Text lent;  // the last text that was returned to the program
    // A copy for printed reports and web pages, made when needed, and again after changes.
    std::shared_ptr<CgrGraph> printed;
};

// Whether a chart has changed since its pictures were made. A chart can have one picture for the window, and one for
// printed reports and web pages.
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
    std::uintptr_t window = 0;  // the window to paint after changes, and the owner of dialogs; can be 0
    CgrOutside outside;
    Size size;
    int lineWidth = 1;  // of thin lines, in pixels of the device

    GraphType type = GraphType::column;
    GraphBase base = GraphBase::column;
    bool is3D = false, has3DObjects = false, isStacked = false;

    CgrColorSet colors;
    bool border = true;
    bool xIsText = false;         // only stored, so that the program can get it back
    double overlap = 0, gap = 1;  // as fractions of the width of a bar
    // Elevation and rotation are in degrees; perspective is from 1 (weak) to 100 (strong).
    int elevation = 0, rotation = 0, perspective = 1;
    double depth = 1;  // as a fraction of the width of the plot or pie

    Text title;
    CgrText text;  // the other texts begin as copies of this one
    CgrText titleText, pieText;
    CgrLegend legend;
    ByKind<GraphAxis, CgrAxis> axes;

    GraphSort seriesSort = GraphSort::ascending, categorySort = GraphSort::ascending;
    std::vector<Value> categories;
    bool areCategoriesInOrder = false;  // sorted as categorySort says, so that they can be found quickly
    std::vector<CgrSeries> series;
    int plotsNulls = 0;          // if it is not 0, lines continue across missing values, except in scatter charts
    bool typesMayChange = true;  // the program allows changes to the type of the data on an axis
    SampleData sample = SampleData::none;

    CgrPicture picture;
    std::map<GraphElement, std::vector<Point3>> outlines;  // of the title, the legend, the axes and their labels
    ChangedChart changed;

    CgrAxis& axis(GraphAxis kind) { return axes[kind]; }
    const CgrAxis& axis(GraphAxis kind) const { return axes[kind]; }
    CgrAxis& horizontalAxis() { return axes[graphBaseFacts(base).across]; }
    CgrAxis& verticalAxis() { return axes[graphBaseFacts(base).up]; }
    const CgrAxis& horizontalAxis() const { return const_cast<CgrGraph*>(this)->horizontalAxis(); }
    const CgrAxis& verticalAxis() const { return const_cast<CgrGraph*>(this)->verticalAxis(); }
    const std::vector<Point3>& outlineOf(GraphElement element) const {  // empty if there is none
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

// Sets the type of a chart and all that depends on it, for example the view, the position of the legend, and the style
// of series and axes. Returns false if the chart has this type already, or if there is no such type.
bool grSetGraphType(CgrGraph& graph, GraphType type);
void grSetAxisTextDefaults(CgrGraph& graph, CgrAxis& axis);

CgrText* grTextByCode(CgrGraph& graph, GraphText code);  // null if there is no such text
inline const CgrText* grTextByCode(const CgrGraph& graph, GraphText code) {
    return grTextByCode(const_cast<CgrGraph&>(graph), code);
}
std::u16string_view grDefaultExpression(const CgrGraph& graph, GraphText code);
void grResetDisplayExpressions(CgrGraph& graph);

// Colours

// The RGB value of a system colour. Flags are kept, and other colours stay the same.
std::uint32_t grResolveColor(std::uint32_t color);
constexpr std::uint32_t grHalfColor(std::uint32_t color) { return (color >> 1 & 0x7F7F7F) | (color & 0xFF000000); }
std::uint32_t grSeriesPaletteColor(int position);
CgrColorSet grPaletteColors(const CgrGraph& graph, int position);  // of a series
const CgrColorSet& grColorsOf(const CgrSeries& series, const CgrItem& item);
CgrColorSet grSliceColors(const CgrSeries& series, const CgrItem& item, int position);  // of a pie
std::uint32_t grLineColor(const CgrSeries& series, const CgrItem& item);  // of the line that ends at the item
