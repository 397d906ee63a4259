// The kinds of values that a chart takes on its axes, and what becomes of its data when one of them changes.
#include "engine/graph/data.h"
#include "engine/graph/moments.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"

#include <algorithm>

namespace {

// What has no form for times shows them as such, and the other way round.
void suitFormat(CgrText& text) {
    if (text.dataType == dataTime && sameName(text.format, u"[general]")) text.format = u"[TIME]";
    if (text.dataType != dataTime && sameName(text.format, u"[time]")) text.format = u"[General]";
}

void use(CgrAxis& axis, int type) {
    axis.dataType = axis.valueText.dataType = type;
    axis.roundToUnit = type == dataText     ? GraphUnit::ofText
                       : type == dataNumber ? GraphUnit::units
                                            : GraphUnit::byDefault;
    suitFormat(axis.valueText);
}

bool isDated(int type) { return type == dataDate || type == dataDateTime; }

template <class Visit>  // every value that the chart has for an axis
void forEachValueOf(CgrGraph& graph, int axis, Visit visit) {
    if (axis == categoryAxis)
        for (Value& category : graph.categories) visit(category);
    for (CgrSeries& series : graph.series)
        for (auto& item : series.items)
            if (item && !item->isNull) visit(axis == categoryAxis ? item->x : item->y);
}

// 0 without any; dates with and without a time are dates with one.
int typeOfData(CgrGraph& graph, int axis) {
    int type = 0;
    forEachValueOf(graph, axis, [&](const Value& value) {
        const int each = grValueKind(value);
        if (type == 0 || (isDated(type) && each == dataDateTime)) type = each;
    });
    return type;
}

}  // namespace

bool grAcceptsDataType(const CgrGraph& graph, int axis, int type) {
    if (type < dataText || type > dataTime) return false;
    if (axis == seriesAxis) return type == dataText;
    if (axis == categoryAxis) return graph.base != baseScatter || type != dataText;
    return type != dataText && (type == dataNumber || (graph.base != basePie && !graph.isStacked));
}

int grOwnDataType(const CgrGraph& graph, int axis) {
    const bool isText = axis == seriesAxis || (axis == categoryAxis && graph.base != baseScatter);
    return isText ? dataText : dataNumber;
}

void grSetAxisDataType(CgrGraph& graph, CgrAxis& axis, int type) {
    use(axis, type ? type : grOwnDataType(graph, axis.kind));
    const SampleData sample = graph.sample;
    grResetGraphData(graph, axis.kind == seriesAxis, axis.kind == categoryAxis);
    if (sample != SampleData::none) grCreateSampleData(graph, sample);
}

bool grTakesDataType(const CgrGraph& graph, int axis, int type) {
    const int now = graph.axis(axis).dataType;
    return grAcceptsDataType(graph, axis, type) &&
           (graph.typesMayChange || now == type || (now == dataDateTime && type == dataDate));
}

bool grChangeAxisDataType(CgrGraph& graph, int axis, int type) {
    if (!grTakesDataType(graph, axis, type)) return false;
    CgrAxis& changed = graph.axis(axis);
    if (changed.dataType == type || (changed.dataType == dataDateTime && type == dataDate)) return true;
    if (changed.dataType == dataDate && type == dataDateTime) {
        use(changed, type);
        forEachValueOf(graph, axis, [&](Value& value) { value = grSuited(changed, value); });
        graph.changed = true;
        return true;
    }
    grSetAxisDataType(graph, changed, type);
    return true;
}

Value grSuited(const CgrAxis& axis, const Value& value) {
    if (axis.dataType != dataDateTime || grValueKind(value) != dataDate) return value;
    return joinDateTime(std::get<VX_DATETIME>(value), *makeTime(0, 0, 0));
}

void grKeepDataTypes(CgrGraph& graph, const std::array<bool, 3>& followsChart) {
    for (CgrAxis& axis : graph.axes) {
        const int own = grOwnDataType(graph, axis.kind);
        const int held = graph.sample == SampleData::none ? typeOfData(graph, axis.kind) : 0;
        const int wanted = held ? held : followsChart[axis.kind] ? own : axis.dataType;
        // Dates may stand alone on an axis of dates with times.
        if (wanted == dataDate && axis.dataType == dataDateTime && grAcceptsDataType(graph, axis.kind, dataDateTime))
            continue;
        const int type = grAcceptsDataType(graph, axis.kind, wanted) ? wanted : own;
        if (type != axis.dataType) use(axis, type);
    }
}
