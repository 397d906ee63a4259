#include "engine/model/units.h"

#include "engine/model/instance.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace {

struct Axis {
    int screen, target;         // pixels per inch
    std::int64_t inch, pixels;  // own units: `inch` of them have `pixels` times the resolution
};

Axis across(const VX_INSTANCE& instance) {
    return {std::max(1, instance.devicePixelsPerInchAcross), std::max(1, instance.pixelsPerInchAcross), 3072, 7};
}
Axis down(const VX_INSTANCE& instance) {
    return {std::max(1, instance.devicePixelsPerInchDown), std::max(1, instance.pixelsPerInchDown), 384, 1};
}

int saturated(double value) { return static_cast<int>(std::clamp(value, -2147483648.0, 2147483647.0)); }
int saturated(std::int64_t value) { return static_cast<int>(std::clamp<std::int64_t>(value, INT32_MIN, INT32_MAX)); }

// Halves away from zero.
std::int64_t divided(std::int64_t value, std::int64_t by) { return (value + (value < 0 ? -by / 2 : by / 2)) / by; }

// Stored reports were laid out with this factor; 0.01 itself gives other sizes at some zooms.
int enlarged(int pixels, int percent) {
    constexpr double hundredth = 0.01f;
    return percent == 0 || percent == 100 ? pixels : saturated(std::ceil(double{1} * pixels * percent * hundredth));
}
int reduced(int units, int percent) {
    return percent == 0 || percent == 100 ? units : saturated(std::trunc(units * 100.0 / percent));
}

int toPixels(const VX_INSTANCE& instance, const Axis& axis, std::int64_t length) {
    const int resolution = instance.printerLayout ? axis.target : axis.screen;
    std::int64_t pixels = length;
    switch (instance.units) {
        case DisplayUnits::thousandthsOfInch:
            pixels = (resolution * length + 499) / 1000;
            break;
        case DisplayUnits::thousandthsOfCentimetre:
            pixels = (resolution * length + 1269) / 2540;
            break;
        case DisplayUnits::own:
            pixels = divided(axis.screen * length * axis.pixels, axis.inch);
            [[fallthrough]];
        case DisplayUnits::pixels:
            if (instance.printerLayout) pixels = pixels * axis.target / axis.screen;
    }
    const int zoomed = enlarged(saturated(pixels), instance.zoom);
    return instance.print.preview ? enlarged(zoomed, instance.previewZoom) : zoomed;
}

int toUnits(const VX_INSTANCE& instance, const Axis& axis, std::int64_t pixels) {
    const int resolution = instance.printerLayout ? axis.target : axis.screen;
    std::int64_t units = pixels;
    switch (instance.units) {
        case DisplayUnits::thousandthsOfInch:
            units = pixels * 1000 / resolution;
            break;
        case DisplayUnits::thousandthsOfCentimetre:
            units = pixels * 2540 / resolution;
            break;
        case DisplayUnits::own:
            units = divided(pixels * axis.inch, axis.pixels * axis.screen);
            [[fallthrough]];
        case DisplayUnits::pixels:
            if (instance.printerLayout) units = units * axis.screen / axis.target;
    }
    const int reducedOnce = reduced(saturated(units), instance.zoom);
    return instance.print.preview ? reduced(reducedOnce, instance.previewZoom) : reducedOnce;
}

double toInches(const VX_INSTANCE& instance, const Axis& axis, double length) {
    switch (instance.units) {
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

int vxUnitsToPixelsX(const VX_INSTANCE& instance, int length) { return toPixels(instance, across(instance), length); }
int vxUnitsToPixelsY(const VX_INSTANCE& instance, int length) { return toPixels(instance, down(instance), length); }
int vxPixelsToUnitsX(const VX_INSTANCE& instance, int pixels) { return toUnits(instance, across(instance), pixels); }
int vxPixelsToUnitsY(const VX_INSTANCE& instance, int pixels) { return toUnits(instance, down(instance), pixels); }

double vxUnitsToInchesX(const VX_INSTANCE& instance, int length) {
    return toInches(instance, across(instance), length);
}
double vxUnitsToInchesY(const VX_INSTANCE& instance, int length) { return toInches(instance, down(instance), length); }
