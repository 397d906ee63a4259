// Sample data, which a chart can show before it has any data of its own.
#include "engine/graph/data.h"
#include "platform/values/date_time.h"

namespace {

// Every row of the tables below needs this many entries, and each table needs a row for each of
// the three series.
constexpr int itemCount = 5;
constexpr std::u16string_view testNames[] = {u"Unix", u"Mac", u"Windows"};
constexpr std::u16string_view sampleNames[] = {u"Series 1", u"Series 2", u"Series 3"};
constexpr std::u16string_view categoryNames[itemCount] = {u"A", u"B", u"C", u"D", u"E"};
constexpr double categoryNumbers[][itemCount] = {{10, 20, 30, 40, 50}, {10, 45, 30, 62, 17}, {82, 52, 12, 61, 32}};
constexpr double values[][itemCount] = {
    {250, 150, 200, 130, 100}, {500, 450, 300, 200, 175}, {689, 721, 823, 893, 949}};

// The series moves the year and the item the month; both move the hour. Series 1, item 2 gives
// March 1, 1996, 11:00. The hour reaches at most 14, so the results can be used without a check.
Value momentOf(int series, int item, GraphData type) {
    const VX_DATETIME date = *makeDate(1995 + series, item + 1, 1), time = *makeTime(8 + series + item, 0, 0);
    return type == GraphData::date ? date : type == GraphData::time ? time : joinDateTime(date, time);
}

Value categoryOf(const CgrGraph& graph, int series, int item) {
    // Series that share categories must all get the same ones, so they use row 0. Otherwise each
    // series has x values of its own.
    const int row = graph.hasCategories() ? 0 : series;
    const GraphData type = graph.axis(GraphAxis::category).dataType;
    if (type == GraphData::number) return categoryNumbers[row][item];
    return type == GraphData::text ? Value(Text(categoryNames[item])) : momentOf(row, item, type);
}

Value valueOf(const CgrGraph& graph, int series, int item) {
    const GraphData type = graph.axis(GraphAxis::value).dataType;
    return type == GraphData::number ? Value(values[series][item]) : momentOf(series, item, type);
}

}  // namespace

void grCreateSampleData(CgrGraph& graph, SampleData kind) {
    grResetGraphData(graph, true, true);
    const bool isTest = kind == SampleData::test;
    // A pie chart gets only one series in a test.
    const int count = kind == SampleData::oneSeries || (isTest && graph.base == GraphBase::pie) ? 1 : 3;
    for (int series = 0; series < count; ++series) {
        const int number = grAddSeries(graph, isTest ? testNames[series] : sampleNames[series], 0);
        for (int item = 0; item < itemCount; ++item)
            grSetItemValues(graph, *graph.seriesAt(number), 0, categoryOf(graph, series, item),
                            valueOf(graph, series, item));
    }
    // Remembers the kind so that grRefreshSampleData() can build the same data again.
    graph.sample = kind;
}

// The values depend on the data types of the axes at the time they are created, so call this after
// changing a type. Charts without sample data are left alone.
void grRefreshSampleData(CgrGraph& graph) {
    if (graph.sample != SampleData::none) grCreateSampleData(graph, graph.sample);
}
