// Saves a report as an XSL-FO document, which other programs turn into pages.
#pragma once

#include "engine/export/save_as.h"

#include <string>

// Returns the document as text. The text is empty if XSL-FO documents can't show this kind of report, or if no object
// has a name.
std::u16string vxRenderXSLFO(VX_INSTANCE& instance);
SaveReport vxSaveAsXSLFO;  // returns the number of rows
