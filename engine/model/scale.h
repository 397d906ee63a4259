// Whom a report is measured for: which pixels the lengths of its definition become.
//
// The screen, its preview, a printer, or a page that an export describes in positions of its own. Whoever measures says
// for whom, and nothing in the instance changes:
//
//     const ScaledReport page(instance, LayoutScale::ofPage(instance, {1000, 1000}));  // thousandths of an inch
//     const Rect place = vxGetObjectRect(page, object);
//     const int height = vxUnitsToPixelsY(page, band.height), width = numberOf(page, object.width);
//
// A plain instance in place of a scaled report stands for the one that it is laid out for now.
#pragma once

#include "engine/model/instance.h"

enum class Medium : std::uint8_t { screen, preview, printer, page };

struct Resolution {  // pixels per inch
    int across = 96, down = 96;
    friend bool operator==(const Resolution&, const Resolution&) = default;
};

struct LayoutScale {
    LayoutScale(const VX_INSTANCE& instance);  // NOLINT(google-explicit-constructor): the one in force

    static LayoutScale ofScreen(const VX_INSTANCE& instance);  // without any zoom
    static LayoutScale ofPrinter(const VX_INSTANCE& instance, Resolution printer);
    static LayoutScale ofPage(const VX_INSTANCE& instance, Resolution positions);

    Medium medium;
    DisplayUnits units;     // that the definition counts in
    Resolution pixels;      // of the medium
    Resolution screen;      // some lengths are rounded for it first, so all media break lines alike
    int zoom;               // in percent; 0 is as good as 100
    int previewZoom = 100;  // besides, in the preview

    friend bool operator==(const LayoutScale&, const LayoutScale&) = default;
};

struct ScaledReport : LayoutScale {
    ScaledReport(VX_INSTANCE& ofInstance)  // NOLINT(google-explicit-constructor)
        : LayoutScale(ofInstance), instance(ofInstance) {}
    ScaledReport(VX_INSTANCE& ofInstance, const LayoutScale& scale) : LayoutScale(scale), instance(ofInstance) {}

    VX_INSTANCE& instance;
};
