/*
 * Copies the attributes of a graph object to its chart, converting the numbers of the definition
 * to chart codes and limiting them to allowed ranges. An attribute that is missing usually leaves
 * the default of the chart in place. applySettings() runs the whole sequence: first the type of
 * the chart, then its colors and sizes, the three axes, and last the texts. applyFontHeights()
 * repeats only the part that depends on the zoom or the printer, and fontScaleOf() gives the
 * number by which a caller can tell that this is due.
 */
#include "engine/graph/report_settings.h"

#include "engine/expr/attr_value.h"
#include "engine/expr/node.h"
#include "engine/graph/data.h"
#include "engine/layout/looks.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

// Definitions contain numbers for the type of a chart, the style of a line and so on. These functions convert them to
// the codes in codes.h, which are mostly other numbers.
GraphType typeFrom(int number) {
    // Searches the facts of the chart types for the number. A number that belongs to no type gives
    // a bar chart.
    const auto found =
        std::ranges::find(allKinds<GraphType>, number, [](GraphType type) { return graphTypeFacts(type)->number; });
    return found == allKinds<GraphType>.end() ? GraphType::bar : *found;
}
// 0 means no line, and 1 to 5 are one higher than the codes, so 3 becomes GraphLine{2}. Other
// numbers give a solid line.
GraphLine lineFrom(int number) {
    return number == 0 ? GraphLine::none : number >= 1 && number <= 5 ? GraphLine{number - 1} : GraphLine::solid;
}
GraphTick tickFrom(int number) { return number >= 1 && number <= 4 ? GraphTick{number - 1} : GraphTick::outside; }
GraphScale scaleFrom(int number) { return number >= 1 && number <= 3 ? GraphScale{number - 1} : GraphScale::linear; }
int valueTypeFrom(int number) { return number >= 1 && number <= 4 ? number - 1 : 0; }
// Here the numbers equal the codes, so a cast and a range check are enough. Numbers outside the
// range fall back to the default unit.
GraphUnit unitFrom(int number) {
    const auto unit = static_cast<GraphUnit>(number);
    return unit > GraphUnit::byDefault && unit <= GraphUnit::microseconds ? unit : GraphUnit::byDefault;
}
GraphSort sortFrom(int number) {
    const auto sort = static_cast<GraphSort>(number);
    return sort > GraphSort::none && sort <= GraphSort::descending ? sort : GraphSort::none;
}
LegendPlace legendFrom(int number) {
    return number >= 0 && number <= static_cast<int>(LegendPlace::top) ? LegendPlace{number} : LegendPlace::bottom;
}
// Everything but right and center becomes left, including alignments that a chart does not have.
GraphAlignment alignmentFrom(int number) {
    const TextAlignment alignment{number};
    return alignment == TextAlignment::right    ? GraphAlignment::right
           : alignment == TextAlignment::center ? GraphAlignment::center
                                                : GraphAlignment::left;
}
int asItIs(int number) { return number; }

// A transparent color is a marker and not a real color, so it must skip the conversion.
std::uint32_t colorFrom(std::uint32_t number) { return isTransparent(number) ? number : vxColorToRGB(number); }

// Judges the whole list by its first item, which must exist; applyAxis() checks that before the
// call. Booleans are shown as text, and dates get the type that also has a time.
GraphData dataTypeOf(const Attr& list) {
    switch (vxExprResultType(list->items.front().get())) {
        case ResultType::text:
        case ResultType::boolean:
            return GraphData::text;
        case ResultType::number:
            return GraphData::number;
        case ResultType::time:
            return GraphData::time;
        case ResultType::date:
            return GraphData::dateTime;
        default:
            return GraphData::none;
    }
}

// Holds only references, so it is cheap to create for one call and must not outlive the instance,
// the object or the chart.
class Settings {
public:
    Settings(VX_INSTANCE& instance, const VX_GOB_GRAPH& object, CgrGraph& graph)
        : instance_(instance), object_(object), graph_(graph) {}

    void apply() {
        // The type comes first because later steps ask the chart about itself: its base, whether
        // bars may overlap and which data types an axis accepts.
        grSetGraphType(graph_, typeFrom(numberOf(instance_, object_.graphType)));
        graph_.border = false;  // the object has its own border
        graph_.title = {};
        // Clears the labels here because applyAxis() sets one only if the axis has data and the
        // definition has a label.
        for (CgrAxis& axis : graph_.axes) axis.label = {};
        applyColors();
        take(object_.perspective, [&](int value) { graph_.perspective = std::clamp(value, 1, 100); });
        take(object_.rotation, [&](int value) { graph_.rotation = std::clamp(value, -90, 90); });
        take(object_.elevation, [&](int value) { graph_.elevation = std::clamp(value, -90, 90); });
        // Percentages become factors: a depth of 150 becomes 1.5, and 5 is raised to 10 and
        // becomes 0.1.
        take(object_.depth, [&](int value) { graph_.depth = std::clamp(value, 10, 500) / 100.0; });
        take(object_.spacing, [&](int value) { graph_.gap = std::clamp(value, 0, 999) / 100.0; });
        if (graph_.barsMayOverlap())
            take(object_.overlapPercent, [&](int value) { graph_.overlap = std::clamp(value, 0, 100) / 100.0; });
        if (object_.title) graph_.title = vxEvalStringAttr(instance_, object_.title);
        graph_.plotsNulls = numberOf(instance_, object_.plotNullData) != 0;
        applyAxis(object_.series, GraphAxis::series);
        applyAxis(object_.category, GraphAxis::category);
        applyAxis(object_.values, GraphAxis::value);
        take(object_.legend, [&](int value) { graph_.legend.place = legendFrom(value); });
        forEachText([&](const GraphTextAttrs& given, CgrText& text) { applyText(given, text); });
    }

    // Sets only the heights and leaves colors, formats and other font settings alone. The fields
    // are written directly, so the chart must be marked as changed here.
    void applyHeights() {
        forEachText([&](const GraphTextAttrs& given, CgrText& text) { applyHeight(given, text); });
        graph_.changed = true;
    }

private:
    // Passes the number of an attribute on, or does nothing if the attribute is missing. The
    // braces in int{} make the compiler reject a result that would have to be narrowed.
    template <class Use>
    void take(const Attr& value, Use use) {
        if (value) use(int{numberOf(instance_, value)});
    }
    // For settings that need just a conversion. The type of the setting must be exactly what the
    // converter returns, so a converter for ticks cannot be used for a line by mistake.
    template <class Setting>
    void take(const Attr& value, Setting& setting, Setting (*from)(int)) {
        if (value) setting = from(numberOf(instance_, value));
    }

    void applyColors() {
        const auto apply = [&](const Attr& value, std::uint32_t& color) {
            take(value, [&](int number) { color = colorFrom(static_cast<std::uint32_t>(number)); });
        };
        apply(object_.color, graph_.colors.foreground);
        apply(object_.backColor, graph_.colors.background);
        apply(object_.shadeColor, graph_.colors.shade);
        // Runs after all three colors are known, so the axes also inherit the defaults of those
        // that are missing.
        for (CgrAxis& axis : graph_.axes) axis.colors = graph_.colors;
    }

    void applyAxis(const VX_GRAPH_AXIS& given, GraphAxis kind) {
        // Without a data expression the axis keeps all its defaults, even if other attributes are
        // given.
        if (!given.data || given.data->items.empty() || !given.data->items.front()) return;
        CgrAxis& axis = graph_.axis(kind);
        const GraphData type = dataTypeOf(given.data);
        // An unknown type is set without asking. Another type that the chart refuses is ignored,
        // and the axis keeps the one it has. This must happen before applyBounds(), which chooses
        // between numbers and moments by the data type of the axis.
        if (type == GraphData::none || grAcceptsDataType(graph_, kind, type)) grSetAxisDataType(graph_, axis, type);

        take(given.autoscale, [&](int value) { axis.autoScale = value != 0; });
        take(given.shadeBackEdge, [&](int value) { axis.shadeBackEdge = value != 0; });
        take(given.dropLines, axis.dropLines, lineFrom);
        take(given.frame, axis.frame, lineFrom);
        take(given.majorGridline, axis.majorGridLine, lineFrom);
        take(given.minorGridline, axis.minorGridLine, lineFrom);
        take(given.originLine, axis.originLine, lineFrom);
        take(given.primaryLine, axis.primaryLine, lineFrom);
        take(given.secondaryLine, axis.secondaryLine, lineFrom);
        take(given.majorTic, axis.majorTick, tickFrom);
        take(given.minorTic, axis.minorTick, tickFrom);
        take(given.majorDivisions, axis.majorDivisions, asItIs);
        take(given.minorDivisions, axis.minorDivisions, asItIs);
        take(given.scaleType, axis.scaleType, scaleFrom);
        take(given.scaleValue, axis.valueType, valueTypeFrom);
        take(given.displayEveryNLabels, axis.labelEveryN, asItIs);
        if (given.label) axis.label = vxEvalStringAttr(instance_, given.label);
        // Read as a floating-point number, because take() would only deliver whole numbers and a
        // step such as 0.5 would be lost.
        if (given.roundTo) axis.roundTo = numberFrom(given.roundTo);
        take(given.roundToUnit, axis.roundToUnit, unitFrom);
        applyBounds(given, axis);

        // The sort order belongs to the chart and not to the axis. The value axis has none.
        if (kind == GraphAxis::series) graph_.seriesSort = sortFrom(numberOf(instance_, given.sort));
        if (kind == GraphAxis::category) graph_.categorySort = sortFrom(numberOf(instance_, given.sort));
    }

    // Null counts as 0. A minimum that evaluates to null is therefore 0, which differs from a
    // minimum that is missing.
    double numberFrom(const Attr& value) {
        const double number = vxEvalDoubleAttr(instance_, value);
        return number == nullNumber ? 0 : number;
    }

    void applyBounds(const VX_GRAPH_AXIS& given, CgrAxis& axis) {
        if (axis.dataType == GraphData::number) {
            // A missing end is replaced by the present one, and then both are set or neither. With
            // a present maximum of 10, a given minimum of 20 alone changes nothing.
            const double low = given.minimumValue ? numberFrom(given.minimumValue) : axis.minimum;
            const double high = given.maximumValue ? numberFrom(given.maximumValue) : axis.maximum;
            if (low < high) std::tie(axis.minimum, axis.maximum) = std::pair(low, high);
            return;
        }
        const auto momentFrom = [&](const Attr& value) -> Value {
            const VX_DATETIME moment = value ? vxEvalDateTimeAttr(instance_, value) : nullDateTime;
            // Null only if both parts are missing; a time without a date is still a moment.
            return moment.year == ORVEX_NO_DATE && moment.hour == ORVEX_NO_TIME ? Value() : moment;
        };
        const Value low = momentFrom(given.minimumDate), high = momentFrom(given.maximumDate);
        // Unlike numbers, moments need both ends in the definition, and the first must be earlier.
        if (isNull(low) || isNull(high) || grCompareValues(low, high) >= 0) return;
        axis.minimumMoment = low;
        axis.maximumMoment = high;
    }

    // Texts

    template <class Use>
    void forEachText(Use use) {
        use(object_.titleText, graph_.titleText);
        use(object_.legendText, graph_.legend.text);
        // The object's own attributes for pie texts count only in a pie chart and only if they
        // give a color. Otherwise the pie text looks like the legend.
        const bool hasPieText =
            graph_.base == GraphBase::pie && (object_.pieText.textColor || object_.pieText.backColor);
        use(hasPieText ? object_.pieText : object_.legendText, graph_.pieText);
        // The pointers must be in the order of GraphAxis, because the loop picks them by the kind
        // of the axis.
        const ByKind<GraphAxis, const VX_GRAPH_AXIS*> given{&object_.series, &object_.category, &object_.values};
        for (CgrAxis& axis : graph_.axes) {
            use(given[axis.kind]->values, axis.valueText);
            use(given[axis.kind]->labels, axis.labelText);
        }
    }

    // Settings that are not in the definition keep their defaults: no background, and a height that follows the size of
    // the chart.
    void applyText(const GraphTextAttrs& given, CgrText& text) {
        // The text color is converted in any case, while colorFrom() lets the background stay
        // transparent.
        take(given.textColor, [&](int color) { text.colors.foreground = vxColorToRGB(std::uint32_t(color)); });
        take(given.backColor, [&](int color) { text.colors.background = colorFrom(std::uint32_t(color)); });
        text.hasOwnColors = given.textColor || given.backColor;
        take(given.alignment, text.horizontal, alignmentFrom);
        // If the definition has the format "[General]", the text keeps its default format, which suits the type of the
        // values.
        const Text format = vxEvalStringAttr(instance_, given.format);
        if (given.format && !sameName(format, u"[general]")) text.format = format;
        if (given.displayExpression) text.expression = vxEvalStringAttr(instance_, given.displayExpression);

        // Face, weight and escapement replace the defaults only if they are given. Italic,
        // underline and strikeout are copied without a check, so they overwrite what the chart
        // had.
        const FontDescription font = vxMakeLogFont(instance_, given.font);
        if (!font.face.empty()) text.font.face = font.face;
        if (given.font.weight) text.font.weight = font.weight;
        if (given.font.escapement) text.font.escapement = withinOneTurn(font.escapement);
        text.font.italic = font.italic;
        text.font.underline = font.underline;
        text.font.strikeOut = font.strikeOut;
        applyHeight(given, text);
    }

    // A height that is missing or 0 means that the size follows the chart, and so does the
    // autosize attribute, even beside a given height. In these cases the stored font height is not
    // touched. The font is made anew on each call, so that the height fits the present scale.
    void applyHeight(const GraphTextAttrs& given, CgrText& text) {
        const double height = given.font.height ? vxMakeLogFont(instance_, given.font).height : 0;
        text.autosize = height == 0 || numberOf(instance_, given.autosize) != 0;
        if (!text.autosize) text.font.height = height;
    }

    VX_INSTANCE& instance_;
    const VX_GOB_GRAPH& object_;
    CgrGraph& graph_;
};

}  // namespace

void applySettings(VX_INSTANCE& instance, const VX_GOB_GRAPH& object, CgrGraph& graph) {
    Settings(instance, object, graph).apply();
}

// Uses the vertical resolution because it is for heights. As the result is a product, a change of
// the zoom or of the resolution shows in one number.
double fontScaleOf(const VX_INSTANCE& instance) {
    const LayoutScale scale(instance);
    return vxZoomFactor(scale) * scale.pixels.down;
}

void applyFontHeights(VX_INSTANCE& instance, const VX_GOB_GRAPH& object, CgrGraph& graph) {
    Settings(instance, object, graph).applyHeights();
}
