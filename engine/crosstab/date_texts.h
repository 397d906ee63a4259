// Dates that a database keeps as texts.
//
// A column of a source is what the database says it is. Where an expression of a crosstab takes its texts for dates, as
// month(ordered) and ordered < 2026-02-01 do, they are some if all of them are. Dates are texts where only a text will
// do: left(ordered, 7). The other values stand in a column of their own behind all others, where nobody sees it, so
// each expression has what it needs.
#pragma once

#include "engine/expr/compile.h"

#include <vector>

// An expression of a list over the columns of a source, with as few others as it needs.
CompiledExpr readItem(VX_INSTANCE& source, const Text& text);

// Texts that one expression takes for dates are some for all others that can take them: then an empty one is null.
// Where they can only be dates, texts like 2025-01-31 that stand alone across are some, too, and shown so: 1/31/25.
void readDatesAlike(VX_INSTANCE& source, std::vector<Attr>& columns, std::vector<Attr>& rows,
                    std::vector<Attr>& values);

// A column that is only shown, with its dates for texts or its texts for dates; anything else as it is.
Attr withDatesConverted(VX_INSTANCE& source, const Attr& item);

// A column that the database has no type for holds dates from now on if all its texts are written like them.
void takeWrittenDates(VX_INSTANCE& source, int column);
