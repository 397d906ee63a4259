// Functions for the colours and fills of charts, series and items, and for the colours of lines.
#include "engine/graph/data.h"
#include "engine/graph/functions.h"
#include "engine/graph/result_codes.h"

namespace {

using ColorPart = std::uint32_t CgrColorSet::*;

// Changes a setting. Returns 1 if it had this value already.
template <class T>
int change(T& setting, T value) {
    // Has to be compared before the assignment, because afterwards the two are equal. The setters
    // pass this result on, so 1 is not an error: the setting is stored in both cases.
    const bool isSame = setting == value;
    setting = value;
    return isSame;
}
// Returns the colours that belong to this item alone, so that they can be changed. If there are none yet, the item gets
// a copy of the colours of its series.
CgrColorSet& ownColors(const FoundItem& found) {
    // The copy contains the whole set, not just the part that is about to change. Later changes to
    // the fill of the series, for example, no longer reach this item.
    if (!found.item->colors) found.item->colors = found.series->colors;
    return *found.item->colors;
}

// Only for reading: unlike ownColors(), it does not give the item colours of its own. In a pie,
// the colours also depend on the position of the item.
CgrColorSet shownColors(const CgrGraph& graph, const FoundItem& found, int position) {
    return graph.base == GraphBase::pie ? grSliceColors(*found.series, *found.item, position)
                                        : grColorsOf(*found.series, *found.item);
}

// Changes a colour of the chart and of its axes. Texts that have the old colour of the chart get the new one, too,
// except texts whose colours were set separately (CgrText::hasOwnColors).
int setColor(CgrGraph& graph, std::uint32_t color, ColorPart part) {
    // Kept because the loop over the texts needs the old colour after the chart already has the
    // new one.
    const std::uint32_t before = graph.colors.*part;
    const int answer = change(graph.colors.*part, color);
    // The axes take the new colour in any case, even if theirs was different from the old colour
    // of the chart.
    for (CgrAxis& axis : graph.axes) axis.colors.*part = graph.colors.*part;
    for (const GraphText code : ownTexts) {
        CgrText& text = *grTextByCode(graph, code);
        // If the chart and its title are white and the legend is yellow, a change of the chart to
        // grey makes the title grey and leaves the legend yellow.
        if (!text.hasOwnColors && text.colors.*part == before) text.colors.*part = graph.colors.*part;
    }
    // Sample data are refreshed after a change of any colour except the shade.
    if (part != &CgrColorSet::shade) grRefreshSampleData(graph);
    graph.changed = true;
    return answer;
}

// The stored colour is resolved only when it is read, and the setters store it as it was passed.
// If there is no such series, `color` is not touched.
int getColor(const CgrGraph& graph, int series, std::uint32_t& color, ColorPart part) {
    const CgrSeries* found = graph.seriesAt(series);
    if (!found) return refused;
    color = grResolveColor(found->colors.*part);
    return done;
}
// Changes the set of the series only. Items that have their own set keep it.
int setColor(CgrGraph& graph, int series, std::uint32_t color, ColorPart part) {
    CgrSeries* found = graph.seriesAt(series);
    if (!found) return refused;
    graph.changed = true;
    return change(found->colors.*part, color);
}
int getColor(const CgrGraph& graph, int series, int item, std::uint32_t& color, ColorPart part) {
    const FoundItem found = grFindItem(graph, series, item);
    if (!found) return refused;
    color = grResolveColor(shownColors(graph, found, item).*part);
    return done;
}
// The first change of one colour gives the item a full set of its own, through ownColors().
int setColor(CgrGraph& graph, int series, int item, std::uint32_t color, ColorPart part) {
    const FoundItem found = grFindItem(graph, series, item);
    if (!found) return refused;
    graph.changed = true;
    return change(ownColors(found).*part, color);
}

}  // namespace

// Defines six functions for one member of CgrColorSet: a getter and a setter each for the chart, a
// series and an item. The number of position arguments selects the matching overload of getColor()
// or setColor() above.
#define GRAPH_DEFINE_COLOR(name, member)                                                                             \
    std::uint32_t BGR_Get##name(const CgrGraph& graph) { return grResolveColor(graph.colors.member); }               \
    int BGR_Set##name(CgrGraph& graph, std::uint32_t color) { return setColor(graph, color, &CgrColorSet::member); } \
    int BGR_GetSeries##name(const CgrGraph& graph, int series, std::uint32_t& color) {                               \
        return getColor(graph, series, color, &CgrColorSet::member);                                                 \
    }                                                                                                                \
    int BGR_SetSeries##name(CgrGraph& graph, int series, std::uint32_t color) {                                      \
        return setColor(graph, series, color, &CgrColorSet::member);                                                 \
    }                                                                                                                \
    int BGR_GetItem##name(const CgrGraph& graph, int series, int item, std::uint32_t& color) {                       \
        return getColor(graph, series, item, color, &CgrColorSet::member);                                           \
    }                                                                                                                \
    int BGR_SetItem##name(CgrGraph& graph, int series, int item, std::uint32_t color) {                              \
        return setColor(graph, series, item, color, &CgrColorSet::member);                                           \
    }
// A colour that is added to this list gets all six functions here.
GRAPH_COLORS(GRAPH_DEFINE_COLOR)
#undef GRAPH_DEFINE_COLOR

int BGR_GetFill(const CgrGraph& graph) { return graph.colors.fill; }
int BGR_SetFill(CgrGraph& graph, int pattern) { return change(graph.colors.fill, pattern); }

// A fill is a pattern and not a colour, so it is returned without grResolveColor().
int BGR_GetSeriesFill(const CgrGraph& graph, int series, int& pattern) {
    const CgrSeries* found = graph.seriesAt(series);
    if (!found) return refused;
    pattern = found->colors.fill;
    return done;
}
int BGR_SetSeriesFill(CgrGraph& graph, int series, int pattern) {
    CgrSeries* found = graph.seriesAt(series);
    if (!found) return refused;
    graph.changed = true;
    return change(found->colors.fill, pattern);
}
int BGR_GetItemFill(const CgrGraph& graph, int series, int item, int& pattern) {
    const FoundItem found = grFindItem(graph, series, item);
    if (!found) return refused;
    // An item without its own set shows the fill of its series.
    pattern = found.item->colors.value_or(found.series->colors).fill;
    return done;
}
int BGR_SetItemFill(CgrGraph& graph, int series, int item, int pattern) {
    const FoundItem found = grFindItem(graph, series, item);
    if (!found) return refused;
    graph.changed = true;
    // ownColors() also copies the colours of the series, so after a change of its fill the item
    // has a complete set of its own.
    return change(ownColors(found).fill, pattern);
}

int BGR_GetSeriesLineColor(const CgrGraph& graph, int series, std::uint32_t& color) {
    const CgrSeries* found = graph.seriesAt(series);
    if (!found) return badSeries;
    // Until a line colour is set separately, lines have the foreground colour of the series.
    color = grResolveColor(found->lineColors.value_or(found->colors).foreground);
    return done;
}
int BGR_SetSeriesLineColor(CgrGraph& graph, int series, std::uint32_t color) {
    CgrSeries* found = graph.seriesAt(series);
    if (!found) return refused;
    // Must come before the change below, which needs an existing set. From then on, a new
    // foreground colour of the series no longer changes its line colour.
    if (!found->lineColors) found->lineColors = found->colors;
    graph.changed = true;
    return change(found->lineColors->foreground, color);
}
int BGR_GetItemLineColor(const CgrGraph& graph, int series, int item, std::uint32_t& color) {
    const FoundItem found = grFindItem(graph, series, item);
    // Only a missing series is an error here. If the series exists but the item does not, the
    // colour is 0 and the call succeeds.
    if (!found.series) return badSeries;
    color = found ? grResolveColor(grLineColor(*found.series, *found.item)) : 0;
    return done;
}
int BGR_SetItemLineColor(CgrGraph& graph, int series, int item, std::uint32_t color) {
    const FoundItem found = grFindItem(graph, series, item);
    if (!found) return refused;
    // Starts with the item's own colours, or else with those of the series. The foreground is
    // replaced right after this, so the choice matters only for the rest of the set.
    if (!found.item->lineColors) found.item->lineColors = found.item->colors.value_or(found.series->colors);
    graph.changed = true;
    return change(found.item->lineColors->foreground, color);
}

// Gives the item the present colours of its series but keeps its fill. With fill 1 for the series
// and 4 for the item, the item ends with the series' colours and fill 4. It is a copy, so the item
// still has its own set afterwards.
int BGR_ResetItemColors(CgrGraph& graph, int series, int item) {
    const FoundItem found = grFindItem(graph, series, item);
    if (!found) return refused;
    // Read before the next line overwrites the set that contains it.
    const int fill = found.item->colors.value_or(found.series->colors).fill;
    found.item->colors = found.series->colors;
    found.item->colors->fill = fill;
    // Removes the separate line colours, so the next BGR_SetItemLineColor() starts again from the
    // colours of the item.
    found.item->lineColors.reset();
    graph.changed = true;
    return done;
}
