#include "engine/layout/layout.h"

#include "engine/data/nest.h"
#include "engine/expr/symbols.h"
#include "engine/layout/labels.h"
#include "engine/layout/state.h"

#include <algorithm>
#include <utility>

LayoutState::LayoutState(VX_INSTANCE& instance)
    : screen(instance, LayoutTarget::Kind::screen), preview(instance, LayoutTarget::Kind::preview) {
    exprState(instance).pages = &pageAnswers();
}

LayoutState& layoutState(VX_INSTANCE& instance) {
    return instance.layout ? *instance.layout : instance.layout.make(instance);
}

void startLayout(VX_INSTANCE& instance) {
    layoutState(instance);
    if (isLabelReport(instance)) vxSetupLabelLayout(instance);
}

RowGeometry& geometryOf(VX_INSTANCE& instance) {
    if (instance.layout && instance.layout->nested) return *instance.layout->nested;
    // Of a print job, or of the preview while its rows are measured as they are printed.
    if (instance.geometry && instance.printerLayout) return *instance.geometry;
    LayoutState& state = layoutState(instance);
    instance.geometry = instance.print.preview ? &state.preview : &state.screen;
    if (instance.print.preview && std::exchange(state.previewPageIsOld, false))
        findPreviewPage(instance, state.preview.target);
    return *instance.geometry;
}

void vxLayoutRows(VX_INSTANCE& instance) {
    LayoutState& state = layoutState(instance);
    state.screen.forget();
    state.preview.forget();
    state.previewPageIsOld = true;
    if (instance.geometry) instance.geometry->forget();
    if (state.nested) state.nested->forget();
    ++state.definitionChanges;
    forgetPlaces(instance);
    if (isNestedChild(instance)) vxLayoutRows(*instance.nest->parent);
}

void forgetPlaces(VX_INSTANCE& instance) {
    layoutState(instance).slidePlans.clear();
    layoutState(instance).tabOrder.reset();
}

void vxLayoutBandsForClient(VX_INSTANCE& instance, int width, int height) {
    LayoutState& state = layoutState(instance);
    const Size client = {std::max(0, width), std::max(0, height)};
    state.screen.target.client = state.preview.target.client = client;
    state.previewPageIsOld |= instance.print.previewFits;
}
