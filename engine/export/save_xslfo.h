// Saves what a report shows as an XSL-FO document, which other programs turn into pages.
#pragma once

#include "engine/export/save_as.h"

#include <string>

std::u16string vxRenderXSLFO(VX_INSTANCE& instance);  // empty if the report has no bands or no object with a name
SaveReport vxSaveAsXSLFO;                             // returns the number of rows
