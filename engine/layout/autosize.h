// Sizes that follow the content. The lines of a text are broken here as they are when it is drawn.
#pragma once

#include "engine/layout/layout.h"
#include "engine/model/object.h"

// Of an object that takes the height of its content, for one row: 0 for a text of blanks.
int vxMeasureAutoHeight(VX_INSTANCE& instance, const VX_GOB& object, int row);
// As wide as what it shows; objects that are not aligned to the left keep their width.
int vxGetObjectAutoWidth(VX_INSTANCE& instance, const VX_GOB& object, int row);

// One line of rows: as high as its highest object, with the space that the band leaves below its lowest one.
int vxComputeDetailRowHeight(VX_INSTANCE& instance, int row);

// Columns show their value as their edit style does.
Text textShownBy(VX_INSTANCE& instance, const VX_GOB& object, int row);
