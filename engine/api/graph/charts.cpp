// Exported functions that create, show and end charts, and change their settings and texts.
#include "engine/api/graph/entry.h"
#include "engine/api/graph/shown.h"
#include "engine/api/output/devices.h"
#include "engine/graph/names.h"
#include "engine/graph/paint.h"
#include "platform/files/desktop.h"
#include "platform/pictures/pictures.h"
#include "platform/windows/display.h"
#include "platform/windows/queue.h"
#include "platform/windows/window.h"

#include <algorithm>

namespace {

// mark() stores the number of the framed element under this name, or 0 once it has removed the
// frame.
constexpr std::u16string_view markOfWindow = u"orvexgraphmark";

GraphHandle keep(std::shared_ptr<CgrGraph> graph) {
    // Read first, because the pointer is empty after it is moved into grKeepGraph(). The handle
    // goes into the window so that GraphWindowProc can find the chart by its window.
    const WindowHandle window = graph->window;
    const GraphHandle handle = grKeepGraph(std::move(graph));
    putChartInWindow(window, handle);
    return handle;
}

GraphHandle copyOf(const CgrGraph& graph, void* context) {
    const auto copy = std::make_shared<CgrGraph>(graph);
    // With a null context, as from BGR_CopyGraph, the copy goes on using the context of the
    // original.
    if (context) copy->hostContext = context;
    // keep() would show the copy in the window, which has to go on showing the original. But the copy needs the window
    // for dialogs, such as the one for the name of a file.
    copy->window = 0;
    // Passes a second shared pointer, not a moved one, so that `copy` still refers to the kept
    // chart when its window is set below.
    const GraphHandle handle = keep(copy);
    copy->window = graph.window;
    return handle;
}

// The largest width and height of a PixelSurface
constexpr int longestSide = 32767;
// Limits only the upper end: 40000 by 500 becomes 32767 by 500, but zero and negative sizes pass
// through. Callers that need an area must test for an empty one, as show() does.
Size drawableSize(int width, int height) { return {std::min(width, longestSide), std::min(height, longestSide)}; }
// The position is limited as well as the size, so that adding them cannot overflow for a positive
// size: the right edge is at most 32767 + 32767 = 65534.
Rect drawablePlace(int x, int y, int width, int height) {
    return rectAt({std::clamp(x, -longestSide, longestSide), std::clamp(y, -longestSide, longestSide)},
                  drawableSize(width, height));
}

Status show(CgrGraph& graph, VX_HANDLE device, const Rect& place) {
    if (place.empty()) return Status::failed;
    // drawOn() returns false if the handle is neither a window nor an open file device, and the
    // callback has not run then.
    return drawOn(device, [&](DeviceContext& on) { grShowGraph(graph, on, place); }) ? Status::ok : Status::failed;
}

int update(CgrGraph& graph) {
    // The update may run functions of the program, which may close the window, so the window is
    // tested only afterwards. The chart is not drawn here; invalidating leaves that to the next
    // paint message.
    grUpdateGraph(graph, graph.size);
    if (isWindow(graph.window)) invalidate(graph.window);
    return 0;
}

Status copyPicture(CgrGraph& graph) {
    // Tested before the surface is made, since a chart without an area has no picture to copy.
    if (graph.size.width < 1 || graph.size.height < 1) return Status::failed;
    PixelSurface surface(graph.size);
    DeviceContext device(surface);
    grShowGraph(graph, device, rectAt({}, graph.size));
    // Refers to the local surface, so it may be called only until copyPicture() returns.
    const auto save = [&](const std::string& file) { return savePicture(surface.bitmap(), file); };
    // Without a display, copyPictureOnDesktop() is not called at all. Both that case and a failed
    // copy are reported as noClipboard.
    return display() && copyPictureOnDesktop(save) ? Status::ok : Status::noClipboard;
}

// Clicks

int tellClicked(const CgrGraph& graph, Point point, int* element, int* series, int* item) {
    const ClickedObject clicked = BGR_GetClickedObject(graph, point);
    // If no element was hit, the program's value stays as it was, and a null address for it is not
    // noticed. The addresses for the series and item are always needed: a null one throws, and the
    // exported function fails.
    if (clicked.code) given(element) = static_cast<int>(*clicked.code);
    given(series) = clicked.series;
    given(item) = clicked.item;
    return 0;
}

// Builds the frame from four bars, 2 thick, that lie inside the box around the outline. For an
// outline from (10, 20) to (110, 70) and a corner of (5, 5), the box is 15, 25, 115, 75, the top
// bar ends at y = 27 and the left one at x = 17. The depth of the points is ignored. The outline
// must not be empty, because minmax needs at least one point; mark() tests this first.
std::vector<Rect> frameAround(const std::vector<Point3>& outline, Point corner) {
    constexpr int thick = 2;
    const auto [left, right] = std::ranges::minmax(outline, {}, &Point3::x);
    const auto [top, bottom] = std::ranges::minmax(outline, {}, &Point3::y);
    const Rect box = Rect{left.x, top.y, right.x, bottom.y}.movedBy(corner.x, corner.y);
    return {{box.left, box.top, box.right, box.top + thick},
            {box.left, box.bottom - thick, box.right, box.bottom},
            {box.left, box.top, box.left + thick, box.bottom},
            {box.right - thick, box.top, box.right, box.bottom}};
}

// Draws a frame around a part of the chart, or removes the frame if it is already there. The frame is drawn over the
// window, so that the chart does not have to be painted again.
Status mark(const CgrGraph& graph, WindowHandle window, Point corner, int number) {
    const GraphElement element{number};
    if (element == GraphElement::display) return Status::ok;
    const std::vector<Point3>& outline = graph.outlineOf(element);
    if (outline.empty() || !isWindow(window)) return Status::failed;
    // The window itself remembers what is framed, so the same call switches the frame on and off.
    // Marking 5 stores 5 and draws its frame; marking 5 again stores 0 and passes an empty list.
    // Marking 7 while 5 is framed stores 7 and passes the new frame.
    const bool isMarked = windowProperty(window, markOfWindow) == number;
    setWindowProperty(window, markOfWindow, isMarked ? 0 : number);
    setOverlay(window, isMarked ? std::vector<Rect>() : frameAround(outline, corner));
    return Status::ok;
}

// The expression anchor: a report in which the program can check expressions for the texts of a chart

Status tellAnchor(CgrGraph& graph, VX_HANDLE* report) {
    given(report) = BGR_GetExpressionAnchor(graph);
    // A zero handle counts as failure, but it has been stored at the program's address all the
    // same.
    return *report ? Status::ok : Status::failed;
}

}  // namespace

// Life

int BGR_Init(void*) { return 1; }

VX_HANDLE BGR_CreateGraph(void* context, void*, VX_HANDLE window, int width, int height) {
    // There is no chart to look up yet, so this calls guarded() directly instead of going through
    // GRAPH_ANSWER.
    return guarded<VX_HANDLE>("BGR_CreateGraph", [&] {
        const auto graph = std::make_shared<CgrGraph>(drawableSize(width, height), context);
        graph->window = window;
        return keep(graph);
    });
}
VX_HANDLE BGR_ReCreateGraph(const VX_GRAPH_DEFINITION* definition, void*, void* context) {
    // given() is evaluated inside the guarded work, so a null definition ends as a failure result
    // and no exception reaches the program.
    return guarded<VX_HANDLE>("BGR_ReCreateGraph", [&] { return keep(grRecreateGraph(given(definition), context)); });
}
int BGR_DestroyGraph(VX_HANDLE graph) { return codeOf(grDestroyGraph(graph) ? Status::ok : Status::failed); }
VX_HANDLE BGR_GetLastGraph() { return grLastGraph(); }
GRAPH_ANSWER(VX_HANDLE, BGR_CopyGraph, (), copyOf(graph, nullptr))
GRAPH_ANSWER(VX_HANDLE, BGR_CopyGraphAcrossStorage, (void* context, void*), copyOf(graph, context))
GRAPH_ANSWER(int, BGR_DumpStorage, (int), 0)
int BGR_ForceNoCoprocessor(int) { return 0; }

// Showing

std::intptr_t GraphWindowProc(VX_HANDLE window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    // The chart is fitted to the whole client area, so a new size makes all of it out of date. The
    // message still goes on to the default procedure below.
    if (message == messageSize) invalidate(window);
    const auto graph = grFindGraph(chartInWindow(window));
    // Windows without a chart, including those whose chart has been destroyed, are painted by the
    // default procedure.
    if (message != messagePaint || !graph) return defaultProcedure(window, message, word, value);
    return guarded<std::intptr_t>("GraphWindowProc", [&] {
        const Operation operation(Operation::StartedBy::host);
        // Taken once and used for both the update and the drawing, so that the chart is drawn at
        // the size for which it was laid out.
        const Size size = clientRect(window).size();
        grUpdateGraph(*graph, size);  // this may run functions of the program
        // The window may have been destroyed during the update, so it is tested again before
        // painting starts on it.
        if (!isWindow(window)) return 0;
        // Made even if the client area is empty; only the drawing of the chart is skipped then.
        WindowPaint paint(window);
        if (!rectAt({}, size).empty()) grShowGraph(*graph, paint.device, rectAt({}, size));
        return 0;
    });
}
GRAPH_ANSWER(int, BGR_ShowGraph, (VX_HANDLE device, int x, int y, int width, int height),
             show(graph, device, drawablePlace(x, y, width, height)))
GRAPH_ANSWER(int, BGR_ShowGraphDirect, (VX_HANDLE, VX_HANDLE device, int x, int y, int width, int height),
             show(graph, device, drawablePlace(x, y, width, height)))
GRAPH_ANSWER(int, BGR_UpdateGraph, (VX_HANDLE), update(graph))
GRAPH_ANSWER(int, BGR_Clipboard, (), copyPicture(graph))

// Data
GRAPH_FUNCTION(BGR_Reset, (int mode), (mode))
GRAPH_FUNCTION(BGR_CreateTestData, (), ())
GRAPH_FUNCTION(BGR_CreateSampleData, (int threeSeries), (threeSeries))

// Type and shape
#define GRAPH_PAIR(name, member)          \
    GRAPH_FUNCTION(BGR_Get##name, (), ()) \
    GRAPH_FUNCTION(BGR_Set##name, (int value), (value))
GRAPH_SETTINGS(GRAPH_PAIR)
GRAPH_PAIR(Gap, )
GRAPH_PAIR(Overlap, )
GRAPH_PAIR(Depth, )
GRAPH_ANSWER(int, BGR_GetGraphType, (), static_cast<int>(graph.type))
GRAPH_FUNCTION(BGR_SetGraphType, (int type), (GraphType{type}))
GRAPH_ANSWER(int, BGR_Get3D, (), graph.is3D)
GRAPH_FUNCTION(BGR_Set3D, (int is3D), (is3D))
GRAPH_ANSWER(int, BGR_GetElevation, (), graph.elevation)
GRAPH_FUNCTION(BGR_SetElevation, (int degrees), (degrees))
GRAPH_ANSWER(int, BGR_GetRotation, (), graph.rotation)
GRAPH_FUNCTION(BGR_SetRotation, (int degrees), (degrees))
GRAPH_ANSWER(int, BGR_GetPerspective, (), graph.perspective)
GRAPH_FUNCTION(BGR_SetPerspective, (int value), (value))
GRAPH_ANSWER(int, BGR_GetNullDataPlotOption, (), graph.plotsNulls)
GRAPH_FUNCTION(BGR_SetNullDataPlotOption, (int option), (option))
GRAPH_ANSWER(const char16_t*, BGR_GetTitle, (), lend(graph, graph.title))
GRAPH_FUNCTION(BGR_SetTitle, (const char16_t* text), (text ? text : u""))

// Types and order
#define GRAPH_DATA_TYPE(name, kind)                                                                    \
    GRAPH_ANSWER(int, BGR_Get##name##DataType, (int* type), answerAt(type, graph.axis(kind).dataType)) \
    GRAPH_ANSWER(int, BGR_Set##name##DataType, (int type), BGR_SetDataType(graph, kind, GraphData{type}))
GRAPH_DATA_TYPE(Series, GraphAxis::series)
GRAPH_DATA_TYPE(Category, GraphAxis::category)
GRAPH_DATA_TYPE(Value, GraphAxis::value)
GRAPH_FUNCTION(BGR_SetAllowDataTypeChange, (int isAllowed), (isAllowed))
GRAPH_FUNCTION(BGR_ValidItemDataType, (int axis, int type), (axis, type))
GRAPH_ANSWER(int, BGR_GetSeriesSort, (int* order), answerAt(order, graph.seriesSort))
GRAPH_FUNCTION(BGR_SetSeriesSort, (int order), (order))
GRAPH_ANSWER(int, BGR_GetCategorySort, (int* order), answerAt(order, graph.categorySort))
GRAPH_FUNCTION(BGR_SetCategorySort, (int order), (order))

// Clicks
GRAPH_ANSWER(int, BGR_GetClickedObject, (int x, int y, int* element, int* series, int* item),
             tellClicked(graph, {x, y}, element, series, item))
GRAPH_ANSWER(int, BGR_GetPainterObject, (int x, int y, int* element),
             answerAt(element, BGR_GetPainterObject(graph, {x, y}).value_or(GraphElement{given(element)})))
GRAPH_ANSWER(int, BGR_InvertPainterObject, (VX_HANDLE window, int x, int y, int element),
             mark(graph, window, {x, y}, element))
const char16_t* BGR_GetClickedObjectTypeName(int element) {
    // A number without a name still gives a valid pointer and not null, so the program can read
    // the result without a test.
    return grNameOf(GraphNames::element, element).value_or(u"").data();  // a literal, so there is a zero at the end
}

// The expression anchor, in which the program can check expressions for the texts of a chart
GRAPH_ANSWER(int, BGR_GetExpressionAnchor, (VX_HANDLE * report), tellAnchor(graph, report))
GRAPH_ANSWER(int, BGR_SetExpressionAnchor, (VX_HANDLE, VX_HANDLE* report),
             BGR_SetExpressionAnchor(graph, given(report)))
GRAPH_ANSWER(int, BGR_SetExpressionAnchorEx, (VX_HANDLE, VX_HANDLE* report, int text),
             BGR_SetExpressionAnchor(graph, given(report), GraphText{text}))
GRAPH_FUNCTION(BGR_ReleaseExpressionAnchor, (), ())
GRAPH_FUNCTION(BGR_DestroyExpressionAnchor, (), ())
GRAPH_FUNCTION(BGR_GetExpressionComputeColumnNumber, (int text), (GraphText{text}))

// Fonts and colours of texts
GRAPH_FUNCTION(BGR_GetDisplayAttributes, (int text, VX_TEXT_LOOK* look), (GraphText{text}, given(look)))
GRAPH_FUNCTION(BGR_SetDisplayAttributes, (int text, const VX_TEXT_LOOK* look), (GraphText{text}, given(look)))
GRAPH_FUNCTION(BGR_GetFontHeight, (int text), (GraphText{text}))
GRAPH_FUNCTION(BGR_SetFontHeight, (int text, int height), (GraphText{text}, height))
