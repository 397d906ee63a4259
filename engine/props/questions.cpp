#include "engine/props/questions.h"

#include "engine/data/data.h"
#include "engine/graph/report_graph.h"
#include "engine/grid/grid.h"
#include "engine/grid/selection.h"
#include "engine/layout/dependencies.h"
#include "engine/layout/labels.h"
#include "engine/layout/paper.h"

namespace {

ReportView nowhere;
CrosstabView noCrosstab;

}  // namespace

PropertyState::PropertyState() : view(&nowhere), crosstab(&noCrosstab) {}

PropertyState& propertyState(VX_INSTANCE& instance) {
    return instance.properties ? *instance.properties : instance.properties.make();
}

// A report that was never laid out has nothing to forget.

void ReportView::setClientSize(VX_INSTANCE& instance, std::optional<int> width, std::optional<int> height) {
    const Size client = targetOf(instance).client;
    vxLayoutBandsForClient(instance, width.value_or(client.width), height.value_or(client.height));
}

std::optional<Text> ReportView::printerName(VX_INSTANCE& instance) {
    const auto printer = findPrinter(instance.print.printerName);
    return printer ? std::optional(printer->name) : std::nullopt;
}

void ReportView::objectChanged(VX_INSTANCE& instance, VX_GOB& object) {
    if (instance.layout) vxRegisterObjectDeps(instance, object);
}
void ReportView::objectGoes(VX_INSTANCE& instance, VX_GOB& object) {
    vxGridForgetObject(instance, object);
    if (const auto* chart = as<VX_GOB_GRAPH>(&object)) vxGraphGobFreeGraphs(instance, *chart);
    if (instance.layout) vxUnregisterObjectDeps(instance, object);
}
void ReportView::looksChanged(VX_INSTANCE& instance) { relayoutRows(instance); }
void ReportView::pageChanged(VX_INSTANCE& instance) {
    if (instance.layout) vxSetupPreviewPage(instance);
}
void ReportView::startAgain(VX_INSTANCE& instance) { relayoutRows(instance); }
void ReportView::remakeLabels(VX_INSTANCE& instance) { vxSetupLabelLayout(instance); }
void ReportView::gridChanged(VX_INSTANCE& instance, Grid what) {
    switch (what) {
        case Grid::order:
            return vxReorderGridColumns(instance);
        case Grid::widths:
            return vxGridLayoutColumns(instance);
        case Grid::columns:
            return vxRebuildGridColumns(instance);
    }
}
bool ReportView::select(VX_INSTANCE& instance, std::u16string_view cells) {
    return vxSetCellSelection(instance, cells);
}
void ReportView::relayoutRows(VX_INSTANCE& instance) {
    if (instance.layout) vxLayoutRows(instance);
}

void vxGroupCalcAndRedraw(VX_INSTANCE& instance) {
    if (instance.groups.empty()) return;
    vxRecalcAllAggregates(instance);
    bringRowsUpToDate(instance);
    viewOf(instance).startAgain(instance);
}
