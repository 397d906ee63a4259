// Functions for the series, items and categories of charts.
#include "engine/graph/data.h"
#include "engine/graph/functions.h"
#include "engine/graph/result_codes.h"
#include "engine/graph/symbols.h"

#include <algorithm>
#include <cmath>

namespace {

// The largest explode percent that BGR_SetItemPieExplodePercent accepts. The limit is inclusive:
// 500 is stored and 501 is refused.
constexpr int maxExplode = 500;
constexpr int badCount = -2;  // the wrong number of values

// Keeps the width only for a style that draws a line of its own. For none, ofSeries and missing
// the width becomes 0, so a style of none with width 5 is stored with width 0. The number is not
// checked against the known styles.
LineLook lineLook(int number, int width) {
    const GraphLine style{number};
    const bool hasWidth = style != GraphLine::none && style != GraphLine::ofSeries && style != GraphLine::missing;
    return {style, hasWidth ? width : 0};
}

// The x or the y of an item. Null if there is no such item, or if `part` is neither x nor y.
const Value* partOf(const FoundItem& found, ItemPart part) {
    if (!found) return nullptr;
    // ItemPart::series gives null here, so the callers that support it have to answer for it
    // before they use this result.
    return part == ItemPart::x ? &found.item->x : part == ItemPart::y ? &found.item->y : nullptr;
}

}  // namespace

// Categories

int BGR_GetCategoryCount(const CgrGraph& graph) { return graph.categoryCount(); }

// Positions start at 1, and a position outside the list gives an empty text. A category that is
// not a text, such as a date, is written in the display format of the category axis.
Text BGR_GetCategoryLabel(const CgrGraph& graph, int position) {
    if (position < 1 || position > graph.categoryCount()) return {};
    const Value& category = graph.categories[position - 1];
    const auto* text = std::get_if<Text>(&category);
    return text ? *text : grFormatted(graph.axis(GraphAxis::category).valueText, category);
}

// The value is suited to the axis before the search. On an axis for dates with a time, a plain
// date becomes that date at 00:00:00, which is the form in which such categories are stored.
// Without this step a plain date would not match its own category.
int BGR_FindCategory(const CgrGraph& graph, const Value& category) {
    return grFindCategory(graph, grSuited(graph.axis(GraphAxis::category), category));
}
// Suits the value in the same way as BGR_FindCategory, so that a category added as a plain date
// can be found again later.
int BGR_InsertCategory(CgrGraph& graph, int position, const Value& category) {
    return grAddCategory(graph, grSuited(graph.axis(GraphAxis::category), category), position);
}
int BGR_SetCategoryLabel(CgrGraph& graph, int position, const Value& category) {
    return grSetCategory(graph, position, grSuited(graph.axis(GraphAxis::category), category));
}
int BGR_DeleteCategory(CgrGraph& graph, const Value& category) {
    return grDeleteCategory(graph, grSuited(graph.axis(GraphAxis::category), category));
}

// Series

int BGR_GetSeriesCount(const CgrGraph& graph) { return graph.seriesCount(); }
Text BGR_GetSeriesName(const CgrGraph& graph, int series) {
    const CgrSeries* found = graph.seriesAt(series);
    return found ? found->name : Text();
}
int BGR_GetSeriesByName(const CgrGraph& graph, std::u16string_view name) { return grFindSeries(graph, name); }
int BGR_CreateSeries(CgrGraph& graph, const Text& name, int position) { return grAddSeries(graph, name, position); }
int BGR_DestroySeries(CgrGraph& graph, int series) { return grRemoveSeries(graph, series); }

int BGR_SetSeriesName(CgrGraph& graph, int series, const Text& name) {
    CgrSeries* found = graph.seriesAt(series);
    // A series cannot lose its name: a text that is not given is refused. BGR_SetSeriesLabel has
    // no such check.
    if (!found || !name.given()) return refused;
    return set(graph, found->name, name);
}
int BGR_SetSeriesLabel(CgrGraph& graph, int series, const Text& label) {
    CgrSeries* found = graph.seriesAt(series);
    if (!found) return refused;
    return set(graph, found->label, label);
}

// For an unknown series the result is badSeries and isOverlay is left untouched. The setter
// answers refused in the same case, so callers cannot compare both functions with one code.
int BGR_GetSeriesOverlay(const CgrGraph& graph, int series, int& isOverlay) {
    const CgrSeries* found = graph.seriesAt(series);
    if (!found) return badSeries;
    isOverlay = found->isOverlay;
    return done;
}
int BGR_SetSeriesOverlay(CgrGraph& graph, int series, int isOverlay) {
    CgrSeries* found = graph.seriesAt(series);
    if (!found) return refused;
    // The chart counts as changed even if the overlay setting turns out to be the same and the
    // answer is asItWas.
    graph.changed = true;
    return grSetSeriesOverlay(graph, *found, series, isOverlay != 0) ? done : asItWas;
}

int BGR_GetSeriesLineTypeEx(const CgrGraph& graph, int series, int& style, int& width) {
    const CgrSeries* found = graph.seriesAt(series);
    if (!found) return badSeries;
    style = static_cast<int>(found->line.style);
    width = found->line.width;
    return done;
}
int BGR_SetSeriesLineTypeEx(CgrGraph& graph, int series, int style, int width) {
    CgrSeries* found = graph.seriesAt(series);
    if (!found) return refused;
    return set(graph, found->line, lineLook(style, width));
}

int BGR_GetSeriesBitmapEnum(const CgrGraph& graph, int series, int& symbol) {
    const CgrSeries* found = graph.seriesAt(series);
    if (!found) return badSeries;
    symbol = static_cast<int>(found->symbol);
    return done;
}
int BGR_SetSeriesBitmapEnum(CgrGraph& graph, int series, int number) {
    const GraphSymbol symbol{number};
    CgrSeries* found = graph.seriesAt(series);
    if (!found || symbol == GraphSymbol::byName) return refused;
    // Setting the current symbol again ends here, before the chart is marked as changed and before
    // the symbol is looked up.
    if (symbol == found->symbol) return done;
    found->symbol = symbol;
    graph.changed = true;
    // The symbol has already been stored at this point. The -2 only tells the caller that grSymbol
    // finds nothing for the number; it does not undo the change.
    return symbol == GraphSymbol::none || grSymbol(symbol) ? 0 : -2;
}

// Items

int BGR_GetItemCount(const CgrGraph& graph, int series) {
    const CgrSeries* found = graph.seriesAt(series);
    return found ? found->itemCount() : refused;
}
// An item that does not exist counts as null, and so does any item of an unknown series.
int BGR_ItemIsNull(const CgrGraph& graph, int series, int item) {
    const FoundItem found = grFindItem(graph, series, item);
    return !found || found.item->isNull;
}

// A value that cannot be read as a number gives the item number instead: if grNumberOf has no
// number for the x of item 3, the result is 3. A null value and a missing item both give 0, so a 0
// alone does not prove that the item exists.
double BGR_GetItemNumber(const CgrGraph& graph, int series, int item, ItemPart part) {
    const FoundItem found = grFindItem(graph, series, item);
    if (found && part == ItemPart::series) return series;
    const Value* value = partOf(found, part);
    return value && !isNull(*value) ? grNumberOf(*value).value_or(item) : 0;
}

Text BGR_GetItemString(const CgrGraph& graph, int series, int item, ItemPart part) {
    const FoundItem found = grFindItem(graph, series, item);
    if (!found) return {};
    // The item number also serves as the position of its category. The x therefore comes from the
    // list of categories and is formatted if it is not a text, while a y that is not a text gives
    // an empty result below.
    if (part == ItemPart::x) return BGR_GetCategoryLabel(graph, item);
    if (part == ItemPart::series) return found.series->name;
    const Value* value = partOf(found, part);
    const auto* text = value ? std::get_if<Text>(value) : nullptr;
    return text ? *text : Text();
}

// Writes `moment` only if the part holds a date or time; a number or a text is refused and leaves
// it as it was. For ItemPart::series the result is the series number itself, and `moment` is not
// written.
int BGR_GetItemDateTime(const CgrGraph& graph, int series, int item, ItemPart part, VX_DATETIME& moment) {
    const FoundItem found = grFindItem(graph, series, item);
    if (found && part == ItemPart::series) return series;
    const Value* value = partOf(found, part);
    const auto* held = value ? std::get_if<VX_DATETIME>(value) : nullptr;
    if (!held) return refused;
    moment = *held;
    return done;
}

// Works only for charts with categories. Position 0 is allowed, and an empty category is passed on
// as an empty Value, not as an empty text.
int BGR_InsertItem(CgrGraph& graph, int series, int position, double value, const Text& category) {
    CgrSeries* found = graph.seriesAt(series);
    if (!found || position < 0 || !graph.hasCategories()) return refused;
    return grInsertItemValues(graph, *found, position, category.empty() ? Value() : category, value);
}

// Sets the value of an item. `category` can be empty. If the chart already has this category, the item of the category
// is set, and `position` does not matter. If `category` is a new name, the category at `position` is renamed. If there
// is no category at `position`, a new one is added.
int BGR_SetItem(CgrGraph& graph, int series, int position, double value, const Text& category) {
    CgrSeries* found = graph.seriesAt(series);
    const bool hasCategory = !category.empty();
    // Without a category the position is the only way to find the item, so it must be at least 1.
    // With a category it can also be 0, which skips the renaming below.
    if (!found || position < (hasCategory ? 0 : 1) || !graph.hasCategories()) return refused;
    // The renaming must come before the values are set, so that the category is then found under
    // its new name. With the categories Q1 and Q2, position 2 and the name Q3, Q2 becomes Q3 and
    // its item gets the value. The result is ignored because a position without a category is
    // handled by the next call, which adds one.
    if (hasCategory && position > 0 && grFindCategory(graph, category) < 1) grSetCategory(graph, position, category);
    const int place = grSetItemValues(graph, *found, position, hasCategory ? Value(category) : Value(), value);
    return place < 0 ? refused : done;
}

namespace {

// Reads the first two numbers without checking how many there are, so callers must check the count
// first. Infinite numbers and NaN are refused for both x and y.
bool canStore(int position, std::span<const double> numbers) {
    return position <= grMaxItems && std::isfinite(numbers[0]) && std::isfinite(numbers[1]);
}

int storeNumbers(CgrGraph& graph, CgrSeries& series, int position, std::span<const double> numbers) {
    // The place can be empty or hold an item that was set to null. That is why isNull is cleared
    // below along with storing the numbers.
    CgrItem& item = grMakeItem(series, position);
    item.x = numbers[0];
    item.y = numbers[1];
    item.isNull = false;
    grDropSampleData(graph);
    return position;
}

}  // namespace

int BGR_InsertItemDouble(CgrGraph& graph, int series, int position, std::span<const double> numbers) {
    CgrSeries* found = graph.seriesAt(series);
    if (!found) return refused;
    // This check must stay before canStore, which reads two numbers. Three numbers have a result
    // of their own here, while BGR_SetItemDouble accepts them and stores the first two.
    if (numbers.size() != 2) return numbers.size() == 3 ? -3 : -2;
    if (position < 0) return refused;
    // Position 0 means after the last item: in a series of 4 items it becomes 5. This comes before
    // canStore so that the limit is checked against the real position.
    if (position == 0) position = found->itemCount() + 1;
    if (!canStore(position, numbers)) return refused;
    // Opens an empty place only inside the series. With 4 items and position 2, the old items 2 to
    // 4 become 3 to 5 and storeNumbers fills the gap. For a position past the end nothing has to
    // move, and grMakeItem provides the item.
    if (position <= found->itemCount()) found->items.insert(found->items.begin() + position - 1, std::nullopt);
    return storeNumbers(graph, *found, position, numbers);
}

// Unlike BGR_InsertItemDouble it moves no items, does not accept position 0, and returns done
// rather than the position.
int BGR_SetItemDouble(CgrGraph& graph, int series, int position, std::span<const double> numbers) {
    CgrSeries* found = graph.seriesAt(series);
    if (!found) return refused;
    if (numbers.size() != 2 && numbers.size() != 3) return badCount;
    if (position < 1 || !canStore(position, numbers)) return refused;
    storeNumbers(graph, *found, position, numbers);
    return done;
}

namespace {

enum class Place { insert, set };

// Inserts or changes an item. If a value has another type than its axis, the type of the axis can change, and this can
// delete data. So the function first checks whether the axes accept the types of all values.
int putItem(CgrGraph& graph, int series, int position, std::span<const Value> values, Place place) {
    constexpr int badCount = -2, badType = -5;
    CgrSeries* found = graph.seriesAt(series);
    if (!found || position < 0) return refused;
    if (values.empty() || values.size() > 2) return badCount;
    const auto isNothing = [](const Value& value) { return isNull(value) || grIsUndefined(value); };
    // One null or undefined value, even if it is only the x, makes the existing item at `position`
    // null. This also holds for Place::insert, so no item is added, and position 0 is refused by
    // BGR_SetItemNull.
    if (std::ranges::any_of(values, isNothing)) return BGR_SetItemNull(graph, series, position);
    // A single value is the y, and x stays an empty Value. The later steps use this to leave the
    // type of the category axis alone.
    Value x = values.size() == 2 ? values[0] : Value(), y = values.back();
    const bool goesToCategory = graph.hasCategories() && !isNull(x);  // then any position is valid
    if (!goesToCategory && position > grMaxItems) return refused;
    const GraphData xKind = grValueKind(x), yKind = grValueKind(y);
    // Both axes are asked before either is changed. If the category axis were changed first and
    // the y then refused, the chart could lose its data without getting the new item. For example,
    // a date as y is refused with -5 if the value axis holds numbers and types may not change.
    if (!isNull(x) && !grTakesDataType(graph, GraphAxis::category, xKind)) return badType;
    if (!grTakesDataType(graph, GraphAxis::value, yKind)) return badType;
    if (!isNull(x)) grChangeAxisDataType(graph, GraphAxis::category, xKind);
    grChangeAxisDataType(graph, GraphAxis::value, yKind);
    // The values are suited only now because this depends on the final types of the axes. If an
    // axis is for dates with a time, a plain date gets the time 00:00:00.
    x = grSuited(graph.axis(GraphAxis::category), x);
    y = grSuited(graph.axis(GraphAxis::value), y);
    return place == Place::insert ? grInsertItemValues(graph, *found, position, x, y)
                                  : grSetItemValues(graph, *found, position, x, y);
}

}  // namespace

int BGR_InsertItemObData(CgrGraph& graph, int series, int position, std::span<const Value> values) {
    return putItem(graph, series, position, values, Place::insert);
}
int BGR_SetItemObData(CgrGraph& graph, int series, int position, std::span<const Value> values) {
    return putItem(graph, series, position, values, Place::set);
}

int BGR_SetItemNull(CgrGraph& graph, int series, int item) {
    const FoundItem found = grFindItem(graph, series, item);
    // Tests the series and not the item: in a known series, a missing item already counts as null,
    // so the answer is done. The chart is marked as changed even then.
    if (!found.series || item < 1) return refused;
    if (found) grSetItemNull(*found.item);
    graph.changed = true;
    return done;
}
int BGR_DeleteItem(CgrGraph& graph, int series, int item) {
    const FoundItem found = grFindItem(graph, series, item);
    if (!found) return refused;
    // The later items move down by one: after item 2 of 4 is deleted, the old item 3 is item 2.
    // The categories are not touched, so in a chart with categories the moved items belong to
    // other categories than before.
    found.series->items.erase(found.series->items.begin() + item - 1);
    graph.changed = true;
    return done;
}

int BGR_GetItemLineTypeEx(const CgrGraph& graph, int series, int item, int& style, int& width) {
    const FoundItem found = grFindItem(graph, series, item);
    if (!found.series) return badSeries;
    // Reports the line that applies to the item. An item with the style ofSeries gives the line of
    // its series, so if that has width 3, the result is 3. A missing item is not an error here but
    // has the style GraphLine::missing.
    const LineLook look = !found                                          ? LineLook{GraphLine::missing}
                          : found.item->line.style == GraphLine::ofSeries ? found.series->line
                                                                          : found.item->line;
    style = static_cast<int>(look.style);
    width = look.width;
    return done;
}
int BGR_SetItemLineTypeEx(CgrGraph& graph, int series, int item, int style, int width) {
    const FoundItem found = grFindItem(graph, series, item);
    if (!found) return refused;
    return set(graph, found.item->line, lineLook(style, width));
}

int BGR_GetItemBitmapEnum(const CgrGraph& graph, int series, int item, int& symbol) {
    const FoundItem found = grFindItem(graph, series, item);
    if (!found.series) return badSeries;
    // Follows the same order as BGR_GetItemLineTypeEx: first a missing item, then the symbol of
    // the series, then the item's own symbol.
    symbol = static_cast<int>(!found                                        ? GraphSymbol::missing
                              : found.item->symbol == GraphSymbol::ofSeries ? found.series->symbol
                                                                            : found.item->symbol);
    return done;
}
int BGR_SetItemBitmapEnum(CgrGraph& graph, int series, int item, int number) {
    const GraphSymbol symbol{number};
    const FoundItem found = grFindItem(graph, series, item);
    if (!found || symbol == GraphSymbol::byName) return refused;
    found.item->symbol = symbol;
    graph.changed = true;
    // ofSeries is valid for an item and makes it follow its series again. As for a series, an
    // unknown number stays stored although the result is -2.
    return symbol == GraphSymbol::none || symbol == GraphSymbol::ofSeries || grSymbol(symbol) ? 0 : -2;
}

int BGR_GetItemPieExplodePercent(const CgrGraph& graph, int series, int item, int& percent) {
    const FoundItem found = grFindItem(graph, series, item);
    // The two failures have different codes: refused for a missing item in a known series,
    // badSeries for an unknown series.
    if (!found) return found.series ? refused : badSeries;
    percent = found.item->explode;
    return done;
}
int BGR_SetItemPieExplodePercent(CgrGraph& graph, int series, int item, int percent) {
    const FoundItem found = grFindItem(graph, series, item);
    // A percent out of range is refused and the old one stays. It is not moved to the nearest
    // limit, as the percents of whole charts are.
    if (!found || percent < 0 || percent > maxExplode) return refused;
    return set(graph, found.item->explode, percent);
}
