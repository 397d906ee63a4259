// What a chart is made of. The numbers are those that hosts and scripts use.
#pragma once

#include "engine/model/rows_by_kind.h"

#include <cstdint>
#include <span>

struct GraphPainting;

enum class GraphAxis { series, category, value, count };

// What is drawn
enum class GraphBase { area, bar, column, line, pie, scatter, count };

struct GraphBaseFacts {
    GraphBase kind;
    GraphAxis across, up;  // which axis lies, and which one stands
    bool hasAxes, takesOverlays;
    bool hasPoints;      // items are points with signs
    bool hasCategories;  // that items belong to; without them each has an x of its own
    void (*drawFlat)(GraphPainting& painting);
    void (*drawSolid)(GraphPainting& painting);
};
const GraphBaseFacts& graphBaseFacts(GraphBase base);

// The types that people choose from; types.cpp has a row for each.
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
    int number = 0;  // that display expressions and definitions know it by
};
const GraphTypeFacts* graphTypeFacts(GraphType type);  // null for a number that is no type

// The type of the values of an axis
enum class GraphData { none, text, number, dateTime, date, time };

enum class GraphSort { none, ascending, descending };
enum class LegendPlace { none, left, right, top, bottom };
enum class GraphScale { linear, log10, logE };
enum class GraphTick { none, inside, outside, straddle };
enum class GraphUnit { byDefault, years, months, days, hours, minutes, seconds, microseconds, units, ofText };

// Lines. An item takes the one of its series; a missing item has none to tell.
enum class GraphLine { solid, dash, dot, dashDot, dashDotDot, none, ofSeries = 88, missing = 99 };

// The signs at the points of lines; 1 to 13 are built in.
enum class GraphSymbol { none = 0, last = 13, byName = 77, ofSeries = 88, missing = 99 };

// The texts of a chart. Each shows what an expression of its own yields.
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
inline constexpr std::span ownTexts = std::span(allKinds<GraphText>).subspan(1);  // the first means the legend's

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

// How a text lies at its place
enum class GraphAlignment { left, center, right };
enum class GraphVertical { top, bottom, baseline, middle };

// Axes as hosts number them, and what belongs to each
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
