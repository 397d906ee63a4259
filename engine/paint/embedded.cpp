// Draws nested reports and charts, with their frames.
#include "engine/graph/paint.h"
#include "engine/graph/report_graph.h"
#include "engine/layout/nested.h"
#include "engine/layout/objects.h"
#include "engine/paint/context.h"

namespace {

// The nested report is painted by the same function as the outer one, so reports can be nested in
// nested reports. The row is the one that the caller has set as evaluation row.
void drawChild(VX_PAINT_CONTEXT& context, const VX_GOB_REPORT& object, const Rect& box) {
    const ChildInView child(context.instance, object, context.instance.evaluationRow(), box);
    if (!child) return;
    const KeepState keep(context.device);
    const int frame = widestBorder(*child);
    const auto [left, top, right, bottom] = child.area();
    // Objects at the left or right edge can have frames outside the area, so the clip is wider
    // there. With a border of 3 pixels, an area from 100 to 300 is clipped at 97 and 303. Top and
    // bottom stay as they are.
    context.device.setClip(context.device.clip() & Region(Rect{left - frame, top, right + frame, bottom}));
    vxPaintBands(*child, context.device);
}

void drawGraph(VX_PAINT_CONTEXT& context, const VX_GOB_GRAPH& object, const Rect& box) {
    const std::shared_ptr<CgrGraph> graph = vxGraphGobBuildGraph(context.instance, object, box.size());
    // Without a graph the box stays empty, but the caller still draws its border.
    if (!graph) return;
    if (context.isPrinted())
        grDrawElsewhere(*graph, context.device, box);
    else
        grShowGraph(*graph, context.device, box);
}

}  // namespace

void drawEmbeddedObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box) {
    if (const auto* report = as<VX_GOB_REPORT>(&object)) drawChild(context, *report, box);
    if (const auto* graph = as<VX_GOB_GRAPH>(&object)) drawGraph(context, *graph, box);
    // The frame of a nested report is drawn later, with drawNestedFrame().
    if (!object.sizeToDisplay && object.kind != ObjectKind::report)
        vxDrawBorder(context, box, borderOf(context, object));
}

void drawNestedFrame(VX_PAINT_CONTEXT& context, const VX_GOB_REPORT& object, const Rect& box) {
    // The frame surrounds the area that the nested report takes up, which need not be the whole
    // box.
    const Rect area = ChildInView(context.instance, object, context.instance.evaluationRow(), box).area();
    vxDrawBorder(context, area, borderOf(context, object));
}
