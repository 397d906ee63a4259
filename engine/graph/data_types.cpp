// The types of values that a chart accepts on its axes, and what happens to its data when the type of an axis changes.
#include "engine/graph/data.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"

namespace {

// If the data are times, replaces the general format by the one for times. Otherwise replaces the format for times by
// the general one.
void suitFormat(CgrText& text) {
    if (text.dataType == GraphData::time && sameName(text.format, u"[general]")) text.format = u"[TIME]";
    if (text.dataType != GraphData::time && sameName(text.format, u"[time]")) text.format = u"[General]";
}

void use(CgrAxis& axis, GraphData type) {
    axis.dataType = axis.valueText.dataType = type;
    axis.roundToUnit = type == GraphData::text     ? GraphUnit::ofText
                       : type == GraphData::number ? GraphUnit::units
                                                   : GraphUnit::byDefault;
    suitFormat(axis.valueText);
}

bool isDated(GraphData type) { return type == GraphData::date || type == GraphData::dateTime; }

// For the category axis, visits the categories and the x of each item. For other axes, visits the value of each item.
// Skips items without a value.
template <class Visit>
void forEachValueOf(CgrGraph& graph, GraphAxis axis, Visit visit) {
    if (axis == GraphAxis::category)
        for (Value& category : graph.categories) visit(category);
    for (CgrSeries& series : graph.series)
        for (auto& item : series.items)
            if (item && !item->isNull) visit(axis == GraphAxis::category ? item->x : item->y);
}

// The type of the data on the category axis or the value axis. It is GraphData::none if there are no data, and dateTime
// even if only some of the dates have a time.
GraphData typeOfData(CgrGraph& graph, GraphAxis axis) {
    GraphData type = GraphData::none;
    forEachValueOf(graph, axis, [&](const Value& value) {
        const GraphData each = grValueKind(value);
        if (type == GraphData::none || (isDated(type) && each == GraphData::dateTime)) type = each;
    });
    return type;
}

}  // namespace

bool grAcceptsDataType(const CgrGraph& graph, GraphAxis axis, GraphData type) {
    if (type < GraphData::text || type > GraphData::time) return false;
    if (axis == GraphAxis::series) return type == GraphData::text;
    if (axis == GraphAxis::category) return graph.hasCategories() || type != GraphData::text;
    return type != GraphData::text && (type == GraphData::number || (graph.base != GraphBase::pie && !graph.isStacked));
}

GraphData grOwnDataType(const CgrGraph& graph, GraphAxis axis) {
    const bool isText = axis == GraphAxis::series || (axis == GraphAxis::category && graph.hasCategories());
    return isText ? GraphData::text : GraphData::number;
}

void grSetAxisDataType(CgrGraph& graph, CgrAxis& axis, GraphData type) {
    use(axis, type != GraphData::none ? type : grOwnDataType(graph, axis.kind));
    const SampleData sample = graph.sample;
    grResetGraphData(graph, axis.kind == GraphAxis::series, axis.kind == GraphAxis::category);
    if (sample != SampleData::none) grCreateSampleData(graph, sample);
}

bool grTakesDataType(const CgrGraph& graph, GraphAxis axis, GraphData type) {
    const GraphData now = graph.axis(axis).dataType;
    return grAcceptsDataType(graph, axis, type) &&
           (graph.typesMayChange || now == type || (now == GraphData::dateTime && type == GraphData::date));
}

bool grChangeAxisDataType(CgrGraph& graph, GraphAxis axis, GraphData type) {
    if (!grTakesDataType(graph, axis, type)) return false;
    CgrAxis& changed = graph.axis(axis);
    if (changed.dataType == type || (changed.dataType == GraphData::dateTime && type == GraphData::date)) return true;
    if (changed.dataType == GraphData::date && type == GraphData::dateTime) {
        use(changed, type);
        forEachValueOf(graph, axis, [&](Value& value) { value = grSuited(changed, value); });
        graph.changed = true;
        return true;
    }
    grSetAxisDataType(graph, changed, type);
    return true;
}

Value grSuited(const CgrAxis& axis, const Value& value) {
    if (axis.dataType != GraphData::dateTime || grValueKind(value) != GraphData::date) return value;
    return joinDateTime(std::get<VX_DATETIME>(value), *makeTime(0, 0, 0));
}

void grKeepDataTypes(CgrGraph& graph, const ByKind<GraphAxis, bool>& followsChart) {
    for (CgrAxis& axis : graph.axes) {
        const GraphData own = grOwnDataType(graph, axis.kind);
        const GraphData held = graph.sample == SampleData::none ? typeOfData(graph, axis.kind) : GraphData::none;
        const GraphData wanted = held != GraphData::none ? held : followsChart[axis.kind] ? own : axis.dataType;
        // An axis for dates with a time also accepts dates without one.
        if (wanted == GraphData::date && axis.dataType == GraphData::dateTime &&
            grAcceptsDataType(graph, axis.kind, GraphData::dateTime))
            continue;
        const GraphData type = grAcceptsDataType(graph, axis.kind, wanted) ? wanted : own;
        if (type != axis.dataType) use(axis, type);
    }
}
