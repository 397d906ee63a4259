// Nested reports, charts, documents and drawings. What is in them comes from rooms of their own; here stands the frame.
#include "engine/expr/attr_value.h"
#include "engine/paint/context.h"

void vxDrawEmbeddedObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box) {
    if (!object.sizeToDisplay) vxDrawBorder(context, box, borderOf(context, object));
}
