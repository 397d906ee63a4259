// Series and their items.
#include "engine/graph/data.h"
#include "engine/graph/result_codes.h"
#include "engine/graph/symbols.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

constexpr std::u16string_view overlayPrefix = u"@OVERLAY\t";

// Items are kept in optional places. The places added here are empty, and a series that is already
// long enough is left as it is, so nothing is cut off.
void growTo(CgrSeries& series, int position) {
    if (series.itemCount() < position) series.items.resize(position);
}

// Returns where to insert a series with this name. `position` counts only if the chart does not sort its series.
int sortedPosition(const CgrGraph& graph, std::u16string_view name, int position) {
    if (graph.series.empty()) return 1;
    // Labels are compared with the bare name. Ascending, the series goes before the first greater
    // label, thus behind equal ones: with "A" and "C", "B" finds index 1 and gets number 2.
    const auto isAfter = [&](const CgrSeries& series) { return series.label.view() > name; };
    if (graph.seriesSort == GraphSort::ascending) {
        const auto found = std::ranges::find_if(graph.series, isAfter);
        return found == graph.series.end() ? graph.seriesCount() + 1
                                           : static_cast<int>(found - graph.series.begin()) + 1;
    }
    if (graph.seriesSort == GraphSort::descending) {
        // Searching from the back finds the last greater label, and `rend() - found` is its number
        // from 1 on. With "C" and "A", "B" finds "C", number 1, and gets 2. If no label is
        // greater, the result is 1.
        const auto found = std::find_if(graph.series.rbegin(), graph.series.rend(), isAfter);
        return static_cast<int>(graph.series.rend() - found) + 1;
    }
    return position == 0 ? graph.seriesCount() + 1 : position;
}

}  // namespace

SeriesName grStripOverlayPrefix(std::u16string_view name) {
    // A name shorter than the prefix is compared as a whole, so `substr` cannot fail. "@OVERLAY",
    // a tab and "Total" give "Total" and true.
    const bool isOverlay = sameName(name.substr(0, overlayPrefix.size()), overlayPrefix);
    return {isOverlay ? name.substr(overlayPrefix.size()) : name, isOverlay};
}

int grFindSeries(const CgrGraph& graph, std::u16string_view name) {
    // The prefix is ignored on both sides, so an overlay and an ordinary series cannot be told
    // apart by name. Series without a name are skipped.
    const std::u16string_view own = grStripOverlayPrefix(name).name;
    for (int number = 1; number <= graph.seriesCount(); ++number) {
        const Text& other = graph.seriesAt(number)->name;
        if (other.given() && grStripOverlayPrefix(other).name == own) return number;
    }
    return noPosition;
}

int grAddSeries(CgrGraph& graph, const Text& name, int position) {
    if (position < 0) return noPosition;
    // A name that exists already returns the number of its series, which stays unchanged, even if
    // the new name has the overlay prefix. Unnamed series are not searched for, so each call adds
    // one.
    if (const int found = name.given() ? grFindSeries(graph, name) : noPosition; found > 0) return found;
    const SeriesName stripped = grStripOverlayPrefix(name);
    // After this, `position` is between 1 and the count plus 1, as the insertion below requires. A
    // position of 0 appends the series if the chart does not sort.
    position = sortedPosition(graph, stripped.name, std::min(position, graph.seriesCount() + 1));

    CgrSeries series;
    if (name.given()) series.name = series.label = stripped.name;
    series.colors = grPaletteColors(graph, position);
    grApplySeriesTypeDefaults(graph, series, position);
    grSetSeriesOverlay(graph, series, position, stripped.isOverlay);
    graph.series.insert(graph.series.begin() + position - 1, std::move(series));
    // The count includes the new series here. If it is not the last one, those behind it have
    // moved up by one and need the colors and symbols of their new numbers. With 3 series and an
    // insertion at 2, this is 2 < 4.
    if (position < graph.seriesCount()) grRecolorSeries(graph);
    grDropSampleData(graph);
    return position;
}

int grRemoveSeries(CgrGraph& graph, int number) {
    if (!graph.seriesAt(number)) return refused;
    graph.series.erase(graph.series.begin() + number - 1);
    // The series behind the removed one now have lower numbers, on which their colors and default
    // symbols depend.
    grRecolorSeries(graph);
    return done;
}

void grRecolorSeries(CgrGraph& graph) {
    for (int number = 1; number <= graph.seriesCount(); ++number) {
        CgrSeries& series = *graph.seriesAt(number);
        // The fill is kept, while the other palette colors follow the new number. Lines and
        // symbols are set anew as well, so changes made to them by hand do not survive this.
        const int fill = series.colors.fill;
        series.colors = grPaletteColors(graph, number);
        series.colors.fill = fill;
        grApplySeriesTypeDefaults(graph, series, number);
    }
    graph.changed = true;
}

void grApplySeriesTypeDefaults(const CgrGraph& graph, CgrSeries& series, int position) {
    series.line = {graph.base == GraphBase::line ? GraphLine::solid : GraphLine::none};
    // A symbol given by name survives a change of type or number, unless the series is an overlay:
    // the call below then sets the symbol by position.
    if (series.symbol != GraphSymbol::byName)
        series.symbol = graphBaseFacts(graph.base).hasPoints ? grDefaultSymbol(position) : GraphSymbol::none;
    grSetSeriesOverlay(graph, series, position, series.isOverlay);
}

// Returns whether the chart type takes overlays, not whether the series is one now. Switching an
// overlay off leaves its line and symbol as they are; grApplySeriesTypeDefaults() resets them.
bool grSetSeriesOverlay(const CgrGraph& graph, CgrSeries& series, int position, bool isOverlay) {
    series.isOverlay = isOverlay && graphBaseFacts(graph.base).takesOverlays;
    if (series.isOverlay) {
        series.line = {GraphLine::solid};
        series.symbol = grDefaultSymbol(position);
    }
    return graphBaseFacts(graph.base).takesOverlays;
}

void grSortSeries(CgrGraph& graph) {
    if (graph.seriesSort == GraphSort::none) return;
    // Descending order tests for `order > 0` instead of reversing the result, so that series with
    // equal names keep their order both ways. Colors and symbols move along with their series.
    std::ranges::stable_sort(graph.series, [&](const CgrSeries& a, const CgrSeries& b) {
        const int order = compareNames(grStripOverlayPrefix(a.name).name, grStripOverlayPrefix(b.name).name);
        return graph.seriesSort == GraphSort::ascending ? order < 0 : order > 0;
    });
}

// Items

FoundItem grFindItem(CgrGraph& graph, int series, int item) {
    // If the series exists but the item does not, only the second pointer is null. Callers can
    // thus tell the two cases apart.
    CgrSeries* found = graph.seriesAt(series);
    return {found, found ? found->item(item) : nullptr};
}

// `position` must be at least 1. An existing item is kept with its contents. The reference becomes
// invalid when the items of the series grow or are removed.
CgrItem& grMakeItem(CgrSeries& series, int position) {
    growTo(series, position);
    auto& item = series.items[position - 1];
    if (!item) item.emplace();
    return *item;
}

// The item keeps its place and its other settings; this is not the same as an empty place. Unlike
// store(), it also clears x.
void grSetItemNull(CgrItem& item) {
    item.x = item.y = {};
    item.isNull = true;
}

namespace {

int store(CgrGraph& graph, CgrSeries& series, int position, const Value& x, const Value& y) {
    if (position > grMaxItems) return noPosition;
    CgrItem& item = grMakeItem(series, position);
    // A null or undefined x leaves the x that the item had, so y can be changed alone. A null or
    // undefined y, however, replaces the old one and marks the item as null.
    if (!isNull(x) && !grIsUndefined(x)) item.x = x;
    item.isNull = isNull(y) || grIsUndefined(y);
    item.y = item.isNull ? Value() : y;
    grDropSampleData(graph);
    return position;
}

}  // namespace

int grSetItemValues(CgrGraph& graph, CgrSeries& series, int position, const Value& x, const Value& y) {
    if (position < 0) return noPosition;
    // Without categories, or without x, the position decides, and 0 appends an item. Otherwise x
    // decides: if "Feb" is category 2, its values go to item 2 even if `position` is 5. The
    // position then matters only for a new category.
    if (!graph.hasCategories() || isNull(x))
        return store(graph, series, position == 0 ? series.itemCount() + 1 : position, x, y);
    const int found = grFindCategory(graph, x);
    const int place = found > 0 ? found : grAddCategory(graph, x, position);
    return place < 1 ? noPosition : store(graph, series, place, x, y);
}

int grInsertItemValues(CgrGraph& graph, CgrSeries& series, int position, const Value& x, const Value& y) {
    if (position < 0) return noPosition;
    // There is nothing to move at or behind the end, so this is the same as setting the values.
    if (position == 0 || position > series.itemCount()) return grSetItemValues(graph, series, position, x, y);
    if (graph.hasCategories() && !isNull(x)) {
        // Unlike in grSetItemValues(), the category is not searched for first, because it is to be
        // added at this position.
        const int place = grAddCategory(graph, x, position);
        return place < 1 ? noPosition : store(graph, series, place, x, y);
    }
    if (!graph.hasCategories() && isNull(x)) return noPosition;
    // The empty item makes room in this series alone; with 4 items and position 2, the old items 2
    // to 4 become 3 to 5. Without it, store() would overwrite the item at this position.
    series.items.insert(series.items.begin() + position - 1, CgrItem());
    return store(graph, series, position, x, y);
}

void grResetGraphData(CgrGraph& graph, bool dropSeries, bool dropCategories) {
    graph.picture.clear();
    if (dropSeries) graph.series.clear();
    // Series that are not dropped lose their items but keep their names, labels and colors.
    for (CgrSeries& series : graph.series) series.items.clear();
    if (dropCategories) graph.categories.clear();
    graph.changed = true;
}

// Sums and ranges

double grItemNumber(const CgrSeries& series, int position) {
    const CgrItem* item = series.item(position);
    if (!item || isNull(item->y)) return 0;
    // A value that cannot be read as a number counts as its position, so the third item counts as
    // 3. A missing item or a null y counts as 0, and the limits apply to both signs.
    return std::clamp(grNumberOf(item->y).value_or(position), -grFarthest, grFarthest);
}

// A text has no place on a scale, so the position of the item stands for it. An x that is not set
// stays null.
Value grItemX(const CgrItem& item, int position) {
    return std::holds_alternative<Text>(item.x) ? Value(double(position)) : item.x;
}

double grSeriesSum(const CgrSeries& series) {
    double sum = 0;
    for (int position = 1; position <= series.itemCount(); ++position) sum += grItemNumber(series, position);
    return sum;
}

double grRingSum(const CgrSeries& series) {
    double sum = 0;
    for (int position = 1; position <= series.itemCount(); ++position)
        sum += std::max(0.0, grItemNumber(series, position));
    return sum;
}

double grGraphSum(const CgrGraph& graph) {
    double sum = 0;
    for (const CgrSeries& series : graph.series) sum += grSeriesSum(series);
    return sum;
}

double grCategorySum(const CgrGraph& graph, int position) {
    double sum = 0;
    for (const CgrSeries& series : graph.series) sum += grItemNumber(series, position);
    return sum;
}

int grMaxItemCount(const CgrGraph& graph) {
    // There can be more categories than items in any series, and the other way round.
    int count = graph.categoryCount();
    for (const CgrSeries& series : graph.series) count = std::max(count, series.itemCount());
    return count;
}

// `first` is how many series to look at from the beginning, and must not exceed the number of
// series.
int grCountWithoutOverlays(const CgrGraph& graph, int first) {
    return static_cast<int>(
        std::ranges::count(graph.series.begin(), graph.series.begin() + first, false, &CgrSeries::isOverlay));
}

ValueRange grValueRange(const CgrGraph& graph, bool ofX, bool onlyPositive) {
    ValueRange range;
    for (const CgrSeries& series : graph.series) {
        int position = 0;
        for (const auto& item : series.items) {
            // Empty places count too, because grItemX() may return the position.
            ++position;
            if (!item) continue;
            const Value value = ofX ? grItemX(*item, position) : item->y;
            if (isNull(value)) continue;
            if (isNull(range.highest) || grCompareValues(value, range.highest) > 0) range.highest = value;
            // The highest value is taken before this test, so only the lowest one has to be
            // positive: -3, 0, 5 and 20 give 5 and 20. Values that are not numbers pass the test.
            if (onlyPositive && grNumberOf(value).value_or(1) <= 0) continue;
            if (isNull(range.lowest) || grCompareValues(value, range.lowest) < 0) range.lowest = value;
        }
    }
    return range;
}

NumberRange grStackedRange(const CgrGraph& graph) {
    NumberRange range;
    for (int position = 1; position <= grMaxItemCount(graph); ++position) {
        // Positive and negative numbers are stacked apart, upwards and downwards from 0. Thus 3,
        // -2 and 4 reach from -2 to 7. As both sums start at 0, the range includes 0 as soon as
        // there is a position.
        double below = 0, above = 0;
        for (const CgrSeries& series : graph.series) {
            const double number = grItemNumber(series, position);
            // An overlay is not added up, because it is often the total of what is stacked below it.
            if (series.isOverlay) {
                range.lowest = std::min(range.lowest, number);
                range.highest = std::max(range.highest, number);
                continue;
            }
            (number < 0 ? below : above) += number;
        }
        range.lowest = std::min(range.lowest, below);
        range.highest = std::max(range.highest, above);
    }
    return range;
}
