// Settings as dialogs change them: taken over from one chart into another, and typed as texts.
#pragma once

#include "engine/graph/functions.h"

// From a copy that somebody worked on: type, title, legend, shape of the bars and order; the view of a solid chart; and
// an axis with its texts. The data stays.
void grCopyMainSettings(const CgrGraph& from, CgrGraph& to);
void grCopyView(const CgrGraph& from, CgrGraph& to);
void grCopyAxis(const CgrGraph& from, CgrGraph& to, GraphAxis axis);
void grCopyTexts(const CgrGraph& from, CgrGraph& to);

// One end of the scale of an axis that does not scale itself, by the type of its data. 1 when its data are texts and
// have no scale, -1 when it cannot be read, -2 when the minimum would not lie below the maximum.
enum class ScaleEnd : std::uint8_t { minimum, maximum };
int grSetAxisEnd(CgrGraph& graph, GraphAxis axis, ScaleEnd end, std::u16string_view text);
int grSetAxisRoundToText(CgrGraph& graph, GraphAxis axis, std::u16string_view text);  // -1 when it is no number
