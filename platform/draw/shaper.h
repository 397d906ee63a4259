// Texts whose letters join, stack or change their order, and characters that a face doesn't have.
#pragma once

#include "platform/draw/face_font.h"

#include <functional>

class PathPainter;
struct _PangoFont;
struct _PangoGlyphString;

double shapedWidth(const FaceFont& font, std::u16string_view line);
std::vector<double> shapedEdges(const FaceFont& font, std::u16string_view line);
std::vector<double> shapedAdvances(const FaceFont& font, std::u16string_view line);

// The line with its foot at 0, 0 of the context, in the context's colour.
void drawShaped(PathPainter& painter, const TextLine& line);

// Neighbours in one font, as they stand on the line
struct ShapedRun {
    _PangoFont* font;
    _PangoGlyphString* glyphs;
    std::string_view text;  // UTF-8
    bool isRightToLeft;     // the last letters stand first
    double x;               // from the start of the line, in pixels before the font is stretched
};
void forEachRun(const TextLine& line, const std::function<void(const ShapedRun&)>& use);
