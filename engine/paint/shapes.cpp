// Lines and shapes.
#include "engine/expr/attr_value.h"
#include "engine/layout/labels.h"
#include "engine/paint/context.h"

#include <algorithm>

namespace {

void prepare(VX_PAINT_CONTEXT& context, const VX_PEN_ATTRS& pen, const VX_BACKGROUND_ATTRS& background) {
    DeviceContext& device = context.device;
    device.setPen(penOf(context.instance, pen));
    const Background behind = backgroundOf(context.instance, background);
    device.setOpaque(behind.opaque);
    device.setBackgroundColor(behind.color);
}

void prepare(VX_PAINT_CONTEXT& context, const ShapeAttrs& shape) {
    prepare(context, shape.pen, shape.background);
    context.device.setBrush(brushOf(context.instance, shape.brush));
}

}  // namespace

void vxDrawRectangleObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box) {
    prepare(context, static_cast<const VX_GOB_RECTANGLE&>(object).shape);
    context.device.rectangle(box);
}

void vxDrawEllipseObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box) {
    prepare(context, static_cast<const VX_GOB_ELLIPSE&>(object).shape);
    context.device.ellipse(box);
}

void vxDrawRoundRectangleObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box) {
    const auto& shape = static_cast<const VX_GOB_ROUNDRECTANGLE&>(object);
    prepare(context, shape.shape);
    context.device.roundRectangle(
        box, {numberOf(context.instance, shape.ellipseWidth), numberOf(context.instance, shape.ellipseHeight)});
}

// Draws a line from corner to corner of `box`. This is the present position of the line, which can differ from its
// position in the definition (slides() in engine/layout/objects.h). The ends in the definition decide between which two
// corners the line is drawn.
void vxDrawLineObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box) {
    const auto& line = static_cast<const VX_GOB_LINE&>(object);
    prepare(context, line.pen, line.background);
    VX_INSTANCE& instance = context.instance;
    const int x1 = numberOf(instance, line.x1), x2 = numberOf(instance, line.x2);
    const int y1 = numberOf(instance, line.y1), y2 = numberOf(instance, line.y2);
    // In a label, `box`, the rectangle around the line, is cut off at the edge of the label. So the ends of the line
    // have to be moved into this rectangle.
    if (isLabelReport(instance) && line.band == &instance.detail) {
        const Point corner = {box.left - std::max(0, std::min(x1, x2)), box.top - std::max(0, std::min(y1, y2))};
        const auto within = [&](int x, int y) {
            return Point{std::clamp(x + corner.x, box.left, box.right), std::clamp(y + corner.y, box.top, box.bottom)};
        };
        return context.device.line(within(x1, y1), within(x2, y2));
    }
    const Point corner = {box.left - std::min(x1, x2), box.top - std::min(y1, y2)};
    context.device.line({x1 + corner.x, y1 + corner.y}, {x2 + corner.x, y2 + corner.y});
}
