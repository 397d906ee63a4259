// Gets the style of objects from another report, for those of a new one.
#pragma once

#include "engine/model/column_object.h"
#include "engine/syntaxgen/presentation.h"
#include "engine/syntaxgen/ruler.h"

#include <algorithm>

struct VX_GOB_TEXT;

GeneratedLook lookOf(const VX_GOB_COLUMN& column, const Ruler& ruler);
GeneratedLook lookOf(const VX_GOB_TEXT& text, const Ruler& ruler);

// The value of an attribute, without its expression
Text textIn(const Attr& attribute);
int numberIn(const Attr& attribute, int otherwise = 0);

// Limits a length to some metres. Definitions can contain any number, and larger ones would overflow when they are
// added up.
inline int roomFor(int length) { return std::clamp(length, 0, 1'000'000); }
