#include "engine/graph/import.h"

#include "engine/graph/data.h"

#include <algorithm>
#include <limits>

namespace {

constexpr int badValue = -2, notInserted = -4;

int add(CgrGraph& graph, const Text& name, const Text& category, const Text& value, NumberForm numbers) {
    const std::optional<Value> x = grValueFromText(category, graph.axis(categoryAxis).dataType, numbers);
    const std::optional<Value> y = grValueFromText(value, graph.axis(valueAxis).dataType, numbers);
    if (!x || !y) return badValue;
    return grInsertItemValues(graph, *graph.seriesAt(grAddSeries(graph, name, 0)), 0, *x, *y) > 0 ? 0 : notInserted;
}

}  // namespace

int BGR_Import(CgrGraph& graph, CVX_ImportData& source, const VX_GRAPH_IMPORT& range) {
    constexpr char16_t endOfFile = 26;
    const int first = std::max(range.firstRow, 1);
    const int last = range.lastRow > 0 ? range.lastRow : std::numeric_limits<int>::max();
    if (first > last) return badRange;
    if (const int failure = source.Open()) return failure;

    const auto column = static_cast<std::size_t>(std::max(range.firstColumn, 1) - 1);
    ImportedRow row;
    const auto valueAt = [&](std::size_t place) {
        return column + place < row.size() && row[column + place].text.given() ? row[column + place].text : Text(u"");
    };
    int count = 0;
    for (int number = 1; number <= last; ++number) {
        if (const int failure = source.NextRow(row)) return failure == noMoreRows && number > first ? count : failure;
        if (number < first || row.empty()) continue;
        if (valueAt(0).view().starts_with(endOfFile)) break;
        if (const int failure = add(graph, valueAt(0), valueAt(1), valueAt(2), source.numbers())) return failure;
        ++count;
    }
    return count;
}
