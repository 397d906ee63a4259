// Exported functions for the chart dialog. A program can open the dialog as a window of its own, or get the pages of
// the dialog and show them in one of the program's windows.
#include "orvex/graph_dialogs.h"

#include "engine/api/graph/entry.h"
#include "engine/dialogs/chart/sheet.h"
#include "engine/dialogs/dialog.h"
#include "engine/graph/data.h"

#include <map>
#include <optional>

namespace {

enum class About { chart = 1, axis, text };

// Returns the page of the dialog for an axis, a text or the whole chart, or std::nullopt if there is no such axis or
// text.
std::optional<GraphPageKind> pageFor(About kind, int detail) {
    const bool isText = detail > 0 && detail < static_cast<int>(kindCount<GraphText>);
    if (kind == About::chart) return GraphPageKind::chart;
    if (kind == About::axis && isAxis(detail)) return pageOf(GraphAxis{detail});
    if (kind == About::text && isText) return GraphPageKind::text;
    return {};
}

int runSheet(const char* function, VX_HANDLE owner, const VX_GRAPH_DIALOG* request, About kind, int detail) {
    const std::optional<GraphPageKind> page = pageFor(kind, detail);
    if (!request || !page) return codeOf(Status::failed);
    const std::shared_ptr<CgrGraph> graph = grFindGraph(request->graph);
    if (!graph) return codeOf(Status::failed);
    return guarded<int>(function, [&] {
        const Operation operation(Operation::StartedBy::host);
        const auto sheet = std::make_shared<GraphSheet>(graph, request->help);
        if (kind == About::text) sheet->firstText = GraphText{detail};
        return int{grRunSheet(*sheet, owner, *page)};
    });
}

// The pages of the chart dialog in one window of the program. They are numbered one after the other: the number of a
// page is VX_GRAPH_SHEET::block plus its GraphPageKind.
struct Pages {
    Pages(std::shared_ptr<CgrGraph> graph, VX_HANDLE help)
        : sheet(std::make_shared<GraphSheet>(std::move(graph), help)) {}
    Pages(const Pages&) = delete;
    Pages& operator=(const Pages&) = delete;
    ~Pages() {
        for (const auto& page : open)
            if (page) grClosePage(*page);
    }

    const std::shared_ptr<GraphSheet> sheet;
    ByKind<GraphPageKind, Text> titles;
    ByKind<GraphPageKind, VX_GRAPH_PAGE> offered{};
    ByKind<GraphPageKind, std::shared_ptr<GraphPage>> open;
};

std::map<VX_HANDLE, std::shared_ptr<Pages>>& allPages() {
    // Never destroyed, because a program may free its pages while it ends.
    static auto* const all = new std::map<VX_HANDLE, std::shared_ptr<Pages>>;
    return *all;
}
constexpr VX_HANDLE pagesInBlock = 8;

std::shared_ptr<Pages> pagesOf(VX_HANDLE block) {
    const auto found = allPages().find(block);
    return found == allPages().end() ? nullptr : found->second;
}

int makePages(VX_GRAPH_SHEET& request, const std::shared_ptr<CgrGraph>& graph) {
    static VX_HANDLE last = 0;
    const auto pages = std::make_shared<Pages>(graph, request.help);
    CgrGraph& working = *pages->sheet->working;
    if (grMaxItemCount(working) == 0) BGR_CreateTestData(working);
    pages->sheet->applied = [&request] {
        request.applied = 1;
        if (request.callback) request.callback(request.callbackArgument);
    };
    request.block = last += pagesInBlock;
    static constexpr VX_WINDOW_PROCEDURE procedures[] = {KRBGraphDefDlgProc, KRBGraphAXDlgProc, KRBGraphAXDlgProc,
                                                         KRBGraphAXDlgProc, KRBGraphTextDlgProc};
    for (const GraphPageKind page : allKinds<GraphPageKind>) {
        const auto place = static_cast<std::size_t>(page);
        const Size size = grPageSize(page);
        pages->titles[page] = grPageTitle(page);
        pages->offered[page] = {pages->titles[page].c_str(), size.width, size.height, procedures[place],
                                request.block + place};
    }
    request.pageCount = static_cast<int>(kindCount<GraphPageKind>);
    request.pages = pages->offered.data();
    request.workingGraph = grHandleOf(pages->sheet->working);
    request.applied = 0;
    allPages().emplace(request.block, pages);

    const About about{request.kind};
    const std::optional<GraphPageKind> first = pageFor(about, request.detail);
    if (first || about != About::axis) request.startPage = first ? static_cast<int>(*first) : -1;
    if (!first && about == About::text) return codeOf(Status::failed);
    if (about == About::text) pages->sheet->firstText = GraphText{request.detail};
    return 0;
}

VX_HANDLE openPage(const VX_GRAPH_PAGE& asked, VX_HANDLE sheet, Point at) {
    const auto place = asked.page % pagesInBlock;
    const std::shared_ptr<Pages> pages = pagesOf(asked.page - place);
    if (!pages || place >= kindCount<GraphPageKind> || !isWindow(sheet)) return 0;
    const auto kind = static_cast<GraphPageKind>(place);
    std::shared_ptr<GraphPage>& page = pages->open[kind];
    if (!page || !isWindow(windowOf(*page))) page = grOpenPage(*pages->sheet, kind, sheet, at);
    return windowOf(*page);
}

}  // namespace

#define GRAPH_DIALOG(name, kind, detail)                                      \
    int name(VX_HANDLE owner, const VX_GRAPH_DIALOG* request) {               \
        return runSheet(#name, owner, request, kind, request ? (detail) : 0); \
    }
GRAPH_DIALOG(BGR_GraphDefDlg, About::chart, 0)
GRAPH_DIALOG(BGR_Graph3DDlg, About::chart, 0)
GRAPH_DIALOG(BGR_GraphGalleryDlg, About::chart, 0)
GRAPH_DIALOG(BGR_GraphAXDlg, About::axis, request->axis)
GRAPH_DIALOG(BGR_GraphTextDlg, About::text, request->text)

int BGR_GetPropertyPages(VX_GRAPH_SHEET* request) {
    if (!request) return codeOf(Status::failed);
    request->block = request->workingGraph = 0;
    const std::shared_ptr<CgrGraph> graph = grFindGraph(request->graph);
    return graph ? guarded<int>("BGR_GetPropertyPages", [&] { return makePages(*request, graph); })
                 : codeOf(Status::badChart);
}

int BGR_FreePropertyPages(VX_GRAPH_SHEET* request) {
    if (!request) return codeOf(Status::failed);
    // The pages are taken out of the list before they are closed, which happens at the end of this function. When their
    // windows close, the program gets messages, and may then call functions that use the list.
    const auto ended = allPages().extract(request->block);
    request->workingGraph = request->block = 0;
    request->pages = nullptr;
    return 0;
}

VX_HANDLE BGR_OpenPropertyPage(const VX_GRAPH_PAGE* page, VX_HANDLE sheet, int x, int y) {
    return guarded<VX_HANDLE>("BGR_OpenPropertyPage", [&] {
        const Operation operation(Operation::StartedBy::host);
        return openPage(given(page), sheet, {x, y});
    });
}

std::intptr_t KRBGraphDefDlgProc(VX_HANDLE page, unsigned message, std::uintptr_t word, std::intptr_t value) {
    return askDialog(page, u"KRBGRAPHDEF", message, word, value);
}
std::intptr_t KRBGraphAXDlgProc(VX_HANDLE page, unsigned message, std::uintptr_t word, std::intptr_t value) {
    return askDialog(page, u"KRBGRAPHAX", message, word, value);
}
std::intptr_t KRBGraphTextDlgProc(VX_HANDLE page, unsigned message, std::uintptr_t word, std::intptr_t value) {
    return askDialog(page, u"KRBGRAPHTEXT", message, word, value);
}

std::intptr_t BGR_TextSampleWindowProc(VX_HANDLE window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    return grSampleProcedure(window, message, word, value);
}

int BGR_EnableChildWindowProc(VX_HANDLE control, int enabled) {
    if (classOf(control) != u"static") enableWindow(control, enabled != 0);
    return 1;
}
