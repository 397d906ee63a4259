// Functions for dialogs in which the user edits a chart. They copy settings from one chart to another, and set values
// that the user has typed.
#pragma once

#include "engine/graph/functions.h"

// These copy settings from a chart that the user has edited in a dialog. They do not copy its data.
void grCopyMainSettings(const CgrGraph& from, CgrGraph& to);          // type, title, legend, pie labels, bars, sorting
void grCopyView(const CgrGraph& from, CgrGraph& to);                  // of a 3D chart
void grCopyAxis(const CgrGraph& from, CgrGraph& to, GraphAxis axis);  // with its texts
void grCopyTexts(const CgrGraph& from, CgrGraph& to);

// Sets one end of the scale of an axis from a text. Returns 1 if the data of the axis are texts, which have no scale,
// -1 if the text cannot be read, and -2 if the minimum would not be below the maximum.
enum class ScaleEnd : std::uint8_t { minimum, maximum };
int grSetAxisEnd(CgrGraph& graph, GraphAxis axis, ScaleEnd end, std::u16string_view text);
int grSetAxisRoundToText(CgrGraph& graph, GraphAxis axis, std::u16string_view text);  // -1 if it is not a number
