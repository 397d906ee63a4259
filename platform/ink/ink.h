// Drawings by hand: strokes of a pen, kept as they were made and not as pixels, so they are smooth at any size.
//
// Places and sizes are hundredths of a millimetre from the upper left corner.
#pragma once

#include "platform/draw/colors.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

struct InkPoint {
    float x = 0, y = 0, pressure = 1;  // 0 to 1
};

struct InkPen {
    Color color = black;
    float width = 53, height = 53;
    bool isRectangular = false, ignoresPressure = false, hasSmoothEdges = true;
    std::uint8_t transparency = 0;  // 255: nothing is seen
};

struct InkStroke {
    InkPen pen;
    std::vector<InkPoint> points;
};
using Ink = std::vector<InkStroke>;

// As bytes with a version. Nothing for bytes that are no drawing of this form, or damaged.
std::vector<std::byte> inkBytes(const Ink& ink);
std::optional<Ink> readInk(std::span<const std::byte> bytes);

// An eraser passes a place. Whole strokes go, or only what lies under it. False when it met none.
bool eraseStrokes(Ink& ink, InkPoint at, float size);
bool eraseParts(Ink& ink, InkPoint at, float size);

struct InkBox {
    float left = 0, top = 0, right = 0, bottom = 0;
};
InkBox boxOf(const InkStroke& stroke);  // with the width of its pen

// Strokes by their places: those that one holds at a point (the last one drawn), or within a box.
std::vector<std::size_t> strokeAt(const Ink& ink, InkPoint at, float size);
std::vector<std::size_t> strokesWithin(const Ink& ink, const InkBox& box);
void moveStrokes(Ink& ink, const std::vector<std::size_t>& strokes, float across, float down);
