/*
 * Provides the default objects behind the delegate interfaces and what a report does when it has
 * no window. A new property state points to shared default objects, so callers can use the window
 * and the crosstab without a test for null. Most base functions update a layout if the report has
 * one. The exporter of documents is not part of that state: one pointer serves all reports and can
 * be exchanged while the program runs.
 */
#include "engine/props/delegates.h"

#include "engine/data/data.h"
#include "engine/graph/report_graph.h"
#include "engine/grid/grid.h"
#include "engine/grid/selection.h"
#include "engine/layout/dependencies.h"
#include "engine/layout/labels.h"
#include "engine/layout/paper.h"

#include <atomic>

namespace {

// Every property state starts with these shared objects, so they must not keep data about a single
// report.
PropsWindowDelegate nowhere;
PropsCrosstabDelegate noCrosstab;
PropsExportDelegate noDocuments;
std::atomic<PropsExportDelegate*> documents = &noDocuments;

}  // namespace

PropsExportDelegate& documentsOfReports() { return *documents.load(); }
// Stores only the address, so `used` must stay alive as long as documentsOfReports() can return
// it.
void useDocumentsOfReports(PropsExportDelegate& used) { documents = &used; }

PropertyState::PropertyState() : view(&nowhere), crosstab(&noCrosstab) {}

// Makes the state at the first call, so callers need no separate setup.
PropertyState& propertyState(VX_INSTANCE& instance) {
    return instance.properties ? *instance.properties : instance.properties.make();
}

VX_INSTANCE& designOf(VX_INSTANCE& instance) {
    VX_INSTANCE* const definition = propertyState(instance).crosstab->definitionOf(instance);
    return definition ? *definition : instance;
}

// Reports without a window use most of these functions of the base class, PropsWindowDelegate. As long as
// `instance.layout` is null, no layout has to be updated.

void PropsWindowDelegate::setClientSize(VX_INSTANCE& instance, std::optional<int> width, std::optional<int> height) {
    const Size client = targetOf(instance).client;
    // A dimension that is not given keeps its present value: width 300 without a height turns a
    // client area of 200 by 100 into 300 by 100.
    vxLayoutBandsForClient(instance, width.value_or(client.width), height.value_or(client.height));
}

std::optional<Text> PropsWindowDelegate::printerName(VX_INSTANCE& instance) {
    auto printer = findPrinter(instance.print.printerName);
    if (!printer && instance.print.canUseDefaultPrinter) printer = findPrinter({});
    return printer ? std::optional(printer->name) : std::nullopt;
}

void PropsWindowDelegate::objectChanged(VX_INSTANCE& instance, VX_GOB& object) {
    if (instance.layout) vxRegisterObjectDeps(instance, object);
}
// The grid and the graphs let go of the object even if there is no layout. Only the dependencies
// belong to a layout.
void PropsWindowDelegate::objectWillBeRemoved(VX_INSTANCE& instance, VX_GOB& object) {
    gridForgetObject(instance, object);
    if (const auto* chart = as<VX_GOB_GRAPH>(&object)) vxGraphGobFreeGraphs(instance, *chart);
    if (instance.layout) vxUnregisterObjectDeps(instance, object);
}
void PropsWindowDelegate::looksChanged(VX_INSTANCE& instance) { relayoutRows(instance); }
void PropsWindowDelegate::pageChanged(VX_INSTANCE& instance) {
    if (instance.layout) vxSetupPreviewPage(instance);
}
void PropsWindowDelegate::resetView(VX_INSTANCE& instance) { relayoutRows(instance); }
void PropsWindowDelegate::remakeLabels(VX_INSTANCE& instance) { vxSetupLabelLayout(instance); }
void PropsWindowDelegate::gridChanged(VX_INSTANCE& instance, Grid what) {
    switch (what) {
        case Grid::order:
            return vxReorderGridColumns(instance);
        case Grid::widths:
            return vxGridLayoutColumns(instance);
        case Grid::columns:
            return vxRebuildGridColumns(instance);
    }
}
bool PropsWindowDelegate::select(VX_INSTANCE& instance, std::u16string_view cells) {
    return vxSetCellSelection(instance, cells);
}
void PropsWindowDelegate::relayoutRows(VX_INSTANCE& instance) {
    if (instance.layout) vxLayoutRows(instance);
}

// The order matters: aggregates first, then the rows, and the layout last, so that it works with
// the new values. The last call may also run code of the program, which can destroy the report, so
// nothing may use `instance` after it.
void vxGroupCalcAndRedraw(VX_INSTANCE& instance) {
    if (instance.groups.empty()) return;
    vxRecalcAllAggregates(instance);
    bringRowsUpToDate(instance);
    viewOf(instance).relayoutInPlace(instance);
}
