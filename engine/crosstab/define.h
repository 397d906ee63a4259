// Makes a crosstab of a report: the definition of another report, which shows its rows as a matrix.
//
// What the matrix is made from stands in the crosstab object of the report: lists of expressions over its columns. A
// dynamic crosstab gets one set of columns, for keys still to come; any other one the keys of the rows that are there.
#pragma once

#include "engine/compiler/compile.h"
#include "engine/model/embedded.h"
#include "engine/props/delegates.h"

#include <optional>

enum class CrosstabKind : std::uint8_t { fixed, dynamic };

struct DefinedCrosstab {
    CompiledReport report;    // none when the lists are not complete, or there are no rows to take keys from
    bool hasTooMany = false;  // keys: the last ones are left out
};
DefinedCrosstab defineCrosstab(VX_INSTANCE& report, CrosstabKind kind);

// Gives a crosstab other lists. What goes on looks as it did and keeps its name.
DefinedCrosstab redefineCrosstab(VX_INSTANCE& report, const CrosstabLists& lists, CrosstabKind kind);

// What they would change: columns when one moves, rows and values when one comes or goes. Nothing for lists that cannot
// be used.
struct ChangedLists {
    bool columns = false, rows = false, values = false;
};
std::optional<ChangedLists> compareCrosstabLists(VX_INSTANCE& report, const CrosstabLists& lists);
