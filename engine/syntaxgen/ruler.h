// Converts between pixels of the screen and lengths in the definition of a generated report.
#pragma once

#include "engine/model/scale.h"
#include "engine/model/units.h"
#include "platform/draw/font.h"

#include <algorithm>

class Ruler {
public:
    explicit Ruler(DisplayUnits units) : scale_(LayoutScale::ofScreen(units)) {}

    int across(int pixels) const { return vxPixelsToUnitsX(scale_, pixels); }
    int down(int pixels) const { return vxPixelsToUnitsY(scale_, pixels); }
    int pixelsAcross(int units) const { return vxUnitsToPixelsX(scale_, units); }
    int pixelsDown(int units) const { return vxUnitsToPixelsY(scale_, units); }
    int pixelsPerInch() const { return scale_.screen.down; }
    double heightOfFont(int written) const {  // a negative height is in points
        constexpr int largest = 1'000'000;    // larger ones would overflow when they are measured
        const int height = std::clamp(written, -largest, largest);
        return height < 0 ? heightOfPoints(-height, pixelsPerInch()) : pixelsDown(height);
    }

private:
    LayoutScale scale_;
};
