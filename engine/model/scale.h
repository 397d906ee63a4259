// The medium that a report is measured for. It determines how many pixels the lengths of the definition become.
//
// The medium is a window on the screen, the print preview, a printer, or a page of an export that has positions in
// units of its own. You pass it when you measure, and nothing changes in the instance:
//
//     const ScaledReport page(instance, LayoutScale::ofPage(instance, {1000, 1000}));  // thousandths of an inch
//     const Rect place = vxGetObjectRect(page, object);
//     const int height = vxUnitsToPixelsY(page, band.height), width = numberOf(page, object.width);
//
// If you pass a plain instance instead, its report is measured for the medium for which it is laid out now.
#pragma once

#include "engine/model/instance.h"

enum class Medium : std::uint8_t { screen, preview, printer, page };

struct Resolution {  // pixels per inch
    int across = 96, down = 96;
    friend bool operator==(const Resolution&, const Resolution&) = default;
};

struct LayoutScale {
    LayoutScale(const VX_INSTANCE& instance);  // NOLINT(google-explicit-constructor): the scale in use now

    static LayoutScale ofWindow(const VX_INSTANCE& instance);  // the window's scale, even during a TemporaryLayoutScale
    static LayoutScale ofScreen(const VX_INSTANCE& instance);  // without any zoom
    static LayoutScale ofScreen(DisplayUnits units);           // for a report that does not exist yet
    static LayoutScale ofPrinter(const VX_INSTANCE& instance, Resolution printer);
    static LayoutScale ofPage(const VX_INSTANCE& instance, Resolution positions);  // without any zoom
    // The scale of the printer. The rows of the preview are laid out with it, and their positions are then converted
    // with previewScale().
    LayoutScale asPrinted() const;

    Medium medium = Medium::screen;
    DisplayUnits units{};  // the units of the definition
    Resolution pixels;     // the resolution of the medium
    // The resolution of the screen; in a scale of ofPage(), that of the page. Some lengths are rounded to this
    // resolution first, so that lines break at the same words on the screen and on paper.
    Resolution screen;
    Resolution printer;     // of the printer that the preview simulates
    int zoom = 100;         // percent; 0 means 100
    int previewZoom = 100;  // percent; applied in addition in the preview

    bool isPaper() const { return medium == Medium::preview || medium == Medium::printer; }
    friend bool operator==(const LayoutScale&, const LayoutScale&) = default;

private:
    LayoutScale() = default;
};

// The factor that converts pixels of the printer to pixels of the preview. It is a float on purpose, because a more
// exact factor would move some rows by a pixel.
inline float previewScale(const LayoutScale& scale) {
    const int zoom = scale.previewZoom == 0 ? 100 : scale.previewZoom;
    return static_cast<float>(double{1} * scale.screen.down / scale.printer.down * zoom / 100);
}

inline Medium mediumOf(const VX_INSTANCE& instance) { return LayoutScale(instance).medium; }

// While this object exists, the report is laid out for another medium, such as a print job, a picture or the page of
// its parent. If you only want to measure something, pass a ScaledReport instead.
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
