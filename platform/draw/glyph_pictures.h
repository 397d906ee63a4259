// Draws letters on pixels quickly, by copying pictures of glyphs that are kept in memory. A glyph has a picture for
// each font size, and for each quarter of a pixel at which it can begin.
#pragma once

#include "platform/draw/face_font.h"

// Draws a line of plain text that isn't turned. Returns false if the pictures of its letters would need too much
// memory, or if the font can't be read.
bool drawGlyphPictures(Bitmap& onto, const Region& clip, const TextLine& line);
