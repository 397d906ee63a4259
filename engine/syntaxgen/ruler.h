// Pixels of the screen as lengths of a definition that is yet to be written.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/units.h"
#include "platform/draw/font.h"

#include <algorithm>

class Ruler {
public:
    explicit Ruler(DisplayUnits units) { counting_.units = units; }

    int across(int pixels) const { return vxPixelsToUnitsX(counting_, pixels); }
    int down(int pixels) const { return vxPixelsToUnitsY(counting_, pixels); }
    int pixelsAcross(int units) const { return vxUnitsToPixelsX(counting_, units); }
    int pixelsDown(int units) const { return vxUnitsToPixelsY(counting_, units); }
    int pixelsPerInch() const { return counting_.devicePixelsPerInchDown; }
    double heightOfFont(int written) const {  // below 0: points
        constexpr int largest = 1'000'000;    // others would leave their type when they are measured
        const int height = std::clamp(written, -largest, largest);
        return height < 0 ? heightOfPoints(-height, pixelsPerInch()) : pixelsDown(height);
    }

private:
    VX_INSTANCE counting_;  // no report, only what the conversion reads
};
