#include "engine/api/graph/shown.h"

#include "engine/graph/life.h"
#include "engine/graph/report_graph.h"
#include "engine/layout/viewport.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/names.h"
#include "engine/window/window.h"
#include "platform/text/unicode.h"
#include "platform/windows/queue.h"

namespace {

constexpr std::u16string_view property = u"orvexgraph";

}  // namespace

void putChartInWindow(VX_HANDLE window, VX_HANDLE chart) {
    if (isWindow(window)) setWindowProperty(window, property, static_cast<std::intptr_t>(chart));
}
VX_HANDLE chartInWindow(VX_HANDLE window) {
    const auto chart = static_cast<VX_HANDLE>(windowProperty(window, property));
    return grFindGraph(chart) ? chart : 0;
}

VX_HANDLE chartInReport(VX_INSTANCE& instance, const char16_t* object) {
    const std::shared_ptr<CgrGraph> graph = vxGraphByName(instance, object);
    if (graph) graph->window = windowOf(instance);
    return grHandleOf(graph);
}

std::optional<Point> mouseOnChart(VX_INSTANCE& instance, const char16_t* name) {
    const auto* const object = as<VX_GOB_GRAPH>(objectNamed(instance, lowerCase(Text(name))));
    const WindowHandle window = windowOf(instance);
    if (!object || !window) return {};
    const EvaluationRow first(instance, 0);
    const Point mouse = toClient(window, cursorPosition());
    const Rect place = vxObjectClientRect(instance, *object, 0, paneAt(targetOf(instance), mouse.x));
    return Point{mouse.x - place.left, mouse.y - place.top};
}

void paintAgain(VX_HANDLE window) {
    if (!isWindow(window)) return;
    invalidate(window);
    updateWindow(window);
}
