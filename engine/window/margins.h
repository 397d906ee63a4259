// The margins of the preview: marks in its rulers that the mouse can move.
#pragma once

#include "engine/model/instance.h"
#include "platform/draw/geometry.h"

enum class MarginSide : std::uint8_t { none, left, right, top, bottom };

MarginSide marginAt(VX_INSTANCE& instance, Point point);
void showMarginTrack(VX_INSTANCE& instance, MarginSide side, Point at);    // `none` removes the line
void vxApplyMarginDrag(VX_INSTANCE& instance, MarginSide side, Point at);  // sends an event
