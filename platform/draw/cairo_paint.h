// Shapes, pictures and letters as cairo draws them on pixels. Paper takes the paths of shapes from here.
#pragma once

#include "platform/draw/primitives.h"

#include <functional>

using cairo_t = struct _cairo;

// Calls draw(context) for the pixels of a bitmap, inside the clip.
void drawOnPixels(Bitmap& bitmap, const Region& clip, const Rect& bounds, const std::function<void(cairo_t*)>& draw);

// What a shape is painted with. The context holds path, colour and pen; this brings them onto what is drawn on. Each
// function uses the path up.
class PathPainter {
public:
    explicit PathPainter(cairo_t* context) : context(context) {}
    virtual ~PathPainter() = default;
    PathPainter(const PathPainter&) = delete;
    PathPainter& operator=(const PathPainter&) = delete;

    virtual void fill();
    virtual void stroke();
    virtual void beginClip();  // what lies outside the path stays as it is until endClip
    virtual void endClip();
    virtual void beginLayer();  // what follows comes onto the rest at once, and lets it shine through
    virtual void endLayer(double opacity);

    cairo_t* const context;
};

void setCairoColor(cairo_t* context, Color color);
void paintShape(PathPainter& painter, const PaintedShape& shape);
void paintCurve(PathPainter& painter, const PaintedShape& curve);
void paintBitmap(cairo_t* context, const Bitmap& bitmap, const Rect& from, const Rect& to);

void moveToBaseline(cairo_t* context, const TextLine& line);  // 0, 0 is where its letters stand
void paintLine(PathPainter& painter, const TextLine& line);   // as outlines, which have finer places than glyphs

// A sign as outlines of straight lines, for surfaces that know no curves. Together they are filled by the even-odd
// rule.
std::vector<std::vector<Point>> outlinesOf(const PaintedShape& sign);

// A curve as a line of whole pixels, for the same surfaces.
std::vector<Point> pixelsOf(const PaintedShape& curve);

// All pixels that a shape can touch.
Rect boundsOf(const PaintedShape& shape);
