/*
 * Translates between the codes of chart settings and their names in the message texts, and lists
 * the choices for dialogs. One table row for each kind says where its names begin, how many there
 * are and in which order they are listed. grNameOf() computes the place of a name from the code,
 * and grCodeOf() searches backwards by trying the codes from grChoices(). The codes of chart
 * elements have a gap, which both directions must treat alike.
 */
#include "engine/graph/names.h"

#include "engine/messages/messages.h"

#include <array>
#include <span>

namespace {

template <class... Codes>
constexpr std::array<int, sizeof...(Codes)> codesOf(Codes... codes) {
    return {static_cast<int>(codes)...};
}
constexpr auto dataTypeOrder =
    codesOf(GraphData::text, GraphData::number, GraphData::date, GraphData::time, GraphData::dateTime);
constexpr auto legendOrder =
    codesOf(LegendPlace::none, LegendPlace::bottom, LegendPlace::top, LegendPlace::left, LegendPlace::right);
constexpr auto tickOrder = codesOf(GraphTick::none, GraphTick::outside, GraphTick::inside, GraphTick::straddle);

// The texts follow the codes without gaps: the name of `first + n` is `texts + n`. `order` changes
// only the sequence in lists, never this relation.
struct Names {
    int first;  // code
    MessageName texts;
    int count;
    std::span<const int> order = {};  // empty if it is the order of the codes
};
// The rows must stand in the order of GraphNames, because namesOf() uses the kind as an index
// without a check.
constexpr Names all[] = {{0, MessageName::chartElements, 16},
                         {int(GraphData::text), MessageName::chartDataTypes, 5, dataTypeOrder},
                         {int(GraphText::title), MessageName::chartTexts, 9},
                         {0, MessageName::legendPlaces, 5, legendOrder},
                         {0, MessageName::chartUnits, 10},
                         {0, MessageName::scales, 3},
                         {0, MessageName::chartSorts, 3},
                         {0, MessageName::ticks, 4, tickOrder},
                         {0, MessageName::valueTypes, 4},
                         {0, MessageName::fontStyles, 4}};

// The codes from displayDefinition on do not continue those of the other elements. To find the name for such a code,
// subtract `unusedElements` from it. displayDefinition then has the same name as display.
constexpr int firstOfLast = int(GraphElement::displayDefinition),
              unusedElements = firstOfLast - int(GraphElement::display);

const Names& namesOf(GraphNames kind) { return all[static_cast<std::size_t>(kind)]; }

}  // namespace

std::optional<std::u16string_view> grNameOf(GraphNames kind, int code) {
    const Names& names = namesOf(kind);
    if (kind == GraphNames::element && code >= firstOfLast) code -= unusedElements;
    const int place = code - names.first;
    // A code outside the row would reach into the names of another kind, so it has no name.
    if (place < 0 || place >= names.count) return {};
    return messageTemplate(names.texts + place);
}

int grCodeOf(GraphNames kind, std::u16string_view name) {
    // If two codes had the same name, the one listed first would win. For elements, only codes
    // from grChoices() can result, so the shared name of display and displayDefinition gives
    // displayDefinition.
    for (const int code : grChoices(kind))
        if (grNameOf(kind, code) == name) return code;
    return grNoCode;
}

std::vector<int> grChoices(GraphNames kind) {
    const Names& names = namesOf(kind);
    if (!names.order.empty()) return {names.order.begin(), names.order.end()};
    std::vector<int> codes(names.count);
    for (std::size_t i = 0; i < codes.size(); ++i) codes[i] = names.first + static_cast<int>(i);
    // This reverses the subtraction in grNameOf(). The codes were numbered without a gap, so those
    // from display on must move up, and display itself becomes displayDefinition.
    if (kind == GraphNames::element)
        for (int& code : codes) code += code < int(GraphElement::display) ? 0 : unusedElements;
    return codes;
}

std::vector<GraphText> grTextChoices(bool ofPie) {
    using enum GraphText;
    if (ofPie) return {title, legend, pie};
    return {title, legend, seriesLabel, categoryLabel, valueLabel, series, categories, values};
}

// The default must stay at the end of each list, because callers take the last entry for it.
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
