// Smooth lines of varying width, such as the strokes of a pen.
#pragma once

#include "platform/draw/surface.h"

struct CurvePoint {
    double x = 0, y = 0, width = 1;  // in pixels of the device, with fractions
};

struct CurveLook {
    Color color = black;
    double opacity = 1;
    double flattening = 1;      // height of the pen's tip, divided by its width
    bool hasSquareTip = false;  // otherwise the tip is round
    bool hasSmoothEdges = true;
};

void drawCurve(DeviceContext& device, const std::vector<CurvePoint>& points, const CurveLook& look);
