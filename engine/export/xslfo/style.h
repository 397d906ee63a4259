// The style of an object in an XSL-FO document
#pragma once

#include "engine/markup/gob_style.h"
#include "engine/markup/page_places.h"
#include "engine/model/scale.h"

// The style of an object for the evaluation row, and its text for a row. `bandColor` is the background of transparent
// objects.
struct StyledObject {
    VX_GOB_STYLE style;
    Text text;
    bool grows = false;      // becomes higher with its text, which is cut off otherwise
    bool isOneLine = false;  // too low for a second line
};
StyledObject BuildObjectStyle(const ScaledReport& report, const VX_GOB& object, int row, std::uint32_t bandColor);
