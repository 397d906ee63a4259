// A page with ten fonts, pictures, and all kinds of lines, fills and borders. Tests compare it, and people can look at
// it.
#pragma once

#include "platform/draw/surface.h"

constexpr Size samplePage = {800, 720};  // at 96 dots per inch

// Draws the page `scale` times as large as on a screen.
void drawSamplePage(DeviceContext& device, double scale);
