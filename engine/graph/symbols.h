// The signs that mark points of lines, by their codes from 1.
#pragma once

#include "engine/graph/codes.h"
#include "platform/draw/surface.h"

const Icon* grSymbol(GraphSymbol code);     // null for a code without a sign
GraphSymbol grDefaultSymbol(int position);  // of a series

// A symbol as it is drawn, with some room around it: lines may reach out of its box.
constexpr int grAroundSymbol = 1;
Bitmap grSymbolPicture(GraphSymbol code, Size size, Color color);
