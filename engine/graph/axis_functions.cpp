// Functions for axes. Those that only set the ends of the scale refuse a minimum that is not below the maximum.
#include "engine/graph/anchor.h"
#include "engine/graph/data.h"
#include "engine/graph/functions.h"
#include "engine/graph/result_codes.h"
#include "platform/values/date_time.h"

#include <cmath>

namespace {

// Reads and changes the settings of a graph's axes: plain settings one by one, the ends of the
// scale as numbers, moments or texts, and a whole axis through one structure. An axis keeps its
// number ends and its moment ends in separate members, and its data type decides which pair is
// shown or filled from text. Functions that set only the ends check everything before they store
// anything, so a refused call leaves the old scale in place. Changes mostly finish in set, which
// receives the graph along with the member and the new value. Setting a whole axis reuses the
// single setters and depends on the data type being set first.
constexpr int otherType = 1;

bool isNumberAxis(const CgrAxis& axis) { return axis.dataType == GraphData::number; }
// Relies on the order of GraphData: whatever is declared from dateTime to time counts as a moment,
// so a new kind placed between them would too.
bool isMomentAxis(const CgrAxis& axis) {
    return axis.dataType >= GraphData::dateTime && axis.dataType <= GraphData::time;
}

// Strict comparison: equal ends are not ascending, so a scale of zero length is refused.
bool isAscending(const Value& minimum, const Value& maximum) { return grCompareValues(maximum, minimum) > 0; }

// Copies the moment out only if the value holds one. Otherwise the caller's variable keeps what it
// had, which BGR_GetAxisValues uses to keep its markers for a missing date.
int tell(const Value& end, VX_DATETIME& moment) {
    const auto* found = std::get_if<VX_DATETIME>(&end);
    if (!found) return refused;
    moment = *found;
    return done;
}

// The data type picks the source: number axes format the number, moment axes the moment, and other
// axes ignore both. A moment axis without a stored moment gives an empty text instead of passing
// null to the formatter.
Text shown(const CgrAxis& axis, double number, const Value& moment) {
    if (isNumberAxis(axis)) return grFormatted(axis.valueText, number);
    if (!isMomentAxis(axis)) return {};
    return isNull(moment) ? Text(u"") : grFormatted(axis.valueText, moment);
}

}  // namespace

// Makes a getter and a setter for one member of the axis. Both pass the value as int, and the
// setter casts it back to the member's own type without checking its range, so settings that need
// a check have their own functions below.
#define GRAPH_DEFINE_SETTING(name, member)                                                                             \
    int BGR_GetAxis##name(const CgrGraph& graph, GraphAxis axis) { return static_cast<int>(graph.axis(axis).member); } \
    int BGR_SetAxis##name(CgrGraph& graph, GraphAxis axis, int value) {                                                \
        auto& setting = graph.axis(axis).member;                                                                       \
        return set(graph, setting, static_cast<std::remove_reference_t<decltype(setting)>>(value));                    \
    }
GRAPH_AXIS_SETTINGS(GRAPH_DEFINE_SETTING)
#undef GRAPH_DEFINE_SETTING

int BGR_SetAxisLabel(CgrGraph& graph, GraphAxis axis, const Text& text) {
    set(graph, graph.axis(axis).label, text);
    // Comes after the label is stored, so that the anchor finds the new text. A graph may have no
    // anchor.
    if (graph.outside.anchor) graph.outside.anchor->useGraph();
    return done;
}

int BGR_SetAxisLabelEveryN(CgrGraph& graph, GraphAxis axis, int n) {
    return set(graph, graph.axis(axis).labelEveryN, n);
}
int BGR_SetAxisRoundTo(CgrGraph& graph, GraphAxis axis, double step) {
    return set(graph, graph.axis(axis).roundTo, step);
}

int BGR_SetAxisRoundToUnit(CgrGraph& graph, GraphAxis axis, int unit) {
    // Indexed by the number of the axis's data type, so the rows must stay in the order of
    // GraphData. Row 4, for example, accepts the units from years to days. The ranges also rely on
    // the order of GraphUnit.
    static constexpr struct {
        GraphUnit first, last;
    } allowed[] = {{},
                   {GraphUnit::ofText, GraphUnit::ofText},
                   {GraphUnit::units, GraphUnit::units},
                   {GraphUnit::years, GraphUnit::microseconds},
                   {GraphUnit::years, GraphUnit::days},
                   {GraphUnit::hours, GraphUnit::microseconds}};
    CgrAxis& changed = graph.axis(axis);
    const auto& range = allowed[static_cast<int>(changed.dataType)];
    const auto asked = static_cast<GraphUnit>(unit);
    // The default unit is accepted for every data type; other units must lie within the row, both
    // ends included.
    if (asked != GraphUnit::byDefault && (asked < range.first || asked > range.last)) return refused;
    return set(graph, changed.roundToUnit, asked);
}

// Numbers

int BGR_SetAxisMinVal(CgrGraph& graph, GraphAxis axis, double minimum) {
    // The stored maximum takes part in the check. On a scale from 0 to 10 a minimum of 9 is
    // accepted and 10 is refused, so moving to 20 to 30 takes BGR_SetAxisMinMaxVal or setting the
    // maximum first.
    return BGR_SetAxisMinMaxVal(graph, axis, minimum, graph.axis(axis).maximum);
}
int BGR_SetAxisMaxVal(CgrGraph& graph, GraphAxis axis, double maximum) {
    return BGR_SetAxisMinMaxVal(graph, axis, graph.axis(axis).minimum, maximum);
}
int BGR_SetAxisMinMaxVal(CgrGraph& graph, GraphAxis axis, double minimum, double maximum) {
    CgrAxis& changed = graph.axis(axis);
    if (!isNumberAxis(changed)) return otherType;
    // The test for finite numbers is needed beside the comparison, because a comparison with NaN
    // is false and would let it through.
    if (!std::isfinite(minimum) || !std::isfinite(maximum) || minimum >= maximum) return refused;
    changed.minimum = minimum;
    return set(graph, changed.maximum, maximum);
}

// Dates and times

int BGR_GetAxisMinValDateTime(const CgrGraph& graph, GraphAxis axis, VX_DATETIME& minimum) {
    return tell(graph.axis(axis).minimumMoment, minimum);
}
int BGR_GetAxisMaxValDateTime(const CgrGraph& graph, GraphAxis axis, VX_DATETIME& maximum) {
    return tell(graph.axis(axis).maximumMoment, maximum);
}
// A minimum may be set while there is no maximum yet; the order is then checked when the maximum
// comes.
int BGR_SetAxisMinValDateTime(CgrGraph& graph, GraphAxis axis, const VX_DATETIME& minimum) {
    constexpr int badMinimum = -2, notAscending = -3;
    CgrAxis& changed = graph.axis(axis);
    if (!isValid(minimum)) return badMinimum;
    if (!isNull(changed.maximumMoment) && !isAscending(minimum, changed.maximumMoment)) return notAscending;
    return set(graph, changed.minimumMoment, Value(minimum));
}
// Needs a stored minimum, so on an axis without moments the minimum must be set first. The codes
// differ from those for the minimum: -3 means an invalid date here, but ends in the wrong order
// there.
int BGR_SetAxisMaxValDateTime(CgrGraph& graph, GraphAxis axis, const VX_DATETIME& maximum) {
    constexpr int badMaximum = -3, notAscending = -4;
    CgrAxis& changed = graph.axis(axis);
    if (isNull(changed.minimumMoment)) return refused;
    if (!isValid(maximum)) return badMaximum;
    if (!isAscending(changed.minimumMoment, maximum)) return notAscending;
    return set(graph, changed.maximumMoment, Value(maximum));
}
int BGR_SetAxisMinMaxValDateTime(CgrGraph& graph, GraphAxis axis, const VX_DATETIME& minimum,
                                 const VX_DATETIME& maximum) {
    constexpr int badMaximum = -2, notAscending = -3;
    if (!isValid(minimum)) return refused;
    if (!isValid(maximum)) return badMaximum;
    // Both moments are known to be valid here, and nothing has been stored yet, so returning
    // leaves the old pair whole.
    if (!isAscending(minimum, maximum)) return notAscending;
    graph.axis(axis).minimumMoment = minimum;
    return set(graph, graph.axis(axis).maximumMoment, Value(maximum));
}

// Texts

Text BGR_GetAxisMinValString(const CgrGraph& graph, GraphAxis axis) {
    return shown(graph.axis(axis), graph.axis(axis).minimum, graph.axis(axis).minimumMoment);
}
Text BGR_GetAxisMaxValString(const CgrGraph& graph, GraphAxis axis) {
    return shown(graph.axis(axis), graph.axis(axis).maximum, graph.axis(axis).maximumMoment);
}

int BGR_SetAxisMinMaxValString(CgrGraph& graph, GraphAxis axis, std::u16string_view minimum,
                               std::u16string_view maximum) {
    constexpr int badMaximum = -2, notAscending = -3;
    CgrAxis& changed = graph.axis(axis);
    if (changed.dataType == GraphData::text) return refused;
    // Both texts are read according to the data type before either is judged. If both are
    // unreadable, the caller hears about the minimum.
    const std::optional<Value> low = grValueFromText(minimum, changed.dataType),
                               high = grValueFromText(maximum, changed.dataType);
    if (!low) return refused;
    if (!high) return badMaximum;
    // Compares the values, not the characters: on a number axis "9" and "10" are ascending, though
    // as texts they would sort the other way.
    if (!isAscending(*low, *high)) return notAscending;
    // Number ends go to the number members through the number setter, whose own checks and result
    // then apply.
    if (isNumberAxis(changed)) return BGR_SetAxisMinMaxVal(graph, axis, *grNumberOf(*low), *grNumberOf(*high));
    changed.minimumMoment = *low;
    return set(graph, changed.maximumMoment, *high);
}

// All at once

namespace {

// Copies the settings that have the same names in both types and need no check.
template <class From, class To>
void copySettings(const From& from, To& to) {
    // Casts to the type of the target, so the same list serves both directions, from the
    // enumerations of the axis to the plain members of the structure and back.
    const auto copy = [](auto setting, auto& place) {
        place = static_cast<std::remove_cvref_t<decltype(place)>>(setting);
    };
    copy(from.autoScale, to.autoScale);
    copy(from.roundTo, to.roundTo);
    copy(from.majorDivisions, to.majorDivisions);
    copy(from.minorDivisions, to.minorDivisions);
    copy(from.valueType, to.valueType);
    copy(from.scaleType, to.scaleType);
    copy(from.frame, to.frame);
    copy(from.primaryLine, to.primaryLine);
    copy(from.secondaryLine, to.secondaryLine);
    copy(from.majorGridLine, to.majorGridLine);
    copy(from.minorGridLine, to.minorGridLine);
    copy(from.dropLines, to.dropLines);
    copy(from.originLine, to.originLine);
    copy(from.shadeBackEdge, to.shadeBackEdge);
    copy(from.labelEveryN, to.labelEveryN);
}

}  // namespace

int BGR_GetAxisValues(const CgrGraph& graph, GraphAxis axis, VX_AXIS_VALUES& values) {
    const CgrAxis& asked = graph.axis(axis);
    values = {};
    copySettings(asked, values);
    // Lends the axis's own characters. The pointer holds only as long as the label is neither
    // changed nor destroyed.
    values.label = asked.label.c_str();
    values.majorTic = static_cast<int>(asked.majorTick);
    values.minorTic = static_cast<int>(asked.minorTick);
    values.valueText = grLookOf(asked.valueText);
    values.labelText = grLookOf(asked.labelText);
    values.dataType = static_cast<int>(asked.dataType);
    values.roundToUnit = static_cast<int>(asked.roundToUnit);
    // Marks both dates as missing. The calls of tell below replace a marker only where a moment is
    // stored.
    values.minimumDate = values.maximumDate = {.year = ORVEX_NO_DATE, .hour = ORVEX_NO_TIME};
    // An automatic scale reports no ends: the numbers stay 0 and the dates keep their markers.
    if (asked.autoScale) return done;
    if (isNumberAxis(asked)) {
        values.minimum = asked.minimum;
        values.maximum = asked.maximum;
    }
    tell(asked.minimumMoment, values.minimumDate);
    tell(asked.maximumMoment, values.maximumDate);
    return done;
}

int BGR_SetAxisValues(CgrGraph& graph, GraphAxis axis, const VX_AXIS_VALUES& values) {
    CgrAxis& changed = graph.axis(axis);
    // Must come first, because the choice between number and moment ends and the check of the
    // rounding unit read the data type.
    BGR_SetDataType(graph, axis, GraphData{values.dataType});
    copySettings(values, changed);
    changed.majorTick = GraphTick{values.majorTic};
    changed.minorTick = GraphTick{values.minorTic};
    // Forgets the old ends, which may belong to another data type. They stay empty if the scale is
    // automatic or the new ends are refused.
    changed.minimum = changed.maximum = 0;
    changed.minimumMoment = changed.maximumMoment = {};
    if (!changed.autoScale && isNumberAxis(changed)) BGR_SetAxisMinMaxVal(graph, axis, values.minimum, values.maximum);
    if (!changed.autoScale && isMomentAxis(changed))
        BGR_SetAxisMinMaxValDateTime(graph, axis, values.minimumDate, values.maximumDate);
    BGR_SetAxisRoundToUnit(graph, axis, values.roundToUnit);
    // A null label means that the present one is kept.
    if (values.label) BGR_SetAxisLabel(graph, axis, values.label);
    BGR_SetDisplayAttributes(graph, valueTextOf(axis), values.valueText);
    return BGR_SetDisplayAttributes(graph, labelTextOf(axis), values.labelText);
}
