#include "engine/props/questions.h"

#include "engine/data/data.h"
#include "engine/graph/report_graph.h"
#include "engine/grid/grid.h"
#include "engine/grid/selection.h"
#include "engine/layout/dependencies.h"
#include "engine/layout/labels.h"
#include "engine/layout/paper.h"

#include <atomic>

namespace {

PropsAskWindow nowhere;
PropsAskCrosstab noCrosstab;
PropsAskExport noDocuments;
std::atomic<PropsAskExport*> documents = &noDocuments;

}  // namespace

PropsAskExport& documentsOfReports() { return *documents.load(); }
void useDocumentsOfReports(PropsAskExport& used) { documents = &used; }

PropertyState::PropertyState() : view(&nowhere), crosstab(&noCrosstab) {}

PropertyState& propertyState(VX_INSTANCE& instance) {
    return instance.properties ? *instance.properties : instance.properties.make();
}

VX_INSTANCE& designOf(VX_INSTANCE& instance) {
    VX_INSTANCE* const definition = propertyState(instance).crosstab->definitionOf(instance);
    return definition ? *definition : instance;
}

// A report that was never laid out has nothing to forget.

void PropsAskWindow::setClientSize(VX_INSTANCE& instance, std::optional<int> width, std::optional<int> height) {
    const Size client = targetOf(instance).client;
    vxLayoutBandsForClient(instance, width.value_or(client.width), height.value_or(client.height));
}

std::optional<Text> PropsAskWindow::printerName(VX_INSTANCE& instance) {
    auto printer = findPrinter(instance.print.printerName);
    if (!printer && instance.print.canUseDefaultPrinter) printer = findPrinter({});
    return printer ? std::optional(printer->name) : std::nullopt;
}

void PropsAskWindow::objectChanged(VX_INSTANCE& instance, VX_GOB& object) {
    if (instance.layout) vxRegisterObjectDeps(instance, object);
}
void PropsAskWindow::objectGoes(VX_INSTANCE& instance, VX_GOB& object) {
    gridForgetObject(instance, object);
    if (const auto* chart = as<VX_GOB_GRAPH>(&object)) vxGraphGobFreeGraphs(instance, *chart);
    if (instance.layout) vxUnregisterObjectDeps(instance, object);
}
void PropsAskWindow::looksChanged(VX_INSTANCE& instance) { relayoutRows(instance); }
void PropsAskWindow::pageChanged(VX_INSTANCE& instance) {
    if (instance.layout) vxSetupPreviewPage(instance);
}
void PropsAskWindow::startAgain(VX_INSTANCE& instance) { relayoutRows(instance); }
void PropsAskWindow::remakeLabels(VX_INSTANCE& instance) { vxSetupLabelLayout(instance); }
void PropsAskWindow::gridChanged(VX_INSTANCE& instance, Grid what) {
    switch (what) {
        case Grid::order:
            return vxReorderGridColumns(instance);
        case Grid::widths:
            return vxGridLayoutColumns(instance);
        case Grid::columns:
            return vxRebuildGridColumns(instance);
    }
}
bool PropsAskWindow::select(VX_INSTANCE& instance, std::u16string_view cells) {
    return vxSetCellSelection(instance, cells);
}
void PropsAskWindow::relayoutRows(VX_INSTANCE& instance) {
    if (instance.layout) vxLayoutRows(instance);
}

void vxGroupCalcAndRedraw(VX_INSTANCE& instance) {
    if (instance.groups.empty()) return;
    vxRecalcAllAggregates(instance);
    bringRowsUpToDate(instance);
    viewOf(instance).laidOutAnew(instance);
}
