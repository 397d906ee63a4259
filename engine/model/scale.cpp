#include "engine/model/scale.h"

#include <algorithm>

namespace {

Resolution atLeastOne(int across, int down) { return {std::max(1, across), std::max(1, down)}; }

Resolution screenOf(const VX_INSTANCE& instance) {
    return atLeastOne(instance.devicePixelsPerInchAcross, instance.devicePixelsPerInchDown);
}

Medium mediumOf(const VX_INSTANCE& instance) {
    if (instance.printerLayout) return Medium::printer;
    return instance.print.preview ? Medium::preview : Medium::screen;
}

}  // namespace

LayoutScale::LayoutScale(const VX_INSTANCE& instance)
    : medium(mediumOf(instance)),
      units(instance.units),
      pixels(medium == Medium::printer ? atLeastOne(instance.pixelsPerInchAcross, instance.pixelsPerInchDown)
                                       : screenOf(instance)),
      screen(screenOf(instance)),
      zoom(instance.zoom),
      previewZoom(instance.print.preview ? instance.previewZoom : 100) {}

LayoutScale LayoutScale::ofScreen(const VX_INSTANCE& instance) {
    LayoutScale scale(instance);
    scale.medium = Medium::screen;
    scale.pixels = scale.screen;
    scale.zoom = scale.previewZoom = 100;
    return scale;
}

LayoutScale LayoutScale::ofPrinter(const VX_INSTANCE& instance, Resolution printer) {
    LayoutScale scale(instance);
    scale.medium = Medium::printer;
    scale.pixels = atLeastOne(printer.across, printer.down);
    scale.previewZoom = 100;
    return scale;
}

LayoutScale LayoutScale::ofPage(const VX_INSTANCE& instance, Resolution positions) {
    LayoutScale scale(instance);
    scale.medium = Medium::page;
    scale.pixels = scale.screen = positions;
    scale.previewZoom = 100;
    return scale;
}
