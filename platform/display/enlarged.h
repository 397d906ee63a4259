// Enlarges the pictures of windows, for desktops that show everything larger.
#pragma once

#include "platform/draw/surface.h"

#include <cstdint>
#include <vector>

// Enlarges a picture by `scale`, and returns a part of the result. `part` is in dots of the screen. If the scale is a
// whole number, pixels stay sharp. Otherwise neighbouring pixels are mixed, so that all letters look equally heavy.
std::vector<std::uint32_t> enlarged(const Bitmap& picture, double scale, const Rect& part);
