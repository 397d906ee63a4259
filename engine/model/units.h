// Lengths of a definition and pixels of whatever it is measured for. Nothing else converts between them.
//
// A report counts in its own units (7/3072 inch across, 1/384 inch down), in pixels of the screen, or in thousandths of
// an inch or a centimetre. The two directions round differently: a value that goes there and back may have changed.
#pragma once

#include "engine/model/scale.h"

int vxUnitsToPixelsX(const LayoutScale& scale, int length);  // at most some metres
int vxUnitsToPixelsY(const LayoutScale& scale, int length);
int positionToPixelsX(const LayoutScale& scale, int position);  // among all rows: of any size
int positionToPixelsY(const LayoutScale& scale, int position);
int vxPixelsToUnitsX(const LayoutScale& scale, int pixels);
int vxPixelsToUnitsY(const LayoutScale& scale, int pixels);

// Without rounding and zoom, for what is the same everywhere: fonts and paper.
double unitsToInchesX(const LayoutScale& scale, int length);
double unitsToInchesY(const LayoutScale& scale, int length);
