// A page with ten fonts, pictures and every kind of line, fill and border, to be looked at and compared.
#pragma once

#include "platform/draw/surface.h"

constexpr Size samplePage = {800, 720};  // at 96 dots per inch

// Draws the page `scale` times as large as on a screen.
void drawSamplePage(DeviceContext& device, double scale);
