// Converts lengths of a definition to pixels of the medium that it is measured for, and back.
//
// Lengths are in the report's own units (7/3072 inch across, 1/384 inch down), in pixels of the screen, or in
// thousandths of an inch or a centimetre. The two directions round differently, so a value that is converted there and
// back may have changed.
#pragma once

#include "engine/model/scale.h"

int vxUnitsToPixelsX(const LayoutScale& scale, int length);  // limited to 1100 inches
int vxUnitsToPixelsY(const LayoutScale& scale, int length);
int positionToPixelsX(const LayoutScale& scale, int position);  // for positions in a long report, which have no limit
int positionToPixelsY(const LayoutScale& scale, int position);
int vxPixelsToUnitsX(const LayoutScale& scale, int pixels);
int vxPixelsToUnitsY(const LayoutScale& scale, int pixels);

// Lengths in inches, without rounding and zoom. Use them for sizes that are the same in every medium: those of fonts
// and paper.
double unitsToInchesX(const LayoutScale& scale, int length);
double unitsToInchesY(const LayoutScale& scale, int length);
