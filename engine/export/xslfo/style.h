// How an object looks in a document of formatting objects.
#pragma once

#include "engine/markup/gob_style.h"
#include "engine/markup/page_places.h"
#include "engine/model/scale.h"

// The style of an object for the evaluation row, and its text for a row. `bandColor` lies behind objects that are
// transparent.
struct StyledObject {
    VX_GOB_STYLE style;
    Text text;
    bool grows = false;      // with its text; others end it where they end
    bool isOneLine = false;  // there is no room for a second one
};
StyledObject BuildObjectStyle(const ScaledReport& report, const VX_GOB& object, int row, std::uint32_t bandColor);
