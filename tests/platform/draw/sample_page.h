// A page with texts, pictures, lines, fills and borders of many kinds. Tests compare how it looks on different devices.
#pragma once

#include "platform/draw/surface.h"

constexpr Size samplePage = {800, 720};  // at 96 dots per inch

// Draws the page `scale` times as large as on a screen.
void drawSamplePage(DeviceContext& device, double scale);
