// The display formats that the chart dialog offers for each type of data.
#pragma once

#include "engine/graph/codes.h"
#include "platform/text/text.h"
#include "platform/windows/window.h"

#include <optional>
#include <vector>

std::vector<Text> grFormatsFor(GraphData dataType);
// Lets the user choose or type a format. Returns std::nullopt if the user cancels.
std::optional<Text> grAskFormat(WindowHandle owner, const Text& format, GraphData dataType);
