/*
 * Reads the rows of a source one by one and turns three neighbouring cells of each into a series
 * name, a category and a value for the chart. The category and value are converted to the data
 * types of their axes before the chart is changed, so a row that cannot be converted adds nothing.
 */
#include "engine/graph/import.h"

#include "engine/graph/data.h"

#include <algorithm>
#include <limits>

namespace {

Status add(CgrGraph& graph, const Text& name, const Text& category, const Text& value, NumberForm numbers) {
    const std::optional<Value> x = grValueFromText(category, graph.axis(GraphAxis::category).dataType, numbers);
    const std::optional<Value> y = grValueFromText(value, graph.axis(GraphAxis::value).dataType, numbers);
    if (!x || !y) return Status::badValue;
    const int place = grInsertItemValues(graph, *graph.seriesAt(grAddSeries(graph, name, 0)), 0, *x, *y);
    return place > 0 ? Status::ok : Status::notInserted;
}

}  // namespace

Expected<int> BGR_Import(CgrGraph& graph, CVX_ImportData& source, const VX_GRAPH_IMPORT& range) {
    constexpr char16_t endOfFile = 26;
    const int first = std::max(range.firstRow, 1);
    const int last = range.lastRow > 0 ? range.lastRow : std::numeric_limits<int>::max();
    if (first > last) return Status::badRange;
    if (const Status opened = source.Open(); opened != Status::ok) return opened;

    // Column numbers start at 1, so 0 and negative numbers also select the first cell.
    const auto column = static_cast<std::size_t>(std::max(range.firstColumn, 1) - 1);
    ImportedRow row;
    const auto valueAt = [&](std::size_t place) {
        return column + place < row.size() && row[column + place].text.given() ? row[column + place].text : Text(u"");
    };
    int count = 0;
    for (int number = 1; number <= last; ++number) {
        const Status read = source.NextRow(row);
        // Running out of rows is success only once the first wanted row was read. With firstRow 3,
        // a source of two rows returns the error.
        if (read == Status::noMoreRows && number > first) return count;
        if (read != Status::ok) return read;
        if (number < first || row.empty()) continue;
        if (valueAt(0).view().starts_with(endOfFile)) break;
        const Status added = add(graph, valueAt(0), valueAt(1), valueAt(2), source.numbers());
        if (added != Status::ok) return added;
        ++count;
    }
    return count;
}
