// Writes the data of a chart as a table, into a file or for the clipboard. Each item that has a value is a row with the
// series, the category (or the x of a scatter chart) and the value.
#include "engine/graph/data.h"
#include "engine/graph/functions.h"
#include "platform/tables/table_file.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <array>
#include <filesystem>

namespace {

// The table is indexed with the code of the data type, so its entries must keep the order of
// GraphData. A new type there needs an entry here.
DatabaseType typeOf(const CgrAxis& axis) {
    static constexpr DatabaseType types[] = {DatabaseType::text,     DatabaseType::text, DatabaseType::number,
                                             DatabaseType::datetime, DatabaseType::date, DatabaseType::time};
    return types[static_cast<int>(axis.dataType)];
}

// Decimals are handled before grNumberOf(), so they are stored as decimals and do not pass through
// a double. What is neither text, moment nor number becomes an empty value.
DatabaseValue stored(const Value& value) {
    if (const auto* text = std::get_if<Text>(&value)) return *text;
    if (const auto* moment = std::get_if<VX_DATETIME>(&value)) return *moment;
    if (const auto* decimal = std::get_if<VX_DECIMAL>(&value)) return *decimal;
    const std::optional<double> number = grNumberOf(value);
    return number ? DatabaseValue(*number) : DatabaseValue();
}

using Row = std::array<DatabaseValue, 3>;

// Visits the items that have a value.
template <class Use>
void forEachItem(const CgrGraph& graph, Use use) {
    for (const CgrSeries& series : graph.series) {
        // Positions start at 1, while the vector of categories starts at 0.
        for (int position = 1; position <= series.itemCount(); ++position) {
            const CgrItem* item = series.shownItem(position);
            if (!item) continue;
            // In a chart with categories, an item beyond the last category is still visited, with
            // an empty category.
            Value category = graph.hasCategories() ? Value() : item->x;
            if (graph.hasCategories() && position <= graph.categoryCount()) category = graph.categories[position - 1];
            use(series, category, item->y);
        }
    }
}

// Collects all rows first, because the table must know their number when it is created.
std::vector<Row> rowsOf(const CgrGraph& graph) {
    std::vector<Row> rows;
    forEachItem(graph, [&](const CgrSeries& series, const Value& category, const Value& value) {
        rows.push_back({series.label, stored(category), stored(value)});
    });
    return rows;
}

// Adds a line with tabs between the values. Control characters within a value become spaces.
void appendLine(std::u16string& to, std::initializer_list<Text> values) {
    for (const Text& value : values) {
        // Compares addresses and not contents, so a first value that is empty or repeated later
        // still gets its separator right.
        if (&value != values.begin()) to += u'\t';
        // This also replaces tabs and line breaks, which would otherwise split a value into more
        // columns or rows.
        for (const char16_t unit : value.view()) to += unit < u' ' ? u' ' : unit;
    }
    to += u"\r\n";
}

}  // namespace

// Writes the values as formatted for their axes, while BGR_SaveAs() stores them with their types.
Text grDataAsText(const CgrGraph& graph, bool withHeadings) {
    std::u16string text;
    const CgrAxis &categories = graph.axis(GraphAxis::category), &values = graph.axis(GraphAxis::value);
    if (withHeadings) appendLine(text, {graph.axis(GraphAxis::series).label, categories.label, values.label});
    forEachItem(graph, [&](const CgrSeries& series, const Value& category, const Value& value) {
        appendLine(text,
                   {series.label, grFormatted(categories.valueText, category), grFormatted(values.valueText, value)});
    });
    return Text(text);
}

// Returns 1 if the table was written and -1 if not. Success is not 0 here, unlike with many other
// functions for charts.
int BGR_SaveAs(const CgrGraph& graph, const std::string& path, TableFormat format, bool withHeadings,
               Encoding encoding) {
    constexpr int longestText = 255, written = 1, failed = -1;
    const std::vector<Row> rows = rowsOf(graph);
    std::size_t longestName = 0;
    // The width of the series column follows from the longest name: 7 characters give 8. Without
    // any series it is 1, so the column still has a width.
    for (const CgrSeries& series : graph.series) longestName = std::max(longestName, series.label.size());

    // SQL statements need names for the columns, even if the axes have no titles.
    const auto nameOf = [&](const CgrAxis& axis, const char16_t* plain) {
        return format == TableFormat::sql && axis.label.empty() ? Text(plain) : axis.label;
    };
    const CgrAxis &categories = graph.axis(GraphAxis::category), &values = graph.axis(GraphAxis::value);
    const Text series = nameOf(graph.axis(GraphAxis::series), u"column1");
    // The table is named after the file without folder and extension, so "data/sales.sql" gives
    // "sales".
    const auto file =
        createTable(format, {.path = path,
                             .columns = {{series, DatabaseType::text, int(longestName) + 1},
                                         {nameOf(categories, u"column2"), typeOf(categories), longestText},
                                         {nameOf(values, u"column3"), typeOf(values), longestText}},
                             .rowCount = static_cast<int>(rows.size()),
                             .hasHeaders = withHeadings,
                             .encoding = encoding,
                             .name = fromUtf8(std::filesystem::path(path).stem().string())});
    if (!file) return failed;
    for (const Row& row : rows)
        if (!file->add(row)) return failed;
    // Only finish() decides whether the table is complete. If a row cannot be added, the function
    // returns before it.
    return file->finish() ? written : failed;
}
