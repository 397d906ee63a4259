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

    static LayoutScale ofWindow(const VX_INSTANCE& instance);  // whoever lays the report out for himself meanwhile
    static LayoutScale ofScreen(const VX_INSTANCE& instance);  // without any zoom
    static LayoutScale ofScreen(DisplayUnits units);           // for a report that is yet to be written
    static LayoutScale ofPrinter(const VX_INSTANCE& instance, Resolution printer);
    static LayoutScale ofPage(const VX_INSTANCE& instance, Resolution positions);  // whose letters have no zoom
    // What the preview shows is laid out for its printer, and then made smaller.
    LayoutScale asPrinted() const;

    Medium medium = Medium::screen;
    DisplayUnits units{};   // that the definition counts in
    Resolution pixels;      // of the medium
    Resolution screen;      // some lengths are rounded for it first, so all media break lines alike
    Resolution printer;     // that the preview stands for
    int zoom = 100;         // in percent; 0 is as good as 100
    int previewZoom = 100;  // besides, in the preview

    bool isPaper() const { return medium == Medium::preview || medium == Medium::printer; }
    friend bool operator==(const LayoutScale&, const LayoutScale&) = default;

private:
    LayoutScale() = default;
};

// From pixels of the printer to those of the preview. The page frame is drawn with this very factor: one that is more
// exact moves rows by a pixel against it.
inline float previewScale(const LayoutScale& scale) {
    const int zoom = scale.previewZoom == 0 ? 100 : scale.previewZoom;
    return static_cast<float>(double{1} * scale.screen.down / scale.printer.down * zoom / 100);
}

inline Medium mediumOf(const VX_INSTANCE& instance) { return LayoutScale(instance).medium; }

// Lays a report out for somebody else than its window as long as this lives: for a print job, a picture, or the parent
// that shows it. For a mere question pass a ScaledReport.
class TemporaryLayoutScale {
public:
    TemporaryLayoutScale(VX_INSTANCE& instance, const LayoutScale& scale)
        : instance_(instance), scale_(scale), before_(instance.laidOutFor_) {
        instance.laidOutFor_ = &scale_;
    }
    ~TemporaryLayoutScale() { instance_.laidOutFor_ = before_; }
    TemporaryLayoutScale(const TemporaryLayoutScale&) = delete;
    TemporaryLayoutScale& operator=(const TemporaryLayoutScale&) = delete;

private:
    VX_INSTANCE& instance_;
    const LayoutScale scale_;
    const LayoutScale* const before_;
};

struct ScaledReport : LayoutScale {
    ScaledReport(VX_INSTANCE& ofInstance)  // NOLINT(google-explicit-constructor)
        : LayoutScale(ofInstance), instance(ofInstance) {}
    ScaledReport(VX_INSTANCE& ofInstance, const LayoutScale& scale) : LayoutScale(scale), instance(ofInstance) {}

    VX_INSTANCE& instance;
};
