// Texts whose letters join, stack or change their order, and characters that a face doesn't have.
#pragma once

#include "platform/draw/face_font.h"

using cairo_t = struct _cairo;

double shapedWidth(const FaceFont& font, std::u16string_view line);
std::vector<double> shapedEdges(const FaceFont& font, std::u16string_view line);
std::vector<double> shapedAdvances(const FaceFont& font, std::u16string_view line);

// The line with its foot at 0, 0 of the context, in the context's colour. Outlines have finer places than glyphs on
// pixels; glyphs on paper stay text.
void drawShaped(cairo_t* context, const TextLine& line, bool asOutlines);
