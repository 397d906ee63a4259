// Functions for the series, items and categories of charts, and their colours.
#include "engine/graph/data.h"
#include "engine/graph/functions.h"
#include "engine/graph/symbols.h"
#include "platform/values/display_format.h"

#include <algorithm>

namespace {

constexpr int refused = -1, badSeries = -2, mostExplode = 500;

using ColorPart = std::uint32_t CgrColorSet::*;

// 1 when it is what it was.
template <class T>
int change(T& setting, T value) {
    const bool isSame = setting == value;
    setting = value;
    return isSame;
}
int setColor(std::uint32_t& stored, std::uint32_t color) { return change(stored, grResolveColor(color)); }

struct Found {
    CgrSeries* series = nullptr;
    CgrItem* item = nullptr;
    explicit operator bool() const { return item; }
};
Found find(CgrGraph& graph, int series, int item) {
    CgrSeries* found = graph.seriesAt(series);
    return {found, found ? found->item(item) : nullptr};
}
Found find(const CgrGraph& graph, int series, int item) { return find(const_cast<CgrGraph&>(graph), series, item); }

// Items share the colours of their series until one of them changes.
CgrColorSet& ownColors(const Found& found) {
    if (!found.item->colors) found.item->colors = found.series->colors;
    return *found.item->colors;
}

CgrColorSet shownColors(const CgrGraph& graph, const Found& found, int position) {
    CgrColorSet colors = found.item->colors.value_or(found.series->colors);
    if (graph.base != basePie || colors.foreground != found.series->colors.foreground) return colors;
    colors.foreground = grSeriesPaletteColor(position);
    colors.shade = grHalfColor(colors.foreground);
    return colors;
}

int getColor(const CgrGraph& graph, int series, std::uint32_t& color, ColorPart part) {
    const CgrSeries* found = graph.seriesAt(series);
    if (!found) return refused;
    color = grResolveColor(found->colors.*part);
    return 0;
}
int setColor(CgrGraph& graph, int series, std::uint32_t color, ColorPart part) {
    CgrSeries* found = graph.seriesAt(series);
    if (!found) return refused;
    graph.changed = true;
    return setColor(found->colors.*part, color);
}
int getColor(const CgrGraph& graph, int series, int item, std::uint32_t& color, ColorPart part) {
    const Found found = find(graph, series, item);
    if (!found) return refused;
    color = grResolveColor(shownColors(graph, found, item).*part);
    return 0;
}
int setColor(CgrGraph& graph, int series, int item, std::uint32_t color, ColorPart part) {
    const Found found = find(graph, series, item);
    if (!found) return refused;
    graph.changed = true;
    return setColor(ownColors(found).*part, color);
}

LineLook lineLook(int style, int width) {
    const bool hasWidth = style != lineNone && style != lineOfSeries && style != lineMissing;
    return {style, hasWidth ? width : 0};
}

const Value* partOf(const Found& found, ItemPart part) { return part == ItemPart::x ? &found.item->x : &found.item->y; }

}  // namespace

// Colours

#define GRAPH_DEFINE_COLOR(name, member)                                                               \
    std::uint32_t BGR_Get##name(const CgrGraph& graph) { return grResolveColor(graph.colors.member); } \
    int BGR_Set##name(CgrGraph& graph, std::uint32_t color) {                                          \
        const int answer = setColor(graph.colors.member, color);                                       \
        grRefreshSampleData(graph);                                                                    \
        graph.changed = true;                                                                          \
        return answer;                                                                                 \
    }                                                                                                  \
    int BGR_GetSeries##name(const CgrGraph& graph, int series, std::uint32_t& color) {                 \
        return getColor(graph, series, color, &CgrColorSet::member);                                   \
    }                                                                                                  \
    int BGR_SetSeries##name(CgrGraph& graph, int series, std::uint32_t color) {                        \
        return setColor(graph, series, color, &CgrColorSet::member);                                   \
    }                                                                                                  \
    int BGR_GetItem##name(const CgrGraph& graph, int series, int item, std::uint32_t& color) {         \
        return getColor(graph, series, item, color, &CgrColorSet::member);                             \
    }                                                                                                  \
    int BGR_SetItem##name(CgrGraph& graph, int series, int item, std::uint32_t color) {                \
        return setColor(graph, series, item, color, &CgrColorSet::member);                             \
    }
GRAPH_COLORS(GRAPH_DEFINE_COLOR)
#undef GRAPH_DEFINE_COLOR

int BGR_SetFill(CgrGraph& graph, int pattern) { return change(graph.colors.fill, pattern); }

int BGR_GetSeriesFill(const CgrGraph& graph, int series, int& pattern) {
    const CgrSeries* found = graph.seriesAt(series);
    if (!found) return refused;
    pattern = found->colors.fill;
    return 0;
}
int BGR_SetSeriesFill(CgrGraph& graph, int series, int pattern) {
    CgrSeries* found = graph.seriesAt(series);
    if (!found) return refused;
    graph.changed = true;
    return change(found->colors.fill, pattern);
}
int BGR_GetItemFill(const CgrGraph& graph, int series, int item, int& pattern) {
    const Found found = find(graph, series, item);
    if (!found) return refused;
    pattern = found.item->colors.value_or(found.series->colors).fill;
    return 0;
}
int BGR_SetItemFill(CgrGraph& graph, int series, int item, int pattern) {
    const Found found = find(graph, series, item);
    if (!found) return refused;
    graph.changed = true;
    return change(ownColors(found).fill, pattern);
}

int BGR_GetSeriesLineColor(const CgrGraph& graph, int series, std::uint32_t& color) {
    const CgrSeries* found = graph.seriesAt(series);
    if (!found) return badSeries;
    color = grResolveColor(found->lineColors.value_or(found->colors).foreground);
    return 0;
}
int BGR_SetSeriesLineColor(CgrGraph& graph, int series, std::uint32_t color) {
    CgrSeries* found = graph.seriesAt(series);
    if (!found) return refused;
    if (!found->lineColors) found->lineColors = found->colors;
    graph.changed = true;
    return setColor(found->lineColors->foreground, color);
}
int BGR_GetItemLineColor(const CgrGraph& graph, int series, int item, std::uint32_t& color) {
    const Found found = find(graph, series, item);
    if (!found.series) return badSeries;
    color = found ? grResolveColor(grLineColor(*found.series, *found.item)) : 0;
    return 0;
}
int BGR_SetItemLineColor(CgrGraph& graph, int series, int item, std::uint32_t color) {
    const Found found = find(graph, series, item);
    if (!found) return refused;
    if (!found.item->lineColors) found.item->lineColors = found.item->colors.value_or(found.series->colors);
    graph.changed = true;
    return setColor(found.item->lineColors->foreground, color);
}

int BGR_ResetItemColors(CgrGraph& graph, int series, int item) {
    const Found found = find(graph, series, item);
    if (!found) return refused;
    const int fill = found.item->colors.value_or(found.series->colors).fill;
    found.item->colors = found.series->colors;
    found.item->colors->fill = fill;
    found.item->lineColors.reset();
    graph.changed = true;
    return 0;
}

// Categories

int BGR_GetCategoryCount(const CgrGraph& graph) { return graph.categoryCount(); }

Text BGR_GetCategoryLabel(const CgrGraph& graph, int position) {
    if (position < 1 || position > graph.categoryCount()) return {};
    const Value& category = graph.categories[static_cast<std::size_t>(position - 1)];
    if (const auto* text = std::get_if<Text>(&category)) return *text;
    const CgrText& look = graph.axis(categoryAxis).valueText;
    const DisplayFormat format =
        DisplayFormat::prepare(look.format, static_cast<FormatKind>(look.dataType)).value_or(DisplayFormat());
    std::u16string label;
    if (const auto* moment = std::get_if<VX_DATETIME>(&category))
        format.formatDateTime(*moment, label);
    else
        format.formatNumber(grNumberOf(category).value_or(0), label);
    return Text(label);
}

int BGR_FindCategory(const CgrGraph& graph, const Value& category) { return grFindCategory(graph, category); }
int BGR_InsertCategory(CgrGraph& graph, int position, const Value& category) {
    return grAddCategory(graph, category, position);
}
int BGR_SetCategoryLabel(CgrGraph& graph, int position, const Value& category) {
    return grSetCategory(graph, position, category);
}
int BGR_DeleteCategory(CgrGraph& graph, const Value& category) { return grDeleteCategory(graph, category); }

// Series

int BGR_GetSeriesCount(const CgrGraph& graph) { return graph.seriesCount(); }
Text BGR_GetSeriesName(const CgrGraph& graph, int series) {
    const CgrSeries* found = graph.seriesAt(series);
    return found ? found->name : Text();
}
int BGR_GetSeriesByName(const CgrGraph& graph, std::u16string_view name) { return grFindSeries(graph, name); }
int BGR_CreateSeries(CgrGraph& graph, std::u16string_view name, int position) {
    return grAddSeries(graph, name, position);
}
int BGR_DestroySeries(CgrGraph& graph, int series) { return grRemoveSeries(graph, series); }

int BGR_SetSeriesName(CgrGraph& graph, int series, std::u16string_view name) {
    CgrSeries* found = graph.seriesAt(series);
    if (!found) return refused;
    found->name = name;
    graph.changed = true;
    return 0;
}
int BGR_SetSeriesLabel(CgrGraph& graph, int series, std::u16string_view label) {
    CgrSeries* found = graph.seriesAt(series);
    if (!found) return refused;
    found->label = label;
    graph.changed = true;
    return 0;
}

int BGR_GetSeriesOverlay(const CgrGraph& graph, int series, bool& isOverlay) {
    const CgrSeries* found = graph.seriesAt(series);
    if (!found) return badSeries;
    isOverlay = found->isOverlay;
    return 0;
}
int BGR_SetSeriesOverlay(CgrGraph& graph, int series, bool isOverlay) {
    CgrSeries* found = graph.seriesAt(series);
    if (!found) return refused;
    graph.changed = true;
    return grSetSeriesOverlay(graph, *found, series, isOverlay) ? 0 : 1;
}

int BGR_GetSeriesLineTypeEx(const CgrGraph& graph, int series, int& style, int& width) {
    const CgrSeries* found = graph.seriesAt(series);
    if (!found) return badSeries;
    style = found->line.style;
    width = found->line.width;
    return 0;
}
int BGR_SetSeriesLineTypeEx(CgrGraph& graph, int series, int style, int width) {
    CgrSeries* found = graph.seriesAt(series);
    if (!found) return refused;
    found->line = lineLook(style, width);
    graph.changed = true;
    return 0;
}

int BGR_GetSeriesBitmapEnum(const CgrGraph& graph, int series, int& symbol) {
    const CgrSeries* found = graph.seriesAt(series);
    if (!found) return badSeries;
    symbol = found->symbol;
    return 0;
}
int BGR_SetSeriesBitmapEnum(CgrGraph& graph, int series, int symbol) {
    CgrSeries* found = graph.seriesAt(series);
    if (!found || symbol == symbolByName) return refused;
    found->symbol = symbol;
    graph.changed = true;
    return symbol == symbolNone || grSymbol(symbol) ? 0 : -2;
}

// Items

int BGR_GetItemCount(const CgrGraph& graph, int series) {
    const CgrSeries* found = graph.seriesAt(series);
    return found ? found->itemCount() : refused;
}
bool BGR_ItemIsNull(const CgrGraph& graph, int series, int item) {
    const Found found = find(graph, series, item);
    return !found || found.item->isNull;
}

double BGR_GetItemNumber(const CgrGraph& graph, int series, int item, ItemPart part) {
    const Found found = find(graph, series, item);
    if (part == ItemPart::series) return found.series ? series : 0;
    if (!found || isNull(*partOf(found, part))) return 0;
    return grNumberOf(*partOf(found, part)).value_or(item);
}

Text BGR_GetItemString(const CgrGraph& graph, int series, int item, ItemPart part) {
    const Found found = find(graph, series, item);
    if (!found) return {};
    if (part == ItemPart::x) return BGR_GetCategoryLabel(graph, item);
    if (part == ItemPart::series) return found.series->name;
    const auto* text = std::get_if<Text>(&found.item->y);
    return text ? *text : Text();
}

int BGR_GetItemDateTime(const CgrGraph& graph, int series, int item, ItemPart part, VX_DATETIME& moment) {
    const Found found = find(graph, series, item);
    const auto* value = found && part != ItemPart::series ? std::get_if<VX_DATETIME>(partOf(found, part)) : nullptr;
    if (!value) return refused;
    moment = *value;
    return 0;
}

namespace {

enum class Place { insert, set };

int putItem(CgrGraph& graph, int series, int position, std::span<const Value> values, Place place) {
    constexpr int badCount = -2, badType = -5;
    CgrSeries* found = graph.seriesAt(series);
    if (!found || position < 0) return refused;
    if (values.empty() || values.size() > 2) return badCount;
    if (std::ranges::any_of(values, isNull)) return BGR_SetItemNull(graph, series, position);
    const Value x = values.size() == 2 ? values[0] : Value();
    const Value& y = values.back();
    if (!isNull(x) && !grChangeAxisDataType(graph, categoryAxis, grValueKind(x))) return badType;
    if (!grChangeAxisDataType(graph, valueAxis, grValueKind(y))) return badType;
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
    const Found found = find(graph, series, item);
    if (!found.series || item < 1) return refused;
    if (found) grSetItemNull(*found.item);
    graph.changed = true;
    return 0;
}
int BGR_DeleteItem(CgrGraph& graph, int series, int item) {
    const Found found = find(graph, series, item);
    if (!found) return refused;
    found.series->items.erase(found.series->items.begin() + item - 1);
    graph.changed = true;
    return 0;
}

int BGR_GetItemLineTypeEx(const CgrGraph& graph, int series, int item, int& style, int& width) {
    const Found found = find(graph, series, item);
    if (!found.series) return badSeries;
    const LineLook look = !found                                   ? LineLook{lineMissing}
                          : found.item->line.style == lineOfSeries ? found.series->line
                                                                   : found.item->line;
    style = look.style;
    width = look.width;
    return 0;
}
int BGR_SetItemLineTypeEx(CgrGraph& graph, int series, int item, int style, int width) {
    const Found found = find(graph, series, item);
    if (!found) return refused;
    found.item->line = lineLook(style, width);
    graph.changed = true;
    return 0;
}

int BGR_GetItemBitmapEnum(const CgrGraph& graph, int series, int item, int& symbol) {
    const Found found = find(graph, series, item);
    if (!found.series) return badSeries;
    symbol = !found                                 ? int(symbolMissing)
             : found.item->symbol == symbolOfSeries ? found.series->symbol
                                                    : found.item->symbol;
    return 0;
}
int BGR_SetItemBitmapEnum(CgrGraph& graph, int series, int item, int symbol) {
    const Found found = find(graph, series, item);
    if (!found || symbol == symbolByName) return refused;
    found.item->symbol = symbol;
    graph.changed = true;
    return symbol == symbolNone || symbol == symbolOfSeries || grSymbol(symbol) ? 0 : -2;
}

int BGR_GetItemPieExplodePercent(const CgrGraph& graph, int series, int item, int& percent) {
    const Found found = find(graph, series, item);
    if (!found) return found.series ? refused : badSeries;
    percent = found.item->explode;
    return 0;
}
int BGR_SetItemPieExplodePercent(CgrGraph& graph, int series, int item, int percent) {
    const Found found = find(graph, series, item);
    if (!found || percent < 0 || percent > mostExplode) return refused;
    found.item->explode = percent;
    graph.changed = true;
    return 0;
}
