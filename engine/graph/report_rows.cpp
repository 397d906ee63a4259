#include "engine/graph/report_rows.h"

#include "engine/data/data.h"
#include "engine/data/groups.h"
#include "engine/expr/row_compare.h"
#include "engine/expr/tree.h"
#include "engine/graph/data.h"
#include "engine/model/evaluation_row.h"
#include "platform/values/decimal.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>

namespace {

// The expression for a series. If the list has fewer expressions than there are series, the last one is used.
Attr expressionFor(const Attr& list, std::size_t series) {
    if (!list || list->items.empty()) return {};
    return list->items[std::min(series, list->items.size() - 1)];
}

Value suited(Value value) {
    if (const bool* truth = std::get_if<bool>(&value)) return Text(*truth ? u"true" : u"false");
    if (const auto* number = std::get_if<double>(&value))
        if (!std::isfinite(*number) || *number == nullNumber) return {};
    return value;
}

// Rows that become one item of the chart. They are adjacent in the sorted rows.
struct Entry {
    int firstRow = 0;        // in the report
    int begin = 0, end = 0;  // in the sorted rows
};

class RowReader {
public:
    RowReader(VX_INSTANCE& instance, const VX_GOB_GRAPH& object, CgrGraph& graph, RowRange rows)
        : instance_(instance), object_(object), graph_(graph), rows_(rows), context_(instance, rows.first) {}

    void addSeries(std::size_t index) {
        const bool hasSeries = object_.series.data && index < object_.series.data->items.size();
        series_ = hasSeries ? object_.series.data->items[index] : Attr();
        category_ = expressionFor(object_.category.data, index);
        value_ = expressionFor(object_.values.data, index);
        if (!category_ || !value_) return;

        const bool isGrouped = vxExprHasAggregate(value_->tree.get());
        eachRowStandsAlone_ = !isGrouped && !series_;
        const std::vector<Entry> entries = isGrouped ? groupRows() : adjacentRows();
        std::optional<ObjectRowOrder> order;
        if (isGrouped) order.emplace(instance_, sorted_);
        numberOf_ = grAddSeries(graph_, series_ ? nameAt(rows_.first) : Text(u""), 0);
        for (const Entry& entry : entries) add(entry);
    }

private:
    int count() const { return rows_.end - rows_.first; }

    std::vector<RowKeys> keys() {
        std::vector<RowKeys> keys;
        for (const Attr& key : {series_, category_})
            if (key) keys.emplace_back(key, SortOrder::ascendingByCode, context_, rows_.first, count());
        return keys;
    }

    std::vector<Entry> split(const std::vector<RowKeys>& keys) {
        std::vector<Entry> entries;
        for (int place = 0; place < count(); ++place) {
            const int row = sorted_[place];
            const bool goesOn = !entries.empty() && graph_.hasCategories() && !eachRowStandsAlone_ &&
                                std::ranges::all_of(keys, [&](const RowKeys& key) {
                                    return key.compare(row, sorted_[place - 1]) == 0;
                                });
            if (!goesOn) entries.push_back({rows_.first + row, place, place});
            ++entries.back().end;
        }
        for (int& row : sorted_) row += rows_.first;
        return entries;
    }

    // Groups rows with the same series and category, even if other rows are between them. In a scatter chart, each row
    // stays alone. If the chart does not sort its categories, the groups have the order of the report.
    std::vector<Entry> groupRows() {
        const std::vector<RowKeys> all = keys();
        sorted_ = orderOf(all, count());
        std::vector<Entry> entries = split(all);
        if (graph_.categorySort == GraphSort::none) std::ranges::sort(entries, {}, &Entry::firstRow);
        return entries;
    }

    std::vector<Entry> adjacentRows() {
        sorted_.resize(count());
        std::iota(sorted_.begin(), sorted_.end(), 0);
        return split(eachRowStandsAlone_ ? std::vector<RowKeys>() : keys());
    }

    Text nameAt(int row) {
        context_.moveTo(row);
        return textOf(suited(evalValue(series_, context_)));
    }
    Text textOf(const Value& value) {
        if (const auto* text = std::get_if<Text>(&value)) return *text;
        return isNull(value) ? Text(u"") : vxEvalAsDisplayText(series_->tree.get(), context_);
    }

    void add(const Entry& entry) {
        vxCalcObjectAggregates(instance_, entry.begin, entry.end);
        const EvaluationRow scope(instance_, entry.firstRow);
        if (series_) numberOf_ = grAddSeries(graph_, nameAt(entry.firstRow), 0);
        context_.moveTo(entry.firstRow);
        const Value category = suited(categoryHere()), value = suited(evalValue(value_, context_));
        if (isNull(category) || (!isNull(value) && !accepts(GraphAxis::value, value))) return;
        if (isNull(value)) {  // only adds the category, because other series can have a value for it
            if (graph_.hasCategories()) placeOf(category);
            return;
        }
        CgrSeries& series = *graph_.seriesAt(numberOf_);
        if (!graph_.hasCategories()) {
            const Value x = std::holds_alternative<Text>(category) ? numberOf(category) : category;
            if (accepts(GraphAxis::category, x)) grSetItemValues(graph_, series, 0, x, value);
            return;
        }
        CgrItem& item = grMakeItem(series, placeOf(category));
        item.x = category;
        item.y = value;
        item.isNull = false;
    }

    // The category of the current row. Decimals become doubles, so that a category is the same for all series. But a
    // decimal with more digits than a double can hold stays as it is, because otherwise different long keys would
    // become the same category.
    Value categoryHere() {
        Value key = evalKey(category_, context_);
        const VX_DECIMAL* const decimal = std::get_if<VX_DECIMAL>(&key);
        if (!decimal) return key;
        const double number = toDouble(*decimal);
        const auto again = makeDecimal(number, scaleOf(*decimal));
        return again && compareDecimals(*again, *decimal) == 0 ? Value(number) : key;
    }

    bool accepts(GraphAxis axis, const Value& value) const {
        const GraphData kind = grValueKind(value);
        return grAcceptsDataType(graph_, axis, kind) &&
               (kind == GraphData::number) == (graph_.axis(axis).dataType == GraphData::number);
    }

    // On an axis for numbers, texts are numbered in the order in which they appear.
    Value numberOf(const Value& text) {
        return double(places_.try_emplace(text, static_cast<int>(places_.size()) + 1).first->second);
    }

    // Returns the position of a category. Adds the category if it is new, or if each row stands alone. Categories are
    // sorted later, when all of them are there.
    int placeOf(const Value& category) {
        const auto [found, isNew] = places_.try_emplace(category, graph_.categoryCount() + 1);
        if (!isNew && !eachRowStandsAlone_) return found->second;
        graph_.categories.push_back(category);
        return graph_.categoryCount();
    }

    struct InOrder {
        bool operator()(const Value& a, const Value& b) const {
            return a.index() != b.index() ? a.index() < b.index() : grCompareValues(a, b) < 0;
        }
    };

    VX_INSTANCE& instance_;
    const VX_GOB_GRAPH& object_;
    CgrGraph& graph_;
    const RowRange rows_;
    VX_EVAL_CONTEXT context_;
    Attr series_, category_, value_;
    bool eachRowStandsAlone_ = false;
    // All rows of the chart, by their index in the report. If the values are aggregates, the rows are sorted by series
    // and category. Otherwise they are in the order of the report.
    std::vector<int> sorted_;
    int numberOf_ = 0;  // the number of the series that gets the items
    std::map<Value, int, InOrder> places_;
};

void dropEmptyCategories(CgrGraph& graph) {
    const auto count = static_cast<std::size_t>(graph.categoryCount());
    std::vector<bool> isUsed(count);
    for (const CgrSeries& series : graph.series)
        for (std::size_t i = 0; i < std::min(count, series.items.size()); ++i)
            if (series.items[i]) isUsed[i] = true;
    if (std::ranges::find(isUsed, false) == isUsed.end()) return;
    const auto keepUsed = [&](auto& list) {
        std::size_t kept = 0;
        for (std::size_t i = 0; i < list.size(); ++i)
            if (isUsed[i] && kept++ != i) list[kept - 1] = std::move(list[i]);
        list.resize(kept);
    };
    keepUsed(graph.categories);
    for (CgrSeries& series : graph.series) keepUsed(series.items);
}

// If no value on an axis for datetimes has a time, sets the type of the labels to GraphData::date. The type of the axis
// (CgrAxis::dataType), which programs can get, is still GraphData::dateTime.
void suitMoments(CgrAxis& axis, const CgrGraph& graph, Value CgrItem::*part) {
    if (axis.dataType != GraphData::dateTime) return;
    for (const CgrSeries& series : graph.series)
        for (const auto& item : series.items)
            if (item && grValueKind((*item).*part) != GraphData::date) return;
    axis.valueText.dataType = GraphData::date;
}

}  // namespace

void addRows(VX_INSTANCE& instance, const VX_GOB_GRAPH& object, CgrGraph& graph) {
    const RowRange rows = rowsInRange(instance, std::max(object.range, -1));
    if (rows.end <= rows.first) return;
    const RowWalk walk(instance);
    RowReader reader(instance, object, graph, rows);
    const std::size_t count = object.series.data ? object.series.data->items.size() : 0;
    for (std::size_t index = 0; index < std::max<std::size_t>(1, count); ++index) reader.addSeries(index);
    if (graph.hasCategories()) dropEmptyCategories(graph);
    grSortCategories(graph);

    suitMoments(graph.axis(GraphAxis::category), graph, &CgrItem::x);
    suitMoments(graph.axis(GraphAxis::value), graph, &CgrItem::y);
    graph.changed = true;
}
