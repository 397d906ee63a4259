// The data of a chart: values, categories, series and their items.
//
// Inserting and sorting categories moves the items of every series along, so item n stays with category n.
#pragma once

#include "engine/graph/graph.h"
#include "platform/values/number_text.h"

#include <span>

// Values
GraphData grValueKind(const Value& value);             // none for null
int grCompareValues(const Value& a, const Value& b);   // -1, 0, 1; values of different kinds: -1
std::optional<double> grNumberOf(const Value& value);  // nothing when it is no number
bool grIsUndefined(const Value& value);                // a number like 0/0, which is no value
constexpr double grFarthest = 1e301;                   // sums of what lies beyond would be no numbers any more
std::optional<Value> grValueFromText(std::u16string_view text,
                                     GraphData dataType,  // nothing when it is none of the type
                                     NumberForm numbers = NumberForm::regional);
Text grFormatted(const CgrText& look, const Value& value);

// Series. Names may begin with a mark for overlays, which does not belong to them.
struct SeriesName {
    std::u16string_view name;
    bool isOverlay = false;
};
SeriesName grStripOverlayPrefix(std::u16string_view name);
int grFindSeries(const CgrGraph& graph, std::u16string_view name);  // -1 when there is none
int grAddSeries(CgrGraph& graph, const Text& name, int position);   // the existing one of that name, or -1
int grRemoveSeries(CgrGraph& graph, int number);                    // 0, or -1
void grRecolorSeries(CgrGraph& graph);                              // all by their positions
void grApplySeriesTypeDefaults(const CgrGraph& graph, CgrSeries& series, int position);
bool grSetSeriesOverlay(const CgrGraph& graph, CgrSeries& series, int position, bool isOverlay);  // false: refused
void grSortSeries(CgrGraph& graph);

// Categories
int grFindCategory(const CgrGraph& graph, const Value& value);         // -1 when there is none
int grAddCategory(CgrGraph& graph, const Value& value, int position);  // or the equal one's position; -1: refused
int grSetCategory(CgrGraph& graph, int position, const Value& value);
int grDeleteCategory(CgrGraph& graph, const Value& value);
void grSortCategories(CgrGraph& graph);  // in the order that the chart asks for

// Items
struct FoundItem {  // what is missing is null
    CgrSeries* series = nullptr;
    CgrItem* item = nullptr;
    explicit operator bool() const { return item; }
};
FoundItem grFindItem(CgrGraph& graph, int series, int item);
inline FoundItem grFindItem(const CgrGraph& graph, int series, int item) {  // only to read
    return grFindItem(const_cast<CgrGraph&>(graph), series, item);
}
constexpr int grMaxItems = 1000000;                    // a wrong position shall not take all memory
CgrItem& grMakeItem(CgrSeries& series, int position);  // the one there, or a new one without a value
int grSetItemValues(CgrGraph& graph, CgrSeries& series, int position, const Value& x, const Value& y);
int grInsertItemValues(CgrGraph& graph, CgrSeries& series, int position, const Value& x, const Value& y);
void grSetItemNull(CgrItem& item);
void grResetGraphData(CgrGraph& graph, bool dropSeries, bool dropCategories);

// What a series' item counts: its number, or its position when the value is none. In the same way a text has a place on
// an axis of numbers.
double grItemNumber(const CgrSeries& series, int position);
Value grItemX(const CgrItem& item, int position);
double grSeriesSum(const CgrSeries& series);
double grRingSum(const CgrSeries& series);  // of what a pie shows: the values above zero
double grGraphSum(const CgrGraph& graph);
double grCategorySum(const CgrGraph& graph, int position);
int grMaxItemCount(const CgrGraph& graph);
int grCountWithoutOverlays(const CgrGraph& graph, int first);  // of the first series

// The lowest and the highest of the values; of a logarithmic scale only those above 0 count. Null without any.
struct ValueRange {
    Value lowest, highest;
};
ValueRange grValueRange(const CgrGraph& graph, bool ofX, bool onlyPositive);
struct NumberRange {
    double lowest = 0, highest = 0;
};
NumberRange grStackedRange(const CgrGraph& graph);

// Data types. Changing one drops the data of that kind, but dates without a time only become dates at midnight. False
// when the chart refuses the type.
bool grAcceptsDataType(const CgrGraph& graph, GraphAxis axis, GraphData type);
bool grTakesDataType(const CgrGraph& graph, GraphAxis axis, GraphData type);  // it has that type, or may change to it
bool grChangeAxisDataType(CgrGraph& graph, GraphAxis axis, GraphData type);
void grSetAxisDataType(CgrGraph& graph, CgrAxis& axis, GraphData type);  // none: what the axis has by itself
GraphData grOwnDataType(const CgrGraph& graph, GraphAxis axis);
Value grSuited(const CgrAxis& axis, const Value& value);  // as the axis keeps it

// After the chart has changed its type: axes go on with the kinds of the data where the new type takes them. Without
// data, those that had what the old type gives them get what the new one gives.
void grKeepDataTypes(CgrGraph& graph, const ByKind<GraphAxis, bool>& followsChart);

// Sample data
void grCreateSampleData(CgrGraph& graph, SampleData kind);
void grRefreshSampleData(CgrGraph& graph);       // after a change of what it depends on
inline void grDropSampleData(CgrGraph& graph) {  // from the first series, category or item that it gets
    graph.sample = SampleData::none;
    graph.changed = true;
}
