// Smooth lines of a changing width, as a pen leaves them.
#pragma once

#include "platform/draw/surface.h"

struct CurvePoint {
    double x = 0, y = 0, width = 1;  // pixels of the device and parts of them
};

struct CurveLook {
    Color color = black;
    double opacity = 1;
    double flattening = 1;      // how high the tip is for its width
    bool hasSquareTip = false;  // else it is round
    bool hasSmoothEdges = true;
};

void drawCurve(DeviceContext& device, const std::vector<CurvePoint>& points, const CurveLook& look);
