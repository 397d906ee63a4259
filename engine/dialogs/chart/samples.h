// Drop-down lists that show a sample before each text: a line in its style, or a colour.
#pragma once

#include "engine/graph/codes.h"
#include "platform/draw/surface.h"
#include "platform/windows/lists.h"

#include <vector>

void grShowLineSamples(WindowHandle comboBox, std::vector<GraphLine> styles);
void grShowColorSamples(WindowHandle comboBox, std::vector<std::uint32_t> colors);
