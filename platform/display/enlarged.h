// Pictures of windows on screens that show everything larger.
#pragma once

#include "platform/draw/surface.h"

#include <cstdint>
#include <vector>

// A part of the enlarged picture, in its dots. Whole numbers of dots for each pixel stay sharp; with others neighbours
// blend, so that all letters have equal weight.
std::vector<std::uint32_t> enlarged(const Bitmap& picture, double scale, const Rect& part);
