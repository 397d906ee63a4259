// A picture in memory, as rows of pixels, and functions that scale, turn and recolour it.
#pragma once

#include "platform/draw/colors.h"
#include "platform/draw/geometry.h"

#include <vector>

// Pixels are stored row by row as 0xAARRGGBB. Their colours are premultiplied by alpha.
struct Bitmap {
    int width = 0, height = 0;
    bool opaque = false;  // every alpha is 255, so pixels can be copied without blending
    std::vector<std::uint32_t> pixels;

    Bitmap() = default;
    Bitmap(int width, int height, std::uint32_t pixel = 0);  // empty if a side is below 1
    std::uint32_t* row(int y) { return pixels.data() + std::size_t(y) * width; }
    const std::uint32_t* row(int y) const { return pixels.data() + std::size_t(y) * width; }
    Rect area() const { return {0, 0, width, height}; }
};

constexpr std::uint32_t pixelOf(Color color) {
    return 0xFF000000 | redOf(color) << 16 | greenOf(color) << 8 | blueOf(color);
}

Bitmap scaled(const Bitmap& bitmap, Size size);
Bitmap rotated(const Bitmap& bitmap, int degrees);  // clockwise; a multiple of 90
void makeTransparent(Bitmap& bitmap, Color color);
void makeGray(Bitmap& bitmap);
void invert(Bitmap& bitmap);
