// The margins of a page, which the user can drag in the rulers of the preview.
#pragma once

#include "engine/model/instance.h"
#include "platform/draw/geometry.h"

enum class MarginSide : std::uint8_t { none, left, right, top, bottom };

MarginSide marginAt(VX_INSTANCE& instance, Point point);
void showMarginTrack(VX_INSTANCE& instance, MarginSide side, Point at);    // a line at the mouse; `none` removes it
void vxApplyMarginDrag(VX_INSTANCE& instance, MarginSide side, Point at);  // sends an event
