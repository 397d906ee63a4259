// Converts text to outlines, for metafiles. The programs that open a metafile may not have the font, or can't join the
// letters of a script.
#pragma once

#include "platform/draw/primitives.h"

struct LetterShape {
    std::vector<std::vector<Point>> outlines;  // polygons, to be filled together by the even-odd rule
    Bitmap picture;                            // instead of outlines, for letters that have colours of their own
    Rect box;                                  // position of the picture, in pixels
};

// Returns the shapes of the letters of a line. Coordinates of outlines are in fractions of a pixel: `partsPerPixel` of
// them are one pixel.
std::vector<LetterShape> letterShapes(const TextLine& line, int partsPerPixel);
