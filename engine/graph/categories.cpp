// Compares, converts and formats the values in a chart. Also finds, adds, changes, deletes and sorts the categories to
// which the items of a chart belong.
#include "engine/graph/data.h"
#include "engine/graph/result_codes.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"
#include "platform/values/display_format.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

// Needs only operator< of the type, so it serves numbers, text views and the type indexes in
// grSortCategories(). If neither value is less than the other, they count as equal.
template <class T>
int compare(const T& a, const T& b) {
    return a < b ? -1 : b < a ? 1 : 0;
}

// Compares only the parts that both moments have. For example, a date without a time equals 8:00
// on the same day, because the dates agree and the times are not compared.
int compareMoments(const VX_DATETIME& a, const VX_DATETIME& b) {
    if (hasDate(a) && hasDate(b))
        if (const int order = compareDates(a, b)) return order;
    return hasTime(a) && hasTime(b) ? compareTimes(a, b) : 0;
}

// Compares two numbers that are the same if they are converted to doubles. A decimal can have more digits than a
// double, so the two numbers can still be different.
int compareLongNumbers(const Value& a, const Value& b) {
    // A decimal is taken as it is, with all its digits. If a double can't be turned into a
    // decimal, the result is empty and the two numbers count as equal.
    const auto exact = [](const Value& value) {
        const VX_DECIMAL* const decimal = std::get_if<VX_DECIMAL>(&value);
        return decimal ? std::optional(*decimal) : makeDecimal(std::get<double>(value), keepScale);
    };
    const std::optional<VX_DECIMAL> x = exact(a), y = exact(b);
    return x && y ? compareDecimals(*x, *y) : 0;
}

// A double and a decimal are different types of the variant, but both are numbers and can be
// compared. For other pairs of types, grCompareValues() gives no usable order.
bool areAlike(const Value& a, const Value& b) { return a.index() == b.index() || (grNumberOf(a) && grNumberOf(b)); }

struct Place {
    int position = 0;
    bool isTaken = false;  // there is an equal category at this position
};
// The position that a value has or would have among sorted categories. std::nullopt if there are no categories, if they
// are not sorted, or if the value has another type.
std::optional<Place> placeInOrder(const CgrGraph& graph, const Value& value) {
    const std::vector<Value>& all = graph.categories;
    if (!graph.areCategoriesInOrder || all.empty() || !areAlike(all[0], value)) return {};
    // The result of grCompareValues() for a category that belongs before the value. The binary
    // search skips all categories with this result. In the ascending list 10, 20, 30, the value 20
    // gets position 2, which is taken, and 25 gets position 3, which is free.
    const int way = graph.categorySort == GraphSort::ascending ? -1 : 1;
    const auto found =
        std::ranges::partition_point(all, [&](const Value& other) { return grCompareValues(other, value) == way; });
    return Place{static_cast<int>(found - all.begin()) + 1, found != all.end() && grCompareValues(*found, value) == 0};
}

// The position counts from 1 and must not be above the number of categories plus 1. Callers check
// for an equal category first and keep areCategoriesInOrder correct, because this function does
// neither.
int insertAt(CgrGraph& graph, int position, const Value& value) {
    // A series can have more items than there are categories. If a category is added at the end, it belongs to the
    // first item that has none yet, so no item is inserted.
    const bool isLast = position > graph.categoryCount();
    // This changes categoryCount(), so isLast has to be computed before.
    graph.categories.insert(graph.categories.begin() + position - 1, value);
    // Keeps item n with category n. With 3 categories, an insertion at position 2 moves the items
    // from 2 on up by one in each series that reaches this far. Shorter series have nothing to
    // move.
    for (CgrSeries& series : graph.series)
        if (!isLast && position <= series.itemCount())
            series.items.insert(series.items.begin() + position - 1, std::nullopt);
    // Also marks the chart as changed.
    grDropSampleData(graph);
    return position;
}

}  // namespace

GraphData grValueKind(const Value& value) {
    if (std::holds_alternative<Text>(value)) return GraphData::text;
    // A moment that has both parts, or neither, counts as dateTime.
    if (const auto* moment = std::get_if<VX_DATETIME>(&value))
        return !hasDate(*moment) && hasTime(*moment)   ? GraphData::time
               : hasDate(*moment) && !hasTime(*moment) ? GraphData::date
                                                       : GraphData::dateTime;
    return grNumberOf(value) ? GraphData::number : GraphData::none;
}

std::optional<double> grNumberOf(const Value& value) {
    if (const auto* number = std::get_if<double>(&value)) return *number;
    if (const auto* decimal = std::get_if<VX_DECIMAL>(&value)) return toDouble(*decimal);
    return {};
}

// Values that are not numbers, such as texts, dates and null, are replaced by 0 here and so count
// as defined.
bool grIsUndefined(const Value& value) { return !std::isfinite(grNumberOf(value).value_or(0)); }

std::optional<Value> grValueFromText(std::u16string_view text, GraphData dataType, NumberForm numbers) {
    if (dataType == GraphData::text) return Text(text);
    if (dataType == GraphData::number) {
        const std::optional<double> number = parseNumber(text, numbers);
        return number ? std::optional(Value(*number)) : std::nullopt;
    }
    // Every remaining type, including none, is read as a date with a time.
    const DateTimeMode mode = dataType == GraphData::date   ? DateTimeMode::date
                              : dataType == GraphData::time ? DateTimeMode::time
                                                            : DateTimeMode::datetime;
    const auto moment = parseDateTimeLeniently(text, mode);
    return moment ? std::optional(Value(*moment)) : std::nullopt;
}

// Formats a value as a text. If the format is not valid for this type of value, such as [TIME] for a number, the
// general format is used.
Text grFormatted(const CgrText& look, const Value& value) {
    // Null has no type of its own, so the type expected by the text selects the format. No branch
    // below handles null, so its text stays empty.
    const GraphData kind = isNull(value) ? look.dataType : grValueKind(value);
    const DisplayFormat format =
        DisplayFormat::prepare(look.format, static_cast<FormatKind>(kind)).value_or(DisplayFormat());
    std::u16string text;
    // Decimals are tested before grNumberOf(), which would accept them too, but would round them
    // to doubles.
    if (const auto* moment = std::get_if<VX_DATETIME>(&value))
        format.formatDateTime(*moment, text);
    else if (const auto* own = std::get_if<Text>(&value))
        format.formatText(*own, text);
    else if (const auto* decimal = std::get_if<VX_DECIMAL>(&value))
        format.formatDecimal(*decimal, text);
    else if (const auto number = grNumberOf(value))
        format.formatNumber(*number, text);
    return Text(text);
}

// The type of `a` decides how to compare. If `b` has an unsuitable type, the result is -1 in both
// directions, so it says "not equal" but gives no order. Check with areAlike() before you sort by
// it.
int grCompareValues(const Value& a, const Value& b) {
    if (const auto* text = std::get_if<Text>(&a)) {
        const auto* other = std::get_if<Text>(&b);
        return other ? compare(text->view(), other->view()) : -1;
    }
    if (const auto* moment = std::get_if<VX_DATETIME>(&a)) {
        const auto* other = std::get_if<VX_DATETIME>(&b);
        return other ? compareMoments(*moment, *other) : -1;
    }
    const std::optional<double> number = grNumberOf(a), other = grNumberOf(b);
    // Null ends up here, so it is not equal to anything, not even to another null.
    if (!number || !other) return -1;
    const bool areDoubles = std::holds_alternative<double>(a) && std::holds_alternative<double>(b);
    // Doubles are enough if they differ or if no decimal is involved. The decimals
    // 9007199254740993 and 9007199254740992 become the same double, so only the exact comparison
    // tells them apart.
    return areDoubles || *number != *other ? compare(*number, *other) : compareLongNumbers(a, b);
}

int grFindCategory(const CgrGraph& graph, const Value& value) {
    // Sorted categories are searched by halves. Otherwise, or if the value has another type than
    // the first category, the loop below compares them one by one.
    if (const auto place = placeInOrder(graph, value)) return place->isTaken ? place->position : noPosition;
    for (int position = 1; position <= graph.categoryCount(); ++position)
        if (grCompareValues(graph.categories[position - 1], value) == 0) return position;
    return noPosition;
}

// The position matters only if the chart does not sort its categories. 0, or a position after the
// end, then means the end.
int grAddCategory(CgrGraph& graph, const Value& value, int position) {
    if (position < 0 || grIsUndefined(value)) return noPosition;
    if (const auto place = placeInOrder(graph, value))
        return place->isTaken ? place->position : insertAt(graph, place->position, value);
    if (const int found = grFindCategory(graph, value); found > 0) return found;
    const int count = graph.categoryCount();
    // The first category of a sorting chart starts an ordered list. If there are categories
    // already, they are unsorted or of another type, so binary search must stay off.
    graph.areCategoriesInOrder = count == 0 && graph.categorySort != GraphSort::none;
    if (graph.categorySort == GraphSort::none)
        return insertAt(graph, position == 0 || position > count ? count + 1 : position, value);
    const int wanted = graph.categorySort == GraphSort::ascending ? 1 : -1;
    // In a list without reliable order, the value goes before the first category that should
    // follow it. With 5, 1, 9 and ascending order, 7 is inserted before 9, at position 3. If no
    // such category is found, it goes to the end.
    const auto next = std::ranges::find_if(graph.categories,
                                           [&](const Value& other) { return grCompareValues(other, value) == wanted; });
    return insertAt(graph, static_cast<int>(next - graph.categories.begin()) + 1, value);
}

int grSetCategory(CgrGraph& graph, int position, const Value& value) {
    if (position < 1 || grIsUndefined(value)) return 0;
    // The new value can break the order, and a binary search would then miss categories. The flag
    // stays off until the categories are sorted, or until one is added to an empty list.
    graph.areCategoriesInOrder = false;
    // There are never gaps: with 3 categories, position 10 adds number 4.
    if (position > graph.categoryCount()) return insertAt(graph, graph.categoryCount() + 1, value);
    graph.categories[position - 1] = value;
    graph.changed = true;
    return position;
}

// Removes the item at the same position from each series that reaches it. The remaining categories
// keep their order, so areCategoriesInOrder stays valid.
int grDeleteCategory(CgrGraph& graph, const Value& value) {
    const int position = grFindCategory(graph, value);
    if (position < 1) return refused;
    graph.categories.erase(graph.categories.begin() + position - 1);
    for (CgrSeries& series : graph.series)
        if (position <= series.itemCount()) series.items.erase(series.items.begin() + position - 1);
    graph.changed = true;
    return done;
}

void grSortCategories(CgrGraph& graph) {
    graph.areCategoriesInOrder = false;
    if (graph.categorySort == GraphSort::none) return;
    const std::size_t count = graph.categories.size();
    // order[i] is the old index of the category that moves to place i. Sorting indexes instead of
    // values allows the same move to be applied to the items of each series.
    std::vector<std::size_t> order(count);
    std::iota(order.begin(), order.end(), std::size_t{0});
    std::ranges::stable_sort(order, [&](std::size_t a, std::size_t b) {
        const Value &left = graph.categories[a], &right = graph.categories[b];
        // Values of different types are ordered by type, because grCompareValues() would put each
        // of them before the other.
        const int way = areAlike(left, right) ? grCompareValues(left, right) : compare(left.index(), right.index());
        return graph.categorySort == GraphSort::ascending ? way < 0 : way > 0;
    });

    // Short lists are filled up first, so that every index in `order` exists. Entries after the
    // last category stay where they are. If 30, 10, 20 become 10, 20, 30, the order is 1, 2, 0,
    // and the items a, b, c, d become b, c, a, d.
    const auto arrange = [&](auto& list) {
        list.resize(std::max(list.size(), count));
        auto sorted = list;
        for (std::size_t i = 0; i < count; ++i) sorted[i] = std::move(list[order[i]]);
        list = std::move(sorted);
    };
    arrange(graph.categories);
    if (graph.hasCategories())
        for (CgrSeries& series : graph.series) arrange(series.items);
    // Sorting groups the values by type, so different types at the two ends mean a mixed list,
    // which placeInOrder() must not search. The count is tested first because an empty list has no
    // front.
    graph.areCategoriesInOrder = count > 0 && areAlike(graph.categories.front(), graph.categories.back());
    graph.changed = true;
}
