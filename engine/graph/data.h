// The data of a chart: values, categories, series and their items.
//
// When categories are inserted, deleted or sorted, the items of all series are moved, too. So item n still belongs to
// category n.
#pragma once

#include "engine/graph/graph.h"
#include "platform/values/number_text.h"

#include <span>

// Values
GraphData grValueKind(const Value& value);            // none for null
int grCompareValues(const Value& a, const Value& b);  // -1, 0 or 1; always -1 for a text and a number
std::optional<double> grNumberOf(const Value& value);
bool grIsUndefined(const Value& value);  // true for a number that is not finite, such as 0/0
constexpr double grFarthest = 1e301;     // sums of larger numbers could become infinite
// Reads a value of the type `dataType` from a text. Returns std::nullopt if the text is not such a value.
std::optional<Value> grValueFromText(std::u16string_view text,
                                     GraphData dataType,  // GraphData::none means a datetime
                                     NumberForm numbers = NumberForm::regional);
Text grFormatted(const CgrText& look, const Value& value);

// Series. The name of a series can begin with a prefix for overlays. grStripOverlayPrefix() returns the name without
// the prefix, and whether there was one.
struct SeriesName {
    std::u16string_view name;
    bool isOverlay = false;
};
SeriesName grStripOverlayPrefix(std::u16string_view name);
int grFindSeries(const CgrGraph& graph, std::u16string_view name);  // -1 when there is none
// Returns the number of the new series, or of the existing one with this name; -1 if refused.
int grAddSeries(CgrGraph& graph, const Text& name, int position);
int grRemoveSeries(CgrGraph& graph, int number);  // -1 if there is no such series
// Gives each series the default colours, line style and symbol of its position. Hatches and separate line colours stay.
void grRecolorSeries(CgrGraph& graph);
void grApplySeriesTypeDefaults(const CgrGraph& graph, CgrSeries& series, int position);
// Returns false if this type of chart has no overlays.
bool grSetSeriesOverlay(const CgrGraph& graph, CgrSeries& series, int position, bool isOverlay);
void grSortSeries(CgrGraph& graph);

// Categories
int grFindCategory(const CgrGraph& graph, const Value& value);  // -1 when there is none
// Returns the position of the new category, or of the existing one with this value; -1 if refused.
int grAddCategory(CgrGraph& graph, const Value& value, int position);
int grSetCategory(CgrGraph& graph, int position, const Value& value);
int grDeleteCategory(CgrGraph& graph, const Value& value);
void grSortCategories(CgrGraph& graph);  // in the order of categorySort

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
constexpr int grMaxItems = 1000000;                    // so that a wrong position does not use up the memory
CgrItem& grMakeItem(CgrSeries& series, int position);  // returns the existing item, or a new one without a value
int grSetItemValues(CgrGraph& graph, CgrSeries& series, int position, const Value& x, const Value& y);
int grInsertItemValues(CgrGraph& graph, CgrSeries& series, int position, const Value& x, const Value& y);
void grSetItemNull(CgrItem& item);
void grResetGraphData(CgrGraph& graph, bool dropSeries, bool dropCategories);

// The value of an item as a number: 0 if the item has no value, and its position if the value is not a number.
double grItemNumber(const CgrSeries& series, int position);
// The x of an item, or its position if x is a text.
Value grItemX(const CgrItem& item, int position);
double grSeriesSum(const CgrSeries& series);
double grRingSum(const CgrSeries& series);  // of the values that a pie shows, which are those above 0
double grGraphSum(const CgrGraph& graph);
double grCategorySum(const CgrGraph& graph, int position);
int grMaxItemCount(const CgrGraph& graph);
int grCountWithoutOverlays(const CgrGraph& graph, int first);  // how many of the first `first` series are not overlays

// The lowest and the highest value, or null if there are none. On a logarithmic scale, the lowest one is the lowest
// above 0.
struct ValueRange {
    Value lowest, highest;
};
ValueRange grValueRange(const CgrGraph& graph, bool ofX, bool onlyPositive);
struct NumberRange {
    double lowest = 0, highest = 0;
};
NumberRange grStackedRange(const CgrGraph& graph);

// Data types of the axes. grSetAxisDataType() sets the type of an axis. It deletes the items of the chart, and the
// series or categories on this axis. grChangeAxisDataType() deletes them only if the axis gets another type. If the
// type changes from dates to dates with a time, the data are kept, and the time is midnight.
//
// grAcceptsDataType() returns false if the chart cannot show this type on the axis. grTakesDataType() and
// grChangeAxisDataType() also return false if the type of the axis would have to change, but CgrGraph::typesMayChange
// is false.
bool grAcceptsDataType(const CgrGraph& graph, GraphAxis axis, GraphData type);
// Whether the axis accepts values of this type now, or after a change of its own type.
bool grTakesDataType(const CgrGraph& graph, GraphAxis axis, GraphData type);
bool grChangeAxisDataType(CgrGraph& graph, GraphAxis axis, GraphData type);
void grSetAxisDataType(CgrGraph& graph, CgrAxis& axis, GraphData type);  // GraphData::none for the default of the axis
GraphData grOwnDataType(const CgrGraph& graph, GraphAxis axis);
Value grSuited(const CgrAxis& axis, const Value& value);  // gives a date a time if the axis needs one

// Call this after the type of a chart has changed. An axis keeps the type of its data if the new chart accepts it. An
// axis without data gets the new default type if it had the old one.
void grKeepDataTypes(CgrGraph& graph, const ByKind<GraphAxis, bool>& followsChart);

// Sample data
void grCreateSampleData(CgrGraph& graph, SampleData kind);
void grRefreshSampleData(CgrGraph& graph);       // call this after a change of settings on which the sample data depend
inline void grDropSampleData(CgrGraph& graph) {  // called when the chart gets a series, category or item
    graph.sample = SampleData::none;
    graph.changed = true;
}
