/*
 * Fetches the text that an object shows for a row, and lets expressions see the facts of the page
 * being written. exportedText() picks the source by the type of the object: a column, a computed
 * value or a text attribute. While a PagesOfText exists, the expression state of the instance
 * points to its answers.
 */
#include "engine/markup/object_text.h"

#include "engine/expr/symbols.h"
#include "engine/items/item_text.h"
#include "engine/layout/objects.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/shapes.h"
#include "engine/rows/rows.h"

#include <algorithm>

namespace {

Text withSlashes(const Text& fileName) {
    std::u16string name(fileName);
    std::replace(name.begin(), name.end(), u'\\', u'/');
    return Text(name);
}

DisplayText textOfColumn(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row) {
    const int shown = rowShownBy(instance, column, row);
    // A negative row stops here, before it can reach isInLine() or the text functions.
    if (!instance.rows.set || shown < 0 || !isInLine(instance, shown, row)) return {};
    return as<RadioButtons>(column.edit) ? vxItemDisplayText(instance, shown, column.column)
                                         : shownText(instance, column, shown);
}

}  // namespace

DisplayText exportedText(VX_INSTANCE& instance, const VX_GOB& object, int row) {
    const EvaluationRow scope(instance, rowShownBy(instance, object, row));
    // Passes the original row, because textOfColumn() calls rowShownBy() itself.
    if (const auto* column = as<VX_GOB_COLUMN>(&object)) return textOfColumn(instance, *column, row);
    if (object.kind == ObjectKind::compute) return vxComputeDisplayText(instance, object);
    if (const auto* text = as<VX_GOB_TEXT>(&object)) return {vxEvalStringAttr(instance, text->text), {}};
    if (const auto* button = as<VX_GOB_BUTTON>(&object)) return {vxEvalStringAttr(instance, button->text), {}};
    if (const auto* box = as<VX_GOB_GROUPBOX>(&object)) return {vxEvalStringAttr(instance, box->text), {}};
    if (const auto* bitmap = as<VX_GOB_BITMAP>(&object))
        return {withSlashes(vxEvalStringAttr(instance, bitmap->fileName)), {}};
    return {};
}

Text withoutKeyMarks(const Text& label) {
    constexpr std::u16string_view holdingBlank = u"&nbsp;";
    std::u16string text;
    for (std::u16string_view rest = label; !rest.empty(); rest.remove_prefix(1)) {
        // Must come before the test for a single "&", which would leave "nbsp;" in the text.
        // "&&nbsp;" does not match here and becomes "&nbsp;".
        if (rest.starts_with(holdingBlank)) {
            text += u'\u00A0';
            rest.remove_prefix(holdingBlank.size() - 1);
            continue;
        }
        if (rest.front() == u'&') rest.remove_prefix(1);
        // A label can end with a lone "&", which is dropped. Without this check, front() would
        // read from an empty view.
        if (rest.empty()) break;
        text += rest.front();
    }
    return Text(text);
}

PagesOfText::PagesOfText(VX_INSTANCE& instance, const PageFacts& facts)
    : answers_(facts), instance_(instance), before_(exprState(instance).pages) {
    exprState(instance).pages = &answers_;
}
// Puts back the previous delegate, so nested objects must end in reverse order.
PagesOfText::~PagesOfText() { exprState(instance_).pages = before_; }
