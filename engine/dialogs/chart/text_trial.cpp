/*
 * Finds the computed field that stands for one text of a chart in the anchor's report, and changes
 * that field to try another expression or format. The constructor points the anchor at a sample
 * position, setExpression() and setFormat() write through assign(), and dataType() reads the same
 * field back. Report and field are looked up anew for each use, so no pointer to them is kept
 * between calls.
 */
#include "engine/dialogs/chart/text_trial.h"

#include "engine/expr/compile.h"
#include "engine/graph/data.h"
#include "engine/model/column_object.h"
#include "engine/props/modify.h"
#include "platform/text/unicode.h"

#include <algorithm>

// Positions count from 1. A graph without series leaves the anchor as constructed, and one without
// items gets a series but no category or item.
GraphTextTrial::GraphTextTrial(const CgrGraph& graph, GraphText code) : code_(code), anchor_(graph, code) {
    if (graph.seriesCount() == 0) return;
    anchor_.useSeries(1);
    if (grMaxItemCount(graph) == 0) return;
    anchor_.useCategory(1);
    anchor_.useItem(1, 1);
}

const VX_GOB* GraphTextTrial::field() const {
    VX_INSTANCE* const instance = report();
    if (!instance) return nullptr;
    const auto found = std::ranges::find_if(instance->objectNames, [&](const auto& each) {
        const auto* computed = as<VX_GOB_COMPUTE>(each.second);
        return computed && computed->number == anchor_.fieldNumber(code_);
    });
    return found == instance->objectNames.end() ? nullptr : found->second;
}

void GraphTextTrial::assign(std::u16string_view attribute, const Text& value) {
    if (const VX_GOB* shown = field())
        assignAttribute(*report(), std::u16string(shown->name.view()).append(attribute), value);
}

GraphTextTrial::Taken GraphTextTrial::setExpression(const Text& expression) {
    VX_INSTANCE* const instance = report();
    if (!instance) return Taken::no;
    const auto isExpression = [&](const Text& text) {
        return bool(vxCompileExpr(symbolsOf(*instance), text, Root::any, Written::expression).value);
    };
    if (isExpression(expression)) return assign(u".expression", expression), Taken::asExpression;
    // Second attempt, as a string literal: Total sales becomes "Total sales". If this does not
    // compile either, the field keeps its previous expression.
    const Text itself(u"\"" + std::u16string(expression.view()) + u"\"");
    if (!isExpression(itself)) return Taken::no;
    assign(u".expression", itself);
    // The caller puts quotes around a text that is not an expression. An empty text must stay without quotes, so it
    // counts as an expression.
    return trimmed(expression).empty() ? Taken::asExpression : Taken::asText;
}

void GraphTextTrial::setFormat(const Text& format) { assign(u".format", format); }

GraphData GraphTextTrial::dataType() const {
    const auto* computed = as<VX_GOB_COMPUTE>(field());
    const ColumnType type = computed ? columnTypeOf(computed->expression) : ColumnType::text;
    // All numeric column types become one value; the others are forced into the range from text to
    // time.
    return holdsNumbers(type) ? GraphData::number : std::clamp(GraphData{int(type)}, GraphData::text, GraphData::time);
}
