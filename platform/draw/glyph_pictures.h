// Draws letters on pixels quickly. Each glyph is rendered once for each size and each quarter of a pixel, and then only
// copied.
#pragma once

#include "platform/draw/face_font.h"

// Draws a line of plain text that isn't turned. Returns false if the letters are too large to be kept, or if the font
// can't be read.
bool drawGlyphPictures(Bitmap& onto, const Region& clip, const TextLine& line);
