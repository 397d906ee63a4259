// Dates that a database stores as texts.
//
// A column of a source usually has the type that the database reports. If an expression of a crosstab needs dates, such
// as `month(ordered)` or `ordered < 2026-02-01`, the texts of the column are converted, provided that all of them are
// dates. If an expression needs texts, such as `left(ordered, 7)`, dates are converted to texts. The converted values
// are stored in a hidden column after all others, so each expression can have the values that it needs.
#pragma once

#include "engine/expr/compile.h"

#include <vector>

// Compiles one of the expressions for the columns, rows or values of a crosstab. Columns of the source are converted
// from texts to dates, or from dates to texts, only if the expression needs it.
CompiledExpr readItem(VX_INSTANCE& source, const Text& text);

// Makes the expressions agree on which columns contain dates. If one expression uses the texts of a column as dates,
// the others do so, too, if they can. An empty text is then null.
//
// This can change the headings of the crosstab. If they are the texts of one column, such as 2025-01-31, and any of the
// expressions works only with texts that were converted to dates, the headings become dates, too. They are then shown
// as 1/31/25.
void readDatesAlike(VX_INSTANCE& source, std::vector<Attr>& columns, std::vector<Attr>& rows,
                    std::vector<Attr>& values);

// Converts an expression that is only the name of a column: dates become texts, and texts become dates. If that is not
// possible, returns the expression unchanged.
Attr withDatesConverted(VX_INSTANCE& source, const Attr& item);

// Turns a column of texts into a column of dates if all its texts are written as databases write dates, such as
// 2025-01-31. Use this for a column whose type the database does not report.
void takeWrittenDates(VX_INSTANCE& source, int column);
