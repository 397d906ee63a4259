/*
 * Makes bitmaps and changes them as a whole. Scaling and turning return a new bitmap and carry
 * over its opaque flag, while the recolouring functions work on the pixels in place. Scaling is
 * left to cairo; the rest is done here on the premultiplied pixels.
 */
#include "platform/draw/bitmap.h"

#include "platform/draw/cairo_paint.h"

#include <cairo.h>

Bitmap::Bitmap(int width, int height, std::uint32_t pixel) {
    // A side below 1 leaves both sides at 0, so they still agree with the empty pixels.
    if (width <= 0 || height <= 0) return;
    pixels.assign(std::size_t(width) * std::size_t(height), pixel);
    this->width = width;
    this->height = height;
    opaque = pixel >> 24 == 0xFF;
}

Bitmap scaled(const Bitmap& bitmap, Size size) {
    if (size == bitmap.area().size()) return bitmap;
    Bitmap result(size.width, size.height);
    if (result.pixels.empty() || bitmap.pixels.empty()) return result;
    drawOnPixels(result, result.area(), result.area(),
                 [&](cairo_t* context) { paintBitmap(context, bitmap, bitmap.area(), result.area()); });
    result.opaque = bitmap.opaque;
    return result;
}

Bitmap rotated(const Bitmap& bitmap, int degrees) {
    // The second modulo makes negative angles positive: -90 gives -1, then 3 quarter turns.
    const int turns = (degrees / 90 % 4 + 4) % 4;
    if (turns == 0) return bitmap;
    const bool upright = turns == 2;
    Bitmap result(upright ? bitmap.width : bitmap.height, upright ? bitmap.height : bitmap.width);
    for (int y = 0; y < result.height; ++y)
        for (int x = 0; x < result.width; ++x) {
            // Each target pixel looks up its source. With one turn, the upper left pixel comes
            // from (0, height - 1), the lower left corner.
            const Point from = turns == 1   ? Point{y, bitmap.height - 1 - x}
                               : turns == 2 ? Point{bitmap.width - 1 - x, bitmap.height - 1 - y}
                                            : Point{bitmap.width - 1 - y, x};
            result.row(y)[x] = bitmap.row(from.y)[from.x];
        }
    result.opaque = bitmap.opaque;
    return result;
}

void makeTransparent(Bitmap& bitmap, Color color) {
    std::ranges::replace(bitmap.pixels, pixelOf(color), 0u);
    bitmap.opaque = false;
}

void makeGray(Bitmap& bitmap) {
    for (std::uint32_t& pixel : bitmap.pixels) {
        const Color color = rgb(pixel >> 16 & 0xFF, pixel >> 8 & 0xFF, pixel & 0xFF);
        pixel = (pixel & 0xFF000000) | (pixelOf(grayOf(color)) & 0xFFFFFF);
    }
}

void invert(Bitmap& bitmap) {
    for (std::uint32_t& pixel : bitmap.pixels) {
        // Premultiplied colours are at most alpha, so no byte borrows from the next: 0x80200080
        // becomes 0x80608000.
        const std::uint32_t alpha = pixel >> 24, whole = alpha << 16 | alpha << 8 | alpha;
        pixel = (pixel & 0xFF000000) | (whole - (pixel & 0xFFFFFF));
    }
}
