// What hosts, scripts and dialogs do with a chart.
//
// Series, items and categories count from 1. Functions that answer a code: 0 is done, 1 means that nothing had to
// change or the nearest value allowed was taken, and below 0 it was refused and nothing changed. Those that change what
// can be seen mark the chart, and the next time it is shown its picture is made again.
#pragma once

#include "engine/graph/graph.h"

#include <memory>
#include <span>
#include <string>
#include <string_view>

enum class TableFormat : std::uint8_t;  // platform/tables/table_file.h
enum class Encoding : std::uint8_t;     // platform/text/encoding.h

// Charts
std::unique_ptr<CgrGraph> BGR_CreateGraph(void* hostContext, Size size);
std::unique_ptr<CgrGraph> BGR_CopyGraph(const CgrGraph& graph);
void BGR_ShowGraph(CgrGraph& graph, DeviceContext& device, const Rect& place);
int BGR_Reset(CgrGraph& graph, int mode);  // 0: everything, 1: all series, 2: items and categories, 3: items

int BGR_SetGraphType(CgrGraph& graph, int type);
int BGR_Set3D(CgrGraph& graph, bool is3D);
int BGR_SetGap(CgrGraph& graph, int percent);
int BGR_GetGap(const CgrGraph& graph);
int BGR_SetOverlap(CgrGraph& graph, int percent);
int BGR_GetOverlap(const CgrGraph& graph);
int BGR_SetDepth(CgrGraph& graph, int percent);
int BGR_GetDepth(const CgrGraph& graph);
int BGR_SetElevation(CgrGraph& graph, int degrees);
int BGR_SetRotation(CgrGraph& graph, int degrees);
int BGR_SetPerspective(CgrGraph& graph, int perspective);
int BGR_SetBorder(CgrGraph& graph, bool hasBorder);
int BGR_SetLegend(CgrGraph& graph, int place);
int BGR_SetTitle(CgrGraph& graph, std::u16string_view text);
int BGR_SetNullDataPlotOption(CgrGraph& graph, bool plotsNulls);
int BGR_SetSeriesSort(CgrGraph& graph, int order);
int BGR_SetCategorySort(CgrGraph& graph, int order);
int BGR_SetAllowDataTypeChange(CgrGraph& graph, bool isAllowed);
int BGR_SetDataType(CgrGraph& graph, int axis, int type);        // 0: what the axis has by itself
int BGR_ValidItemDataType(CgrGraph& graph, int axis, int type);  // 1: accepted, and the type of the axis from now on

// Sample data
int BGR_CreateTestData(CgrGraph& graph);
int BGR_CreateSampleData(CgrGraph& graph, bool threeSeries);

// The items as a file, with columns for series, category and value. 1, or -1 when it cannot be written.
int BGR_SaveAs(const CgrGraph& graph, const std::string& path, TableFormat format, bool withHeadings,
               Encoding encoding);

// What is under a point of the picture, counted from its corner
struct ClickedObject {
    int code = elementNone;
    int series = 0, item = 0;
};
ClickedObject BGR_GetClickedObject(const CgrGraph& graph, Point point);
std::u16string_view BGR_GetClickedObjectTypeName(int code);  // empty for a number that is no element

// Texts by their codes: the look, the format and the expression
int BGR_GetDisplayAttributes(CgrGraph& graph, int code, CgrText& look);  // a height that follows the chart is 0
int BGR_SetDisplayAttributes(CgrGraph& graph, int code, const CgrText& look);
int BGR_GetFontHeight(CgrGraph& graph, int code);
int BGR_SetFontHeight(CgrGraph& graph, int code, int height);

// Colours. Each of these names stands for a pair: the chart's BGR_GetColor and BGR_SetColor, BGR_GetSeriesColor and
// BGR_SetSeriesColor, BGR_GetItemColor and BGR_SetItemColor.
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

// Axes, by GraphAxis. Each of these names stands for a pair, BGR_GetAxisFrame and BGR_SetAxisFrame. Any value is taken.
#define GRAPH_AXIS_SETTINGS(SETTING)                                                                              \
    SETTING(AutoScale, autoScale)                                                                                 \
    SETTING(MajorDivs, majorDivisions)                                                                            \
    SETTING(MinorDivs, minorDivisions)                                                                            \
    SETTING(ValueType, valueType)                                                                                 \
    SETTING(ScaleType, scaleType)                                                                                 \
    SETTING(Frame, frame) SETTING(PrimaryLine, primaryLine) SETTING(SecondaryLine, secondaryLine)                 \
        SETTING(MajorGridLine, majorGridLine) SETTING(MinorGridLine, minorGridLine) SETTING(DropLines, dropLines) \
            SETTING(OriginLine, originLine) SETTING(MajorTic, majorTick) SETTING(MinorTic, minorTick)             \
                SETTING(ShadeBackEdge, shadeBackEdge) SETTING(LabelEveryN, labelEveryN)
#define GRAPH_DECLARE_SETTING(name, member)                 \
    int BGR_GetAxis##name(const CgrGraph& graph, int axis); \
    int BGR_SetAxis##name(CgrGraph& graph, int axis, int value);
GRAPH_AXIS_SETTINGS(GRAPH_DECLARE_SETTING)
#undef GRAPH_DECLARE_SETTING

int BGR_SetAxisLabel(CgrGraph& graph, int axis, std::u16string_view text);
int BGR_SetAxisRoundTo(CgrGraph& graph, int axis, double step);
int BGR_SetAxisRoundToUnit(CgrGraph& graph, int axis, int unit);
// The ends of the scale, for an axis that does not scale itself. One that is null stays.
int BGR_SetAxisMinMaxVal(CgrGraph& graph, int axis, const Value& minimum, const Value& maximum);
int BGR_SetAxisMinMaxValString(CgrGraph& graph, int axis, std::u16string_view minimum, std::u16string_view maximum);
Value BGR_GetAxisMinVal(const CgrGraph& graph, int axis);
Value BGR_GetAxisMaxVal(const CgrGraph& graph, int axis);

// Categories
int BGR_GetCategoryCount(const CgrGraph& graph);
Text BGR_GetCategoryLabel(const CgrGraph& graph, int position);  // not given when there is none
int BGR_FindCategory(const CgrGraph& graph, const Value& category);
int BGR_InsertCategory(CgrGraph& graph, int position, const Value& category);
int BGR_SetCategoryLabel(CgrGraph& graph, int position, const Value& category);
int BGR_DeleteCategory(CgrGraph& graph, const Value& category);

// Series
int BGR_GetSeriesCount(const CgrGraph& graph);
Text BGR_GetSeriesName(const CgrGraph& graph, int series);
int BGR_GetSeriesByName(const CgrGraph& graph, std::u16string_view name);
int BGR_CreateSeries(CgrGraph& graph, std::u16string_view name, int position);
int BGR_DestroySeries(CgrGraph& graph, int series);
int BGR_SetSeriesName(CgrGraph& graph, int series, std::u16string_view name);
int BGR_SetSeriesLabel(CgrGraph& graph, int series, std::u16string_view label);
int BGR_GetSeriesOverlay(const CgrGraph& graph, int series, bool& isOverlay);
int BGR_SetSeriesOverlay(CgrGraph& graph, int series, bool isOverlay);
int BGR_GetSeriesLineTypeEx(const CgrGraph& graph, int series, int& style, int& width);
int BGR_SetSeriesLineTypeEx(CgrGraph& graph, int series, int style, int width);
int BGR_GetSeriesBitmapEnum(const CgrGraph& graph, int series, int& symbol);
int BGR_SetSeriesBitmapEnum(CgrGraph& graph, int series, int symbol);

// Items
int BGR_GetItemCount(const CgrGraph& graph, int series);
bool BGR_ItemIsNull(const CgrGraph& graph, int series, int item);
enum class ItemPart { x, y, series };
double BGR_GetItemNumber(const CgrGraph& graph, int series, int item, ItemPart part);
Text BGR_GetItemString(const CgrGraph& graph, int series, int item, ItemPart part);
int BGR_GetItemDateTime(const CgrGraph& graph, int series, int item, ItemPart part, VX_DATETIME& moment);
// One value, or an x (a category, unless the chart is a scatter chart) and a value. They answer the position.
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
