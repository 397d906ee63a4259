// The types of a chart's data, and the data that it shows before it has any of its own.
#include "engine/graph/data.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"

#include <algorithm>

namespace {

constexpr int itemCount = 5;
constexpr std::u16string_view testNames[] = {u"Unix", u"Mac", u"Windows"};
constexpr std::u16string_view sampleNames[] = {u"Series 1", u"Series 2", u"Series 3"};
constexpr std::u16string_view categoryNames[itemCount] = {u"A", u"B", u"C", u"D", u"E"};
constexpr double categoryNumbers[][itemCount] = {{10, 20, 30, 40, 50}, {10, 45, 30, 62, 17}, {82, 52, 12, 61, 32}};
constexpr double values[][itemCount] = {
    {250, 150, 200, 130, 100}, {500, 450, 300, 200, 175}, {689, 721, 823, 893, 949}};

Value momentOf(int series, int item, int type) {
    const VX_DATETIME date = *makeDate(1995 + series, item + 1, 1), time = *makeTime(8 + series + item, 0, 0);
    return type == dataDate ? date : type == dataTime ? time : joinDateTime(date, time);
}

Value categoryOf(const CgrGraph& graph, int series, int item) {
    const int row = graph.base == baseScatter ? series : 0, type = graph.axis(categoryAxis).dataType;
    if (type == dataNumber) return categoryNumbers[row][item];
    return type == dataText ? Value(Text(categoryNames[item])) : momentOf(row, item, type);
}

Value valueOf(const CgrGraph& graph, int series, int item) {
    const int type = graph.axis(valueAxis).dataType;
    return type == dataNumber ? Value(values[series][item]) : momentOf(series, item, type);
}

// What has no form for times shows them as such, and the other way round.
void suitFormat(CgrText& text) {
    if (text.dataType == dataTime && sameName(text.format, u"[general]")) text.format = u"[TIME]";
    if (text.dataType != dataTime && sameName(text.format, u"[time]")) text.format = u"[General]";
}

}  // namespace

bool grAcceptsDataType(const CgrGraph& graph, int axis, int type) {
    if (type < dataText || type > dataTime) return false;
    if (axis == seriesAxis) return type == dataText;
    if (axis == categoryAxis) return graph.base != baseScatter || type != dataText;
    return type != dataText && (type == dataNumber || (graph.base != basePie && !graph.isStacked));
}

void grSetAxisDataType(CgrGraph& graph, CgrAxis& axis, int type) {
    const bool isText = axis.kind == seriesAxis || (axis.kind == categoryAxis && graph.base != baseScatter);
    if (type == 0) type = isText ? dataText : dataNumber;
    axis.dataType = axis.valueText.dataType = type;
    axis.roundToUnit = type == dataText ? unitOfText : type == dataNumber ? units : unitDefault;
    suitFormat(axis.valueText);
    grResetGraphData(graph, axis.kind == seriesAxis, axis.kind == categoryAxis);
    grRefreshSampleData(graph);
}

bool grTakesDataType(const CgrGraph& graph, int axis, int type) {
    return grAcceptsDataType(graph, axis, type) && (graph.typesMayChange || graph.axis(axis).dataType == type);
}

bool grChangeAxisDataType(CgrGraph& graph, int axis, int type) {
    if (!grTakesDataType(graph, axis, type)) return false;
    if (graph.axis(axis).dataType != type) grSetAxisDataType(graph, graph.axis(axis), type);
    return true;
}

void grCreateSampleData(CgrGraph& graph, SampleData kind) {
    grResetGraphData(graph, true, true);
    const bool isTest = kind == SampleData::test;
    const int count = kind == SampleData::oneSeries || (isTest && graph.base == basePie) ? 1 : 3;
    for (int series = 0; series < count; ++series) {
        const int number = grAddSeries(graph, isTest ? testNames[series] : sampleNames[series], 0);
        for (int item = 0; item < itemCount; ++item)
            grSetItemValues(graph, *graph.seriesAt(number), 0, categoryOf(graph, series, item),
                            valueOf(graph, series, item));
    }
    graph.sample = kind;
}

void grRefreshSampleData(CgrGraph& graph) {
    if (graph.sample != SampleData::none) grCreateSampleData(graph, graph.sample);
}
