// Letters as shapes, for files that know neither their font nor how a script joins them.
#pragma once

#include "platform/draw/primitives.h"

struct LetterShape {
    std::vector<std::vector<Point>> outlines;  // straight lines; together they are filled by the even-odd rule
    Bitmap picture;                            // in place of outlines, where a letter has colours of its own,
    Rect box;                                  // and where it lies, in pixels
};

// Places of outlines are parts of a pixel, of which one has so many.
std::vector<LetterShape> letterShapes(const TextLine& line, int partsPerPixel);
