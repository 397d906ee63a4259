// The style of an object in an XSL-FO document
#pragma once

#include "engine/markup/gob_style.h"
#include "engine/markup/page_places.h"
#include "engine/model/scale.h"

// The text of an object, and its style on the page
struct StyledObject {
    VX_GOB_STYLE style;
    Text text;
    bool grows = false;      // a text that is too long is not cut off
    bool isOneLine = false;  // not high enough for a second line
};
// Returns the text that the object has for `row`. The style is evaluated for the row that the caller has set with
// EvaluationRow, which can be another one. `bandColor` is the colour of the band, for transparent objects (see
// applyLook()).
StyledObject BuildObjectStyle(const ScaledReport& report, const VX_GOB& object, int row, std::uint32_t bandColor);
