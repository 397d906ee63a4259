// How objects of another report look, for those of a new one.
#pragma once

#include "engine/model/column_object.h"
#include "engine/syntaxgen/presentation.h"
#include "engine/syntaxgen/ruler.h"

#include <algorithm>

struct VX_GOB_TEXT;

GeneratedLook lookOf(const VX_GOB_COLUMN& column, const Ruler& ruler);
GeneratedLook lookOf(const VX_GOB_TEXT& text, const Ruler& ruler);

// As they were written, without an expression
Text textIn(const Attr& attribute);
int numberIn(const Attr& attribute, int otherwise = 0);

// Some meters at most, of which several can be added up: definitions may hold any numbers.
inline int roomFor(int length) { return std::clamp(length, 0, 1'000'000); }
