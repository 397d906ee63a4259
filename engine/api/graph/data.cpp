// Exported functions for the categories, series and items of charts, and for their colours.
#include "engine/api/graph/entry.h"
#include "platform/values/date_time.h"

#include <cmath>
#include <vector>

namespace {

// Converts a value of the program. Returns std::nullopt if charts cannot have such a value.
std::optional<Value> valueFrom(const VX_CALL_VALUE& value) {
    // A null is a value that charts accept. `std::in_place` makes an optional that holds a default
    // Value, while the `{}` at the end makes an empty optional, which callers treat as a refusal.
    // Writing `{}` here would refuse nulls.
    if (value.kind == VX_CALL_NULL) return std::optional<Value>(std::in_place);
    // Infinities and NaN match no later line either, so they reach the end and are refused.
    if (value.kind == VX_CALL_NUMBER && std::isfinite(value.number)) return value.number;
    // A text without an address is refused, and does not count as a null or as an empty text.
    if (value.kind == VX_CALL_TEXT && value.text) return Text(value.text);
    // The date is checked here because the caller fills in its fields. An impossible one is
    // refused before it reaches the chart.
    if (value.kind == VX_CALL_DATETIME && isValid(value.datetime)) return value.datetime;
    if (value.kind == VX_CALL_DECIMAL) return value.decimal;
    // Reached by kinds that are not listed above, and by numbers, texts and dates that failed
    // their check.
    return {};
}

// Runs the work with a category that the program has passed as a value.
template <class Work>
Expected<int> withCategory(const VX_CALL_VALUE* value, Work work) {
    // A missing address and a value that cannot be converted both leave `category` empty, so the
    // program gets the same code for both.
    const std::optional<Value> category = value ? valueFrom(*value) : std::nullopt;
    // A null passes `valueFrom` but cannot name a category, hence the second test. The work gets a
    // reference to a local value, so it must finish with it, or copy it, before it returns. The
    // explicit `Expected` gives both branches one type, since the other branch is a Status.
    return category && !isNull(*category) ? Expected(work(*category)) : Status::badValue;
}

using PutValues = int (*)(CgrGraph& graph, int series, int position, std::span<const Value> values);

// Does the shared part of inserting and setting an item: it checks the arguments, converts the
// values and hands them to `function`. The type PutValues also picks the right overload, because
// the exported functions have the same names as those of engine/graph but take a handle instead of
// a CgrGraph.
Expected<int> put(CgrGraph& graph, int series, int position, const VX_CALL_VALUE* values, int count,
                  PutValues function) {
    // The series and the position are tested before the values, so a call with several mistakes
    // reports this one first. Position 0 is let through to `function`.
    if (!graph.seriesAt(series) || position < 0) return Status::failed;
    // An item takes one or two values. The test comes before the loop, which reads `count` entries
    // from the address of the program.
    if (!values || count < 1 || count > 2) return Status::badCount;
    // The values are collected first and the chart is called only after the loop, so a bad second
    // value leaves the chart as it was.
    std::vector<Value> converted;
    for (int i = 0; i < count; ++i) {
        const std::optional<Value> value = valueFrom(values[i]);
        // The code tells the program which value was refused: index 0 gives badFirstValue, index 1
        // gives badSecondValue. As `count` is at most 2, no other index occurs.
        if (!value) return i == 0 ? Status::badFirstValue : Status::badSecondValue;
        converted.push_back(*value);
    }
    // The vector is passed as a span, which does not own the values. They last only until this
    // call returns.
    return function(graph, series, position, converted);
}

// Makes a view of the numbers in the memory of the program, without a copy, so it is valid only
// during the call.
std::span<const double> numbersAt(const double* numbers, int count) {
    // The count is limited to 0 to 4 before the cast, because a negative int would become a huge
    // size. A count of -1 gives an empty span, and a count of 6 gives the first four numbers. The
    // address goes through `given` even if the count is 0.
    return {&given(numbers), static_cast<std::size_t>(std::clamp(count, 0, 4))};
}

// Some functions have the style and the width of a line in one number, `line`.
int styleOf(int line) { return line & 0xFF; }
// The style is in the lowest 8 bits and the width in the 16 bits above them. The shift is done
// before the mask, so a `line` of 0x0301 has style 1 and width 3.
int widthOf(int line) { return line >> 8 & 0xFFFF; }
// Reads the style of a series for the exported function that has no place for a width. The
// parameter `tellBoth` has references in its type, which selects the function of engine/graph and
// not the exported one with pointers.
int tellStyle(int* style, int (*tellBoth)(const CgrGraph&, int, int&, int&), const CgrGraph& graph, int series) {
    // `tellBoth` needs somewhere to store the width. It is dropped here, so the program receives
    // the plain style and not the combined number that the matching set function takes.
    int width = 0;
    return tellBoth(graph, series, given(style), width);
}
// The same for an item. Here the overload follows from the arguments of the direct call, as
// `graph` is a CgrGraph and not a handle.
int tellStyle(int* style, const CgrGraph& graph, int series, int item) {
    int width = 0;
    return BGR_GetItemLineTypeEx(graph, series, item, given(style), width);
}

}  // namespace

// Categories
GRAPH_FUNCTION(BGR_GetCategoryCount, (), ())
GRAPH_ANSWER(const char16_t*, BGR_GetCategoryLabel, (int position), lend(graph, BGR_GetCategoryLabel(graph, position)))
GRAPH_FUNCTION(BGR_SetCategoryLabel, (int position, const char16_t* text), (position, Text(&given(text))))
GRAPH_FUNCTION(BGR_FindCategory, (const char16_t* text), (Text(&given(text))))
GRAPH_FUNCTION(BGR_InsertCategory, (int position, const char16_t* text), (position, Text(&given(text))))
GRAPH_FUNCTION(BGR_DeleteCategory, (const char16_t* text), (Text(&given(text))))
GRAPH_ANSWER(int, BGR_FindCategoryObData, (const VX_CALL_VALUE* value),
             withCategory(value, [&](const Value& category) { return BGR_FindCategory(graph, category); }))
GRAPH_ANSWER(int, BGR_InsertCategoryObData, (int position, const VX_CALL_VALUE* value),
             withCategory(value, [&](const Value& category) { return BGR_InsertCategory(graph, position, category); }))
GRAPH_ANSWER(int, BGR_DeleteCategoryObData, (const VX_CALL_VALUE* value),
             withCategory(value, [&](const Value& category) { return BGR_DeleteCategory(graph, category); }))

// Series
GRAPH_FUNCTION(BGR_GetSeriesCount, (), ())
GRAPH_ANSWER(int, BGR_GetSeriesBySequence, (int series), graph.seriesAt(series) ? series : 0)
GRAPH_FUNCTION(BGR_GetSeriesByName, (const char16_t* name), (Text(name)))
GRAPH_FUNCTION(BGR_CreateSeries, (const char16_t* name, int position), (name, position))
GRAPH_FUNCTION(BGR_DestroySeries, (int series), (series))
GRAPH_ANSWER(const char16_t*, BGR_GetSeriesName, (int series), lend(graph, BGR_GetSeriesName(graph, series)))
GRAPH_FUNCTION(BGR_SetSeriesName, (int series, const char16_t* name), (series, name))
GRAPH_FUNCTION(BGR_SetSeriesLabel, (int series, const char16_t* label), (series, label ? label : u""))

// Items
GRAPH_FUNCTION(BGR_GetItemCount, (int series), (series))
GRAPH_FUNCTION(BGR_InsertItem, (int series, int position, double value, const char16_t* category),
               (series, position, value, category))
GRAPH_FUNCTION(BGR_SetItem, (int series, int position, double value, const char16_t* category),
               (series, position, value, category))
GRAPH_FUNCTION(BGR_InsertItemDouble, (int series, int position, const double* numbers, int count),
               (series, position, numbersAt(numbers, count)))
GRAPH_FUNCTION(BGR_SetItemDouble, (int series, int position, const double* numbers, int count),
               (series, position, numbersAt(numbers, count)))
GRAPH_ANSWER(int, BGR_InsertItemObData, (int series, int position, const VX_CALL_VALUE* values, int count),
             put(graph, series, position, values, count, BGR_InsertItemObData))
GRAPH_ANSWER(int, BGR_SetItemObData, (int series, int position, const VX_CALL_VALUE* values, int count),
             std::min(0, toHost<int>(put(graph, series, position, values, count, BGR_SetItemObData))))
GRAPH_FUNCTION(BGR_SetItemNull, (int series, int item), (series, item))
GRAPH_FUNCTION(BGR_DeleteItem, (int series, int item), (series, item))
GRAPH_FUNCTION(BGR_ItemIsNull, (int series, int item), (series, item))
GRAPH_ANSWER(double, BGR_GetItemNumber, (int series, int item, int part),
             BGR_GetItemNumber(graph, series, item, ItemPart{part}))
GRAPH_ANSWER(const char16_t*, BGR_GetItemString, (int series, int item, int part),
             lend(graph, BGR_GetItemString(graph, series, item, ItemPart{part})))
GRAPH_FUNCTION(BGR_GetItemDateTime, (int series, int item, int part, VX_DATETIME* moment),
               (series, item, ItemPart{part}, given(moment)))

#define GRAPH_COLOR_ROWS(name, member)                                                                            \
    GRAPH_ANSWER(std::uint32_t, BGR_Get##name, (), BGR_Get##name(graph))                                          \
    GRAPH_FUNCTION(BGR_Set##name, (std::uint32_t color), (color))                                                 \
    GRAPH_FUNCTION(BGR_GetSeries##name, (int series, std::uint32_t* color), (series, given(color)))               \
    GRAPH_FUNCTION(BGR_SetSeries##name, (int series, std::uint32_t color), (series, color))                       \
    GRAPH_FUNCTION(BGR_GetItem##name, (int series, int item, std::uint32_t* color), (series, item, given(color))) \
    GRAPH_FUNCTION(BGR_SetItem##name, (int series, int item, std::uint32_t color), (series, item, color))
GRAPH_COLORS(GRAPH_COLOR_ROWS)
GRAPH_ANSWER(int, BGR_SetAllColors, (std::uint32_t color), BGR_SetColor(graph, color))
GRAPH_ANSWER(int, BGR_SetAllBkColors, (std::uint32_t color), BGR_SetBkColor(graph, color))
GRAPH_FUNCTION(BGR_GetSeriesLineColor, (int series, std::uint32_t* color), (series, given(color)))
GRAPH_FUNCTION(BGR_SetSeriesLineColor, (int series, std::uint32_t color), (series, color))
GRAPH_FUNCTION(BGR_GetItemLineColor, (int series, int item, std::uint32_t* color), (series, item, given(color)))
GRAPH_FUNCTION(BGR_SetItemLineColor, (int series, int item, std::uint32_t color), (series, item, color))
GRAPH_FUNCTION(BGR_ResetItemColors, (int series, int item), (series, item))
GRAPH_FUNCTION(BGR_GetFill, (), ())
GRAPH_FUNCTION(BGR_SetFill, (int pattern), (pattern))

// Settings of series and items
#define GRAPH_SERIES_PAIR(name)                                                           \
    GRAPH_FUNCTION(BGR_GetSeries##name, (int series, int* value), (series, given(value))) \
    GRAPH_FUNCTION(BGR_SetSeries##name, (int series, int value), (series, value))
#define GRAPH_ITEM_PAIR(name)                                                                           \
    GRAPH_FUNCTION(BGR_GetItem##name, (int series, int item, int* value), (series, item, given(value))) \
    GRAPH_FUNCTION(BGR_SetItem##name, (int series, int item, int value), (series, item, value))
GRAPH_SERIES_PAIR(Fill)
GRAPH_ITEM_PAIR(Fill)
GRAPH_SERIES_PAIR(BitmapEnum)
GRAPH_ITEM_PAIR(BitmapEnum)
GRAPH_SERIES_PAIR(Overlay)
GRAPH_ITEM_PAIR(PieExplodePercent)

// Lines
GRAPH_ANSWER(int, BGR_GetSeriesLineType, (int series, int* style),
             tellStyle(style, BGR_GetSeriesLineTypeEx, graph, series))
GRAPH_ANSWER(int, BGR_SetSeriesLineType, (int series, int line),
             BGR_SetSeriesLineTypeEx(graph, series, styleOf(line), widthOf(line)))
GRAPH_FUNCTION(BGR_GetSeriesLineTypeEx, (int series, int* style, int* width), (series, given(style), given(width)))
GRAPH_FUNCTION(BGR_SetSeriesLineTypeEx, (int series, int style, int width), (series, style, width))
GRAPH_ANSWER(int, BGR_GetItemLineType, (int series, int item, int* style), tellStyle(style, graph, series, item))
GRAPH_ANSWER(int, BGR_SetItemLineType, (int series, int item, int line),
             BGR_SetItemLineTypeEx(graph, series, item, styleOf(line), widthOf(line)))
GRAPH_FUNCTION(BGR_GetItemLineTypeEx, (int series, int item, int* style, int* width),
               (series, item, given(style), given(width)))
GRAPH_FUNCTION(BGR_SetItemLineTypeEx, (int series, int item, int style, int width), (series, item, style, width))
