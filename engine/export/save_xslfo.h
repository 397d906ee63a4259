// What a report shows as a document of formatting objects, which other programs lay out on pages.
#pragma once

#include "engine/export/save_as.h"

#include <string>

std::u16string vxRenderXSLFO(VX_INSTANCE& instance);  // empty for reports without bands
SaveReport vxSaveAsXSLFO;                             // the number of rows
