// Lengths of a definition and pixels of the device in use. Nothing else converts between them.
//
// A report counts in its own units (7/3072 inch across, 1/384 inch down), in pixels of the screen, or in thousandths of
// an inch or a centimetre. The two directions round differently: a value that goes there and back may have changed.
#pragma once

struct VX_INSTANCE;

int vxUnitsToPixelsX(const VX_INSTANCE& instance, int length);
int vxUnitsToPixelsY(const VX_INSTANCE& instance, int length);
int vxPixelsToUnitsX(const VX_INSTANCE& instance, int pixels);
int vxPixelsToUnitsY(const VX_INSTANCE& instance, int pixels);

// Without rounding and zoom, for what is the same everywhere: fonts and paper.
double vxUnitsToInchesX(const VX_INSTANCE& instance, int length);
double vxUnitsToInchesY(const VX_INSTANCE& instance, int length);
