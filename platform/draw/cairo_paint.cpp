#include "platform/draw/cairo_paint.h"

#include "platform/draw/shaper.h"

#include <cairo.h>

#include <string>

namespace {

// A PDF file holds pictures with the same name once, so a logo on every page costs little.
void nameContents(cairo_surface_t* picture, const Bitmap& bitmap, const Rect& part) {
    std::size_t hash = 0;
    for (int y = part.top; y < part.bottom; ++y) {
        const auto* row = reinterpret_cast<const char*>(bitmap.row(y) + part.left);
        hash = hash * 31 + std::hash<std::string_view>()({row, std::size_t(part.width()) * 4});
    }
    auto* name = new std::string(std::to_string(hash) + '-' + std::to_string(part.width()) + '-' +
                                 std::to_string(part.height()));
    cairo_surface_set_mime_data(
        picture, CAIRO_MIME_TYPE_UNIQUE_ID, reinterpret_cast<const unsigned char*>(name->data()), name->size(),
        [](void* data) { delete static_cast<std::string*>(data); }, name);
}

}  // namespace

CairoClip::CairoClip(cairo_t* context, const Region& clip, const Rect& bounds)
    : context_(clip.contains(bounds) ? nullptr : context) {
    if (!context_) return;
    cairo_save(context_);
    cairo_new_path(context_);
    for (const Rect& area : clip.rects()) cairo_rectangle(context_, area.left, area.top, area.width(), area.height());
    cairo_clip(context_);
}

CairoClip::~CairoClip() {
    if (context_) cairo_restore(context_);
}

void drawOnPixels(Bitmap& bitmap, const Region& clip, const Rect& bounds, const std::function<void(cairo_t*)>& draw) {
    cairo_surface_t* surface =
        cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(bitmap.pixels.data()), CAIRO_FORMAT_ARGB32,
                                            bitmap.width, bitmap.height, bitmap.width * 4);
    cairo_t* context = cairo_create(surface);
    {
        const CairoClip inside(context, clip, bounds);
        draw(context);
    }
    cairo_destroy(context);
    cairo_surface_finish(surface);
    cairo_surface_destroy(surface);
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
    const bool onPaper = cairo_surface_get_type(cairo_get_target(context)) == CAIRO_SURFACE_TYPE_PDF;
    if (onPaper) nameContents(picture, bitmap, part);
    cairo_save(context);
    cairo_translate(context, to.left, to.top);
    cairo_scale(context, double(to.width()) / from.width(), double(to.height()) / from.height());
    cairo_translate(context, part.left - from.left, part.top - from.top);
    cairo_set_source_surface(context, picture, 0, 0);
    if (!onPaper) cairo_pattern_set_extend(cairo_get_source(context), CAIRO_EXTEND_PAD);  // edges don't fade
    cairo_rectangle(context, 0, 0, part.width(), part.height());
    cairo_fill(context);
    cairo_restore(context);
    cairo_surface_finish(picture);
    cairo_surface_destroy(picture);
}

void paintLine(cairo_t* context, const TextLine& line, bool asOutlines) {
    const FaceFont& font = faceFont(line);
    setCairoColor(context, line.color);
    cairo_save(context);
    cairo_translate(context, line.left, line.top);
    if (font.description().escapement) cairo_rotate(context, -radians(font.description().escapement));
    cairo_translate(context, 0, font.metrics().ascent);
    if (line.rightToLeft || !font.isPlain(line.text)) {
        drawShaped(context, line, asOutlines);
    } else if (cairo_font_face_t* face = font.face.forCairo()) {
        std::vector<cairo_glyph_t> glyphs;
        glyphs.reserve(line.text.size());
        font.placeGlyphs(line, [&](unsigned long number, double x) { glyphs.push_back({number, x, 0}); });
        cairo_set_font_face(context, face);
        const cairo_matrix_t size = {font.size * font.stretch, 0, 0, font.size, 0, 0};
        cairo_set_font_matrix(context, &size);
        if (asOutlines) {
            cairo_new_path(context);
            cairo_glyph_path(context, glyphs.data(), static_cast<int>(glyphs.size()));
            cairo_fill(context);
        } else {
            cairo_show_glyphs(context, glyphs.data(), static_cast<int>(glyphs.size()));
        }
    }
    cairo_restore(context);
}
