/*
 * Draws into a bitmap in memory and keeps track of the area that has changed. Each method that
 * draws first calls touch(), which limits the clip to the surface and extends `changed_`, and then
 * changes pixels only within the region it gets back. Fills, moves and opaque bitmaps of unchanged
 * size are written straight into the rows; shapes, scaled or transparent bitmaps and some texts go
 * through cairo. takeChanged() hands over the changed area and starts again with an empty one.
 */
#include "platform/draw/cairo_paint.h"
#include "platform/draw/glyph_pictures.h"

namespace {

bool fits(int width, int height) {
    constexpr int longestSide = 32767;  // the most that cairo can draw on
    return width > 0 && height > 0 && width <= longestSide && height <= longestSide;
}

void drawPathsOnPixels(Bitmap& bitmap, const Region& clip, const Rect& bounds,
                       const std::function<void(PathPainter&)>& draw) {
    drawOnPixels(bitmap, clip, bounds, [&](cairo_t* context) {
        PathPainter painter(context);
        draw(painter);
    });
}

}  // namespace

std::unique_ptr<PixelSurface> Surface::compatible(Size) const { return nullptr; }

PixelSurface::PixelSurface(Size size, int dotsPerInch)
    : Surface({.dotsPerInchAcross = dotsPerInch, .dotsPerInchDown = dotsPerInch}) {
    resize(size);
}

PixelSurface::~PixelSurface() = default;

void PixelSurface::resize(Size size) {
    // A size that cairo can't draw on becomes an empty surface.
    if (!fits(size.width, size.height)) size = {};
    if (size == traits_.size) return;
    Bitmap resized(size.width, size.height, pixelOf(white));
    // The part that fits both sizes is kept. From 100 x 50 to 80 x 60, these are 80 x 50 pixels,
    // and the ten new rows at the bottom stay white.
    const Rect kept = intersection(bitmap_.area(), resized.area());
    for (int y = 0; y < kept.bottom; ++y) std::copy_n(bitmap_.row(y), kept.right, resized.row(y));
    bitmap_ = std::move(resized);
    bitmap_.opaque = true;
    traits_.size = size;
    changed_ = area();
}

void PixelSurface::makeTransparent() {
    std::ranges::fill(bitmap_.pixels, 0u);
    bitmap_.opaque = false;
    changed_ = area();
}

Rect PixelSurface::takeChanged() { return std::exchange(changed_, Rect()); }

Region PixelSurface::touch(const Region& clip, const Rect& bounds) {
    // The loops over rows rely on this cut, as they don't check the edges of the bitmap
    // themselves.
    const Region touched = clip & intersection(bounds, area());
    changed_ = boundsOf(changed_, touched.bounds());
    return touched;
}

void PixelSurface::fill(const Region& clip, const Rect& area, Color color) {
    const std::uint32_t pixel = pixelOf(color);
    const Region touched = touch(clip, area);
    for (const Rect& part : touched.rects())
        for (int y = part.top; y < part.bottom; ++y) std::fill_n(bitmap_.row(y) + part.left, part.width(), pixel);
}

void PixelSurface::paint(const Region& clip, const PaintedShape& shape) {
    const Region touched = touch(clip, boundsOf(shape));
    if (touched.empty()) return;
    drawPathsOnPixels(bitmap_, touched, boundsOf(shape), [&](PathPainter& painter) { paintShape(painter, shape); });
}

void PixelSurface::write(const Region& clip, const TextLine& line) {
    // Letters can extend beyond the box of their line, and glyphs of other faces can be higher.
    const Rect bounds = boxOf(line).grownBy(line.font->metrics().height);
    const Region touched = touch(clip, bounds);
    if (touched.empty()) return;
    // Turned and shaped texts need paths. For other texts, paths are used only if
    // drawGlyphPictures() returns false.
    const bool simple = !line.font->description().escapement && !line.shaped;
    if (simple && drawGlyphPictures(bitmap_, touched, line)) return;
    drawPathsOnPixels(bitmap_, touched, area(), [&](PathPainter& painter) { paintLine(painter, line); });
}

void PixelSurface::place(const Region& clip, const Bitmap& bitmap, const Rect& from, const Rect& to) {
    const Region touched = touch(clip, to);
    if (touched.empty()) return;
    if (!bitmap.opaque || from.size() != to.size()) {
        drawOnPixels(bitmap_, touched, to, [&](cairo_t* context) { paintBitmap(context, bitmap, from, to); });
        return;
    }
    // Added to a position on the surface, these give the position in the bitmap. With from.left 10
    // and to.left 30, `across` is -20, so column 35 shows column 15.
    const int across = from.left - to.left, down = from.top - to.top;
    // Leaves out pixels for which the bitmap has no source, if `from` extends beyond it.
    const Region covered = touched & bitmap.area().movedBy(-across, -down);
    for (const Rect& part : covered.rects())
        for (int y = part.top; y < part.bottom; ++y)
            std::copy_n(bitmap.row(y + down) + part.left + across, part.width(), bitmap_.row(y) + part.left);
}

bool PixelSurface::move(const Region& to, Point by) {
    // Only pixels whose source also lies on the surface are touched, so reading at `y - by.y` and
    // `left - by.x` stays inside the bitmap.
    const Region touched = touch(to, area().movedBy(by));
    const Rect bounds = touched.bounds();
    std::vector<std::uint32_t> row(bounds.width());
    for (int i = 0; i < bounds.height(); ++i) {
        // Copy the rows in an order in which none is overwritten before it has been read.
        const int y = by.y > 0 ? bounds.bottom - 1 - i : bounds.top + i;
        const std::uint32_t* from = bitmap_.row(y - by.y);
        // All parts of a row are read before any is written. Otherwise, in a sideways move,
        // writing one part could overwrite the source of the next.
        for (const Rect& part : touched.rects())
            if (y >= part.top && y < part.bottom)
                std::copy_n(from + part.left - by.x, part.width(), row.data() + part.left - bounds.left);
        for (const Rect& part : touched.rects())
            if (y >= part.top && y < part.bottom)
                std::copy_n(row.data() + part.left - bounds.left, part.width(), bitmap_.row(y) + part.left);
    }
    return true;
}

std::unique_ptr<PixelSurface> PixelSurface::compatible(Size size) const {
    if (!fits(size.width, size.height)) return nullptr;
    return std::make_unique<PixelSurface>(size, traits_.dotsPerInchDown);
}
