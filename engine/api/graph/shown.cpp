/*
 * Connects charts with the windows and reports that show them. A chart with its own window is
 * stored there as a handle in a window property, while a chart in a report is obtained by the name
 * of its object. chartUnderMouse() first updates the chart for the row under the mouse and then
 * takes its handle from chartInReport(). Both hold an operation on the report while they work.
 */
#include "engine/api/graph/shown.h"

#include "engine/graph/life.h"
#include "engine/graph/paint.h"
#include "engine/graph/report_graph.h"
#include "engine/layout/hit_test.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/life.h"
#include "engine/model/names.h"
#include "engine/window/window.h"
#include "platform/text/unicode.h"
#include "platform/windows/queue.h"

#include <algorithm>

namespace {

constexpr std::u16string_view property = u"orvexgraph";

}  // namespace

void putChartInWindow(VX_HANDLE window, VX_HANDLE chart) {
    if (isWindow(window)) setWindowProperty(window, property, static_cast<std::intptr_t>(chart));
}
VX_HANDLE chartInWindow(VX_HANDLE window) {
    const auto chart = static_cast<VX_HANDLE>(windowProperty(window, property));
    // The property can still hold the handle of a chart that no longer exists, so the handle is
    // checked at each reading.
    return grFindGraph(chart) ? chart : 0;
}

VX_HANDLE chartInReport(VX_INSTANCE& instance, const char16_t* object) {
    // If the rows have changed, the chart is made again, and the program gets an event. The program can destroy the
    // report in this event. So the report must be pinned by an operation.
    const Operation operation(instance, Operation::StartedBy::host);
    return recover(VX_HANDLE{0}, [&] {
        const std::shared_ptr<CgrGraph> graph = vxGraphByName(instance, object);
        if (graph) graph->window = windowOf(instance);
        return grHandleOf(graph);
    });
}

std::optional<PointedChart> chartUnderMouse(VX_INSTANCE& instance, const char16_t* name) {
    const Operation operation(instance, Operation::StartedBy::host);  // needed because expressions may call the program
    return recover(std::optional<PointedChart>(), [&]() -> std::optional<PointedChart> {
        const auto* const object = as<VX_GOB_GRAPH>(objectNamed(instance, lowerCase(Text(name))));
        const WindowHandle window = windowOf(instance);
        if (!object || !window) return {};
        const Point mouse = toClient(window, cursorPosition());
        const bool isOfGroup = object->range > 1;
        const Hit hit = isOfGroup ? vxHitTest(instance, mouse) : Hit();
        // If the mouse is over another object, or the hit has no valid row, the first row is used.
        const int row = hit.object == object ? std::max(0, hit.row) : 0;
        const EvaluationRow shown(instance, row);
        const Rect place = vxObjectClientRect(instance, *object, row, paneAt(targetOf(instance), mouse.x));
        if ((isOfGroup || graphOf(instance, *object)) && !place.empty())
            if (const auto graph = vxGraphGobBuildGraph(instance, *object, place.size()))
                grUpdateGraph(*graph, place.size());
        // The position is relative to the object: with the mouse at x = 130 and the object at 100,
        // it is 30.
        return PointedChart{chartInReport(instance, name), {mouse.x - place.left, mouse.y - place.top}};
    });
}

void paintAgain(VX_HANDLE window) {
    if (!isWindow(window)) return;
    // The order matters: updateWindow() paints only what has been marked as invalid.
    invalidate(window);
    updateWindow(window);
}
