/*
 * Draws on the pixels of a bitmap with cairo. drawOnPixels() lends a context to a callback, and
 * paintBitmap() and paintLine() can draw on such a context. PathPainter's methods act on the
 * current path or the state of its context, so each begin needs its matching end.
 */
#include "platform/draw/cairo_paint.h"

#include "platform/draw/shaper.h"

#include <cairo.h>

void drawOnPixels(Bitmap& bitmap, const Region& clip, const Rect& bounds, const std::function<void(cairo_t*)>& draw) {
    // The surface uses the bitmap's own memory, so the callback must not resize the bitmap.
    cairo_surface_t* surface =
        cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(bitmap.pixels.data()), CAIRO_FORMAT_ARGB32,
                                            bitmap.width, bitmap.height, bitmap.width * 4);
    cairo_t* context = cairo_create(surface);
    // If the clip covers the bounds, no clip is set, and the callback itself must stay within
    // them. An empty clip lets nothing through.
    if (!clip.contains(bounds)) {
        for (const Rect& area : clip.rects())
            cairo_rectangle(context, area.left, area.top, area.width(), area.height());
        cairo_clip(context);
    }
    draw(context);
    cairo_destroy(context);
    cairo_surface_finish(surface);
    cairo_surface_destroy(surface);
}

void PathPainter::fill() { cairo_fill(context); }
void PathPainter::stroke() { cairo_stroke(context); }
void PathPainter::beginClip() {
    cairo_save(context);
    cairo_clip(context);
}
void PathPainter::endClip() { cairo_restore(context); }
void PathPainter::beginLayer() { cairo_push_group(context); }
void PathPainter::endLayer(double opacity) {
    // The layer becomes the source and remains so, so set a colour again before the next fill.
    cairo_pop_group_to_source(context);
    cairo_paint_with_alpha(context, opacity);
}

void setCairoColor(cairo_t* context, Color color) {
    cairo_set_source_rgb(context, redOf(color) / 255.0, greenOf(color) / 255.0, blueOf(color) / 255.0);
}

void paintBitmap(cairo_t* context, const Bitmap& bitmap, const Rect& from, const Rect& to) {
    const Rect part = intersection(from, bitmap.area());
    if (part.empty() || to.empty()) return;
    auto* pixels = reinterpret_cast<unsigned char*>(const_cast<std::uint32_t*>(bitmap.row(part.top) + part.left));
    cairo_surface_t* picture =
        cairo_image_surface_create_for_data(pixels, bitmap.opaque ? CAIRO_FORMAT_RGB24 : CAIRO_FORMAT_ARGB32,
                                            part.width(), part.height(), bitmap.width * 4);
    cairo_save(context);
    cairo_translate(context, to.left, to.top);
    // The scale comes from the whole of `from`, even where it reaches beyond the bitmap. If `from`
    // spans -10 to 10 and `to` spans 0 to 40, the scale is 2, and the part from 0 to 10 lands at
    // 20 to 40.
    cairo_scale(context, double(to.width()) / from.width(), double(to.height()) / from.height());
    cairo_translate(context, part.left - from.left, part.top - from.top);
    cairo_set_source_surface(context, picture, 0, 0);
    // Repeat the pixels at the edges. Otherwise the edges of a scaled picture would be half transparent.
    cairo_pattern_set_extend(cairo_get_source(context), CAIRO_EXTEND_PAD);
    cairo_rectangle(context, 0, 0, part.width(), part.height());
    cairo_fill(context);
    cairo_restore(context);
    cairo_surface_finish(picture);
    cairo_surface_destroy(picture);
}

void moveToBaseline(cairo_t* context, const TextLine& line) {
    cairo_translate(context, line.left, line.top);
    // Turning comes before the step down to the baseline, so the line turns around its upper left
    // corner. The y axis points down, so the minus makes positive angles turn anticlockwise.
    if (const int escapement = line.font->description().escapement) cairo_rotate(context, -radians(escapement));
    cairo_translate(context, 0, line.font->metrics().ascent);
}

void paintLine(PathPainter& painter, const TextLine& line) {
    cairo_t* const context = painter.context;
    const FaceFont& font = faceFont(line);
    setCairoColor(context, line.color);
    cairo_save(context);
    moveToBaseline(context, line);
    if (line.shaped) {
        drawShaped(painter, line);
    } else {
        const cairo_matrix_t size = {font.size * font.stretch, 0, 0, font.size, 0, 0};
        cairo_set_font_matrix(context, &size);
        // cairo_save() does not cover the path, so drop any remains, or they would be filled with
        // the text.
        cairo_new_path(context);
        const Face* face = nullptr;
        font.placeGlyphs(line, [&](const PlacedGlyph& placed) {
            if (&placed.face != face) cairo_set_font_face(context, (face = &placed.face)->forCairo());
            const cairo_glyph_t glyph = {placed.number, placed.x, 0};
            // Glyphs are only added to the path here; one fill after the loop paints them all.
            if (face->file()) cairo_glyph_path(context, &glyph, 1);
        });
        painter.fill();
    }
    cairo_restore(context);
}
