// Letters on pixels: each glyph is drawn once for a size and a quarter of a pixel, then only copied.
#pragma once

#include "platform/draw/face_font.h"

// Draws a line of plain text that isn't turned. False when the letters are too large to be kept.
bool drawGlyphPictures(Bitmap& onto, const Region& clip, const TextLine& line);
