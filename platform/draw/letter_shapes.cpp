/*
 * Turns one line of text into polygons, or into small pictures for runs whose font is coloured.
 * `letterShapes` prepares a cairo context, scaled to the finer grid and moved to the baseline, and
 * passes it on: shaped lines are walked run by run, other lines glyph by glyph as the font places
 * them. Either way one glyph at a time is added to the path of the context, and `takeOutlines`
 * must empty that path before the next glyph.
 */
#include "platform/draw/letter_shapes.h"

#include "platform/draw/cairo_paint.h"
#include "platform/draw/shaper.h"

#include <pango/pangocairo.h>

#include <cmath>

namespace {

// Returns the path of the context as polygons, and clears it.
std::vector<std::vector<Point>> takeOutlines(cairo_t* context) {
    std::vector<std::vector<Point>> outlines;
    cairo_save(context);
    // Cairo returns path points in the coordinates of the current matrix. With the identity matrix
    // the scale and the baseline are already part of the numbers when they are rounded.
    cairo_identity_matrix(context);
    cairo_path_t* const path = cairo_copy_path_flat(context);
    for (int i = 0; i < path->num_data; i += path->data[i].header.length) {
        const cairo_path_data_t* const step = path->data + i;
        if (step->header.type == CAIRO_PATH_MOVE_TO) outlines.emplace_back();
        if (step->header.type == CAIRO_PATH_CLOSE_PATH) continue;
        // A flattened path has no curves, so a step that isn't a close has exactly one point,
        // stored right after its header.
        outlines.back().push_back(
            {static_cast<int>(std::lround(step[1].point.x)), static_cast<int>(std::lround(step[1].point.y))});
    }
    cairo_path_destroy(path);
    cairo_restore(context);
    cairo_new_path(context);
    // Cairo puts a move after each closed figure, which leaves outlines with a single point.
    std::erase_if(outlines, [](const auto& outline) { return outline.size() < 3; });
    return outlines;
}

LetterShape pictureOf(const TextLine& line, const ShapedText::Run& run) {
    const ShapedScale scale(faceFont(line));
    // The glyph string measures in Pango units, and `run.x` is also unscaled, so both need the
    // horizontal scale to become pixels.
    const double width = static_cast<double>(pango_glyph_string_get_width(run.glyphs)) / PANGO_SCALE * scale.across;
    TextLine letters = line;
    letters.left += run.x * scale.across;
    letters.width = width;
    LetterShape shape = {.box = boxOf(letters)};
    shape.picture = Bitmap(shape.box.width(), shape.box.height());
    drawOnPixels(shape.picture, shape.picture.area(), shape.picture.area(), [&](cairo_t* context) {
        cairo_translate(context, -shape.box.left, -shape.box.top);
        moveToBaseline(context, letters);
        cairo_scale(context, scale.across, scale.down);
        pango_cairo_show_glyph_string(context, run.font, run.glyphs);
    });
    return shape;
}

void addShaped(std::vector<LetterShape>& to, cairo_t* context, const TextLine& line) {
    const ShapedScale scale(faceFont(line));
    cairo_scale(context, scale.across, scale.down);
    forEachRun(line, [&](const ShapedText::Run& run) {
        if (!run.font) return;
        if (isColored(run.font)) return to.push_back(pictureOf(line, run));
        double x = run.x;
        // Each glyph becomes a shape of its own. If overlapping glyphs shared one, the even-odd
        // rule would leave holes where they overlap.
        for (PangoGlyphInfo& glyph : std::span(run.glyphs->glyphs, static_cast<std::size_t>(run.glyphs->num_glyphs))) {
            PangoGlyphString single = {.num_glyphs = 1, .glyphs = &glyph};
            cairo_move_to(context, x, 0);
            pango_cairo_glyph_string_path(context, run.font, &single);
            to.push_back({.outlines = takeOutlines(context)});
            x += static_cast<double>(glyph.geometry.width) / PANGO_SCALE;
        }
    });
}

void addPlain(std::vector<LetterShape>& to, cairo_t* context, const TextLine& line) {
    const FaceFont& font = faceFont(line);
    // Only the horizontal size is stretched: a size of 20 with a stretch of 0.5 makes letters 10
    // wide and 20 high.
    const cairo_matrix_t size = {font.size * font.stretch, 0, 0, font.size, 0, 0};
    cairo_set_font_matrix(context, &size);
    font.placeGlyphs(line, [&](const PlacedGlyph& placed) {
        if (!placed.face.file()) return;
        cairo_set_font_face(context, placed.face.forCairo());
        const cairo_glyph_t glyph = {placed.number, placed.x, 0};
        cairo_glyph_path(context, &glyph, 1);
        to.push_back({.outlines = takeOutlines(context)});
    });
}

}  // namespace

std::vector<LetterShape> letterShapes(const TextLine& line, int partsPerPixel) {
    std::vector<LetterShape> shapes;
    // The surface has no edges, because cairo makes no paths for letters outside of them.
    cairo_surface_t* const surface = cairo_recording_surface_create(CAIRO_CONTENT_COLOR, nullptr);
    cairo_t* const context = cairo_create(surface);
    cairo_scale(context, partsPerPixel, partsPerPixel);
    // This comes after the scale, so that offsets in pixels are enlarged, too: 10 pixels become
    // 160 units if there are 16 parts.
    moveToBaseline(context, line);
    line.shaped ? addShaped(shapes, context, line) : addPlain(shapes, context, line);
    cairo_destroy(context);
    cairo_surface_destroy(surface);
    // Spaces, for example, have neither an outline nor a picture.
    std::erase_if(shapes, [](const LetterShape& each) { return each.outlines.empty() && each.picture.area().empty(); });
    return shapes;
}
