// Freehand drawings. They are stored as the strokes of a pen, not as pixels, so they are smooth at any size.
//
// Positions and sizes are in hundredths of a millimetre. Positions count from the upper left corner.
#pragma once

#include "platform/draw/colors.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

struct InkPoint {
    float x = 0, y = 0, pressure = 1;  // pressure is from 0 to 1
};

struct InkPen {
    Color color = black;
    float width = 53, height = 53;
    bool isRectangular = false, ignoresPressure = false, hasSmoothEdges = true;
    std::uint8_t transparency = 0;  // 0 is opaque, 255 is invisible
};

struct InkStroke {
    InkPen pen;
    std::vector<InkPoint> points;
};
using Ink = std::vector<InkStroke>;

// Converts a drawing to bytes, and back. readInk() returns std::nullopt if the bytes are damaged or are not a drawing.
std::vector<std::byte> inkBytes(const Ink& ink);
std::optional<Ink> readInk(std::span<const std::byte> bytes);

// Erase at a point, with an eraser of this size. eraseStrokes() removes all strokes that it touches, and eraseParts()
// only the parts under it. Both return whether the eraser touched a stroke.
bool eraseStrokes(Ink& ink, InkPoint at, float size);
bool eraseParts(Ink& ink, InkPoint at, float size);

struct InkBox {
    float left = 0, top = 0, right = 0, bottom = 0;
};
InkBox boxOf(const InkStroke& stroke);  // including the width of the pen

// Return indexes of strokes: of the topmost one at a point, or of all that are completely inside a box.
std::vector<std::size_t> strokeAt(const Ink& ink, InkPoint at, float size);
std::vector<std::size_t> strokesWithin(const Ink& ink, const InkBox& box);
void moveStrokes(Ink& ink, const std::vector<std::size_t>& strokes, float across, float down);
