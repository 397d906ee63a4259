// The dialog in which the user defines a chart. It has five pages.
//
// The pages change a working copy of the chart, and the first page shows this copy. When the user presses Apply or OK,
// the pages copy their settings to the chart itself. The window around the pages is our own, or one of the program,
// which can also contain other pages. In both cases, the window and its pages send each other the messages that
// orvex/graph_dialogs.h describes.
#pragma once

#include "engine/graph/codes.h"
#include "engine/graph/graph.h"
#include "platform/windows/window.h"

#include <functional>
#include <memory>

enum class GraphPageKind { chart, seriesAxis, categoryAxis, valueAxis, text, count };
constexpr GraphPageKind pageOf(GraphAxis axis) { return GraphPageKind{int(GraphPageKind::seriesAxis) + int(axis)}; }

// What the pages of one window share. It exists at least as long as one of the pages.
struct GraphSheet : std::enable_shared_from_this<GraphSheet> {
    GraphSheet(std::shared_ptr<CgrGraph> ofGraph, std::uintptr_t aboutHelp);

    const std::shared_ptr<CgrGraph> graph, working;
    std::uintptr_t help = 0;                 // passed to the help function of the program in place of a report
    GraphText firstText = GraphText::title;  // the text to choose first on the page of texts
    std::function<void()> applied;           // called after a page has copied its settings to the chart
};

class GraphPage;

Text grPageTitle(GraphPageKind page);
Size grPageSize(GraphPageKind page);  // in pixels
// Creates a page, which is hidden at first. Its window is destroyed with the returned object or with the window
// `parent`.
std::shared_ptr<GraphPage> grOpenPage(GraphSheet& sheet, GraphPageKind page, WindowHandle parent, Point at);
WindowHandle windowOf(const GraphPage& page);
void grClosePage(GraphPage& page);  // closes the page at once, even while it handles a message

// Handles a message to a field that shows a sample of the chart or of a text. Returns 0 for every other window.
std::intptr_t grSampleProcedure(WindowHandle field, unsigned message, std::uintptr_t word, std::intptr_t value);

// Runs the dialog. Returns true if a page has copied its settings to the chart, because the user pressed OK or Apply.
bool grRunSheet(GraphSheet& sheet, WindowHandle owner, GraphPageKind firstPage);
