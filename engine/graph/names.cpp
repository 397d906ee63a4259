#include "engine/graph/names.h"

#include <array>
#include <span>

namespace {

constexpr std::u16string_view elements[] = {u"Graph",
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
constexpr std::u16string_view dataTypes[] = {u"String", u"Number", u"DateTime", u"Date", u"Time"};
constexpr std::u16string_view texts[] = {u"Title",
                                         u"Series Axis Label",
                                         u"Category Axis Label",
                                         u"Value Axis Label",
                                         u"Series Axis Text",
                                         u"Category Axis Text",
                                         u"Value Axis Text",
                                         u"Legend",
                                         u"Pie Graph Labels"};
constexpr std::u16string_view legends[] = {u"(None)", u"Left", u"Right", u"Top", u"Bottom"};
constexpr std::u16string_view unitNames[] = {u"Default", u"Years",   u"Months",       u"Days",  u"Hours",
                                             u"Minutes", u"Seconds", u"Microseconds", u"Units", u"Default"};
constexpr std::u16string_view scales[] = {u"Linear", u"Log 10", u"Log e"};
constexpr std::u16string_view sorts[] = {u"Unsorted", u"Ascending", u"Descending"};
constexpr std::u16string_view ticks[] = {u"(None)", u"Inside", u"Outside", u"Straddle"};
constexpr std::u16string_view valueTypes[] = {u"Actual", u"Cumulative", u"Percentage", u"Cum Percent"};
constexpr std::u16string_view fontStyles[] = {u"Normal", u"Italic", u"Bold", u"Bold Italic"};

template <class... Codes>
constexpr std::array<int, sizeof...(Codes)> codesOf(Codes... codes) {
    return {static_cast<int>(codes)...};
}
constexpr auto dataTypeOrder =
    codesOf(GraphData::text, GraphData::number, GraphData::date, GraphData::time, GraphData::dateTime);
constexpr auto legendOrder =
    codesOf(LegendPlace::none, LegendPlace::bottom, LegendPlace::top, LegendPlace::left, LegendPlace::right);
constexpr auto tickOrder = codesOf(GraphTick::none, GraphTick::outside, GraphTick::inside, GraphTick::straddle);

struct Names {
    int first;  // code
    std::span<const std::u16string_view> names;
    std::span<const int> order = {};  // where it is not that of the codes
};
constexpr Names all[] = {{0, elements},
                         {int(GraphData::text), dataTypes, dataTypeOrder},
                         {int(GraphText::title), texts},
                         {0, legends, legendOrder},
                         {0, unitNames},
                         {0, scales},
                         {0, sorts},
                         {0, ticks, tickOrder},
                         {0, valueTypes},
                         {0, fontStyles}};

// Between the codes of the last elements and those before
constexpr int firstOfLast = int(GraphElement::displayDefinition),
              unusedElements = firstOfLast - int(GraphElement::display);

const Names& namesOf(GraphNames kind) { return all[static_cast<std::size_t>(kind)]; }

}  // namespace

std::optional<std::u16string_view> grNameOf(GraphNames kind, int code) {
    const Names& names = namesOf(kind);
    if (kind == GraphNames::element && code >= firstOfLast) code -= unusedElements;
    const int place = code - names.first;
    if (place < 0 || place >= static_cast<int>(names.names.size())) return {};
    return names.names[place];
}

int grCodeOf(GraphNames kind, std::u16string_view name) {
    for (const int code : grChoices(kind))
        if (grNameOf(kind, code) == name) return code;
    return grNoCode;
}

std::vector<int> grChoices(GraphNames kind) {
    const Names& names = namesOf(kind);
    if (!names.order.empty()) return {names.order.begin(), names.order.end()};
    std::vector<int> codes(names.names.size());
    for (std::size_t i = 0; i < codes.size(); ++i) codes[i] = names.first + static_cast<int>(i);
    if (kind == GraphNames::element)
        for (int& code : codes) code += code < int(GraphElement::display) ? 0 : unusedElements;
    return codes;
}

std::vector<GraphText> grTextChoices(bool ofPie) {
    using enum GraphText;
    if (ofPie) return {title, legend, pie};
    return {title, legend, seriesLabel, categoryLabel, valueLabel, series, categories, values};
}

std::vector<GraphUnit> grUnitChoices(GraphData type) {
    using enum GraphUnit;
    switch (type) {
        case GraphData::text:
            return {ofText};
        case GraphData::number:
            return {units};
        case GraphData::dateTime:
            return {years, months, days, hours, minutes, seconds, microseconds, byDefault};
        case GraphData::date:
            return {years, months, days, byDefault};
        case GraphData::time:
            return {hours, minutes, seconds, microseconds, byDefault};
        default:
            return {byDefault};
    }
}
