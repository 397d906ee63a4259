/*
 * Holds the layout state of a report, with separate row geometry for screen and preview. Changes
 * only discard results or mark the preview page as old; geometryOf finds that page again when the
 * preview is next needed. While a TemporaryLayout exists, its rows take the place of both.
 */
#include "engine/layout/layout.h"

#include "engine/data/nest.h"
#include "engine/expr/symbols.h"
#include "engine/layout/dependencies.h"
#include "engine/layout/labels.h"
#include "engine/layout/state.h"

#include <algorithm>
#include <utility>

LayoutState::LayoutState(VX_INSTANCE& instance) : screen(instance, Medium::screen), preview(instance, Medium::preview) {
    exprState(instance).pages = &exprLayoutDelegate();
}

LayoutState& layoutState(VX_INSTANCE& instance) {
    return instance.layout ? *instance.layout : instance.layout.make(instance);
}

void startLayout(VX_INSTANCE& instance) {
    layoutState(instance);
    constexpr int slowest = 60000;
    if (instance.timerInterval == 0 && !dependentsOf(instance, Change::time).empty()) instance.timerInterval = slowest;
    if (!isLabelReport(instance)) return;
    // This must come first: vxSetupLabelLayout gives an object an expression if all are hidden,
    // and then they stay hidden.
    showDesignedObjects(instance);
    vxSetupLabelLayout(instance);
}

RowGeometry& geometryOf(VX_INSTANCE& instance) {
    LayoutState& state = layoutState(instance);
    if (state.apart) return *state.apart;
    if (!instance.print.preview) return state.screen;
    // The mark is cleared before the call, so a nested geometryOf does not start the search again.
    if (std::exchange(state.previewPageIsOld, false)) findPreviewPage(instance, state.preview.target);
    return state.preview;
}

TemporaryLayout::TemporaryLayout(VX_INSTANCE& instance, Medium target, const LayoutScale& scale)
    : instance_(instance), scale_(instance, scale), before_(layoutState(instance).apart), rows(instance, target) {
    // The previous layout is restored at the end, so temporary layouts can be nested, but must end
    // in reverse order.
    layoutState(instance).apart = &rows;
}
TemporaryLayout::~TemporaryLayout() { layoutState(instance_).apart = before_; }

void vxLayoutRows(VX_INSTANCE& instance) {
    LayoutState& state = layoutState(instance);
    state.screen.forget();
    state.preview.forget();
    state.previewPageIsOld = true;
    if (state.apart) state.apart->forget();
    ++state.definitionChanges;
    forgetPlaces(instance);
    // The parent shows this report in its rows, so its layout is outdated too, and so on up to the
    // outermost report.
    if (isNestedChild(instance)) vxLayoutRows(*instance.nest->parent);
}

void forgetPlaces(VX_INSTANCE& instance) {
    layoutState(instance).slidePlans.clear();
    layoutState(instance).tabOrder.reset();
}

// Call this after `print.preview` has changed, because the split is taken from the view that is
// not current. The preview starts from the default position, while the screen keeps its own.
void beginView(VX_INSTANCE& instance) {
    LayoutState& state = layoutState(instance);
    const RowGeometry& before = instance.print.preview ? state.screen : state.preview;
    ScrollPosition& scroll = targetOf(instance).scroll;
    if (instance.print.preview) scroll = {};
    scroll.split = before.target.scroll.split;
}

void showPlainPages(VX_INSTANCE& instance, bool arePlain) {
    LayoutState& state = layoutState(instance);
    // A mark that is already set must survive, even if the value stays the same.
    state.previewPageIsOld |= std::exchange(state.preview.target.isPlainPage, arePlain) != arePlain;
}

void vxLayoutBandsForClient(VX_INSTANCE& instance, int width, int height) {
    LayoutState& state = layoutState(instance);
    const Size client = {std::max(0, width), std::max(0, height)};
    state.screen.target.client = state.preview.target.client = client;
    state.previewPageIsOld |= instance.print.previewFits;
}
