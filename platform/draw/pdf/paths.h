// Draws shapes on a PDF page.
#pragma once

#include "platform/draw/cairo_paint.h"
#include "platform/draw/pdf/content.h"
#include "platform/draw/pdf/file.h"

// Calls draw(painter) with a painter that writes to the page. Coordinates in draw() are pixels of the surface, and y
// grows downwards.
void drawPaths(PdfContent& page, PdfFile& file, const std::function<void(PathPainter&)>& draw);
