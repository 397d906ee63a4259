// The signs that mark points of lines, by their codes from 1.
#pragma once

#include "platform/draw/surface.h"

const Sign* grSymbol(int code);     // null for a code without a sign
int grDefaultSymbol(int position);  // of a series
