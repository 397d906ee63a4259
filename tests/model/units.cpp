#include "engine/model/units.h"

#include "engine/model/instance.h"

#include <gtest/gtest.h>

TEST(Units, convertBothWays) {
    using enum DisplayUnits;
    const struct {
        DisplayUnits units;
        int zoom, length, across, down;
    } cases[] = {
        {own, 100, 100, 22, 25},
        {own, 100, -100, -22, -25},
        {own, 100, 10, 2, 3},
        {own, 150, 100, 33, 38},
        {own, 0, 100, 22, 25},
        {pixels, 100, 7, 7, 7},
        {thousandthsOfInch, 100, 5, 0, 0},
        {thousandthsOfInch, 100, 1000, 96, 96},
        {thousandthsOfCentimetre, 100, 2540, 96, 96},
    };
    for (const auto& [units, zoom, length, across, down] : cases) {
        VX_INSTANCE report;
        report.units = units;
        report.zoom = zoom;
        EXPECT_EQ(vxUnitsToPixelsX(report, length), across) << length;
        EXPECT_EQ(vxUnitsToPixelsY(report, length), down) << length;
    }
    VX_INSTANCE report;
    EXPECT_EQ(vxPixelsToUnitsX(report, 22), 101);
    EXPECT_EQ(vxPixelsToUnitsY(report, 3), 12);
    EXPECT_EQ(vxPixelsToUnitsY(report, -3), -12);
    EXPECT_EQ(vxPixelsToUnitsX(report, 1'000'000), 4571429);  // beyond what 32 bits hold on the way

    report.printerLayout = true;
    report.pixelsPerInchAcross = 300;
    EXPECT_EQ(vxUnitsToPixelsX(report, 100), 68);  // rounded for the screen first, so that both break lines alike
}
