// Draws shapes, pictures and text with cairo. Bitmaps and PDF pages use the same functions for shapes and outlines.
#pragma once

#include "platform/draw/primitives.h"

#include <functional>

using cairo_t = struct _cairo;

// Calls draw(context) with a context that draws on the bitmap. `bounds` contains everything that may be drawn. If
// `bounds` is not inside the clip, drawing is limited to the clip.
void drawOnPixels(Bitmap& bitmap, const Region& clip, const Rect& bounds, const std::function<void(cairo_t*)>& draw);

// Fills and strokes the path of `context`, with the colour and pen that are set there. This class draws on pixels; a
// derived class writes PDF. fill(), stroke() and beginClip() clear the path.
class PathPainter {
public:
    explicit PathPainter(cairo_t* context) : context(context) {}
    virtual ~PathPainter() = default;
    PathPainter(const PathPainter&) = delete;
    PathPainter& operator=(const PathPainter&) = delete;

    virtual void fill();
    virtual void stroke();
    virtual void beginClip();  // until endClip(), drawing is limited to the inside of the path
    virtual void endClip();
    // Everything that is drawn between these two calls becomes one layer, which endLayer() draws with the given
    // opacity.
    virtual void beginLayer();
    virtual void endLayer(double opacity);

    cairo_t* const context;
};

void setCairoColor(cairo_t* context, Color color);
void paintShape(PathPainter& painter, const PaintedShape& shape);
void paintCurve(PathPainter& painter, const PaintedShape& curve);
void paintBitmap(cairo_t* context, const Bitmap& bitmap, const Rect& from, const Rect& to);

// Moves the origin of the context to the start of the line's baseline, and turns the context as the text is turned.
void moveToBaseline(cairo_t* context, const TextLine& line);
// Draws the letters of a line, as outlines unless they have colours of their own. Outlines can be positioned more
// finely than the pictures in glyph_pictures.h.
void paintLine(PathPainter& painter, const TextLine& line);

// Returns the outlines of an icon as polygons, for surfaces that can't draw curves. Fill all polygons together, by the
// even-odd rule. If the icon has a stroke width, fill each one by itself instead: it is a segment of the line.
std::vector<std::vector<Point>> outlinesOf(const PaintedShape& sign);

// Returns a smooth curve as points that are joined by straight lines, in whole pixels, for surfaces that can't draw
// curves.
std::vector<Point> pixelsOf(const PaintedShape& curve);

// Returns a rectangle that contains all pixels that a shape can touch.
Rect boundsOf(const PaintedShape& shape);
