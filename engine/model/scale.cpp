/*
 * Builds scales by value, without changing the instance. The constructor takes the scale that a
 * TemporaryLayoutScale has set in laidOutFor_, or else that of the window. Most of the other
 * functions start from this current scale and replace the medium and what depends on it.
 */
#include "engine/model/scale.h"

#include <algorithm>

namespace {

// previewScale() divides by the printer's resolution, so a zero must not get through.
Resolution atLeastOne(Resolution wanted) { return {std::max(1, wanted.across), std::max(1, wanted.down)}; }

}  // namespace

LayoutScale::LayoutScale(const VX_INSTANCE& instance) {
    const LayoutScale* const given = instance.laidOutFor_;
    *this = given ? *given : ofWindow(instance);
    // The given scale can come from a parent report whose definition uses other units.
    units = instance.units;
    // `given` has the zoom from the time when the layout for another medium began. The program may have changed the
    // zoom since then, so take the present one from the instance.
    if (!instance.nest) zoom = instance.zoom;
}

LayoutScale LayoutScale::ofWindow(const VX_INSTANCE& instance) {
    // Uses the default constructor, because the one that takes an instance calls this function.
    LayoutScale scale;
    scale.medium = instance.print.preview ? Medium::preview : Medium::screen;
    scale.units = instance.units;
    scale.screen = atLeastOne({instance.devicePixelsPerInchAcross, instance.devicePixelsPerInchDown});
    scale.pixels = scale.screen;
    scale.printer = atLeastOne({instance.pixelsPerInchAcross, instance.pixelsPerInchDown});
    scale.zoom = instance.zoom;
    scale.previewZoom = instance.previewZoom;
    return scale;
}

LayoutScale LayoutScale::ofScreen(const VX_INSTANCE& instance) {
    LayoutScale scale(instance);
    scale.medium = Medium::screen;
    scale.pixels = scale.screen;
    scale.zoom = 100;
    return scale;
}

LayoutScale LayoutScale::ofScreen(DisplayUnits units) {
    LayoutScale scale;
    scale.units = units;
    return scale;
}

LayoutScale LayoutScale::ofPrinter(const VX_INSTANCE& instance, Resolution printer) {
    LayoutScale scale(instance);
    scale.medium = Medium::printer;
    scale.pixels = atLeastOne(printer);
    return scale;
}

LayoutScale LayoutScale::ofPage(const VX_INSTANCE& instance, Resolution positions) {
    LayoutScale scale(instance);
    scale.medium = Medium::page;
    scale.pixels = scale.screen = positions;
    scale.zoom = 100;
    return scale;
}

LayoutScale LayoutScale::asPrinted() const {
    LayoutScale scale(*this);
    // Here `pixels` already has the resolution passed to ofPrinter(), which `printer` would
    // overwrite.
    if (medium == Medium::printer) return scale;
    scale.medium = Medium::printer;
    scale.pixels = printer;
    return scale;
}
