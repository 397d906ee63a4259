#include "engine/model/units.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace {

struct Axis {
    int screen, target;  // pixels per inch
    // A unit of DisplayUnits::own is a fraction of an inch. `pixels` is the numerator of this fraction, and `inch` the
    // denominator.
    std::int64_t inch, pixels;
};

Axis across(const LayoutScale& scale) { return {scale.screen.across, scale.pixels.across, 3072, 7}; }
Axis down(const LayoutScale& scale) { return {scale.screen.down, scale.pixels.down, 384, 1}; }

int saturated(double value) { return static_cast<int>(std::clamp(value, -2147483648.0, 2147483647.0)); }
int saturated(std::int64_t value) { return static_cast<int>(std::clamp<std::int64_t>(value, INT32_MIN, INT32_MAX)); }

// Rounds halves away from zero.
std::int64_t divided(std::int64_t value, std::int64_t by) { return (value + (value < 0 ? -by / 2 : by / 2)) / by; }

// Zooms a length. One percent is 0.01f, because stored reports were laid out with this factor. As a double, 0.01 gives
// other results for very long lengths.
int enlarged(int pixels, int percent) {
    constexpr double hundredth = 0.01f;
    return percent == 0 || percent == 100 ? pixels : saturated(std::ceil(double{1} * pixels * percent * hundredth));
}
int reduced(int units, int percent) {
    return percent == 0 || percent == 100 ? units : saturated(std::trunc(units * 100.0 / percent));
}

int previewZoomOf(const LayoutScale& scale) { return scale.medium == Medium::preview ? scale.previewZoom : 100; }

int toPixels(const LayoutScale& scale, const Axis& axis, std::int64_t length) {
    std::int64_t pixels = length;
    switch (scale.units) {
        case DisplayUnits::thousandthsOfInch:
            pixels = (axis.target * length + 499) / 1000;
            break;
        case DisplayUnits::thousandthsOfCentimetre:
            pixels = (axis.target * length + 1269) / 2540;
            break;
        case DisplayUnits::own:
            pixels = divided(axis.screen * length * axis.pixels, axis.inch);
            [[fallthrough]];
        case DisplayUnits::pixels:
            if (axis.target != axis.screen) pixels = pixels * axis.target / axis.screen;
    }
    return enlarged(enlarged(saturated(pixels), scale.zoom), previewZoomOf(scale));
}

int toUnits(const LayoutScale& scale, const Axis& axis, std::int64_t pixels) {
    std::int64_t units = pixels;
    switch (scale.units) {
        case DisplayUnits::thousandthsOfInch:
            units = pixels * 1000 / axis.target;
            break;
        case DisplayUnits::thousandthsOfCentimetre:
            units = pixels * 2540 / axis.target;
            break;
        case DisplayUnits::own:
            units = divided(pixels * axis.inch, axis.pixels * axis.screen);
            [[fallthrough]];
        case DisplayUnits::pixels:
            if (axis.target != axis.screen) units = units * axis.screen / axis.target;
    }
    return reduced(reduced(saturated(units), scale.zoom), previewZoomOf(scale));
}

double toInches(const LayoutScale& scale, const Axis& axis, double length) {
    switch (scale.units) {
        case DisplayUnits::pixels:
            return length / axis.screen;
        case DisplayUnits::thousandthsOfInch:
            return length / 1000;
        case DisplayUnits::thousandthsOfCentimetre:
            return length / 2540;
        default:
            return length * static_cast<double>(axis.pixels) / static_cast<double>(axis.inch);
    }
}

}  // namespace

// Limits a length to 1100 inches, which is longer than any paper. Without this limit, a definition could fill a disk
// with empty pages, and sums of positions would overflow.
static int limited(int pixels, int perInch) {
    constexpr int maxInches = 1100;
    return std::clamp(pixels, -maxInches * perInch, maxInches * perInch);
}

int vxUnitsToPixelsX(const LayoutScale& scale, int length) {
    return limited(toPixels(scale, across(scale), length), across(scale).target);
}
int vxUnitsToPixelsY(const LayoutScale& scale, int length) {
    return limited(toPixels(scale, down(scale), length), down(scale).target);
}
int positionToPixelsX(const LayoutScale& scale, int position) { return toPixels(scale, across(scale), position); }
int positionToPixelsY(const LayoutScale& scale, int position) { return toPixels(scale, down(scale), position); }
int vxPixelsToUnitsX(const LayoutScale& scale, int pixels) { return toUnits(scale, across(scale), pixels); }
int vxPixelsToUnitsY(const LayoutScale& scale, int pixels) { return toUnits(scale, down(scale), pixels); }

double unitsToInchesX(const LayoutScale& scale, int length) { return toInches(scale, across(scale), length); }
double unitsToInchesY(const LayoutScale& scale, int length) { return toInches(scale, down(scale), length); }
