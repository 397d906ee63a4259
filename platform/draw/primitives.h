// What the device context asks of surfaces, in pixels of the surface. Only surfaces need this header.
#pragma once

#include "platform/draw/curve.h"

// An outline with smooth edges and what is inside. Coordinates are those of pixels; their centres lie half a pixel on.
struct PaintedShape {
    enum class Kind : std::uint8_t { rectangle, roundRectangle, ellipse, polygon, lines, sign, curve };
    Kind kind = Kind::rectangle;
    Rect box;
    Size cornerEllipse;
    std::vector<Point> points;
    Icon sign = {};  // in the colour of the brush
    std::vector<CurvePoint> curve;
    CurveLook curveLook = {};

    Pen pen = noPen;
    Brush brush = noBrush;
    bool opaque = false;  // gaps of patterns show the background colour
    Color backgroundColor = white;
    Point patternOrigin;   // of the shape, so that a scrolled one goes on where it was
    int patternPixel = 1;  // a printer's pixels are too fine for patterns: this many make one

    PaintedShape movedBy(Point by) const;
};

// Dashes and gaps in turn, in pixels of patterns; empty for a solid pen.
std::span<const int> dashesOf(PenStyle style);

class ShapedText;

// One line of text, without underlines. Whoever shows texts gets it from their paragraph (platform/draw/paragraph.h).
struct TextLine {
    const PreparedFont* font = nullptr;
    std::u16string_view text;
    double left = 0;  // where the first character begins; of a turned font the corner it turns around
    int top = 0;
    double width = 0;  // as measured, with all spacing
    Color color = black;
    double blankSpacing = 0;             // added after each blank
    const ShapedText* shaped = nullptr;  // the paragraph of the line, where its characters don't stand side by side,
    std::size_t first = 0;               // and where the line begins in it
};

// The whole pixels around a line, whatever its direction. Letters may lean out a little.
Rect boxOf(const TextLine& line);
