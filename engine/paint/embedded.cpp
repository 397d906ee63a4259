// Nested reports, charts, documents and drawings. What is in them comes from rooms of their own; here stands the frame.
#include "engine/expr/attr_value.h"
#include "engine/layout/nested.h"
#include "engine/paint/context.h"

namespace {

void drawChild(VX_PAINT_CONTEXT& context, const VX_GOB_REPORT& object, const Rect& box) {
    const ChildInView child(context.instance, object, context.instance.evaluationRow, box);
    if (!child) return;
    const KeepState keep(context.device);
    context.device.setClip(context.device.clip() & Region(child.area()));
    vxPaintBands(*child, context.device);
}

}  // namespace

void vxDrawEmbeddedObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box) {
    if (const auto* report = as<VX_GOB_REPORT>(&object)) drawChild(context, *report, box);
    if (!object.sizeToDisplay) vxDrawBorder(context, box, borderOf(context, object));
}
