// The functions with which programs, scripts and dialogs work with a chart. Most of them have the name of a function in
// orvex/graph.h, but take the chart instead of its handle.
//
// Series, items and categories count from 1. Functions that insert something return its position, or a negative number
// if they refused. Unless a comment says otherwise, functions that return a code return 0 for success, and a negative
// number if they refused. 1 means, for example, that nothing had to change, that the nearest allowed value was used, or
// that the function does not apply to the data of this axis. If a function refuses, it has changed nothing. The only
// exception is an unknown symbol: it is stored, and then no symbol is drawn. If the appearance of a chart changes, the
// functions mark it as changed, so that its picture is made again.
#pragma once

#include "engine/graph/graph.h"
#include "orvex/graph.h"

#include <memory>
#include <span>
#include <string>
#include <string_view>

enum class TableFormat : std::uint8_t;  // platform/tables/table_file.h
enum class Encoding : std::uint8_t;     // platform/text/encoding.h

// Charts
std::shared_ptr<CgrGraph> grRecreateGraph(const VX_GRAPH_DEFINITION& definition, void* hostContext);
// Deletes the data of a chart. `mode` 0 deletes all series and categories, 1 all series, and 2 all categories. The
// values are deleted in any case; with 3, only they are.
int BGR_Reset(CgrGraph& graph, int mode);

// Settings that take any value. For each name, the macro declares two functions, such as BGR_GetBorder() and
// BGR_SetBorder().
#define GRAPH_SETTINGS(SETTING)      \
    SETTING(3DObjects, has3DObjects) \
    SETTING(Stacked, isStacked)      \
    SETTING(Border, border)          \
    SETTING(XisString, xIsText)      \
    SETTING(Legend, legend.place)
#define GRAPH_DECLARE_SETTING(name, member)   \
    int BGR_Get##name(const CgrGraph& graph); \
    int BGR_Set##name(CgrGraph& graph, int value);
GRAPH_SETTINGS(GRAPH_DECLARE_SETTING)
#undef GRAPH_DECLARE_SETTING

int BGR_SetGraphType(CgrGraph& graph, GraphType type);
int BGR_Set3D(CgrGraph& graph, int is3D);
int BGR_SetGap(CgrGraph& graph, int percent);
int BGR_GetGap(const CgrGraph& graph);
int BGR_SetOverlap(CgrGraph& graph, int percent);
int BGR_GetOverlap(const CgrGraph& graph);
int BGR_SetDepth(CgrGraph& graph, int percent);
int BGR_GetDepth(const CgrGraph& graph);
int BGR_SetElevation(CgrGraph& graph, int degrees);
int BGR_SetRotation(CgrGraph& graph, int degrees);
int BGR_SetPerspective(CgrGraph& graph, int perspective);
int BGR_SetTitle(CgrGraph& graph, const Text& text);
// Always returns 1.
int BGR_SetNullDataPlotOption(CgrGraph& graph, int plotsNulls);
int BGR_SetSeriesSort(CgrGraph& graph, int order);
int BGR_SetCategorySort(CgrGraph& graph, int order);
int BGR_SetAllowDataTypeChange(CgrGraph& graph, int isAllowed);
int BGR_SetDataType(CgrGraph& graph, GraphAxis axis, GraphData type);  // GraphData::none for the default
// Makes an axis accept values of this type. Returns 1, or 0 if that is not possible.
int BGR_ValidItemDataType(CgrGraph& graph, int axis, int type);

// Sample data
int BGR_CreateTestData(CgrGraph& graph);
int BGR_CreateSampleData(CgrGraph& graph, int threeSeries);

// These write the data of the chart as a table with columns for series, category and value. BGR_SaveAs() returns 1, or
// -1 if the file cannot be written.
Text grDataAsText(const CgrGraph& graph, bool withHeadings);  // for the clipboard
int BGR_SaveAs(const CgrGraph& graph, const std::string& path, TableFormat format, bool withHeadings,
               Encoding encoding);

// These find what is under a point, which counts from the corner of the picture. There is no code if nothing is there.
// For a click on an entry of the legend, BGR_GetClickedObject() returns the series or category, and
// BGR_GetPainterObject() the legend.
struct ClickedObject {
    std::optional<GraphElement> code;
    int series = 0, item = 0;
};
ClickedObject BGR_GetClickedObject(const CgrGraph& graph, Point point);
std::optional<GraphElement> BGR_GetPainterObject(const CgrGraph& graph, Point point);

// Programs can check expressions for the texts of the chart in a hidden report (see anchor.h).
// BGR_GetExpressionAnchor() and BGR_SetExpressionAnchor() return its handle. If there is no such report yet, they make
// one with the columns that make sense in an expression for `text`. The handle is 0 if the report can't be made.
// BGR_GetExpressionComputeColumnNumber() returns the number of the field for `text`.
std::uintptr_t BGR_GetExpressionAnchor(CgrGraph& graph, GraphText text = GraphText::graph);
int BGR_SetExpressionAnchor(CgrGraph& graph, std::uintptr_t& report, GraphText text = GraphText::graph);
int BGR_ReleaseExpressionAnchor(CgrGraph& graph);
int BGR_DestroyExpressionAnchor(CgrGraph& graph);
int BGR_GetExpressionComputeColumnNumber(CgrGraph& graph, GraphText text);

// These get and set the style and the expression of a text in the chart. `code` says which text.
int BGR_GetDisplayAttributes(const CgrGraph& graph, GraphText code, VX_TEXT_LOOK& look);
int BGR_SetDisplayAttributes(CgrGraph& graph, GraphText code, const VX_TEXT_LOOK& look);
VX_TEXT_LOOK grLookOf(const CgrText& text);
void grSetLook(CgrText& text, const VX_TEXT_LOOK& look);
int BGR_GetFontHeight(const CgrGraph& graph, GraphText code);
int BGR_SetFontHeight(CgrGraph& graph, GraphText code, int height);

// Colours. For each name, the macro declares functions for the chart, for a series and for an item, such as
// BGR_GetColor(), BGR_GetSeriesColor() and BGR_GetItemColor(), and those that set the colour.
#define GRAPH_COLORS(COLOR) COLOR(Color, foreground) COLOR(BkColor, background) COLOR(ShadeColor, shade)
#define GRAPH_DECLARE_COLOR(name, member)                                                     \
    std::uint32_t BGR_Get##name(const CgrGraph& graph);                                       \
    int BGR_Set##name(CgrGraph& graph, std::uint32_t color);                                  \
    int BGR_GetSeries##name(const CgrGraph& graph, int series, std::uint32_t& color);         \
    int BGR_SetSeries##name(CgrGraph& graph, int series, std::uint32_t color);                \
    int BGR_GetItem##name(const CgrGraph& graph, int series, int item, std::uint32_t& color); \
    int BGR_SetItem##name(CgrGraph& graph, int series, int item, std::uint32_t color);
GRAPH_COLORS(GRAPH_DECLARE_COLOR)
#undef GRAPH_DECLARE_COLOR

int BGR_GetFill(const CgrGraph& graph);
int BGR_SetFill(CgrGraph& graph, int pattern);
int BGR_GetSeriesFill(const CgrGraph& graph, int series, int& pattern);
int BGR_SetSeriesFill(CgrGraph& graph, int series, int pattern);
int BGR_GetItemFill(const CgrGraph& graph, int series, int item, int& pattern);
int BGR_SetItemFill(CgrGraph& graph, int series, int item, int pattern);
int BGR_GetSeriesLineColor(const CgrGraph& graph, int series, std::uint32_t& color);
int BGR_SetSeriesLineColor(CgrGraph& graph, int series, std::uint32_t color);
int BGR_GetItemLineColor(const CgrGraph& graph, int series, int item, std::uint32_t& color);
int BGR_SetItemLineColor(CgrGraph& graph, int series, int item, std::uint32_t color);
int BGR_ResetItemColors(CgrGraph& graph, int series, int item);

// The settings of an axis. For each name, the macro declares two functions, such as BGR_GetAxisFrame() and
// BGR_SetAxisFrame(). Any value is accepted.
#define GRAPH_AXIS_SETTINGS(SETTING)      \
    SETTING(AutoScale, autoScale)         \
    SETTING(MajorDivs, majorDivisions)    \
    SETTING(MinorDivs, minorDivisions)    \
    SETTING(ValueType, valueType)         \
    SETTING(ScaleType, scaleType)         \
    SETTING(Frame, frame)                 \
    SETTING(PrimaryLine, primaryLine)     \
    SETTING(SecondaryLine, secondaryLine) \
    SETTING(MajorGridLine, majorGridLine) \
    SETTING(MinorGridLine, minorGridLine) \
    SETTING(DropLines, dropLines)         \
    SETTING(OriginLine, originLine)       \
    SETTING(MajorTic, majorTick)          \
    SETTING(MinorTic, minorTick)          \
    SETTING(ShadeBackEdge, shadeBackEdge)
#define GRAPH_DECLARE_SETTING(name, member)                       \
    int BGR_GetAxis##name(const CgrGraph& graph, GraphAxis axis); \
    int BGR_SetAxis##name(CgrGraph& graph, GraphAxis axis, int value);
GRAPH_AXIS_SETTINGS(GRAPH_DECLARE_SETTING)
#undef GRAPH_DECLARE_SETTING

int BGR_SetAxisLabel(CgrGraph& graph, GraphAxis axis, const Text& text);
int BGR_SetAxisLabelEveryN(CgrGraph& graph, GraphAxis axis, int n);
int BGR_SetAxisRoundTo(CgrGraph& graph, GraphAxis axis, double step);
int BGR_SetAxisRoundToUnit(CgrGraph& graph, GraphAxis axis, int unit);

// The ends of the scale: as numbers, as dates and times, and as texts. The ends of an automatic scale are computed
// again when the picture is made.
int BGR_SetAxisMinVal(CgrGraph& graph, GraphAxis axis, double minimum);
int BGR_SetAxisMaxVal(CgrGraph& graph, GraphAxis axis, double maximum);
int BGR_SetAxisMinMaxVal(CgrGraph& graph, GraphAxis axis, double minimum, double maximum);
int BGR_GetAxisMinValDateTime(const CgrGraph& graph, GraphAxis axis, VX_DATETIME& minimum);
int BGR_GetAxisMaxValDateTime(const CgrGraph& graph, GraphAxis axis, VX_DATETIME& maximum);
int BGR_SetAxisMinValDateTime(CgrGraph& graph, GraphAxis axis, const VX_DATETIME& minimum);
int BGR_SetAxisMaxValDateTime(CgrGraph& graph, GraphAxis axis, const VX_DATETIME& maximum);
int BGR_SetAxisMinMaxValDateTime(CgrGraph& graph, GraphAxis axis, const VX_DATETIME& minimum,
                                 const VX_DATETIME& maximum);
// Return null if the axis shows texts, because it has no scale then.
Text BGR_GetAxisMinValString(const CgrGraph& graph, GraphAxis axis);
Text BGR_GetAxisMaxValString(const CgrGraph& graph, GraphAxis axis);
int BGR_SetAxisMinMaxValString(CgrGraph& graph, GraphAxis axis, std::u16string_view minimum,
                               std::u16string_view maximum);

// All settings of an axis at once. BGR_SetAxisValues() returns 0 even if some of them are not valid.
int BGR_GetAxisValues(const CgrGraph& graph, GraphAxis axis, VX_AXIS_VALUES& values);
int BGR_SetAxisValues(CgrGraph& graph, GraphAxis axis, const VX_AXIS_VALUES& values);

// Categories
int BGR_GetCategoryCount(const CgrGraph& graph);
Text BGR_GetCategoryLabel(const CgrGraph& graph, int position);  // a null text if there is none
int BGR_FindCategory(const CgrGraph& graph, const Value& category);
int BGR_InsertCategory(CgrGraph& graph, int position, const Value& category);
int BGR_SetCategoryLabel(CgrGraph& graph, int position, const Value& category);  // returns a position, or 0
int BGR_DeleteCategory(CgrGraph& graph, const Value& category);

// Series
int BGR_GetSeriesCount(const CgrGraph& graph);
Text BGR_GetSeriesName(const CgrGraph& graph, int series);
int BGR_GetSeriesByName(const CgrGraph& graph, std::u16string_view name);
// Returns the number of the series with this name. Adds a new series if there is none, or if the name is null.
int BGR_CreateSeries(CgrGraph& graph, const Text& name, int position);
int BGR_DestroySeries(CgrGraph& graph, int series);
int BGR_SetSeriesName(CgrGraph& graph, int series, const Text& name);
int BGR_SetSeriesLabel(CgrGraph& graph, int series, const Text& label);
int BGR_GetSeriesOverlay(const CgrGraph& graph, int series, int& isOverlay);
int BGR_SetSeriesOverlay(CgrGraph& graph, int series, int isOverlay);
int BGR_GetSeriesLineTypeEx(const CgrGraph& graph, int series, int& style, int& width);
int BGR_SetSeriesLineTypeEx(CgrGraph& graph, int series, int style, int width);
int BGR_GetSeriesBitmapEnum(const CgrGraph& graph, int series, int& symbol);
int BGR_SetSeriesBitmapEnum(CgrGraph& graph, int series, int symbol);

// Items
int BGR_GetItemCount(const CgrGraph& graph, int series);
int BGR_ItemIsNull(const CgrGraph& graph, int series, int item);
enum class ItemPart { x, y, series };
double BGR_GetItemNumber(const CgrGraph& graph, int series, int item, ItemPart part);
Text BGR_GetItemString(const CgrGraph& graph, int series, int item, ItemPart part);
int BGR_GetItemDateTime(const CgrGraph& graph, int series, int item, ItemPart part, VX_DATETIME& moment);
// These take a number and the text of its category, which can be empty. BGR_InsertItem() returns the position.
int BGR_InsertItem(CgrGraph& graph, int series, int position, double value, const Text& category);
int BGR_SetItem(CgrGraph& graph, int series, int position, double value, const Text& category);
// These take the numbers x and y, for scatter charts.
int BGR_InsertItemDouble(CgrGraph& graph, int series, int position, std::span<const double> numbers);
int BGR_SetItemDouble(CgrGraph& graph, int series, int position, std::span<const double> numbers);
// BGR_InsertItemObData() and BGR_SetItemObData() take one value, or an x and a value. The x is a category, unless the
// chart is a scatter chart. They return the position. If one of the values is null, they return 0, or -1 if `position`
// is 0.
int BGR_InsertItemObData(CgrGraph& graph, int series, int position, std::span<const Value> values);
int BGR_SetItemObData(CgrGraph& graph, int series, int position, std::span<const Value> values);
int BGR_SetItemNull(CgrGraph& graph, int series, int item);
int BGR_DeleteItem(CgrGraph& graph, int series, int item);
int BGR_GetItemLineTypeEx(const CgrGraph& graph, int series, int item, int& style, int& width);
int BGR_SetItemLineTypeEx(CgrGraph& graph, int series, int item, int style, int width);
int BGR_GetItemBitmapEnum(const CgrGraph& graph, int series, int item, int& symbol);
int BGR_SetItemBitmapEnum(CgrGraph& graph, int series, int item, int symbol);
int BGR_GetItemPieExplodePercent(const CgrGraph& graph, int series, int item, int& percent);
int BGR_SetItemPieExplodePercent(CgrGraph& graph, int series, int item, int percent);
