// Functions for whole charts, their texts and axes.
#include "engine/graph/functions.h"

#include "engine/graph/data.h"
#include "engine/graph/moments.h"
#include "engine/graph/paint.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

constexpr int refused = -1;

int take(CgrGraph& graph, int& setting, int value, int lowest, int highest) {
    setting = std::clamp(value, lowest, highest);
    graph.changed = true;
    return setting != value;
}
int takePercent(CgrGraph& graph, double& setting, int percent, int lowest, int highest) {
    int taken = 0;
    const int answer = take(graph, taken, percent, lowest, highest);
    setting = taken / 100.0;
    return answer;
}
int percentOf(double setting) { return static_cast<int>(setting * 100 + 0.5); }

template <class T>
int set(CgrGraph& graph, T& setting, T value) {
    setting = std::move(value);
    graph.changed = true;
    return 0;
}

std::optional<Value> valueFrom(std::u16string_view text, int dataType) {
    if (dataType == dataNumber) {
        const std::optional<double> number = parseNumber(text, NumberForm::regional);
        return number ? std::optional(Value(*number)) : std::nullopt;
    }
    for (const DateTimeMode mode : {DateTimeMode::time, DateTimeMode::date, DateTimeMode::datetime})
        if (const auto moment = parseDateTimeLeniently(text, mode)) return Value(*moment);
    return {};
}

}  // namespace

std::unique_ptr<CgrGraph> BGR_CreateGraph(void* hostContext, Size size) {
    return std::make_unique<CgrGraph>(size, hostContext);
}
std::unique_ptr<CgrGraph> BGR_CopyGraph(const CgrGraph& graph) { return std::make_unique<CgrGraph>(graph); }
void BGR_ShowGraph(CgrGraph& graph, DeviceContext& device, const Rect& place) { grShowGraph(graph, device, place); }

int BGR_Reset(CgrGraph& graph, int mode) {
    if (mode < 0 || mode > 3) return refused;
    grResetGraphData(graph, mode < 2, mode % 2 == 0);
    return 0;
}

// The look of bars, and the view

int BGR_SetGraphType(CgrGraph& graph, int type) { return grSetGraphType(graph, type) ? 0 : 1; }

int BGR_Set3D(CgrGraph& graph, bool is3D) {
    if (is3D && !graphTypeFacts(graph.type)->is3D) return refused;
    return set(graph, graph.is3D, is3D);
}

int BGR_SetGap(CgrGraph& graph, int percent) { return takePercent(graph, graph.gap, percent, 0, 999); }
int BGR_GetGap(const CgrGraph& graph) { return percentOf(graph.gap); }
int BGR_SetOverlap(CgrGraph& graph, int percent) {
    if (graph.type != graphBar && graph.type != graphColumn) return refused;
    return takePercent(graph, graph.overlap, percent, 0, 100);
}
int BGR_GetOverlap(const CgrGraph& graph) { return percentOf(graph.overlap); }
int BGR_SetDepth(CgrGraph& graph, int percent) { return takePercent(graph, graph.depth, percent, 10, 500); }
int BGR_GetDepth(const CgrGraph& graph) { return percentOf(graph.depth); }
int BGR_SetElevation(CgrGraph& graph, int degrees) { return take(graph, graph.elevation, degrees, -90, 90); }
int BGR_SetRotation(CgrGraph& graph, int degrees) { return take(graph, graph.rotation, degrees, -90, 90); }
int BGR_SetPerspective(CgrGraph& graph, int value) { return take(graph, graph.perspective, value, 1, 100); }
int BGR_SetBorder(CgrGraph& graph, bool hasBorder) { return set(graph, graph.border, hasBorder); }
int BGR_SetLegend(CgrGraph& graph, int place) { return set(graph, graph.legend.place, place); }
int BGR_SetTitle(CgrGraph& graph, std::u16string_view text) { return set(graph, graph.title, Text(text)); }
int BGR_SetNullDataPlotOption(CgrGraph& graph, bool plotsNulls) {
    set(graph, graph.plotsNulls, plotsNulls);
    return 1;
}

// Data

int BGR_SetSeriesSort(CgrGraph& graph, int order) {
    if (order == graph.seriesSort) return 0;
    set(graph, graph.seriesSort, order);
    graph.sample == SampleData::none ? grSortSeries(graph) : grRefreshSampleData(graph);
    return 0;
}

int BGR_SetCategorySort(CgrGraph& graph, int order) {
    if (order == graph.categorySort) return 0;
    set(graph, graph.categorySort, order);
    graph.sample == SampleData::none ? grSortCategories(graph) : grRefreshSampleData(graph);
    return 0;
}

int BGR_SetAllowDataTypeChange(CgrGraph& graph, bool isAllowed) {
    graph.typesMayChange = isAllowed;
    return 0;
}

int BGR_SetDataType(CgrGraph& graph, int axis, int type) {
    if (!graph.typesMayChange) return refused;
    if (type == graph.axis(axis).dataType) return 1;
    if (type != 0 && !grAcceptsDataType(graph, axis, type)) return refused;
    grSetAxisDataType(graph, graph.axis(axis), type);
    return 0;
}

int BGR_ValidItemDataType(CgrGraph& graph, int axis, int type) { return grChangeAxisDataType(graph, axis, type); }

int BGR_CreateTestData(CgrGraph& graph) {
    grCreateSampleData(graph, SampleData::test);
    return 0;
}

int BGR_CreateSampleData(CgrGraph& graph, bool threeSeries) {
    grCreateSampleData(graph, threeSeries ? SampleData::threeSeries : SampleData::oneSeries);
    return 0;
}

// Clicks

ClickedObject BGR_GetClickedObject(const CgrGraph& graph, Point point) {
    const CgrPainter hit = grClickedObject(graph, point);
    return {hit.clicked, graph.seriesAt(hit.series) ? hit.series : 0, hit.item};
}

std::u16string_view BGR_GetClickedObjectTypeName(int code) {
    static constexpr std::u16string_view names[] = {u"Graph",
                                                    u"Series",
                                                    u"Item",
                                                    u"Category",
                                                    u"Title",
                                                    u"Series Label",
                                                    u"Category Label",
                                                    u"Value Label",
                                                    u"Legend",
                                                    u"Series Axis",
                                                    u"Category Axis",
                                                    u"Value Axis",
                                                    u"Display Definition",
                                                    u"Owner",
                                                    u"None",
                                                    u"Invalid"};
    const int place = code < elementDisplayDefinition ? code : code - elementDisplayDefinition + elementDisplay;
    return place >= 0 && place < static_cast<int>(std::size(names)) ? names[place] : u"";
}

// Texts

int BGR_GetDisplayAttributes(CgrGraph& graph, int code, CgrText& look) {
    const CgrText* text = grTextByCode(graph, code);
    if (!text) return refused;
    look = *text;
    if (look.autosize) look.font.height = 0;
    return 0;
}

int BGR_SetDisplayAttributes(CgrGraph& graph, int code, const CgrText& look) {
    CgrText* text = grTextByCode(graph, code);
    if (!text) return refused;
    const CgrText before = *text;
    *text = look;
    text->vertical = before.vertical;
    text->dataType = before.dataType;
    if (text->horizontal != alignCenter && text->horizontal != alignRight) text->horizontal = alignLeft;
    if (!text->expression.given()) text->expression = before.expression;
    graph.changed = true;
    return 0;
}

int BGR_GetFontHeight(CgrGraph& graph, int code) {
    const CgrText* text = grTextByCode(graph, code);
    return text ? static_cast<int>(text->font.height) : refused;
}

int BGR_SetFontHeight(CgrGraph& graph, int code, int height) {
    CgrText* text = grTextByCode(graph, code);
    return text ? set(graph, text->font.height, double(height)) : refused;
}

// Axes

#define GRAPH_DEFINE_SETTING(name, member)                                                          \
    int BGR_GetAxis##name(const CgrGraph& graph, int axis) { return int{graph.axis(axis).member}; } \
    int BGR_SetAxis##name(CgrGraph& graph, int axis, int value) {                                   \
        auto& setting = graph.axis(axis).member;                                                    \
        return set(graph, setting, static_cast<std::remove_reference_t<decltype(setting)>>(value)); \
    }
GRAPH_AXIS_SETTINGS(GRAPH_DEFINE_SETTING)
#undef GRAPH_DEFINE_SETTING

int BGR_SetAxisLabel(CgrGraph& graph, int axis, std::u16string_view text) {
    return set(graph, graph.axis(axis).label, Text(text));
}

int BGR_SetAxisRoundTo(CgrGraph& graph, int axis, double step) { return set(graph, graph.axis(axis).roundTo, step); }

int BGR_SetAxisRoundToUnit(CgrGraph& graph, int axis, int unit) {
    static constexpr struct {
        int first, last;
    } allowed[] = {
        {}, {unitOfText, unitOfText}, {units, units}, {years, microseconds}, {years, days}, {hours, microseconds}};
    CgrAxis& changed = graph.axis(axis);
    const auto& range = allowed[changed.dataType];
    if (unit != unitDefault && (unit < range.first || unit > range.last)) return refused;
    return set(graph, changed.roundToUnit, unit);
}

Value BGR_GetAxisMinVal(const CgrGraph& graph, int axis) {
    const CgrAxis& asked = graph.axis(axis);
    return asked.dataType == dataNumber ? Value(asked.minimum) : asked.minimumMoment;
}
Value BGR_GetAxisMaxVal(const CgrGraph& graph, int axis) {
    const CgrAxis& asked = graph.axis(axis);
    return asked.dataType == dataNumber ? Value(asked.maximum) : asked.maximumMoment;
}

int BGR_SetAxisMinMaxVal(CgrGraph& graph, int axis, const Value& minimum, const Value& maximum) {
    CgrAxis& changed = graph.axis(axis);
    graph.changed = true;
    const Value low = isNull(minimum) ? BGR_GetAxisMinVal(graph, axis) : minimum;
    const Value high = isNull(maximum) ? BGR_GetAxisMaxVal(graph, axis) : maximum;
    const bool isNumber = changed.dataType == dataNumber;
    if (changed.dataType == dataText || isNumber != grNumberOf(low).has_value()) return 1;
    if (!isNull(high) && grCompareValues(low, high) >= 0) return refused;
    if (isNumber) {
        changed.minimum = *grNumberOf(low);
        changed.maximum = *grNumberOf(high);
    } else {
        changed.minimumMoment = low;
        changed.maximumMoment = high;
    }
    return 0;
}

int BGR_SetAxisMinMaxValString(CgrGraph& graph, int axis, std::u16string_view minimum, std::u16string_view maximum) {
    constexpr int badMaximum = -2, notAscending = -3;
    const int type = graph.axis(axis).dataType;
    if (type == dataText) return refused;
    const std::optional<Value> low = valueFrom(minimum, type), high = valueFrom(maximum, type);
    if (!low) return refused;
    if (!high) return badMaximum;
    return BGR_SetAxisMinMaxVal(graph, axis, *low, *high) < 0 ? notAscending : 0;
}
