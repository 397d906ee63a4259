// Display formats to choose from, by the type of data that they are for.
#pragma once

#include "engine/graph/codes.h"
#include "platform/text/text.h"
#include "platform/windows/window.h"

#include <optional>
#include <vector>

std::vector<Text> grFormatsFor(GraphData dataType);
std::optional<Text> grAskFormat(WindowHandle owner, const Text& format, GraphData dataType);  // nothing: cancelled
