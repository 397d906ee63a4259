// Shapes, pictures and letters as cairo draws them, the same on pixels and on paper.
#pragma once

#include "platform/draw/primitives.h"

#include <functional>

using cairo_t = struct _cairo;

// Keeps what is drawn inside the region while it lives. Costs nothing when `bounds` lies inside anyway.
class CairoClip {
public:
    CairoClip(cairo_t* context, const Region& clip, const Rect& bounds);
    ~CairoClip();
    CairoClip(const CairoClip&) = delete;
    CairoClip& operator=(const CairoClip&) = delete;

private:
    cairo_t* context_;
};

// Calls draw(context) for the pixels of a bitmap, inside the clip.
void drawOnPixels(Bitmap& bitmap, const Region& clip, const Rect& bounds, const std::function<void(cairo_t*)>& draw);

void setCairoColor(cairo_t* context, Color color);
void paintShape(cairo_t* context, const PaintedShape& shape);
void paintCurve(cairo_t* context, const PaintedShape& curve);
void paintBitmap(cairo_t* context, const Bitmap& bitmap, const Rect& from, const Rect& to);

// Letters as glyphs, which stay text on paper, or as outlines, which have finer places on pixels.
void paintLine(cairo_t* context, const TextLine& line, bool asOutlines);

// A sign as outlines of straight lines, for surfaces that know no curves. Together they are filled by the even-odd
// rule.
std::vector<std::vector<Point>> outlinesOf(const PaintedShape& sign);

// A curve as a line of whole pixels, for the same surfaces.
std::vector<Point> pixelsOf(const PaintedShape& curve);

// All pixels that a shape can touch.
Rect boundsOf(const PaintedShape& shape);
