// Lists whose texts have a sample in front: styles of lines, and colours.
#pragma once

#include "engine/graph/codes.h"
#include "platform/draw/surface.h"
#include "platform/windows/lists.h"

#include <vector>

void grShowLineSamples(WindowHandle comboBox, std::vector<GraphLine> styles);
void grShowColorSamples(WindowHandle comboBox, std::vector<std::uint32_t> colors);
