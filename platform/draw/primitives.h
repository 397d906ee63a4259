// What a device context passes to surfaces: shapes and lines of text, in pixels of the surface. Include this header
// only to implement drawing, or to place single lines of text.
#pragma once

#include "platform/draw/curve.h"

// A shape with smooth edges or a pattern. `points` are pixels, and lines go through the middle of these pixels.
struct PaintedShape {
    enum class Kind : std::uint8_t { rectangle, roundRectangle, ellipse, polygon, lines, sign, curve };
    Kind kind = Kind::rectangle;
    Rect box;
    Size cornerEllipse;
    std::vector<Point> points;
    Icon sign = {};  // drawn in the colour of the brush
    std::vector<CurvePoint> curve;
    CurveLook curveLook = {};

    Pen pen = noPen;
    Brush brush = noBrush;
    bool opaque = false;  // gaps of patterns show the background colour
    Color backgroundColor = white;
    // Where the pattern begins. This moves with the shape, so that the pattern has no gap after scrolling.
    Point patternOrigin;
    // How many pixels a dot of the pattern is wide. More than 1 on devices with very small pixels, such as printers.
    int patternPixel = 1;

    PaintedShape movedBy(Point by) const;
};

// Returns the lengths of the dashes and gaps of a pen in turn. Their unit is `PaintedShape::patternPixel` pixels. The
// result is empty if the pen has no pattern.
std::span<const int> dashesOf(PenStyle style);

class ShapedText;

// One line of text, without underlines. TextParagraph::lineOf() makes it from a paragraph (platform/draw/paragraph.h).
struct TextLine {
    const PreparedFont* font = nullptr;
    std::u16string_view text;
    double left = 0;  // left edge; if the text is turned, `left` and `top` are the corner that it is turned around
    int top = 0;
    double width = 0;  // of the text, including all spacing
    Color color = black;
    double blankSpacing = 0;             // pixels to add after each space
    const ShapedText* shaped = nullptr;  // the paragraph that the line is from; null if it needs no shaping
    std::size_t first = 0;               // index of the line's first character in `shaped`
};

// The box around a line of text, in whole pixels. Letters can extend a little beyond it.
Rect boxOf(const TextLine& line);
