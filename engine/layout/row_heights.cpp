/*
 * Gives single rows their own height and lets objects of the detail band follow it. Heights are
 * stored in the view under the id of the row. Objects get a height expression that calls
 * rowheight().
 */
#include "engine/layout/row_heights.h"

#include "engine/expr/compile.h"
#include "engine/layout/dependencies.h"
#include "engine/layout/objects.h"
#include "engine/model/column_object.h"
#include "engine/model/units.h"
#include "engine/rows/rows.h"
#include "platform/values/number_text.h"

#include <algorithm>

namespace {

bool canBeHigher(const VX_GOB& object) {
    if (object.kind == ObjectKind::compute) return true;
    const auto* column = as<VX_GOB_COLUMN>(&object);
    return column && byStyle(
                         column->edit, [](const MarkEdit&) { return true; }, [](const DropDownEdit&) { return false; },
                         [](const EditMask&) { return false; }, [](const TypedEdit&) { return true; });
}

}  // namespace

void vxSetRowRangeHeight(VX_INSTANCE& instance, int first, int end, int height) {
    const int pixels = vxUnitsToPixelsY(instance, height);
    // A negative height is stored as the equivalent of zero pixels.
    const int kept = pixels < 0 ? vxPixelsToUnitsY(instance, 0) : height;
    const auto rows = instance.rows.set->rows();
    // Positions outside the row set are skipped. The key is the row's id, not its position, so a
    // height stays with its row when the order changes.
    for (int row = std::max(0, first); row < std::min(end, static_cast<int>(rows.size())); ++row)
        instance.rows.view->ownHeights[rows[row]] = kept;
    vxLayoutRows(instance);
}

void stretchItemsToRows(VX_INSTANCE& instance) {
    for (const auto& object : instance.detail.objects) {
        if (!canBeHigher(*object)) continue;
        const Rect designed = designedRect(*object);
        std::u16string text(plainText(double(designed.height())).view());
        // The parentheses keep the expression valid if the object reaches below the band: with a
        // band of 100 and a bottom of 104, it ends in -(-4).
        text += u"\trowheight()-(";
        text += plainText(double(instance.detail.height - designed.bottom)).view();
        text += u')';
        const CompiledExpr height = vxCompileExpr(symbolsOf(instance), text, Root::whole, Written::value);
        // If the text does not compile, the object keeps its present height.
        if (!height.value) continue;
        height.value->units = Units::down;
        object->height = height.value;
        vxRegisterObjectDeps(instance, *object);
    }
    instance.hasRowDependentAttributes = true;
}
