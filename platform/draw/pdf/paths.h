// Draws shapes on a PDF page.
#pragma once

#include "platform/draw/cairo_paint.h"
#include "platform/draw/pdf/content.h"
#include "platform/draw/pdf/file.h"

// Calls draw(painter), and writes its paths to the page. Coordinates are pixels of the surface, and y grows downwards.
void drawPaths(PdfContent& page, PdfFile& file, const std::function<void(PathPainter&)>& draw);
