// The numbers that hosts, scripts and definitions use for what a chart is made of.
#pragma once

#include "engine/model/rows_by_kind.h"

#include <cstdint>

// What is drawn; painting.cpp has a row for each.
enum GraphBase { baseArea, baseBar, baseColumn, baseLine, basePie, baseScatter };
template <>
inline constexpr std::size_t kindCount<GraphBase> = 1 + static_cast<std::size_t>(baseScatter);

// The types that people choose from; graph.cpp has a row for each.
enum GraphType {
    graphArea,
    graphBar,
    graphBar3D,
    graphBar3DObjects,
    graphStackedBar,
    graphStackedBar3DObjects,
    graphColumn,
    graphColumn3D,
    graphColumn3DObjects,
    graphStackedColumn,
    graphStackedColumn3DObjects,
    graphLine,
    graphPie,
    graphScatter,
    graphPie3D,
    graphArea3D,
    graphLine3D,
};
template <>
inline constexpr std::size_t kindCount<GraphType> = 1 + static_cast<std::size_t>(graphLine3D);
inline constexpr int graphTypeCount = static_cast<int>(kindCount<GraphType>);

struct GraphTypeFacts {
    GraphType kind;
    const char16_t* name;
    GraphBase base;
    bool is3D = false, has3DObjects = false, isStacked = false;
    int number = 0;  // that display expressions and definitions know it by
};
const GraphTypeFacts* graphTypeFacts(int type);  // null for a number that is no type

// The type of the values of an axis
enum GraphData { dataText = 1, dataNumber, dataDateTime, dataDate, dataTime };

enum GraphAxis { seriesAxis, categoryAxis, valueAxis };

enum class GraphSort { none, ascending, descending };
enum LegendPlace { legendNone, legendLeft, legendRight, legendTop, legendBottom };
enum GraphScale { scaleLinear, scaleLog10, scaleLogE };
enum GraphTick { tickNone, tickInside, tickOutside, tickStraddle };
enum class GraphUnit { byDefault, years, months, days, hours, minutes, seconds, microseconds, units, ofText };

// Lines. An item takes the one of its series; a missing item has none to tell.
enum GraphLine {
    lineSolid,
    lineDash,
    lineDot,
    lineDashDot,
    lineDashDotDot,
    lineNone,
    lineOfSeries = 88,
    lineMissing = 99
};

// The signs at the points of lines; 1 to 13 are built in.
enum GraphSymbol { symbolNone = 0, lastSymbol = 13, symbolByName = 77, symbolOfSeries = 88, symbolMissing = 99 };

// The texts of a chart. Each shows what an expression of its own yields.
enum GraphText {
    textOfGraph,
    textOfTitle,
    textOfSeriesLabel,
    textOfCategoryLabel,
    textOfValueLabel,
    textOfSeries,
    textOfCategories,
    textOfValues,
    textOfLegend,
    textOfPie,
};

// What a click hits
enum GraphElement {
    elementGraph,
    elementSeries,
    elementItem,
    elementCategory,
    elementTitle,
    elementSeriesLabel,
    elementCategoryLabel,
    elementValueLabel,
    elementLegend,
    elementSeriesAxis,
    elementCategoryAxis,
    elementValueAxis,
    elementDisplay,
    elementDisplayDefinition = 50,
    elementOwner,
    elementNone,
    elementInvalid,
};

// How a text lies at its place
enum GraphAlignment { alignLeft, alignCenter, alignRight };
enum GraphVertical { alignTop, alignBottom, alignBaseline, alignMiddle };
