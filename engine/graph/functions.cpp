// Functions for whole charts and their texts.
#include "engine/graph/functions.h"

#include "engine/graph/anchor.h"
#include "engine/graph/data.h"
#include "engine/graph/result_codes.h"
#include "platform/values/display_format.h"

#include <algorithm>

namespace {

// Stores the nearest allowed value instead of refusing, and returns 1 if it had to change the
// value, otherwise 0. A rotation of 120 is stored as 90 and gives 1. The chart is marked as
// changed even if the setting stays the same.
int take(CgrGraph& graph, int& setting, int value, int lowest, int highest) {
    setting = std::clamp(value, lowest, highest);
    graph.changed = true;
    return setting != value;
}
// The limits apply to the whole percent, before it becomes a fraction. A gap of 1200 is cut to
// 999, stored as 9.99, and the answer is 1.
int takePercent(CgrGraph& graph, double& setting, int percent, int lowest, int highest) {
    int taken = 0;
    const int answer = take(graph, taken, percent, lowest, highest);
    setting = taken / 100.0;
    return answer;
}
// The added 0.5 rounds to the nearest percent, because the cast alone cuts off decimals. A stored
// 0.29 times 100 is slightly less than 29 and would otherwise be read back as 28. This works only
// for settings that are not negative.
int percentOf(double setting) { return static_cast<int>(setting * 100 + 0.5); }

// Has to be asked before a number is cast to GraphSort.
constexpr bool isSort(int order) { return order >= 0 && order <= static_cast<int>(GraphSort::descending); }

// Clears both fields together. BGR_SetDisplayAttributes uses the anchor without a check when
// anchorIsHeld is true, so the flag must not outlive the anchor.
void dropAnchor(CgrGraph& graph) {
    graph.outside.anchor.reset();
    graph.outside.anchorIsHeld = false;
}

}  // namespace

// Builds the chart mostly through the public setters, so their limits also apply to the
// definition. Their results are not used: an unknown type, for example, leaves the type that a new
// chart has.
std::shared_ptr<CgrGraph> grRecreateGraph(const VX_GRAPH_DEFINITION& definition, void* hostContext) {
    auto made = std::make_shared<CgrGraph>(Size{definition.width, definition.height}, hostContext);
    CgrGraph& graph = *made;
    graph.window = definition.window;
    BGR_SetColor(graph, definition.color);
    BGR_SetBkColor(graph, definition.backColor);
    // With defaults, the shade color is derived from the back color, and everything after the
    // colors in the definition is ignored.
    BGR_SetShadeColor(graph, definition.usesDefaults ? grHalfColor(definition.backColor) : definition.shadeColor);
    if (definition.usesDefaults) return made;

    BGR_SetGraphType(graph, GraphType{definition.type});
    graph.border = definition.border != 0;
    BGR_SetLegend(graph, definition.legend);
    // Written directly because BGR_SetOverlap refuses if the bars of this chart may not overlap,
    // and the value of the definition would then be lost. The limits are the same as there.
    graph.overlap = std::clamp(definition.overlap, 0, 100) / 100.0;
    BGR_SetGap(graph, definition.gap);
    BGR_SetElevation(graph, definition.elevation);
    BGR_SetRotation(graph, definition.rotation);
    BGR_SetPerspective(graph, definition.perspective);
    BGR_SetDepth(graph, definition.depth);
    graph.plotsNulls = definition.plotsNulls;
    // A definition without a title gives an empty title, since a null pointer cannot be assigned
    // to a text.
    graph.title = definition.title ? definition.title : u"";
    BGR_SetDisplayAttributes(graph, GraphText::legend, definition.legendText);
    BGR_SetDisplayAttributes(graph, GraphText::title, definition.titleText);
    BGR_SetAxisValues(graph, GraphAxis::series, definition.series);
    BGR_SetAxisValues(graph, GraphAxis::category, definition.category);
    BGR_SetAxisValues(graph, GraphAxis::value, definition.values);
    BGR_SetCategorySort(graph, definition.categorySort);
    BGR_SetSeriesSort(graph, definition.seriesSort);
    BGR_SetDisplayAttributes(graph, GraphText::pie, definition.pieText);
    return made;
}

int BGR_Reset(CgrGraph& graph, int mode) {
    if (mode < 0 || mode > 3) return refused;
    // The flags are those for the series axis and the category axis. Mode 0 sets both, mode 1 only
    // the first, mode 2 only the second, and mode 3 neither.
    grResetGraphData(graph, mode < 2, mode % 2 == 0);
    // Without this, a later change of the sort order would build sample data again instead of
    // sorting the real data.
    graph.sample = SampleData::none;
    return done;
}

// Settings, such as the type of a chart, its legend and its title

#define GRAPH_DEFINE_SETTING(name, member)                                                                \
    int BGR_Get##name(const CgrGraph& graph) { return static_cast<int>(graph.member); }                   \
    int BGR_Set##name(CgrGraph& graph, int value) {                                                       \
        return set(graph, graph.member, static_cast<std::remove_cvref_t<decltype(graph.member)>>(value)); \
    }
// Gives each listed setting a getter and a setter. The setter casts the number to the type of the
// member without checking its range, so a setting that needs a check must have its own function,
// as BGR_Set3D does.
GRAPH_SETTINGS(GRAPH_DEFINE_SETTING)
#undef GRAPH_DEFINE_SETTING

int BGR_SetGraphType(CgrGraph& graph, GraphType type) {
    // An unknown type must never be stored, because BGR_Set3D uses the facts of the current type
    // without checking that there are any.
    if (!graphTypeFacts(type)) return refused;
    if (!grSetGraphType(graph, type)) return asItWas;
    // Reached only if the type has really changed. An anchor that is held survives this call, and
    // its result does not affect the answer.
    BGR_DestroyExpressionAnchor(graph);
    return done;
}

int BGR_Set3D(CgrGraph& graph, int is3D) {
    // Only turning 3D on depends on the type; turning it off is possible for every chart.
    if (is3D && !graphTypeFacts(graph.type)->is3D) return refused;
    return set(graph, graph.is3D, is3D != 0);
}

int BGR_SetGap(CgrGraph& graph, int percent) { return takePercent(graph, graph.gap, percent, 0, 999); }
int BGR_GetGap(const CgrGraph& graph) { return percentOf(graph.gap); }
// Refuses if bars may not overlap, and otherwise moves the percent into 0 to 100.
int BGR_SetOverlap(CgrGraph& graph, int percent) {
    if (!graph.barsMayOverlap()) return refused;
    return takePercent(graph, graph.overlap, percent, 0, 100);
}
int BGR_GetOverlap(const CgrGraph& graph) { return percentOf(graph.overlap); }
// The depth cannot become 0: a percent of 5 is stored as 0.1, read back as 10, and answered with
// 1.
int BGR_SetDepth(CgrGraph& graph, int percent) { return takePercent(graph, graph.depth, percent, 10, 500); }
int BGR_GetDepth(const CgrGraph& graph) { return percentOf(graph.depth); }
// Angles are cut at the limits and not turned around: 100 degrees become 90, not -80.
int BGR_SetElevation(CgrGraph& graph, int degrees) { return take(graph, graph.elevation, degrees, -90, 90); }
int BGR_SetRotation(CgrGraph& graph, int degrees) { return take(graph, graph.rotation, degrees, -90, 90); }
int BGR_SetPerspective(CgrGraph& graph, int value) { return take(graph, graph.perspective, value, 1, 100); }
int BGR_SetTitle(CgrGraph& graph, const Text& text) {
    set(graph, graph.title, text);
    // An existing anchor is kept, whether or not it is held, and is updated only after the new
    // title is in place.
    if (graph.outside.anchor) graph.outside.anchor->useGraph();
    return done;
}
int BGR_SetNullDataPlotOption(CgrGraph& graph, int plotsNulls) {
    set(graph, graph.plotsNulls, plotsNulls);
    return asItWas;  // even if the setting has changed
}

// Data

int BGR_SetSeriesSort(CgrGraph& graph, int order) {
    if (!isSort(order)) return refused;
    const auto asked = static_cast<GraphSort>(order);
    if (asked == graph.seriesSort) return done;
    set(graph, graph.seriesSort, asked);
    // The new order must already be stored, since both functions get nothing but the chart. Sample
    // data are refreshed instead of sorted.
    graph.sample == SampleData::none ? grSortSeries(graph) : grRefreshSampleData(graph);
    return done;
}

int BGR_SetCategorySort(CgrGraph& graph, int order) {
    if (!isSort(order)) return refused;
    const auto asked = static_cast<GraphSort>(order);
    if (asked == graph.categorySort) return done;
    set(graph, graph.categorySort, asked);
    // The flag was about the previous order, so it must be cleared before the categories are
    // sorted by the new one.
    graph.areCategoriesInOrder = false;
    graph.sample == SampleData::none ? grSortCategories(graph) : grRefreshSampleData(graph);
    return done;
}

// While this is off, grTakesDataType accepts only the present type of an axis, and plain dates on
// an axis for dates with a time.
int BGR_SetAllowDataTypeChange(CgrGraph& graph, int isAllowed) {
    graph.typesMayChange = isAllowed != 0;
    return done;
}

int BGR_SetDataType(CgrGraph& graph, GraphAxis axis, GraphData type) {
    // Comes first, so while types may not change, even asking for the present type is refused and
    // not answered with asItWas.
    if (!graph.typesMayChange) return refused;
    if (type == graph.axis(axis).dataType) return asItWas;
    // GraphData::none asks for the axis's own default type, such as number for the value axis. It
    // has to skip this check because grAcceptsDataType rejects it. The call below then replaces it
    // and resets the data of the chart.
    if (type != GraphData::none && !grAcceptsDataType(graph, axis, type)) return refused;
    grSetAxisDataType(graph, graph.axis(axis), type);
    return done;
}

// This is more than a question: if the type is accepted, the axis takes it, which can reset the
// data. The result is 1 or 0, not one of the result codes, and an invalid axis gives 0 before the
// number is cast.
int BGR_ValidItemDataType(CgrGraph& graph, int axis, int type) {
    return isAxis(axis) && grChangeAxisDataType(graph, GraphAxis{axis}, GraphData{type});
}

int BGR_CreateTestData(CgrGraph& graph) {
    grCreateSampleData(graph, SampleData::test);
    return done;
}

int BGR_CreateSampleData(CgrGraph& graph, int threeSeries) {
    grCreateSampleData(graph, threeSeries ? SampleData::threeSeries : SampleData::oneSeries);
    return done;
}

// These functions find what is at a point of the picture, for example after a click. They look for a shape, also a
// hidden one, and then for the axis whose area contains the point.

namespace {

std::optional<GraphElement> axisAt(const CgrGraph& graph, Point point) {
    // The order matters where areas overlap: the horizontal axis wins over the vertical one, and
    // the series axis comes last.
    for (const CgrAxis* axis : {&graph.horizontalAxis(), &graph.verticalAxis(), &graph.axis(GraphAxis::series)})
        if (const GraphElement element = elementOf(axis->kind); grIsInside(point, graph.outlineOf(element)))
            return element;
    return {};
}

}  // namespace

ClickedObject BGR_GetClickedObject(const CgrGraph& graph, Point point) {
    constexpr int farAway = 1'000'000;  // larger than any chart, but can be subtracted without an overflow
    point = {std::clamp(point.x, -farAway, farAway), std::clamp(point.y, -farAway, farAway)};
    const CgrPainter* hit = graph.picture.hitTest(point);
    if (!hit) return {axisAt(graph, point)};
    // A shape whose series does not exist in the chart gives series 0. The item is passed on as it
    // is.
    return {hit->clicked, graph.seriesAt(hit->series) ? hit->series : 0, hit->item};
}

// Searches in the same way as BGR_GetClickedObject, but returns the `painter` of the shape instead
// of its `clicked` element, and without a series or an item.
std::optional<GraphElement> BGR_GetPainterObject(const CgrGraph& graph, Point point) {
    const CgrPainter* hit = graph.picture.hitTest(point);
    return hit ? std::optional(hit->painter) : axisAt(graph, point);
}

// The following functions are for the expression anchor: a hidden report in which programs can check expressions for
// the texts of a chart.

std::uintptr_t BGR_GetExpressionAnchor(CgrGraph& graph, GraphText text) {
    auto& anchor = graph.outside.anchor;
    // The report can disappear while the chart still has its anchor, so the anchor is replaced if
    // its report is no longer found. `text` matters only when an anchor is made; an existing one
    // is returned as it is.
    if (!anchor || !findInstance(anchor->report())) anchor = std::make_shared<CgrExpressionAnchor>(graph, text);
    return anchor->report();
}

int BGR_SetExpressionAnchor(CgrGraph& graph, std::uintptr_t& report, GraphText text) {
    // `report` is overwritten even if the call is refused, and is then 0.
    report = BGR_GetExpressionAnchor(graph, text);
    if (!report) return refused;
    graph.outside.anchorIsHeld = true;
    return done;
}

// Only ends the hold. The anchor itself stays until something drops it, such as the next
// BGR_SetDisplayAttributes.
int BGR_ReleaseExpressionAnchor(CgrGraph& graph) {
    graph.outside.anchorIsHeld = false;
    return done;
}

int BGR_DestroyExpressionAnchor(CgrGraph& graph) {
    if (graph.outside.anchorIsHeld) return asItWas;
    dropAnchor(graph);
    return done;
}

int BGR_GetExpressionComputeColumnNumber(CgrGraph& graph, GraphText text) {
    // The call makes sure that there is an anchor before it is used. Without a report the number
    // is 0.
    return BGR_GetExpressionAnchor(graph) ? graph.outside.anchor->fieldNumber(text) : 0;
}

// Texts

int BGR_GetDisplayAttributes(const CgrGraph& graph, GraphText code, VX_TEXT_LOOK& look) {
    const CgrText* text = grTextByCode(graph, code);
    if (!text) return refused;
    look = grLookOf(*text);
    return done;
}

int BGR_SetDisplayAttributes(CgrGraph& graph, GraphText code, const VX_TEXT_LOOK& look) {
    CgrText* text = grTextByCode(graph, code);
    if (!text) return refused;
    grSetLook(*text, look);
    // A held anchor is in use by a program, so it is updated in place. Any other anchor is
    // dropped, and the next request makes a new one from the changed chart.
    if (graph.outside.anchorIsHeld)
        graph.outside.anchor->useText(code);
    else
        dropAnchor(graph);
    graph.changed = true;
    return done;
}

// The face, format and text of the result point into `text` and are not copies. They are valid
// only while `text` exists and these strings do not change, so a caller that needs them longer
// must copy them.
VX_TEXT_LOOK grLookOf(const CgrText& text) {
    const FontDescription& font = text.font;
    return {.textColor = grResolveColor(text.colors.foreground),
            .backColor = grResolveColor(text.colors.background),
            .fill = text.colors.fill,
            .autosize = text.autosize,
            .alignment = static_cast<int>(text.horizontal),
            .height = text.autosize ? 0 : static_cast<int>(font.height),
            .escapement = font.escapement,
            .weight = font.weight,
            .italic = font.italic,
            .underline = font.underline,
            .strikeOut = font.strikeOut,
            .face = font.face.c_str(),
            .format = text.format.c_str(),
            .text = text.expression.c_str()};
}

// Sets the style and the expression of a text. If the display format is invalid, the old one is kept.
void grSetLook(CgrText& text, const VX_TEXT_LOOK& look) {
    // The shade is carried over because a VX_TEXT_LOOK has none.
    text.colors = {look.textColor, look.backColor, text.colors.shade, look.fill};
    text.hasOwnColors = true;
    const GraphAlignment alignment{look.alignment};
    // An unknown alignment becomes left; the rest of the look is still used.
    const bool isKnown = alignment >= GraphAlignment::left && alignment <= GraphAlignment::right;
    text.horizontal = isKnown ? alignment : GraphAlignment::left;
    text.autosize = look.autosize != 0;
    FontDescription& font = text.font;
    // With autosize the old height is kept. grLookOf reports 0 for such a text, so writing back a
    // look that was read would otherwise erase the height.
    if (!text.autosize) font.height = look.height;
    font.escapement = withinOneTurn(look.escapement);
    font.weight = look.weight;
    font.italic = look.italic != 0;
    font.underline = look.underline != 0;
    font.strikeOut = look.strikeOut != 0;
    // A null pointer for the face, the format or the text means that the old one stays.
    if (look.face) font.face = look.face;
    // The format is checked for the type of data that the text has now, so dataType must be right
    // before this call.
    if (look.format && DisplayFormat::prepare(look.format, static_cast<FormatKind>(text.dataType)))
        text.format = look.format;
    if (look.text) text.expression = look.text;
}

int BGR_GetFontHeight(const CgrGraph& graph, GraphText code) {
    const CgrText* text = grTextByCode(graph, code);
    return text ? static_cast<int>(text->font.height) : refused;
}

// The height is stored without limits and also while autosize is on. BGR_GetFontHeight then
// returns it, although grLookOf still reports 0.
int BGR_SetFontHeight(CgrGraph& graph, GraphText code, int height) {
    CgrText* text = grTextByCode(graph, code);
    return text ? set(graph, text->font.height, double(height)) : refused;
}
