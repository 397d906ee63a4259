// The types and parts of charts, and their settings. Don't change the numeric values of these enumerations, because
// programs and scripts use many of them.
#pragma once

#include "engine/model/rows_by_kind.h"

#include <cstdint>
#include <span>

struct GraphPainting;

enum class GraphAxis { series, category, value, count };

// The basic shapes of charts
enum class GraphBase { area, bar, column, line, pie, scatter, count };

struct GraphBaseFacts {
    GraphBase kind;
    GraphAxis across, up;  // the horizontal axis, and the vertical one
    bool hasAxes, takesOverlays;
    bool hasPoints;      // items are points, with symbols
    bool hasCategories;  // items belong to categories; otherwise each has its own x
    void (*drawFlat)(GraphPainting& painting);
    void (*drawSolid)(GraphPainting& painting);
};
const GraphBaseFacts& graphBaseFacts(GraphBase base);

// The types of charts that the user can choose. types.cpp has a row for each.
enum class GraphType {
    area,
    bar,
    bar3D,
    bar3DObjects,
    stackedBar,
    stackedBar3DObjects,
    column,
    column3D,
    column3DObjects,
    stackedColumn,
    stackedColumn3DObjects,
    line,
    pie,
    scatter,
    pie3D,
    area3D,
    line3D,
    count
};

struct GraphTypeFacts {
    GraphType kind;
    const char16_t* name;
    GraphBase base;
    bool is3D = false, has3DObjects = false, isStacked = false;
    int number = 0;  // the number of this type in display expressions and definitions
};
const GraphTypeFacts* graphTypeFacts(GraphType type);  // null if there is no such type

// The type of the values of an axis
enum class GraphData { none, text, number, dateTime, date, time };

enum class GraphSort { none, ascending, descending };
enum class LegendPlace { none, left, right, top, bottom };
enum class GraphScale { linear, log10, logE };
enum class GraphTick { none, inside, outside, straddle };
enum class GraphUnit { byDefault, years, months, days, hours, minutes, seconds, microseconds, units, ofText };

// Line styles. `ofSeries` means that an item has the style of its series. `missing` is returned for an item that does
// not exist.
enum class GraphLine { solid, dash, dot, dashDot, dashDotDot, none, ofSeries = 88, missing = 99 };

// The symbols that mark items. 1 to 13 are built in.
enum class GraphSymbol { none = 0, last = 13, byName = 77, ofSeries = 88, missing = 99 };

// The texts of a chart. Each is computed by an expression.
enum class GraphText {
    graph,
    title,
    seriesLabel,
    categoryLabel,
    valueLabel,
    series,
    categories,
    values,
    legend,
    pie,
    count
};
// All texts of a chart. GraphText::graph is left out, because it is another code for the text of the legend.
inline constexpr std::span ownTexts = std::span(allKinds<GraphText>).subspan(1);

// What a click hits
enum class GraphElement {
    graph,
    series,
    item,
    category,
    title,
    seriesLabel,
    categoryLabel,
    valueLabel,
    legend,
    seriesAxis,
    categoryAxis,
    valueAxis,
    display,
    displayDefinition = 50,
    owner,
    none,
    invalid,
};

enum class GraphAlignment { left, center, right };
enum class GraphVertical { top, bottom, baseline, middle };

// Conversions between an axis, its number, and the codes of its texts and elements
constexpr bool isAxis(int number) { return number >= 0 && number < static_cast<int>(kindCount<GraphAxis>); }
constexpr GraphText labelTextOf(GraphAxis axis) { return GraphText{int(GraphText::seriesLabel) + int(axis)}; }
constexpr GraphText valueTextOf(GraphAxis axis) { return GraphText{int(GraphText::series) + int(axis)}; }
constexpr GraphElement elementOf(GraphAxis axis) { return GraphElement{int(GraphElement::seriesAxis) + int(axis)}; }
constexpr bool isAxisElement(GraphElement element) {
    return element >= GraphElement::seriesAxis && element <= GraphElement::valueAxis;
}
constexpr GraphElement labelElementOf(GraphAxis axis) {
    return GraphElement{int(GraphElement::seriesLabel) + int(axis)};
}
