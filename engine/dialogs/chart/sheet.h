// The dialogs in which people define a chart: a sheet of five pages.
//
// The pages change a copy of the chart, and the first one shows it. Only Apply and OK take over into the chart what was
// changed, each page its own part. The sheet is our own, or one of the program that has these pages among others; pages
// and sheet then talk by the messages of orvex/graph_dialogs.h.
#pragma once

#include "engine/graph/codes.h"
#include "engine/graph/graph.h"
#include "platform/windows/window.h"

#include <functional>
#include <memory>

enum class GraphPageKind { chart, seriesAxis, categoryAxis, valueAxis, text, count };
constexpr GraphPageKind pageOf(GraphAxis axis) { return GraphPageKind{int(GraphPageKind::seriesAxis) + int(axis)}; }

// What the pages of one sheet share, and keep as long as one of them is at work
struct GraphSheet : std::enable_shared_from_this<GraphSheet> {
    GraphSheet(std::shared_ptr<CgrGraph> ofGraph, std::uintptr_t aboutHelp);

    const std::shared_ptr<CgrGraph> graph, working;
    std::uintptr_t help = 0;                 // what the program wants to be told when somebody asks for help
    GraphText firstText = GraphText::title;  // that the page of texts shows
    std::function<void()> applied;           // after each page that took something over
};

class GraphPage;

Text grPageTitle(GraphPageKind page);
Size grPageSize(GraphPageKind page);  // in pixels
// A page is made hidden, and ends with the object or with the window around it.
std::shared_ptr<GraphPage> grOpenPage(GraphSheet& sheet, GraphPageKind page, WindowHandle parent, Point at);
WindowHandle windowOf(const GraphPage& page);
void grClosePage(GraphPage& page);  // at once, also from within what the page does

// The procedure of the field that shows how a text looks; 0 for every other window.
std::intptr_t grSampleProcedure(WindowHandle field, unsigned message, std::uintptr_t word, std::intptr_t value);

// Whether something was taken over.
bool grRunSheet(GraphSheet& sheet, WindowHandle owner, GraphPageKind firstPage);
