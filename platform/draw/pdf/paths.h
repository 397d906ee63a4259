// Shapes on a page of a PDF file.
#pragma once

#include "platform/draw/cairo_paint.h"
#include "platform/draw/pdf/content.h"
#include "platform/draw/pdf/file.h"

// Calls draw(painter) for paths in pixels of the surface, y downwards.
void drawPaths(PdfContent& page, PdfFile& file, const std::function<void(PathPainter&)>& draw);
