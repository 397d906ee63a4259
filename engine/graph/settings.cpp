/*
 * Transfers settings between two charts and applies axis values typed as text. Most settings are
 * read from the source and passed to the BGR_Set functions of the target, so they take the same
 * way as settings made through these functions. The looks of texts all go through copyText().
 * Typed values are first converted by grValueFromText(), and the chart stays unchanged if this
 * fails.
 */
#include "engine/graph/settings.h"

#include "engine/graph/data.h"
#include "engine/graph/result_codes.h"

namespace {

// Both charts must have a text with this code, since the pointers are not checked. The flag is
// copied last, so that it matches the source whatever setting the attributes does to it.
void copyText(const CgrGraph& from, CgrGraph& to, GraphText code) {
    const CgrText& text = *grTextByCode(from, code);
    BGR_SetDisplayAttributes(to, code, grLookOf(text));
    grTextByCode(to, code)->hasOwnColors = text.hasOwnColors;
}

}  // namespace

void grCopyMainSettings(const CgrGraph& from, CgrGraph& to) {
    BGR_SetGraphType(to, from.type);
    BGR_SetGap(to, BGR_GetGap(from));
    BGR_SetOverlap(to, BGR_GetOverlap(from));
    for (const GraphText code : {GraphText::legend, GraphText::pie, GraphText::title}) copyText(from, to, code);
    BGR_SetLegend(to, BGR_GetLegend(from));
    BGR_SetTitle(to, from.title);
    BGR_SetSeriesSort(to, static_cast<int>(from.seriesSort));
    BGR_SetCategorySort(to, static_cast<int>(from.categorySort));
}

void grCopyView(const CgrGraph& from, CgrGraph& to) {
    BGR_SetElevation(to, from.elevation);
    BGR_SetRotation(to, from.rotation);
    BGR_SetPerspective(to, from.perspective);
    BGR_SetDepth(to, BGR_GetDepth(from));
}

void grCopyAxis(const CgrGraph& from, CgrGraph& to, GraphAxis axis) {
    VX_AXIS_VALUES values;
    BGR_GetAxisValues(from, axis, values);
    BGR_SetAxisValues(to, axis, values);
    // The axis values do not include the looks of its two texts, which are copied one by one.
    for (const GraphText code : {valueTextOf(axis), labelTextOf(axis)}) copyText(from, to, code);
}

void grCopyTexts(const CgrGraph& from, CgrGraph& to) {
    for (const GraphText code : ownTexts) copyText(from, to, code);
}

int grSetAxisEnd(CgrGraph& graph, GraphAxis axis, ScaleEnd end, std::u16string_view text) {
    constexpr int hasNoScale = 1, notAscending = -2;
    CgrAxis& changed = graph.axis(axis);
    if (changed.dataType == GraphData::text) return hasNoScale;
    const std::optional<Value> typed = grValueFromText(text, changed.dataType);
    if (!typed || isNull(*typed)) return refused;
    const bool isMinimum = end == ScaleEnd::minimum;
    if (changed.dataType == GraphData::number) {
        // The value was read as a number and is not null, so there is a number to take.
        const double number = *grNumberOf(*typed);
        return (isMinimum ? BGR_SetAxisMinVal(graph, axis, number) : BGR_SetAxisMaxVal(graph, axis, number)) == 0
                   ? 0
                   : notAscending;
    }
    const Value& other = isMinimum ? changed.maximumMoment : changed.minimumMoment;
    // `order` is positive if the minimum would be below the maximum. An end that is not set cannot
    // conflict, so it counts as 1. Equal moments give 0 and are refused, as the scale would have
    // no length.
    const int order = isNull(other) ? 1 : isMinimum ? grCompareValues(other, *typed) : grCompareValues(*typed, other);
    if (order <= 0) return notAscending;
    (isMinimum ? changed.minimumMoment : changed.maximumMoment) = *typed;
    graph.changed = true;
    return 0;
}

int grSetAxisRoundToText(CgrGraph& graph, GraphAxis axis, std::u16string_view text) {
    const std::optional<Value> step = grValueFromText(text, GraphData::number);
    return step && !isNull(*step) ? BGR_SetAxisRoundTo(graph, axis, *grNumberOf(*step)) : refused;
}
