// The symbols that mark points in charts. Their codes are the numbers from 1 on.
#pragma once

#include "engine/graph/codes.h"
#include "platform/draw/surface.h"

const Icon* grSymbol(GraphSymbol code);     // null if there is no such symbol
GraphSymbol grDefaultSymbol(int position);  // of a series

// A picture of a symbol. It has a margin, because lines can extend beyond the box of the symbol.
constexpr int grAroundSymbol = 1;
Bitmap grSymbolPicture(GraphSymbol code, Size size, Color color);
