// How objects of another report look, for those of a new one.
#pragma once

#include "engine/model/column_object.h"
#include "engine/syntaxgen/presentation.h"
#include "engine/syntaxgen/ruler.h"

struct VX_GOB_TEXT;

GeneratedLook lookOf(const VX_GOB_COLUMN& column, const Ruler& ruler);
GeneratedLook lookOf(const VX_GOB_TEXT& text, const Ruler& ruler);

Text textIn(const Attr& attribute);  // as it was written, without an expression
