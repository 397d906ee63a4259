// Reads the style of columns and texts in a report, so that a new report can have the same style.
#pragma once

#include "engine/model/column_object.h"
#include "engine/syntaxgen/presentation.h"
#include "engine/syntaxgen/ruler.h"

#include <algorithm>

struct VX_GOB_TEXT;

GeneratedLook lookOf(const VX_GOB_COLUMN& column, const Ruler& ruler);
GeneratedLook lookOf(const VX_GOB_TEXT& text, const Ruler& ruler);

// The literal of an attribute, without its expression
Text textIn(const Attr& attribute);
int numberIn(const Attr& attribute, int otherwise = 0);

// Limits a length. Definitions can contain any number, and very large ones would overflow when they are added up.
inline int roomFor(int length) { return std::clamp(length, 0, 1'000'000); }
