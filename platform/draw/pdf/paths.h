// Draws shapes on a PDF page.
#pragma once

#include "platform/draw/cairo_paint.h"
#include "platform/draw/pdf/content.h"
#include "platform/draw/pdf/file.h"

// Writes everything to the page that draw(painter) draws. Coordinates in draw() are pixels of the surface, and y grows
// downwards.
void drawPaths(PdfContent& page, PdfFile& file, const std::function<void(PathPainter&)>& draw);
