// The data of a chart as a file: a row for each item, with its series, category and value.
#include "engine/graph/data.h"
#include "engine/graph/functions.h"
#include "platform/tables/table_file.h"

#include <algorithm>
#include <array>

namespace {

DatabaseType typeOf(const CgrAxis& axis) {
    static constexpr DatabaseType types[] = {DatabaseType::text,     DatabaseType::text, DatabaseType::number,
                                             DatabaseType::datetime, DatabaseType::date, DatabaseType::time};
    return types[axis.dataType];
}

DatabaseValue stored(const Value& value) {
    if (const auto* text = std::get_if<Text>(&value)) return *text;
    if (const auto* moment = std::get_if<VX_DATETIME>(&value)) return *moment;
    const std::optional<double> number = grNumberOf(value);
    return number ? DatabaseValue(*number) : DatabaseValue();
}

using Row = std::array<DatabaseValue, 3>;

std::vector<Row> rowsOf(const CgrGraph& graph) {
    std::vector<Row> rows;
    for (const CgrSeries& series : graph.series) {
        for (int position = 1; position <= series.itemCount(); ++position) {
            const CgrItem* item = series.shownItem(position);
            if (!item) continue;
            Value category = graph.base == baseScatter ? item->x : Value();
            if (graph.base != baseScatter && position <= graph.categoryCount())
                category = graph.categories[static_cast<std::size_t>(position - 1)];
            rows.push_back({series.label, stored(category), stored(item->y)});
        }
    }
    return rows;
}

}  // namespace

int BGR_SaveAs(const CgrGraph& graph, const std::string& path, TableFormat format, bool withHeadings,
               Encoding encoding) {
    constexpr int longestText = 255, written = 1, failed = -1;
    const std::vector<Row> rows = rowsOf(graph);
    std::size_t longestName = 0;
    for (const CgrSeries& series : graph.series) longestName = std::max(longestName, series.label.size());

    const CgrAxis &categories = graph.axis(categoryAxis), &values = graph.axis(valueAxis);
    const auto file =
        createTable(format, {.path = path,
                             .columns = {{graph.axis(seriesAxis).label, DatabaseType::text, int(longestName) + 1},
                                         {categories.label, typeOf(categories), longestText},
                                         {values.label, typeOf(values), longestText}},
                             .rowCount = static_cast<int>(rows.size()),
                             .hasHeaders = withHeadings,
                             .encoding = encoding});
    if (!file) return failed;
    for (const Row& row : rows)
        if (!file->add(row)) return failed;
    return file->finish() ? written : failed;
}
