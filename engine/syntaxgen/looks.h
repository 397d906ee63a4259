// How objects of another report look, for those of a new one.
#pragma once

#include "engine/model/column_object.h"
#include "engine/syntaxgen/presentation.h"
#include "engine/syntaxgen/ruler.h"

struct VX_GOB_TEXT;

GeneratedLook lookOf(const VX_GOB_COLUMN& column, const Ruler& ruler);
GeneratedLook lookOf(const VX_GOB_TEXT& text, const Ruler& ruler);

// As they were written, without an expression
Text textIn(const Attr& attribute);
int numberIn(const Attr& attribute, int otherwise = 0);
