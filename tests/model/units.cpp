#include "engine/model/units.h"

#include "engine/model/instance.h"

#include <gtest/gtest.h>

TEST(Units, areConvertedToPixelsAndBack) {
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
    EXPECT_EQ(vxPixelsToUnitsX(report, 1'000'000), 4571429);  // the intermediate result exceeds 32 bits

    // Lengths for the printer are rounded to pixels of the screen first, so that lines break at the same words.
    EXPECT_EQ(vxUnitsToPixelsX(LayoutScale::ofPrinter(report, {300, 300}), 100), 68);
}

TEST(Units, areScaledForScreenPreviewPrinterAndPage) {
    VX_INSTANCE report;
    report.units = DisplayUnits::thousandthsOfInch;
    report.zoom = 50;
    report.print.preview = true;
    report.previewZoom = 300;
    const struct {
        LayoutScale scale;
        int inch;
    } cases[] = {
        // The preview is open, so lengths have its scale: 96 pixels per inch, times 50 % (the zoom of the report),
        // times 300 % (the zoom of the preview).
        {report, 144},
        {LayoutScale::ofScreen(report), 96},
        {LayoutScale::ofPrinter(report, {600, 600}), 300},
        {LayoutScale::ofPage(report, {1000, 1000}), 1000},
    };
    for (const auto& [scale, inch] : cases) EXPECT_EQ(vxUnitsToPixelsY(scale, 1000), inch) << int(scale.medium);
}
