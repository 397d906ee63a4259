// The names of a chart's parts and settings, for dialogs and programs.
#pragma once

#include "engine/graph/codes.h"

#include <optional>
#include <string_view>
#include <vector>

enum class GraphNames {
    element,   // GraphElement
    dataType,  // GraphData
    text,      // GraphText
    legend,    // LegendPlace
    unit,      // GraphUnit
    scale,     // GraphScale
    sort,      // GraphSort
    tick,      // GraphTick
    valueType,
    fontStyle,  // 0 normal, 1 italic, 2 bold, 3 both
};

constexpr int grNoCode = 99;

std::optional<std::u16string_view> grNameOf(GraphNames kind, int code);  // null-terminated
int grCodeOf(GraphNames kind, std::u16string_view name);                 // a code with this name, or grNoCode

// The codes in the order in which dialogs list them
std::vector<int> grChoices(GraphNames kind);
std::vector<GraphText> grTextChoices(bool ofPie);
std::vector<GraphUnit> grUnitChoices(GraphData type);  // the last one is the default
